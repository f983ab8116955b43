/** Two timers over the one media element: a stream that never starts, and a picture that froze. */

export interface StartupProbe {
  readyState: number;
  networkState: number;
}

/** "unsupported": the element found no usable source; "timeout": no picture before the deadline. */
export type StartupFailure = 'unsupported' | 'timeout';

export interface StartupWatchdogOptions {
  probe: () => StartupProbe;
  /** After a timeout, true grants as much time again. */
  onFailure: (reason: StartupFailure, probe: StartupProbe, elapsedMs: number) => boolean;
  pollMs: number;
  timeoutMs: number;
}

export interface StallProbe extends StartupProbe {
  /** A load has begun and shows no picture yet, which has a time limit of its own, or the stream is given up. */
  starting: boolean;
  currentTime: number;
  paused: boolean;
  seeking: boolean;
}

export interface StallReport {
  probe: StallProbe;
  frozenMs: number;
  /** Reloads asked for since the picture last moved, this one included. */
  reloadCount: number;
  maxReloads: number;
}

export interface StallWatchdogOptions {
  probe: () => StallProbe;
  onReload: (report: StallReport) => void;
  onEscalate: (report: StallReport) => void;
  pollMs: number;
  /** Polls in a row without progress that count as a frozen picture, and with progress as a steady one. */
  freezeTicks: number;
  maxReloads: number;
}

/** Reports a load that shows no first picture, and then stops unless it is to go on waiting. */
export class StartupWatchdog {
  private timer: ReturnType<typeof setInterval> | null = null;
  private elapsedMs = 0;
  private deadlineMs = 0;

  constructor(private readonly options: StartupWatchdogOptions) {}

  start(): void {
    this.stop();
    this.deadlineMs = this.options.timeoutMs;
    this.timer = setInterval(() => this.tick(), this.options.pollMs);
  }

  /** Grants a running start at least `ms` more from now. */
  extend(ms: number): void {
    if (this.timer !== null) this.deadlineMs = Math.max(this.deadlineMs, this.elapsedMs + ms);
  }

  stop(): void {
    if (this.timer !== null) clearInterval(this.timer);
    this.timer = null;
    this.elapsedMs = 0;
  }

  private tick(): void {
    const probe = this.options.probe();
    this.elapsedMs += this.options.pollMs;
    if (probe.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) this.stop();
    else if (probe.networkState === HTMLMediaElement.NETWORK_NO_SOURCE) this.report('unsupported', probe);
    else if (this.elapsedMs >= this.deadlineMs) this.report('timeout', probe);
  }

  private report(reason: StartupFailure, probe: StartupProbe): void {
    const elapsedMs = this.elapsedMs;
    this.stop(); // before the report: its handler may start the next load
    if (!this.options.onFailure(reason, probe, elapsedMs)) return;
    this.start();
    this.elapsedMs = elapsedMs;
    this.deadlineMs += elapsedMs;
  }
}

/** Asks for a reload when playback stops moving, a few times, then gives up on the stream. */
export class StallWatchdog {
  private timer: ReturnType<typeof setInterval> | null = null;
  private lastTime = -1;
  private frozenTicks = 0;
  private steadyTicks = 0;
  private reloadCount = 0;

  constructor(private readonly options: StallWatchdogOptions) {}

  /** Goes on with its counts when it runs already. */
  start(): void {
    if (this.timer !== null) return;
    this.lastTime = -1;
    this.reloadCount = 0;
    this.timer = setInterval(() => this.tick(), this.options.pollMs);
  }

  stop(): void {
    if (this.timer !== null) clearInterval(this.timer);
    this.timer = null;
    this.frozenTicks = 0;
  }

  /** Data comes, however slowly: the picture waits for it and isn't frozen. */
  noteData(): void {
    this.frozenTicks = 0;
  }

  private tick(): void {
    const probe = this.options.probe();
    const moved = probe.currentTime > this.lastTime;
    this.lastTime = probe.currentTime;
    if (probe.starting || probe.paused || probe.seeking) {
      this.frozenTicks = 0;
    } else if (moved) {
      this.frozenTicks = 0;
      // A playlist that stands still plays its last seconds after each reload.
      if (++this.steadyTicks > this.options.freezeTicks) this.reloadCount = 0;
    } else if (++this.frozenTicks >= this.options.freezeTicks) {
      this.reportFreeze(probe);
    }
  }

  private reportFreeze(probe: StallProbe): void {
    const { freezeTicks, pollMs, maxReloads, onReload, onEscalate } = this.options;
    this.frozenTicks = 0;
    this.steadyTicks = 0;
    const exhausted = this.reloadCount >= maxReloads;
    if (exhausted) this.stop();
    else this.reloadCount++;
    const report = { probe, frozenMs: freezeTicks * pollMs, reloadCount: this.reloadCount, maxReloads };
    if (exhausted) onEscalate(report);
    else onReload(report);
  }
}
