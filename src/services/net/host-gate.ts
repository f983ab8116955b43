/** Spaces the requests to each host, and leaves a host alone for a while after it refused. */

import { wait } from '../timing/waiting';
import { FetchTextError } from './bounded-request';

export interface HostGateOptions {
  /** Requests under way at once. */
  readonly concurrency: number;
  /** Least time between the starts of two requests; doubles with every refusal. */
  readonly gapMs: number;
  /** Where the gap stops growing; eight times `gapMs` if not given. */
  readonly maxGapMs?: number;
  /** The first pause after a refusal; doubles with every further one. */
  readonly cooldownMs: number;
  readonly maxCooldownMs: number;
}

/** The host has had enough: either it just refused, or its pause still runs. */
export class ProviderRefusedError extends Error {
  override readonly name = 'ProviderRefusedError';

  constructor(
    readonly status: number,
    /** Until the host may be asked again. */
    readonly retryInMs: number,
  ) {
    super(`Provider refused the request (${status})`);
  }
}

interface HostState {
  active: number;
  nextStart: number;
  gapMs: number;
  /** Refusals since the last success. */
  strikes: number;
  pausedUntil: number;
  lastStatus: number;
  /** Runs that wait for a slot, first come first served. */
  readonly waiters: (() => void)[];
}

const REFUSING_STATUSES: ReadonlySet<number | undefined> = new Set([403, 429]);

export class HostGate {
  private readonly hosts = new Map<string, HostState>();

  constructor(
    private readonly options: HostGateOptions,
    /** Never goes back, as the device's clock does when it is corrected. */
    private readonly now: () => number = () => performance.now(),
  ) {}

  /** Runs a request to a host (its name and port) when its turn comes. */
  async run<T>(host: string, operation: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    const state = this.state(host);
    this.refuseWhilePaused(state);
    await this.acquire(state, signal);
    try {
      this.refuseWhilePaused(state);
      await this.waitForTurn(state, signal);
      this.refuseWhilePaused(state); // another request may have been refused meanwhile
      const result = await operation();
      state.strikes = 0;
      return result;
    } catch (error) {
      throw isRefusal(error) ? this.pause(state, error.status) : error;
    } finally {
      release(state);
    }
  }

  /** Milliseconds until the host may be asked again; 0 when it isn't paused. */
  pausedFor(host: string): number {
    return Math.max(0, (this.hosts.get(host)?.pausedUntil ?? 0) - this.now());
  }

  /** Ends a host's pause: someone asks it for something else than what it refused. */
  resume(host: string): void {
    this.state(host).pausedUntil = 0;
  }

  private state(host: string): HostState {
    const known = this.hosts.get(host);
    if (known) return known;
    const fresh: HostState = {
      active: 0,
      nextStart: 0,
      gapMs: this.options.gapMs,
      strikes: 0,
      pausedUntil: 0,
      lastStatus: 0,
      waiters: [],
    };
    this.hosts.set(host, fresh);
    return fresh;
  }

  private refuseWhilePaused(state: HostState): void {
    const remaining = state.pausedUntil - this.now();
    if (remaining > 0) throw new ProviderRefusedError(state.lastStatus, remaining);
  }

  /** Requests that were refused together count as one. */
  private pause(state: HostState, status: number): ProviderRefusedError {
    const remaining = state.pausedUntil - this.now();
    if (remaining > 0) return new ProviderRefusedError(status, remaining);
    const { gapMs, maxGapMs = gapMs * 8, cooldownMs, maxCooldownMs } = this.options;
    state.strikes += 1;
    state.lastStatus = status;
    state.gapMs = Math.min(state.gapMs * 2, maxGapMs);
    const pause = Math.min(cooldownMs * 2 ** (state.strikes - 1), maxCooldownMs);
    state.pausedUntil = this.now() + pause;
    return new ProviderRefusedError(status, pause);
  }

  /** A run that is cancelled before its turn gives the turn back: otherwise quick changes of mind add up. */
  private async waitForTurn(state: HostState, signal?: AbortSignal): Promise<void> {
    const now = this.now();
    const start = Math.max(now, state.nextStart);
    const next = start + state.gapMs;
    state.nextStart = next;
    if (start === now) return;
    try {
      await wait(start - now, signal);
    } catch {
      if (state.nextStart === next) state.nextStart = start;
      throw cancelled();
    }
  }

  private acquire(state: HostState, signal?: AbortSignal): Promise<void> {
    if (signal?.aborted) return Promise.reject(cancelled());
    if (state.active < this.options.concurrency) {
      state.active += 1;
      return Promise.resolve();
    }
    return new Promise((resolve, reject) => {
      const enter = (): void => {
        signal?.removeEventListener('abort', leave);
        resolve();
      };
      const leave = (): void => {
        state.waiters.splice(state.waiters.indexOf(enter), 1);
        reject(cancelled());
      };
      state.waiters.push(enter);
      signal?.addEventListener('abort', leave, { once: true });
    });
  }
}

/** A server by its name and port; a text that is no address stands for itself. */
export function hostOf(url: string): string {
  return URL.parse(url)?.host || url;
}

/** The slot passes straight to the first that waits, or becomes free. */
function release(state: HostState): void {
  const next = state.waiters.shift();
  if (next) next();
  else state.active -= 1;
}

function isRefusal(error: unknown): error is FetchTextError & { status: number } {
  return error instanceof FetchTextError && error.code === 'http' && REFUSING_STATUSES.has(error.status);
}

function cancelled(): FetchTextError {
  return new FetchTextError('aborted', 'Request was cancelled');
}
