/** Stand-in until the overlays' own file is there: it shows the player's messages and the channel's name. */

import type { KeyAction } from '../toolkit/key-action';
import type { OsdButtonId, OsdSnapshot } from './player-types';

/**
 * Shows one line of text in the container's `#player-osd` element and hides it after seven
 * seconds. `show()` takes the text from the snapshot, `updateMessage()` from its caller, and both
 * end in `resetTimer()`, so each call starts the time anew. The methods for buttons and pointer
 * answer false or null, which leaves the key to the caller.
 */
export interface OsdCallbacks {
  getSnapshot(): OsdSnapshot;
  canAutoReveal(): boolean;
  canSeek(): boolean;
  onSeekFraction(fraction: number): void;
  onPauseToggle(): void;
  onGoLive(): void;
  onResync(): void;
  onPlayNext(): void;
  onCancelNext(): void;
  onButton(id: OsdButtonId): void;
  onVolumeStep(direction: 1 | -1): void;
  onVolumeLevel(level: number): void;
  onMuteToggle(): void;
}

export class PlayerOsd {
  private visible = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly container: HTMLElement,
    private readonly callbacks: OsdCallbacks,
  ) {}

  isVisible(): boolean {
    return this.visible;
  }

  show(): void {
    this.setVisible(true);
    this.render();
    this.resetTimer();
  }

  hide(): void {
    clearTimeout(this.timer);
    this.setVisible(false);
  }

  toggle(): void {
    if (this.visible) this.hide();
    else this.show();
  }

  resetTimer(): void {
    clearTimeout(this.timer);
    // The old timer is already cleared here, so what is shown during a pause stays until `hide()`
    // is called. A snapshot without playback counts as running.
    if (this.callbacks.getSnapshot().playback?.paused) return;
    this.timer = setTimeout(() => this.hide(), 7000);
  }

  render(): void {
    const { vodTitle, channelName } = this.callbacks.getSnapshot();
    // A film's title goes before the channel's name; the name is used only when the title is null
    // or undefined.
    this.write(vodTitle ?? channelName);
  }

  refreshProgress(): void {}

  updateMessage(text: string): void {
    this.setVisible(true);
    this.write(text);
    this.resetTimer();
  }

  handleButtons(_action: KeyAction): boolean {
    return false;
  }

  buttonsFocused(): boolean {
    return false;
  }

  seekAtPointer(_x: number | null, _y: number | null): boolean {
    return false;
  }

  pointerPosition(): { x: number | null; y: number | null } {
    return { x: null, y: null };
  }

  clearPointer(): void {}
  clearFailedIcons(): void {}

  private setVisible(visible: boolean): void {
    this.visible = visible;
    this.element?.classList.toggle('hidden', !visible);
  }

  private write(text: string): void {
    if (this.element) this.element.textContent = text;
  }

  private get element(): HTMLElement | null {
    // Looked up at each use. While the container lacks the element, nothing is drawn, but
    // `visible` still changes.
    return this.container.querySelector('#player-osd');
  }
}
