import { wait } from './waiting';

/** How long to leave alone what has failed: longer each time, but not past the moment the device is online again. */
export class RetryPause {
  private ms = 0;

  constructor(
    private readonly firstMs = 30_000,
    private readonly longestMs = 15 * 60_000,
  ) {}

  /** Ends early with the signal, too. */
  async wait(signal: AbortSignal): Promise<void> {
    this.ms = Math.min(this.ms * 2 || this.firstMs, this.longestMs);
    const online = new AbortController();
    const end = () => online.abort();
    addEventListener('online', end);
    await wait(this.ms, AbortSignal.any([signal, online.signal])).catch(() => {});
    removeEventListener('online', end);
  }
}
