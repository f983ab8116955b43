/** How long to leave alone what has failed: longer each time, but not past the moment the device is online again. */
export class RetryPause {
  private ms = 0;

  constructor(
    private readonly firstMs = 30_000,
    private readonly longestMs = 15 * 60_000,
  ) {}

  /** Ends early with the signal, too. */
  wait(signal: AbortSignal): Promise<void> {
    this.ms = Math.min(this.ms * 2 || this.firstMs, this.longestMs);
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        removeEventListener('online', end);
        signal.removeEventListener('abort', end);
        resolve();
      };
      const timer = setTimeout(end, signal.aborted ? 0 : this.ms);
      addEventListener('online', end);
      signal.addEventListener('abort', end);
    });
  }
}
