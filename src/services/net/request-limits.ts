/** What can end a request early, and what its failure is called then. */

import { FetchTextError } from './fetch-text-error';

/** One request's cancel signal, fed by its caller and by any number of time limits. */
export class RequestLimits {
  private readonly controller = new AbortController();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private timedOut = false;
  private readonly cancel = (): void => this.controller.abort();

  constructor(private readonly caller?: AbortSignal) {
    if (caller?.aborted) this.cancel();
    else caller?.addEventListener('abort', this.cancel, { once: true });
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  /** Starts a time limit, or starts the one of that name again. */
  limit(name: string, ms: number): void {
    clearTimeout(this.timers.get(name));
    const timer = setTimeout(() => {
      this.timedOut = true;
      this.cancel();
    }, ms);
    this.timers.set(name, timer);
  }

  /** The failure to report: the caller's cancellation wins over a time limit, and both over their effects. */
  explain(failure: unknown): unknown {
    if (failure instanceof FetchTextError) return failure;
    if (this.caller?.aborted) return new FetchTextError('aborted', 'Request was cancelled');
    if (this.timedOut) return new FetchTextError('timeout', 'Request timed out');
    return failure;
  }

  /** Lifts the time limits; the caller can still cancel. */
  lift(): void {
    for (const timer of this.timers.values()) clearTimeout(timer);
  }

  end(): void {
    this.lift();
    this.caller?.removeEventListener('abort', this.cancel);
  }
}
