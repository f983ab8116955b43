/**
 * The card that moves subtitles in time: by quarter seconds, or to a line that the viewer has just heard. It stands
 * beside the lines, so that they can be read meanwhile.
 */

import { CONFIG } from '../../../config/config';
import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import type { SubtitleCue } from '../../../services/subtitles/subtitle-text';
import { closeBoxButton, markBox } from '../../toolkit/close-box';
import { hideElement, showElement } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { rowAt } from '../panel-rows';
import type { PlayerController } from '../player-controller';

/**
 * The buttons below the offset. buttons() decides which of them are there at the moment.
 */
type ButtonId = 'line' | 'another' | 'reset';

const ROW = 'data-timing-row';

const STEP = CONFIG.PLAYER.SUBTITLE_OFFSET_STEP;
/** Seconds between hearing a line and pressing the key. */
const REACTION_SECONDS = 0.4;
/** Lines this near to the moment may be the one that was heard. */
const LINE_WINDOW_SECONDS = 60;
/**
 * The nearest lines are kept when there are more.
 */
const MAX_LINES = 5;
const MAX_LINE_LENGTH = 70;
/** Letters that lines with markup write by name. */
const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', nbsp: ' ' };

/**
 * Goes from adjusting to listening with the line button, on to picking when the viewer marks the
 * moment, and back to adjusting once a line is matched. Back leads from listening or picking to
 * adjusting, and from there out. The offset itself lives in the player's tracks; the card reads it
 * from there each time.
 */
export class SubtitleOffsetOverlay {
  private isVisible = false;
  /** Setting the time, waiting for a line to be heard, or asking which one it was. */
  private mode: 'adjust' | 'listen' | 'pick' = 'adjust';
  /**
   * Index into the list of the current mode: the choices while picking, otherwise buttons().
   */
  private focus = 0;
  /** Where the viewer found the subtitle that shows; null while they haven't moved it. */
  private movedFrom: number | null = null;
  /** Playback position in seconds. */
  private heardAt = 0;
  /**
   * In order of time, as they stood around the moment that was marked.
   */
  private choices: readonly SubtitleCue[] = [];
  /** Another subtitle is on its way. */
  private busy = false;
  private readonly drawing = new FrameDrawing(() => this.render());

  constructor(
    private readonly element: HTMLElement | null,
    private readonly player: PlayerController,
  ) {
    // Changes may arrive while the card is closed; render() ignores them then.
    player.onChange(() => this.drawing.request());
    element?.addEventListener('click', ({ target }) => this.click(target as Element));
    element?.addEventListener('nav:hover', ({ target }) => {
      const index = rowAt(target, ROW);
      if (index >= 0) this.moveFocus(index);
    });
  }

  get visible(): boolean {
    return this.isVisible;
  }

  open(): void {
    if (!this.element) return;
    // Has to be set before adjust(), since render() draws nothing for a card that isn't visible.
    // That way the content is in place before the element is shown.
    this.isVisible = true;
    this.player.hideOSD(); // the lines go back to their place
    this.movedFrom = null;
    this.adjust();
    showElement(this.element);
    markBox(this.element, true);
  }

  close(): void {
    // Makes a second call harmless: without it the timing would be noted again, because
    // `movedFrom` is cleared only by open() or by another subtitle.
    if (!this.isVisible) return;
    this.isVisible = false;
    hideElement(this.element);
    markBox(this.element, false);
    // Passes on the offset from before the first move, not the present one. After a single step
    // from 0.25 to 0.50 it is 0.25.
    if (this.movedFrom !== null) this.player.tracks.online?.noteTiming(this.movedFrom);
  }

  handleAction(action: KeyAction): void {
    if (action === 'back') {
      // Back is handled before the modes are told apart, so it works in all three. Listening comes
      // next because up and down have no rows to move through there.
      if (this.mode === 'adjust') this.close();
      else this.adjust();
    } else if (this.mode === 'listen') {
      if (action === 'select') this.noteLineHeard();
    } else if (action === 'up' || action === 'down') {
      this.moveFocus(this.focus + (action === 'up' ? -1 : 1));
    } else if (action === 'select') {
      this.choose(this.focus);
    } else if (this.mode === 'adjust' && (action === 'left' || action === 'right')) {
      this.step(action === 'left' ? -1 : 1);
    }
  }

  private step(direction: 1 | -1): void {
    // Sets no limits of its own; whatever setSubtitleOffset() makes of the sum is what the next
    // step starts from.
    this.setOffset(this.player.tracks.subtitleOffset + direction * STEP);
  }

  private setOffset(seconds: number): void {
    // Must come before the offset changes, and keeps only the first value: going from 0 to 0.25
    // and 0.50 leaves 0 here, since 0 is not nullish.
    this.movedFrom ??= this.player.tracks.subtitleOffset;
    this.player.tracks.setSubtitleOffset(seconds);
    this.render();
  }

  private adjust(): void {
    this.mode = 'adjust';
    this.focus = 0;
    this.render();
  }

  private moveFocus(index: number): void {
    const count = this.mode === 'pick' ? this.choices.length : this.buttons().length;
    this.focus = clamp(index, 0, count - 1);
    this.render();
  }

  private choose(index: number): void {
    if (this.mode === 'pick') {
      // A click beside the rows gives an index without a line or button, and nothing happens.
      const line = this.choices[index];
      if (line) this.matchLine(line);
      return;
    }
    const button = this.buttons()[index];
    if (button === 'reset') this.setOffset(0);
    else if (button === 'another') void this.tryAnother();
    else if (button === 'line') {
      this.mode = 'listen';
      this.render();
    }
  }

  private noteLineHeard(): void {
    const { tracks, state } = this.player;
    this.heardAt = state.videoEl?.currentTime ?? 0;
    // A line shows at its start plus the offset. With an offset of 2, a line that starts at 97
    // shows at 99 and is 1 second from a moment at 100.
    const distance = ({ start }: SubtitleCue) => Math.abs(start + tracks.subtitleOffset - this.heardAt);
    // filter() makes a new array, so sorting it leaves the player's cues in their order. Lines
    // that are empty once cleaned are dropped, as their rows would be blank.
    const nearest = tracks.activeSubtitleCues
      .filter((cue) => distance(cue) <= LINE_WINDOW_SECONDS && cleanCueText(cue.text) !== '')
      .sort((a, b) => distance(a) - distance(b))
      .slice(0, MAX_LINES);
    // Sorted by distance to pick the few nearest, then by time to be read in order. `nearest`
    // keeps its own order, since its first entry is to get the focus.
    this.choices = nearest.toSorted((a, b) => a.start - b.start);
    this.mode = 'pick';
    // Needs the mode set above, because moveFocus() counts the rows of the current mode.
    this.moveFocus(nearest[0] ? this.choices.indexOf(nearest[0]) : 0);
  }

  private matchLine({ start }: SubtitleCue): void {
    // The line should have started a moment before the key was pressed. Heard at 100 and starting
    // at 101.5, it gives 100 - 0.4 - 101.5 = -1.9. This replaces the former offset and isn't added
    // to it, as `start` is the line's own time. Rounding to tenths removes the traces of
    // floating-point sums.
    this.setOffset(Math.round((this.heardAt - REACTION_SECONDS - start) * 10) / 10);
    this.adjust();
  }

  private async tryAnother(): Promise<void> {
    const { online } = this.player.tracks;
    // One request at a time: the button stays selectable while it says that a download is running.
    if (!online || this.busy) return;
    this.busy = true;
    this.render();
    try {
      // The new subtitle hasn't been moved by the viewer, so the former one's starting point must
      // not be reported for it. If none was applied, the starting point is kept.
      if (await online.tryAnother()) this.movedFrom = null;
    } finally {
      // Also reached when the request fails; otherwise the button would stay busy for good.
      this.busy = false;
      this.render();
    }
  }

  private buttons(): ButtonId[] {
    const { tracks } = this.player;
    // The order matters: rows are drawn from this list and chosen by their index in it. Reset is
    // always present, so the list is never empty.
    const buttons: ButtonId[] = tracks.activeSubtitleCues.length > 0 ? ['line'] : [];
    if (tracks.online?.canTryAnother()) buttons.push('another');
    return [...buttons, 'reset'];
  }

  private click(target: Element): void {
    // The step buttons aren't rows, so they are looked for first; a press on one moves the lines
    // and leaves the focus where it is.
    const step = target.closest('[data-timing-step]')?.getAttribute('data-timing-step');
    if (step) this.step(step === '-1' ? -1 : 1);
    else this.choose(rowAt(target, ROW));
  }

  private render(): void {
    if (!this.element || !this.isVisible) return;
    // The methods are taken from the object unbound, so they need call(this) below to reach the
    // player and the focus.
    const content = { adjust: this.adjustMarkup, listen: listenMarkup, pick: this.pickMarkup }[this.mode];
    morph(this.element, html`${closeBoxButton()}${content.call(this)}`);
  }

  private adjustMarkup(): SafeMarkup {
    const labels: Readonly<Record<ButtonId, string>> = {
      line: translate('subtitle.syncToLine'),
      another: translate(this.busy ? 'subtitle.downloading' : 'subtitle.tryAnother'),
      reset: translate('subtitle.reset'),
    };
    return html`<h2 class="panel-title">${translate('player.subtitleSync')}</h2>
      <p class="timing-offset">
        <button type="button" tabindex="-1" data-timing-step="-1" aria-label="-${STEP} s">‹</button>
        <output>${this.player.tracks.subtitleOffsetState().label}</output>
        <button type="button" tabindex="-1" data-timing-step="1" aria-label="+${STEP} s">›</button>
      </p>
      <p class="timing-guide">${translate('subtitle.syncEarly')}</p>
      <p class="timing-guide">${translate('subtitle.syncLate')}</p>
      ${this.rows(this.buttons().map((id) => labels[id]))}
      <p class="timing-hint">${translate('subtitle.syncHint')}</p>`;
  }

  private pickMarkup(): SafeMarkup {
    const lines = this.choices.map(({ text }) => cleanCueText(text));
    return html`<h2 class="panel-title">${translate('subtitle.syncPick')}</h2>
      ${lines.length > 0 ? this.rows(lines) : html`<p class="timing-guide">${translate('subtitle.syncNoLines')}</p>`}
      <p class="timing-hint">${translate('subtitle.syncBackHint')}</p>`;
  }

  private rows(labels: readonly string[]): SafeMarkup {
    // The key names the mode, so the buttons and the lines to pick are told apart as two lists.
    // The direction is set to auto because a line may be in a language written from right to left.
    return html`<div class="timing-rows" data-key="rows:${this.mode}">${labels.map(
      (label, index) => html`<button type="button" tabindex="-1" data-focusable data-timing-row="${index}"
        class="panel-row ${index === this.focus ? 'focused' : ''}"><span class="panel-label" dir="auto">${label}</span></button>`,
    )}</div>`;
  }
}

/** One line without markup, short enough for the list. */
export function cleanCueText(text: string): string {
  // Markup is removed before names are turned into letters: "&lt;3" becomes "<3" only afterwards
  // and can't be mistaken for a tag. The pattern admits just the four names in ENTITIES, so the
  // lookup always finds a letter. Rows left empty are dropped before the rest are joined with a
  // slash.
  const line = text
    .replace(/<[^<>]*>|\{[^{}]*\}/g, '')
    .replace(/&(lt|gt|amp|nbsp);/g, (_entity, name: string) => ENTITIES[name]!)
    .split('\n')
    .map((row) => row.trim())
    .filter(Boolean)
    .join(' / ');
  // 70 characters stay whole, while 71 become 68 and the ellipsis, 69 in all.
  return line.length > MAX_LINE_LENGTH ? `${line.slice(0, MAX_LINE_LENGTH - 2)}…` : line;
}

function listenMarkup(): SafeMarkup {
  return html`<h2 class="panel-title">${translate('subtitle.syncToLine')}</h2>
    <p class="timing-prompt">${translate('subtitle.syncListen')}</p>
    <p class="timing-hint">${translate('subtitle.syncBackHint')}</p>`;
}
