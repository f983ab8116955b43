/** One request to a server that nobody here controls: what can end it early, how it fails, and its body in pieces. */

import { CodedError } from '../coded-error';
import { fetchAddress } from './credentials';

export type FetchTextErrorCode = 'http' | 'too_large' | 'invalid_content' | 'timeout' | 'aborted';

/** Why an answer couldn't be read; callers switch on the code. */
export class FetchTextError extends CodedError<FetchTextErrorCode> {
  override readonly name = 'FetchTextError';
}

/** Ends one request when its caller cancels it, or when one of its time limits is over. */
export class RequestLimits {
  readonly signal: AbortSignal;
  private readonly late = new AbortController();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();

  constructor(private readonly caller?: AbortSignal) {
    // No listener at the caller's signal: one that lives for a whole evening would collect thousands.
    this.signal = AbortSignal.any([this.late.signal, ...(caller ? [caller] : [])]);
  }

  /** Starts a time limit, or starts the one of that name again. */
  limit(name: string, ms: number): void {
    clearTimeout(this.timers.get(name));
    this.timers.set(
      name,
      setTimeout(() => this.late.abort(), ms),
    );
  }

  /** The failure to report: the caller's cancellation wins over a time limit, and both over their effects. */
  explain(failure: unknown): unknown {
    if (failure instanceof FetchTextError) return failure;
    if (this.caller?.aborted) return new FetchTextError('aborted', 'Request was cancelled');
    if (this.late.signal.aborted) return new FetchTextError('timeout', 'Request timed out');
    return failure;
  }

  /** Lifts the time limits; the caller can still cancel. */
  lift(): void {
    for (const timer of this.timers.values()) clearTimeout(timer);
  }
}

/** Ends the work when its time is over or the caller cancels it, and fails for the reason that counts. */
export async function withinTime<Result>(
  timeoutMs: number,
  caller: AbortSignal | undefined,
  work: (limits: RequestLimits) => Promise<Result>,
): Promise<Result> {
  const limits = new RequestLimits(caller);
  limits.limit('whole', timeoutMs);
  try {
    return await work(limits);
  } catch (error) {
    throw limits.explain(error);
  } finally {
    limits.lift();
  }
}

/** For what changes every day: some servers let browsers keep it for longer. */
export const ANEW: RequestInit = { cache: 'no-cache' };

/** An answer with a success status; any other fails. */
export async function requestBody(
  url: string,
  limits: RequestLimits,
  init: RequestInit = {},
): Promise<Response> {
  const response = await fetchAddress(url, { ...init, signal: limits.signal });
  if (response.ok) return response;
  closeBody(response);
  throw new FetchTextError('http', `HTTP ${response.status}: ${response.statusText}`, response.status);
}

/** For an answer that nobody reads: all of it would still come. */
export function closeBody({ body }: Response): void {
  void body?.cancel().catch(() => {});
}

/** Hands on each piece that isn't empty. Stopping early closes the connection. */
export async function* readBody(
  response: Response,
  unreadableMessage: string,
): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
  const reader = response.body?.getReader();
  if (!reader) throw new FetchTextError('too_large', unreadableMessage);
  let finished = false;
  try {
    while (!finished) {
      const { done, value } = await reader.read();
      finished = done;
      if (value && value.byteLength > 0) yield value;
    }
  } finally {
    if (!finished) void reader.cancel().catch(() => {});
  }
}

/** The beginning of a body; a server may send more than it was asked for. */
export async function readBeginning(
  response: Response,
  maxBytes: number,
  unreadableMessage: string,
): Promise<Uint8Array<ArrayBuffer>> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let received = 0;
  for await (const piece of readBody(response, unreadableMessage)) {
    pieces.push(piece.subarray(0, maxBytes - received));
    received += pieces.at(-1)!.length;
    if (received === maxBytes) break;
  }
  const [only] = pieces;
  if (only && pieces.length === 1) return only;
  const bytes = new Uint8Array(received);
  let at = 0;
  for (const piece of pieces) {
    bytes.set(piece, at);
    at += piece.length;
  }
  return bytes;
}
