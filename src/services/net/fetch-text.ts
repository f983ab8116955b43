/** Text from servers that nobody here controls: bounded in size and time, and checked by how it begins. */

import {
  closeBody,
  FetchTextError,
  RequestLimits,
  readBody,
  requestBody,
  withinTime,
} from './bounded-request';

export { FetchTextError, type FetchTextErrorCode } from './bounded-request';

export type OpeningVerdict = 'match' | 'mismatch' | 'undecided';

/** Judges the first bytes of a body; `final` says that no more will come. */
export type OpeningCheck = (bytes: Uint8Array, final: boolean) => OpeningVerdict;

const DEFAULT_TIMEOUT_MS = 30_000;
const BYTE_ORDER_MARK = [0xef, 0xbb, 0xbf];
/** How much of a body a custom check may look at. */
const CHECK_WINDOW_BYTES = 8192;

/**
 * The whole body as text. The time limit covers everything up to its last byte; `opening` names how the
 * body has to begin.
 */
export function fetchText(
  url: string,
  maxBytes: number,
  timeoutMs: number,
  signal?: AbortSignal,
  opening?: string | readonly string[] | OpeningCheck,
): Promise<string> {
  return withinTime(timeoutMs, signal, async (limits) => {
    const guard = opening === undefined ? null : new OpeningGuard(opening);
    const decoder = new TextDecoder();
    let text = '';
    for await (const piece of readWithin(await requestBody(url, limits), maxBytes)) {
      guard?.push(piece);
      text += decoder.decode(piece, { stream: true });
    }
    guard?.end();
    return text + decoder.decode();
  });
}

/** The same for a file whose encoding isn't known. */
export function fetchBytes(
  url: string,
  maxBytes: number,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<ArrayBuffer> {
  return withinTime(timeoutMs, signal, async (limits) => {
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    for await (const piece of readWithin(await requestBody(url, limits), maxBytes)) pieces.push(piece);
    return new Blob(pieces).arrayBuffer();
  });
}

/** The body in pieces. Fails when it is larger than that. */
async function* readWithin(
  response: Response,
  maxBytes: number,
): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
  const tooLarge = () => new FetchTextError('too_large', `Response exceeds ${maxBytes} bytes`);
  if (Number(response.headers.get('Content-Length')) > maxBytes) {
    closeBody(response);
    throw tooLarge();
  }
  let received = 0;
  for await (const piece of readBody(response, 'Response size cannot be bounded without a stream reader')) {
    received += piece.byteLength;
    if (received > maxBytes) throw tooLarge();
    yield piece;
  }
}

/** Whether the bytes begin with one of the openings, letter for letter; a byte-order mark may stand before. */
export function matchOpening(bytes: Uint8Array, openings: readonly string[]): OpeningVerdict {
  const markLength = BYTE_ORDER_MARK.findIndex((byte, index) => bytes[index] !== byte);
  if (markLength !== -1 && markLength === bytes.length) return 'undecided';
  const start = markLength === -1 ? BYTE_ORDER_MARK.length : 0;
  const available = bytes.length - start;
  let verdict: OpeningVerdict = 'mismatch';
  for (const opening of openings) {
    const compared = Math.min(opening.length, available);
    let same = 0;
    while (same < compared && bytes[start + same] === opening.charCodeAt(same)) same += 1;
    if (same === opening.length) return 'match';
    if (same === available) verdict = 'undecided';
  }
  return verdict;
}

/** For small service calls: the answer once its head is there. The caller's signal also ends its body. */
export async function fetchWithTimeout(
  url: string,
  init: RequestInit = {},
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<Response> {
  const limits = new RequestLimits(init.signal ?? undefined);
  limits.limit('head', timeoutMs);
  try {
    return await requestBody(url, limits, init);
  } catch (error) {
    throw limits.explain(error);
  } finally {
    limits.lift();
  }
}

/** The same for a small text; the limit covers the whole of it. */
export function fetchTextWithTimeout(url: string, timeoutMs = DEFAULT_TIMEOUT_MS): Promise<string> {
  return fetchText(url, Number.POSITIVE_INFINITY, timeoutMs);
}

/** Collects the first bytes of a body until it's clear whether they are the expected ones. */
class OpeningGuard {
  private readonly check: OpeningCheck;
  private readonly window: Uint8Array;
  private readonly refusal: string;
  private collected = 0;
  private decided = false;

  constructor(opening: string | readonly string[] | OpeningCheck) {
    if (typeof opening === 'function') {
      this.check = opening;
      this.window = new Uint8Array(CHECK_WINDOW_BYTES);
      this.refusal = 'Response has an invalid opening';
      return;
    }
    const openings = typeof opening === 'string' ? [opening] : opening;
    this.check = (bytes) => matchOpening(bytes, openings);
    const longest = Math.max(...openings.map((text) => text.length));
    this.window = new Uint8Array(longest + BYTE_ORDER_MARK.length);
    this.refusal = `Response does not begin with ${openings.join(' or ')}`;
  }

  push(piece: Uint8Array): void {
    if (this.decided) return;
    const taken = piece.subarray(0, this.window.length - this.collected);
    this.window.set(taken, this.collected);
    this.collected += taken.length;
    this.judge(false);
  }

  end(): void {
    if (!this.decided) this.judge(true);
  }

  private judge(final: boolean): void {
    const verdict = this.check(this.window.subarray(0, this.collected), final);
    this.decided = verdict === 'match';
    const exhausted = final || this.collected === this.window.length;
    if (verdict === 'mismatch' || (verdict === 'undecided' && exhausted)) {
      throw new FetchTextError('invalid_content', this.refusal);
    }
  }
}
