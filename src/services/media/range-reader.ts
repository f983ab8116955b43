/** Reads byte ranges of one remote file over HTTP, without ever loading more of it than was asked for. */

import { CodedError } from '../coded-error';
import { createLogger } from '../log/logger';
import { closeBody, FetchTextError, readBeginning, withinTime } from '../net/bounded-request';
import { fetchAddress, splitCredentials } from '../net/credentials';

/** How everything that looks into a film gets at its bytes. */
export interface RangeReader {
  /** The file's size in bytes; null when the server doesn't tell. Never fails. */
  size(): Promise<number | null>;
  /** At most `length` bytes from `start` on; fewer at the file's end or when the server sends fewer. */
  read(start: number, length: number): Promise<Uint8Array<ArrayBuffer>>;
}

export type RangeReaderErrorCode =
  'aborted' | 'timeout' | 'range_unsupported' | 'http' | 'invalid_range' | 'too_large';

/** Why a range couldn't be read. What isn't an answer at all fails as `fetch` does. */
export class RangeReaderError extends CodedError<RangeReaderErrorCode> {
  override readonly name = 'RangeReaderError';
}

export interface RangeReaderOptions {
  /** Milliseconds for one read, its whole body included. */
  timeout?: number;
  signal?: AbortSignal;
  fetchImpl?: (url: string, init: RequestInit) => Promise<Response>;
}

const DEFAULT_TIMEOUT_MS = 15_000;

const log = createLogger('RangeReader');

/** Makes no request by itself. */
export function createRangeReader(url: string, options: RangeReaderOptions = {}): RangeReader {
  return new HttpRangeReader(url, options);
}

/** Passes reads on and counts their bytes. */
export class CountingReader implements RangeReader {
  bytesRead = 0;

  constructor(private readonly reader: RangeReader) {}

  size(): Promise<number | null> {
    return this.reader.size();
  }

  async read(start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = await this.reader.read(start, length);
    this.bytesRead += bytes.length;
    return bytes;
  }
}

class HttpRangeReader implements RangeReader {
  /** Where a redirect led: asked directly from then on, until it refuses. */
  private pinnedUrl: string | null = null;
  /** Undefined until the first good answer; null when that didn't name it. */
  private total: number | null | undefined;
  private readonly timeout: number;

  constructor(
    private readonly url: string,
    private readonly options: RangeReaderOptions,
  ) {
    this.timeout = options.timeout ?? DEFAULT_TIMEOUT_MS;
  }

  async size(): Promise<number | null> {
    if (this.total === undefined) {
      await this.read(0, 1).catch((error) => log.warn('size probe failed:', error));
    }
    return this.total ?? null;
  }

  async read(start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    if (length <= 0) return new Uint8Array();
    if (this.pinnedUrl !== null) {
      try {
        return await this.readFrom(this.pinnedUrl, start, length);
      } catch (error) {
        const isFinal = error instanceof RangeReaderError && /^(aborted|too_large)$/.test(error.code);
        if (isFinal) throw error;
        this.pinnedUrl = null; // such addresses expire
      }
    }
    return this.readFrom(this.url, start, length);
  }

  private async readFrom(url: string, start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    try {
      return await withinTime(this.timeout, this.options.signal, ({ signal }) =>
        this.request(url, start, length, signal),
      );
    } catch (error) {
      if (!(error instanceof FetchTextError)) throw error;
      throw error.code === 'timeout'
        ? new RangeReaderError('timeout', `Range read timed out after ${this.timeout}ms`)
        : new RangeReaderError('aborted', 'Read was cancelled');
    }
  }

  private async request(
    url: string,
    start: number,
    length: number,
    signal: AbortSignal,
  ): Promise<Uint8Array<ArrayBuffer>> {
    signal.throwIfAborted();
    const { fetchImpl = fetchAddress } = this.options;
    const response = await fetchImpl(url, {
      headers: { Range: `bytes=${start}-${start + length - 1}` },
      cache: 'no-store', // pieces of films would drive out everything else
      signal,
    });
    try {
      const total = checkAnswer(response, start, length);
      if (total !== null && total !== (this.total ?? total)) {
        // Providers show a clip of their own in place of a film that they refuse.
        throw new RangeReaderError('invalid_range', 'The answer belongs to another file', response.status);
      }
      if (this.total === undefined) this.total = total;
    } catch (error) {
      closeBody(response); // or the whole film would follow
      throw error;
    }
    // An account in the address would not go along to where it led.
    const hasAccount = splitCredentials(this.url).authorization !== null;
    if (url === this.url && response.redirected && !hasAccount) this.pinnedUrl = response.url;
    return readBeginning(response, length, 'Range response has no body');
  }
}

/** The file's size as the answer names it. Fails unless the answer holds nothing but the bytes asked for. */
function checkAnswer({ status, statusText, headers }: Response, start: number, length: number) {
  if (status === 200) {
    throw new RangeReaderError('range_unsupported', 'Server ignored the Range header', status);
  }
  if (status !== 206) throw new RangeReaderError('http', `HTTP ${status}: ${statusText}`, status);
  const range = parseContentRange(headers.get('Content-Range') ?? '');
  if (range?.first !== start) {
    throw new RangeReaderError('invalid_range', 'Content-Range does not match the requested bytes', status);
  }
  const covered = range.last - range.first + 1;
  if (covered > length) {
    const message = `Content-Range is ${covered} bytes; asked for ${length}`;
    throw new RangeReaderError('too_large', message, status);
  }
  if (Number(headers.get('Content-Length')) > length) {
    throw new RangeReaderError('too_large', `Range response exceeds ${length} bytes`);
  }
  return range.total;
}

export function parseContentRange(
  value: string,
): { first: number; last: number; total: number | null } | null {
  const match = /^\s*bytes\s+(\d+)-(\d+)\/(\d+|\*)\s*$/i.exec(value);
  if (!match) return null;
  const [first, last] = [Number(match[1]), Number(match[2])];
  const total = match[3] === '*' ? null : Number(match[3]);
  return last < first || total === Number.POSITIVE_INFINITY ? null : { first, last, total };
}
