/**
 * The bar of facts and controls over the full-screen picture. It keeps no playback state: each drawing starts
 * from a fresh snapshot, and what the viewer wants goes back through the callbacks.
 */

import { CONFIG } from '../../../config/config';
import { onMinute } from '../../../services/timing/minutes';
import { hideElement, query, showElement } from '../../toolkit/elements';
import { FrameDrawing } from '../../toolkit/frame-drawing';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { QuietTimer } from '../quiet-timer';
import type { OsdButtonId } from './osd-buttons';
import { messageMarkup, type NextChoice, osdMarkup } from './osd-markup';
import { OsdPointer } from './osd-pointer';
import { moveParts, placeScrubPicture, playheadOf, showSeekDrag } from './osd-progress';
import type { OsdSnapshot } from './osd-snapshot';

/**
 * What the display needs from the player. The snapshot is asked for anew by each drawing, key and
 * timer check, so it has to give the state of that moment.
 */
export interface OsdCallbacks {
  getSnapshot(): OsdSnapshot;
  /** The next snapshot is another one. */
  onChange(listener: () => void): void;
  /**
   * Has two uses: while false, a moving pointer doesn't bring up a hidden display, and a shown one
   * counts as in use and doesn't hide.
   */
  canAutoReveal(): boolean;
  canSeek(): boolean;
  onSeekFraction(fraction: number): void;
  onPauseToggle(): void;
  onGoLive(): void;
  onResync(): void;
  onPlayNext(): void;
  onCancelNext(): void;
  /**
   * Also called for a click on the edge tab, with the panel's name as the id. The volume button
   * isn't reported here, as press() handles it itself.
   */
  onButton(id: OsdButtonId): void;
  onVolumeStep(direction: 1 | -1): void;
  /**
   * A fraction of the volume track, 0.25 at a quarter of its width.
   */
  onVolumeLevel(level: number): void;
  onMuteToggle(): void;
}

/**
 * Own state is limited to what the player can't know: whether the display is shown, which button
 * has the focus, whether the volume is being adjusted, the choice before the next film and the
 * pictures that failed. Keys arrive through handleButtons, the pointer through OsdPointer; both
 * call back to the player first and draw afterwards, so the drawing shows the result.
 */
export class PlayerOsd {
  private visible = false;
  private readonly quietTimer = new QuietTimer(CONFIG.PLAYER.OSD_TIMEOUT, {
    // Both are asked of the present state, so a pause that came without a call of resetTimer still
    // keeps the display.
    isInUse: () => !this.callbacks.canAutoReveal() || this.isPaused(),
    onQuiet: () => this.hide(),
  });
  /** The focused button; null while the keys go to the player. */
  private buttonIndex: number | null = null;
  /**
   * While true, left and right change the volume instead of moving the focus.
   */
  private adjustingVolume = false;
  private nextChoice: NextChoice = 'play';
  /**
   * The addresses as written in the src attribute; the markup leaves out pictures found here.
   */
  private readonly failedIcons = new Set<string>();
  private readonly drawing = new FrameDrawing(() => {
    // A requested drawing must neither work on a hidden display nor replace a message that the
    // player has put there.
    if (this.visible && !this.find('.osd-message')) this.render();
  });
  private readonly edgeTab = createEdgeTab();
  private readonly pointer: OsdPointer;

  constructor(
    private readonly container: HTMLElement,
    private readonly callbacks: OsdCallbacks,
  ) {
    container.setAttribute('data-self-activate', ''); // its clicks are answered here
    // Stands beside the display element, not in it, so that drawing the display doesn't remove it.
    // It therefore has to be shown and hidden separately.
    container.append(this.edgeTab);
    callbacks.onChange(() => this.drawing.request());
    onMinute(() => this.drawing.request()); // a paused player keeps the display for long
    // Error events of images don't bubble; only the capture phase brings them to the container.
    container.addEventListener('error', ({ target }) => this.noteFailedIcon(target), true);
    this.pointer = new OsdPointer({
      container,
      isVisible: () => this.visible,
      isAdjustingVolume: () => this.adjustingVolume,
      canSeek: callbacks.canSeek,
      onMove: () => {
        if (this.visible) {
          // Done before the timer starts anew; a hidden display comes up instead, if it may.
          this.leaveFocusToPointer();
          this.resetTimer();
        } else if (callbacks.canAutoReveal()) this.show();
      },
      onClick: (x, y) => this.onPointerRelease(x, y),
      onClickElsewhere: () => this.endVolume(),
      onSeekDrag: (fraction) => {
        // Only draws the place under the pointer. Playback moves when onSeek is called.
        if (this.element) showSeekDrag(this.element, callbacks.getSnapshot(), fraction);
      },
      onSeek: callbacks.onSeekFraction,
      onVolume: (level) => {
        callbacks.onVolumeLevel(level);
        this.redraw();
      },
      onWheel: (direction) => {
        callbacks.onVolumeStep(direction);
        this.redraw();
      },
      onDragEnd: () => this.resetTimer(),
    });
  }

  isVisible(): boolean {
    return this.visible;
  }

  show(): void {
    // Has to come before the drawing, because the edge tab appears only if the display already
    // counts as visible.
    this.setVisible(true);
    this.render();
    this.resetTimer();
  }

  hide(): void {
    this.setVisible(false);
    // Without this the next keys would still go to a button that can't be seen.
    this.buttonIndex = null;
    this.adjustingVolume = false;
    this.updateEdgeTab(null);
    this.quietTimer.stop();
  }

  toggle(): void {
    if (this.visible) this.hide();
    else this.show();
  }

  /** Starts the quiet time anew after which the display hides. A paused player keeps it. */
  resetTimer(): void {
    // Stopped rather than left to run out: nothing is to be hidden while paused, and the next call
    // after playback resumes starts the full time.
    if (this.isPaused()) this.quietTimer.stop();
    else this.quietTimer.restart();
  }

  /** So is a stream that has failed: the word about it stays. */
  private isPaused(): boolean {
    // Without a video element playback is null, which doesn't count as paused.
    return this.callbacks.getSnapshot().playback?.paused === true;
  }

  render(): void {
    const { element } = this;
    if (!element) return;
    const snapshot = this.callbacks.getSnapshot();
    // Each new countdown thus begins with "play" chosen, even if the last one ended on "cancel".
    if (snapshot.upNextSeconds === 0) this.nextChoice = 'play';
    const { buttonIndex, adjustingVolume, failedIcons, nextChoice } = this;
    morph(element, osdMarkup(snapshot, { buttonIndex, adjustingVolume, failedIcons, nextChoice }));
    this.updateEdgeTab(snapshot.edgePanel);
    // While the seek bar is held, the place under the pointer wins over the playback position, or
    // the bar would jump back at each drawing. The test is for null because 0, the very start, is
    // a valid place.
    const held = this.pointer.seekDrag;
    if (held !== null) showSeekDrag(element, snapshot, held);
    else placeScrubPicture(element, playheadOf(snapshot)?.fraction ?? 0);
  }

  /** Moves what moves while something plays, without a new drawing. */
  refreshProgress(): void {
    const { element } = this;
    if (!element || !this.visible || this.pointer.seekDrag !== null) return;
    if (this.find('.osd-message')) return; // a message has no moving parts, and isn't to be drawn over
    const snapshot = this.callbacks.getSnapshot();
    // When the parts can't be moved in place, a full drawing makes up for it. Without playback
    // there is nothing to move.
    if (snapshot.playback && !moveParts(element, snapshot)) this.render();
  }

  private setVisible(visible: boolean): void {
    this.visible = visible;
    if (visible) showElement(this.element);
    else hideElement(this.element);
    // The buffering ring makes room. A style that looked for the display itself would slow down every other view.
    document.documentElement.classList.toggle('osd-shown', visible);
  }

  /** Shows one line of the player's in place of everything else. */
  updateMessage(text: string): void {
    // The text stays until render() is called directly, as by show() or a handled key; progress
    // updates and requested drawings pass over it.
    if (this.element) morph(this.element, messageMarkup(text));
    this.setVisible(true);
    this.resetTimer();
  }

  /** Keys of the button row, or of the choices before the next film; true when the key was used. */
  handleButtons(action: KeyAction): boolean {
    const { buttons, upNextSeconds } = this.callbacks.getSnapshot();
    // The countdown comes before the button row: while it runs, keys that it doesn't use are
    // returned as unused and never reach the row.
    if (upNextSeconds > 0) return this.handleNextKey(action);
    if (this.buttonIndex === null) {
      // Down is the only way into the row by key, and it works from a hidden display too, which it
      // brings up.
      if (action !== 'down' || buttons.length === 0) return false;
      this.buttonIndex = 0;
      this.show();
      return true;
    }
    if (buttons.length === 0) {
      this.buttonIndex = null;
      return false;
    }
    // The row may have become shorter since the last key: with the focus at index 4 and three
    // buttons left, it goes to 2.
    this.buttonIndex = Math.min(this.buttonIndex, buttons.length - 1);
    return this.adjustingVolume
      ? this.handleVolumeKey(action)
      : this.handleRowKey(action, this.buttonIndex, buttons.length, buttons[this.buttonIndex]!.id);
  }

  buttonsFocused(): boolean {
    return this.visible && this.buttonIndex !== null;
  }

  press(id: OsdButtonId): void {
    if (id === 'volume') this.adjustingVolume = true;
    else this.callbacks.onButton(id);
    // Asked after the callback, which may have hidden the display; drawing would then start the
    // quiet time again for nothing.
    if (this.visible) this.redraw();
  }

  /** True when the point lies on the seek bar and playback went there. */
  seekAtPointer(x: number | null, y: number | null): boolean {
    if (x === null || y === null || !this.callbacks.canSeek()) return false;
    const fraction = this.pointer.seekFractionAt(x, y);
    // Compared with null, since 0 is the start of the bar and a place to seek to.
    if (fraction === null) return false;
    this.callbacks.onSeekFraction(fraction);
    return true;
  }

  pointerPosition(): { x: number | null; y: number | null } {
    return this.pointer.position;
  }

  clearPointer(): void {
    this.pointer.forget();
  }

  /** A new playback may have better luck with its pictures. */
  clearFailedIcons(): void {
    this.failedIcons.clear();
  }

  private handleNextKey(action: KeyAction): boolean {
    switch (action) {
      case 'left':
      case 'right':
        // Each direction stands for one choice, so pressing right twice stays on "cancel".
        this.nextChoice = action === 'left' ? 'play' : 'cancel';
        this.render();
        return true;
      case 'select':
        if (this.nextChoice === 'play') this.callbacks.onPlayNext();
        else this.callbacks.onCancelNext();
        return true;
      default:
        return false;
    }
  }

  private handleVolumeKey(action: KeyAction): boolean {
    switch (action) {
      case 'left':
        this.callbacks.onVolumeStep(-1);
        break;
      case 'right':
        this.callbacks.onVolumeStep(1);
        break;
      // These only end the adjusting. Back doesn't hide the display yet, and up doesn't leave the
      // row; that takes a second press.
      case 'select':
      case 'back':
      case 'up':
      case 'down':
        this.adjustingVolume = false;
        break;
      default:
        return false;
    }
    this.redraw();
    return true;
  }

  private handleRowKey(action: KeyAction, index: number, count: number, id: OsdButtonId): boolean {
    switch (action) {
      case 'left':
        // The row doesn't wrap around: at index 0 left stays at 0, and with three buttons right
        // stays at 2.
        this.buttonIndex = Math.max(0, index - 1);
        break;
      case 'right':
        this.buttonIndex = Math.min(count - 1, index + 1);
        break;
      case 'up':
        this.buttonIndex = null;
        break;
      // Changes no focus but is used up here, and the redraw below starts the quiet time anew.
      case 'down':
        break;
      case 'select':
        // press() draws by itself, so the redraw below is skipped.
        this.press(id);
        return true;
      case 'back':
        if (this.callbacks.getSnapshot().message) return false; // no picture is behind it
        this.hide();
        return true;
      default:
        return false;
    }
    this.redraw();
    return true;
  }

  /**
   * Goes from the most specific target to the most general and stops at the first that answers.
   * While the next film counts down, its two buttons are the only targets.
   */
  private onPointerRelease(x: number, y: number): void {
    const { callbacks, pointer } = this;
    const { upNextSeconds, edgePanel } = callbacks.getSnapshot();
    if (!this.visible) return;
    if (upNextSeconds > 0) {
      if (pointer.find('[data-next-play]', x, y)) callbacks.onPlayNext();
      else if (pointer.find('[data-next-cancel]', x, y)) callbacks.onCancelNext();
      return;
    }
    if (edgePanel && pointer.find('.osd-edge-tab', x, y)) {
      callbacks.onButton(edgePanel);
      return;
    }
    if (pointer.find('[data-volume-track]', x, y)) return; // its drag has set the level
    if (pointer.find('[data-volume-mute]', x, y)) {
      callbacks.onMuteToggle();
      this.redraw();
      return;
    }
    const id = pointer.find('[data-osd-button]', x, y)?.getAttribute('data-osd-button');
    // Noted before endVolume() clears it. Otherwise a click on the volume button would end the
    // adjusting and start it again at once.
    const wasAdjusting = this.adjustingVolume;
    this.endVolume();
    if (wasAdjusting && id === 'volume') return;
    if (id) this.pressWithPointer(id);
    else this.clickControl(x, y);
  }

  /** A click has given a button the focus; the control that the pointer is on now is the only one marked. */
  private leaveFocusToPointer(): void {
    // Keys are still meant for the volume while it is being adjusted, wherever the pointer goes.
    if (this.buttonIndex === null || this.adjustingVolume) return;
    const { x, y } = this.pointer.position;
    // An unknown pointer position becomes -1, a point outside the page.
    const control = this.pointer.find('[data-osd-button], .osd-control, .osd-live', x ?? -1, y ?? -1);
    if (!control || control.classList.contains('focused')) return;
    this.buttonIndex = null;
    this.render();
  }

  private pressWithPointer(id: string): void {
    const index = this.callbacks.getSnapshot().buttons.findIndex((button) => button.id === id);
    // The drawn row can be older than this snapshot, so the button clicked may no longer exist.
    if (index < 0) return;
    // Set before the press, whose drawing marks the focused button.
    this.buttonIndex = index;
    this.press(id as OsdButtonId);
  }

  private clickControl(x: number, y: number): void {
    const { callbacks, pointer } = this;
    if (this.seekAtPointer(x, y)) return;
    if (pointer.find('[data-play-pause]', x, y)) callbacks.onPauseToggle();
    else if (pointer.find('[data-golive]', x, y)) callbacks.onGoLive();
    else if (pointer.find('[data-resync]', x, y)) callbacks.onResync();
  }

  private endVolume(): void {
    // With nothing to end, a click elsewhere neither draws nor restarts the quiet time.
    if (!this.adjustingVolume) return;
    this.adjustingVolume = false;
    this.redraw();
  }

  private redraw(): void {
    this.render();
    this.resetTimer();
  }

  private updateEdgeTab(panel: OsdSnapshot['edgePanel']): void {
    if (this.visible && panel) showElement(this.edgeTab);
    else hideElement(this.edgeTab);
  }

  private noteFailedIcon(target: EventTarget | null): void {
    // The listener hears every failed load within the container; other images are none of its
    // business.
    if (!(target instanceof HTMLImageElement) || !target.hasAttribute('data-programme-icon')) return;
    const url = target.getAttribute('src') ?? '';
    // A known address causes no further drawing, so a repeated failure can't set off one drawing
    // after another.
    if (this.failedIcons.has(url)) return;
    this.failedIcons.add(url);
    if (this.visible) this.render();
  }

  private find(selector: string): HTMLElement | null {
    return this.element && query(selector, this.element);
  }

  /**
   * Looked up at each use and null when it isn't in the container, which callers have to allow
   * for.
   */
  private get element(): HTMLElement | null {
    return query('#player-osd', this.container);
  }
}

/**
 * Starts hidden; updateEdgeTab shows it when the display is visible and the snapshot names a
 * panel.
 */
function createEdgeTab(): HTMLElement {
  const tab = document.createElement('div');
  tab.className = 'osd-edge-tab hidden';
  return tab;
}
