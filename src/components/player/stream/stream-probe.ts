/** One look at a stream: what kind it is, and the open connection for whoever plays it. */

import { createLogger } from '../../../services/log/logger';
import { fetchAddress } from '../../../services/net/credentials';
import { DASH, FLV, HLS, MPEG_TS, mimeFromUrl, sniffStreamMime } from '../../../services/streams/stream-type';

/** "direct" is the media element by itself; the others are playback engines. */
export type PlaybackPath = 'flv' | 'mpegts' | 'dash' | 'direct' | 'hls';

/** A playlist that came with the probe, and where it came from after redirects. */
export interface OpenedPlaylist {
  readonly url: string;
  readonly text: string;
}

export interface StreamProbe {
  /** "timeout": the server has given nothing for as long as a start may take. */
  readonly outcome: 'answered' | 'refused' | 'failed' | 'timeout';
  readonly path: PlaybackPath;
  /** The content type in lower case, from the first bytes where they tell; empty when unknown. */
  readonly type: string;
  readonly playlist: OpenedPlaylist | null;
}

/** A stream that gave nothing for this long isn't slow but dead. */
const START_PATIENCE_MS = 45_000;
const SNIFF_BYTES = 4096;

const log = createLogger('Player');

/**
 * One connection to a stream: looked into first, then read from its beginning or given up. Whoever plays the
 * stream reads on here, since many accounts allow a single connection, and a browser may keep one that was
 * given up for seconds.
 */
export class StreamConnection {
  private readonly request = new AbortController();
  /** What was looked at, for the reader that comes after. */
  private readonly opening: Uint8Array<ArrayBuffer>[] = [];
  /** Bytes that the server has announced, less those that came; null when it didn't say. */
  private missing: number | null = null;
  private reader: ReadableStreamDefaultReader<Uint8Array<ArrayBuffer>> | null = null;

  constructor(
    private readonly url: string,
    private readonly headers: Readonly<Record<string, string>> = {},
  ) {}

  /** There is something to read. */
  get isOpen(): boolean {
    return this.reader !== null && !this.isClosed;
  }

  get isClosed(): boolean {
    return this.request.signal.aborted;
  }

  /** All that the server had announced is there, so the stream has come to its own end. */
  get isWhole(): boolean {
    return this.missing === 0;
  }

  /** Asks the server; `from` is the first byte that is wanted. */
  async open(from = 0): Promise<Response> {
    const headers = from > 0 ? { ...this.headers, Range: `bytes=${from}-` } : this.headers;
    const response = await fetchAddress(this.url, { headers, signal: this.request.signal });
    const length = response.headers.get('content-length');
    this.missing = length === null ? null : Number(length);
    this.reader = response.body?.getReader() ?? null;
    return response;
  }

  /** Another connection to the same stream. */
  again(): StreamConnection {
    return new StreamConnection(this.url, this.headers);
  }

  /** At least this many of the first bytes, unless there are fewer. */
  async peek(length: number): Promise<Uint8Array> {
    const seen = () => this.opening.reduce((total, chunk) => total + chunk.length, 0);
    while (seen() < length) {
      const chunk = await this.read();
      if (!chunk) break;
      this.opening.push(chunk);
    }
    return new Uint8Array(await new Blob(this.opening).arrayBuffer());
  }

  async *chunks(): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    yield* this.opening.splice(0);
    for (let chunk = await this.read(); chunk; chunk = await this.read()) yield chunk;
  }

  close(): void {
    this.request.abort();
  }

  private async read(): Promise<Uint8Array<ArrayBuffer> | undefined> {
    const chunk = (await this.reader?.read())?.value;
    if (chunk && this.missing !== null) this.missing -= chunk.length;
    return chunk;
  }
}

/** Never fails. The connection stays open for an engine that reads on; the signal closes it at the latest. */
export async function probeStream(
  url: string,
  connection: StreamConnection,
  superseded: AbortSignal,
): Promise<StreamProbe> {
  let isLate = false;
  const close = () => connection.close();
  const timer = setTimeout(() => {
    isLate = true;
    close();
  }, START_PATIENCE_MS);
  superseded.addEventListener('abort', close, { once: true });
  try {
    const response = await connection.open();
    const header = response.headers.get('content-type')?.toLowerCase() ?? '';
    if (!response.ok) {
      close();
      return { outcome: 'refused', path: choosePath(url, header), type: header, playlist: null };
    }
    const told = sniffStreamMime('', await connection.peek(SNIFF_BYTES));
    const path = choosePath(url, header, told);
    const playlist = told === HLS ? { url: response.url, text: await wholeText(connection) } : null;
    if (path !== 'mpegts' && path !== 'flv') close();
    return { outcome: 'answered', path, type: told || header, playlist };
  } catch (error) {
    close();
    if (!superseded.aborted) {
      const name = error instanceof Error || error instanceof DOMException ? error.name : 'Error';
      log.warn('Content-type classification failed', 'event=playback.classify.failed', `error=${name}`);
    }
    return { outcome: isLate ? 'timeout' : 'failed', path: choosePath(url, ''), type: '', playlist: null };
  } finally {
    clearTimeout(timer);
  }
}

/** The same for those who only want to know. */
export async function detectContentType(url: string, superseded: AbortSignal): Promise<string> {
  const connection = new StreamConnection(url);
  const { type } = await probeStream(url, connection, superseded);
  connection.close();
  return type;
}

/**
 * The first bytes know best. Without them the address wins for FLV, MPEG-TS and DASH: servers often call
 * these plain text.
 */
export function choosePath(url: string, headerType: string, told = ''): PlaybackPath {
  const type = told || (mimeFromUrl(url) === HLS ? '' : mimeFromUrl(url)) || headerType;
  if (type === FLV || type.includes('flv')) return 'flv';
  if (type === MPEG_TS || type.includes('mp2t')) return 'mpegts';
  if (type === DASH || /dash\+xml|dash\.mpd/.test(type)) return 'dash';
  return /^(?:video|audio)\//.test(type) && !type.includes('mpegurl') ? 'direct' : 'hls';
}

async function wholeText(connection: StreamConnection): Promise<string> {
  const parts: Uint8Array<ArrayBuffer>[] = [];
  for await (const chunk of connection.chunks()) parts.push(chunk);
  return new Blob(parts).text();
}
