/** Takes something away from the picture once the viewer has left it alone for a while. */

/** The time for panels; the on-screen display has a longer one. */
export const PANEL_QUIET_MS = 5000;

export interface QuietTimerCallbacks {
  /** It is still in use: the time begins anew. */
  isInUse(): boolean;
  onQuiet(): void;
}

export class QuietTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly quietMs: number,
    private readonly callbacks: QuietTimerCallbacks,
  ) {}

  restart(): void {
    this.stop();
    this.timer = setTimeout(() => {
      if (this.callbacks.isInUse()) this.restart();
      else this.callbacks.onQuiet();
    }, this.quietMs);
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
