/** Sends the player to where the viewer wants to be: one seek at a time, and of those asked for meanwhile the last. */

import { createLogger, elapsedSince } from '../../services/log/logger';
import { errorText, type GuardedPlayer } from './avplay-player';

export interface SeekHandlers {
  onArrived(seconds: number): void;
  /** The player is free for the seek that waits. */
  onFree(): void;
  onFailed(message: string): void;
}

const FIRST_POSITION_MS = 1000;
const RETRY_AFTER_MS = 1000;

const log = createLogger('Player');

export class SeekQueue {
  private waiting: number | null = null;
  private inFlight: { readonly seconds: number; readonly ms: number; readonly startedAt: number } | null =
    null;
  private hasRetried = false;
  private retryTimer: ReturnType<typeof setTimeout> | null = null;

  constructor(
    private readonly player: GuardedPlayer,
    private readonly handlers: SeekHandlers,
  ) {}

  /** Where the viewer will be; null when no seek is on its way. */
  get target(): number | null {
    return this.waiting ?? this.inFlight?.seconds ?? null;
  }

  get isWaiting(): boolean {
    return this.waiting !== null;
  }

  get isBusy(): boolean {
    return this.inFlight !== null || this.retryTimer !== null;
  }

  ask(seconds: number): void {
    this.waiting = seconds;
    this.hasRetried = false;
  }

  /** Only while nothing else keeps the player busy. */
  start(): void {
    if (this.waiting === null) return;
    const seconds = this.waiting;
    const ms = Math.max(FIRST_POSITION_MS, Math.round(seconds * 1000));
    const flight = { seconds, ms, startedAt: performance.now() };
    this.waiting = null;
    this.inFlight = flight;
    log.info('avplay seekTo', `ms=${ms}`, this.player.describe());
    const land = (next: () => void) => {
      if (this.inFlight !== flight) return; // given up meanwhile
      this.inFlight = null;
      next();
    };
    const onFailed = (error: unknown) => land(() => this.onFailed(flight, errorText(error)));
    try {
      this.player.api.seekTo(ms, () => land(() => this.onDone(flight)), onFailed);
    } catch (error) {
      onFailed(error);
    }
  }

  clear(): void {
    this.waiting = null;
    this.inFlight = null;
    if (this.retryTimer !== null) clearTimeout(this.retryTimer);
    this.retryTimer = null;
  }

  private onDone({ seconds, ms, startedAt }: { seconds: number; ms: number; startedAt: number }): void {
    const next = this.waiting === null ? [] : [`next=${this.waiting.toFixed(1)}`];
    log.info('avplay seekTo done', `ms=${ms}`, elapsedSince(startedAt), ...next);
    this.handlers.onArrived(seconds);
  }

  /** The player refuses now and then, mostly right after another seek: it is asked once more. */
  private onFailed(
    { seconds, ms, startedAt }: { seconds: number; ms: number; startedAt: number },
    reason: string,
  ): void {
    const retried = `retried=${this.hasRetried}`;
    log.warn('avplay seekTo failed', `ms=${ms}`, reason, elapsedSince(startedAt), retried);
    if (this.waiting !== null) this.handlers.onFree();
    else if (this.hasRetried) {
      this.handlers.onFailed(reason.includes('SEEK') ? reason : `PLAYER_ERROR_SEEK_FAILED ${reason}`);
    } else {
      this.waiting = seconds;
      this.hasRetried = true;
      this.retryTimer = setTimeout(() => {
        this.retryTimer = null;
        this.handlers.onFree();
      }, RETRY_AFTER_MS);
    }
  }
}
