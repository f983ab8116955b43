/** Where the film is. The player doesn't say so by itself: it is asked while the film moves. */

import type { AvplayPlayer } from './avplay-player';

const PERIOD_MS = 250;

export class FilmClock {
  seconds = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(
    private readonly api: AvplayPlayer,
    private readonly onTick: () => void,
  ) {}

  start(): void {
    this.stop();
    this.timer = setInterval(this.onTick, PERIOD_MS);
  }

  stop(): void {
    clearInterval(this.timer);
  }

  read(): void {
    try {
      const ms = this.api.getCurrentTime();
      if (ms >= 0) this.seconds = ms / 1000;
    } catch {
      // the next one will do
    }
  }
}
