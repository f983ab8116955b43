/** The list of a series' episodes beside the picture. */

import { translate } from '../../../i18n/translate';
import { splitTitleParts } from '../../../services/catalog/episode-names';
import type { VodPlayback } from '../../../services/catalog/vod-playback';
import { clamp } from '../../../services/clamp';
import { closeBoxButton } from '../../toolkit/close-box';
import { query } from '../../toolkit/elements';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { revealFocusedRow, rowAt } from '../panel-rows';
import { SlidePanel } from '../slide-panel';

/**
 * The panel only reports what the viewer wants. It doesn't close itself on either call; that is
 * left to the owner, through hide().
 */
export interface EpisodePanelCallbacks {
  onPlay(episode: VodPlayback): void;
  onClose(): void;
}

/**
 * Ties a row to its place in the episodes. render() writes the same name out in its markup, so the
 * two have to change together.
 */
const ROW = 'data-episode-index';

/**
 * The list is drawn once per show(). After that only the focus class moves from row to row, and
 * keys, clicks and hovering all work with the index of an episode.
 */
export class EpisodePanel {
  private readonly element = document.createElement('div');
  private readonly panel = new SlidePanel(() => this.element);
  private episodes: readonly VodPlayback[] = [];
  private playingId = '';
  private focusIdx = 0;

  constructor(
    container: HTMLElement,
    private readonly callbacks: EpisodePanelCallbacks,
  ) {
    this.element.className = 'episode-panel hidden';
    // Listens on the panel rather than on each row, so a new drawing needs no new listeners.
    // play() ignores an index without an episode.
    this.element.addEventListener('click', ({ target }) => this.play(rowAt(target, ROW)));
    this.element.addEventListener('nav:hover', ({ target }) => {
      const index = rowAt(target, ROW);
      // Hovering moves the focus without scrolling, unlike the keys, so the list doesn't slip away
      // under the pointer.
      if (index >= 0) this.focus(index);
    });
    container.append(this.element);
  }

  get visible(): boolean {
    return this.panel.isOpen;
  }

  show(episodes: readonly VodPlayback[], playingItemId: string): void {
    this.episodes = episodes;
    this.playingId = playingItemId;
    const playing = episodes.findIndex(({ itemId }) => itemId === playingItemId);
    // An item that isn't in the list gives -1, and the focus then begins on the first row.
    this.focusIdx = Math.max(0, playing);
    // The rows must be drawn before the focused one can be scrolled into view. The slide isn't
    // waited for.
    this.render();
    void this.panel.slideIn();
    revealFocusedRow(this.element);
  }

  hide(): void {
    if (this.visible) void this.panel.slideOut();
  }

  handleAction(action: KeyAction): void {
    switch (action) {
      case 'up':
        this.moveFocus(-1);
        break;
      case 'down':
        this.moveFocus(1);
        break;
      case 'select':
        this.play(this.focusIdx);
        break;
      case 'back':
      case 'left':
      case 'right':
        this.callbacks.onClose();
        break;
    }
  }

  private play(index: number): void {
    const episode = this.episodes[index];
    if (episode) this.callbacks.onPlay(episode);
  }

  private moveFocus(delta: number): void {
    // The focus stops at both ends and doesn't wrap: with four episodes, 'down' on index 3 gives 3
    // again.
    this.focus(clamp(this.focusIdx + delta, 0, this.episodes.length - 1));
    revealFocusedRow(this.element);
  }

  /** Without a new drawing: a daily series has thousands of episodes. */
  private focus(index: number): void {
    // The class is taken off before it is put on, so a move to the same row leaves it focused. The
    // index changes in between, because the first line needs the old one.
    this.row(this.focusIdx)?.classList.remove('focused');
    this.focusIdx = index;
    this.row(index)?.classList.add('focused');
  }

  private row(index: number): HTMLElement | null {
    return query(`[${ROW}="${index}"]`, this.element);
  }

  /**
   * Each episode yields a pair, a header or null and its button. The headers carry no index, so
   * neither keys nor hovering can stop on them.
   */
  private render(): void {
    const rows = this.episodes.map((episode, index) => [
      this.seasonHeader(index),
      html`<button type="button" tabindex="-1" data-key="ep:${episode.itemId}" data-focusable data-episode-index="${index}"
        class="panel-row panel-episode ${index === this.focusIdx ? 'focused' : ''} ${
          episode.itemId === this.playingId ? 'playing' : ''
        }"><span class="panel-label" dir="auto">${episodeListTitle(episode)}</span></button>`,
    ]);
    morph(
      this.element,
      html`${closeBoxButton()}
        <h2 class="panel-title">${translate('player.buttonEpisodes')}</h2>
        <div class="panel-rows">${rows}</div>`,
    );
  }

  /** Stands where a season begins. */
  private seasonHeader(index: number): SafeMarkup | null {
    // Compares with the episode before, so seasons 1, 1, 2 get headers at the first and third
    // place. The list has to come sorted: 1, 2, 1 would show the first season twice. Before index
    // 0 there is nothing, which counts as a different season.
    const season = this.episodes[index]?.searchMeta?.season;
    if (season === undefined || season === this.episodes[index - 1]?.searchMeta?.season) return null;
    return html`<h3 class="panel-section" data-key="season:${season}">${translate('catalog.season', {
      number: season,
    })}</h3>`;
  }
}

/** Without the series' name, which is the same for all. */
function episodeListTitle({ title }: VodPlayback): string {
  // 'Harbour · S1 · one' becomes 'S1 · one'. A title of a single part is shown whole, as nothing
  // would be left of it.
  const parts = splitTitleParts(title);
  return parts.length > 1 ? parts.slice(1).join(' · ') : title;
}
