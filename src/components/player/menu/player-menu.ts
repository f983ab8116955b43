/** The menu that slides in from the right over the picture: what to do, picture format, sound, subtitles, volume. */

import { clamp } from '../../../services/clamp';
import { query } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import type { ColourKey, KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { fractionAlong } from '../osd/osd-pointer';
import { revealFocusedRow, rowAt } from '../panel-rows';
import type { PlayerController } from '../player-controller';
import { PANEL_QUIET_MS, QuietTimer } from '../quiet-timer';
import { SlidePanel } from '../slide-panel';
import { type MenuMode, type MenuRow, menuMarkup, menuRows } from './menu-rows';

/**
 * The attribute by which rowAt() leads from an event's target to the index of a row.
 */
const ROW = 'data-menu-row';

export interface PlayerMenuCallbacks {
  /** A colour key's action was chosen. */
  onAction(colour: ColourKey): void;
}

export class PlayerMenu {
  private mode: MenuMode = 'main';
  /** A picker was opened alone: there is no main list to go back to, and it stays until something is chosen. */
  private pickerOnly = false;
  private focusIdx = 0;
  /**
   * The rows as they were last rendered. Keys and clicks are looked up here and not in a fresh
   * list, so what is chosen is what was on the screen.
   */
  private rows: readonly MenuRow[] = [];
  private readonly panel = new SlidePanel(() => query('#player-menu', this.playerView));
  private readonly quietTimer = new QuietTimer(PANEL_QUIET_MS, {
    isInUse: () => this.panel.isUnderPointer,
    onQuiet: () => this.hide(),
  });
  /**
   * Runs after a change of the player. A hidden menu draws nothing, because opening it renders
   * from the player's state anyway.
   */
  private readonly drawing = new FrameDrawing(() => {
    if (this.player.isEpisodePromptVisible)
      this.hide(); // it was about the episode that has ended
    else if (this.visible) this.refreshRows();
  });

  constructor(
    private readonly playerView: HTMLElement,
    private readonly player: PlayerController,
    private readonly callbacks: PlayerMenuCallbacks,
  ) {
    // The listeners sit on the panel's element and find the row from the event's target, so rows
    // can come and go with each render without listeners of their own.
    player.onChange(() => this.drawing.request());
    const { element } = this.panel;
    element?.addEventListener('click', (event) => this.click(event));
    element?.addEventListener('nav:hover', ({ target }) => this.hover(target));
  }

  get visible(): boolean {
    return this.panel.isOpen;
  }

  /** Left and right change the volume now. */
  get adjustingVolume(): boolean {
    // Goes by the rows last rendered, which hide() leaves in place, so it doesn't tell whether the
    // menu is visible.
    return this.rows[this.focusIdx]?.action === '__volume__';
  }

  show(): void {
    // An open picker is not thrown back to the main list by a second call. `pickerOnly` has to be
    // cleared before openMain(), which ends in resetTimer() and reads it there.
    if (this.visible) return;
    this.pickerOnly = false;
    this.reveal();
    this.openMain();
  }

  showAudio(): void {
    // Also works on a menu that is open already: it doesn't slide in again, but its picker now
    // counts as opened alone. The flag must be set before the list opens, or resetTimer() would
    // start the quiet timer.
    this.reveal();
    this.pickerOnly = true;
    this.openAudio();
  }

  showSubtitles(): void {
    this.reveal();
    this.pickerOnly = true;
    this.openSubtitles();
  }

  hide(): void {
    // Mode, rows and focus stay as they are; they are set anew by open(), through which the main
    // list and both pickers pass.
    if (!this.visible) return;
    this.quietTimer.stop();
    void this.panel.slideOut();
  }

  resetTimer(): void {
    if (this.pickerOnly) this.quietTimer.stop();
    else this.quietTimer.restart();
  }

  handleAction(action: KeyAction): void {
    // Before the first render there are no rows and keys do nothing. Going back isn't handled here
    // but in handleBack().
    const row = this.rows[this.focusIdx];
    if (!row) return;
    this.resetTimer();
    switch (action) {
      case 'up':
        // May ask for -1, or below for one past the end; focusRow() clamps both, so the focus
        // stops at the ends and doesn't wrap around.
        this.focusRow(this.focusIdx - 1);
        break;
      case 'down':
        this.focusRow(this.focusIdx + 1);
        break;
      case 'left':
      case 'right':
        // Nothing is rendered here. The new level appears when the player tells of its change and
        // `drawing` refreshes the rows.
        if (this.adjustingVolume) this.player.media.stepVolume(action === 'left' ? -1 : 1);
        break;
      case 'select':
        this.choose(row);
        break;
    }
  }

  /** True when it went from a picker back to the main list; otherwise the menu itself is to be closed. */
  handleBack(): boolean {
    if (this.mode === 'main' || this.pickerOnly) return false;
    this.openMain();
    return true;
  }

  private reveal(): void {
    if (!this.visible) void this.panel.slideIn();
  }

  private openMain(): void {
    this.open('main', () => false);
  }

  private openAudio(): void {
    this.open('audio', ({ isChosen }) => isChosen === true);
  }

  private openSubtitles(): void {
    this.open('subtitles', ({ isChosen }) => isChosen === true); // "Off" is the chosen one without a track
    // The list is shown at once with what is there. By the time the online choices arrive, the
    // viewer may have closed the menu or gone back to the main list, so both are checked before
    // refreshing.
    void this.player.tracks.loadOnlineChoices().then((hasChanged) => {
      if (hasChanged && this.visible && this.mode === 'subtitles') this.refreshRows();
    });
  }

  /** Shows a list with the focus on the row that passes the test, else on the first. */
  private open(mode: MenuMode, isFirstFocus: (row: MenuRow) => boolean): void {
    this.mode = mode;
    // The focus has to be known before rendering, as the markup shows it. With the second of two
    // tracks chosen it becomes 1; without a match findIndex() gives -1, which turns into 0, as it
    // does for the main list.
    this.focusIdx = Math.max(0, menuRows(mode, this.player).findIndex(isFirstFocus));
    this.render();
    this.revealFocused();
    this.resetTimer();
  }

  /** The same row keeps the focus, wherever it stands now. */
  private refreshRows(): void {
    // Must be read before render(), which replaces the rows. If track 0 has the focus in row 1 and
    // another track is put before it, it is found in row 2 and the focus follows. Rows without a
    // track index are matched by their action alone.
    const focused = this.rows[this.focusIdx];
    this.render();
    const place = this.rows.findIndex(
      ({ action, trackIndex }) => action === focused?.action && trackIndex === focused.trackIndex,
    );
    // Renders a second time to move the highlight. If the row is gone, the focus keeps its number,
    // capped by render() at the last row.
    if (place >= 0) this.focusRow(place);
  }

  private choose(row: MenuRow): void {
    // Actions between double underscores are dealt with by the menu itself. The rest fall through
    // to the default, where the menu closes and the caller gets the action.
    switch (row.action) {
      case '__volume__':
        break;
      case '__audio_open__':
        this.openAudio();
        break;
      case '__subs_open__':
        this.openSubtitles();
        break;
      case '__menu_back__':
        this.leavePicker();
        break;
      case '__audio_track__':
        // Compared with undefined because 0 is a valid track index.
        if (row.trackIndex !== undefined) this.player.tracks.selectAudioTrack(row.trackIndex);
        this.leavePicker();
        break;
      case '__subs_track__':
        // True means that the picker goes on with a changed list, as after asking for more
        // subtitles.
        if (row.trackIndex !== undefined && this.player.tracks.selectSubtitleTrack(row.trackIndex))
          this.redraw();
        else this.leavePicker();
        break;
      case '__subs_offset__':
        this.hide();
        this.player.offsetOverlay.open();
        break;
      case '__subs_size__':
        this.player.tracks.cycleSubtitleSize();
        this.redraw();
        break;
      case '__subs_style__':
        this.player.tracks.cycleSubtitleStyle();
        this.redraw();
        break;
      case '__aspect_cycle__':
        this.player.pictureFormat.cycleAspectMode();
        this.redraw();
        break;
      default:
        this.hide();
        this.callbacks.onAction(row.action);
    }
  }

  private leavePicker(): void {
    if (this.pickerOnly) this.hide();
    else this.openMain();
  }

  private redraw(): void {
    // Keeps the focus by its number, unlike refreshRows(), which follows the row.
    this.render();
    this.resetTimer();
  }

  private focusRow(index: number): void {
    this.focusIdx = clamp(index, 0, this.rows.length - 1);
    this.render();
    this.revealFocused();
  }

  private revealFocused(): void {
    const { element } = this.panel;
    if (element) revealFocusedRow(element);
  }

  private click(event: MouseEvent): void {
    // A click beside the rows finds no row and is dropped before it can touch the focus.
    const index = rowAt(event.target, ROW);
    const row = this.rows[index];
    if (!row) return;
    this.focusIdx = index;
    if (row.action !== '__volume__') {
      this.choose(row);
      return;
    }
    const slider = query('.menu-slider', this.playerView)?.getBoundingClientRect();
    const level = slider && fractionAlong(slider, event.clientX);
    // Checks the type and not the truth of the value: 0 is a level like any other, while a missing
    // slider gives undefined.
    if (typeof level === 'number') this.player.media.setVolume(level);
    this.resetTimer();
  }

  private hover(target: EventTarget | null): void {
    const index = rowAt(target, ROW);
    if (index < 0) return;
    this.focusIdx = index;
    // Doesn't call revealFocused(), so the list isn't scrolled away under the pointer.
    this.redraw();
  }

  private render(): void {
    const { mode } = this;
    const { element } = this.panel;
    // Rows are computed from the player each time, so a list can shrink between two renders. With
    // the focus on 7 and two rows left, the next line moves it to 1.
    this.rows = menuRows(mode, this.player);
    this.focusIdx = Math.min(this.focusIdx, this.rows.length - 1);
    if (!element) return;
    const playing = mode === 'main' ? this.player.getCurrentChannel()?.name : undefined;
    morph(element, menuMarkup(mode, this.rows, this.focusIdx, playing ?? null));
  }
}
