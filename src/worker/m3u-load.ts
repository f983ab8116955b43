/** Downloads and reads one playlist; its channels leave in batches while the download still runs. */
import { FetchTextError, RequestLimits, readBody, requestBody } from '../services/net/bounded-request';
import type { Channel, PlaylistParseResult } from '../services/playlist/channel';
import {
  type LiveCatalogEntry,
  LiveCatalogFilter,
  type LiveFilterKind,
} from '../services/playlist/live-catalog-matcher';
import { M3UParser, type M3UParserOptions, parsePlaylistBytes } from '../services/playlist/m3u-parser';
import { BomTextDecoder } from '../services/playlist/playlist-text';

export interface M3ULoadRequest {
  url: string;
  /** Milliseconds for the whole load. */
  timeout: number;
  /** The account's live catalogue; only channels it confirms are kept. */
  xtreamLive?: LiveCatalogEntry[];
  xtreamBaseUrl?: string;
}

interface LoadCounters {
  inputBytes: number;
  /** Pieces of the body. */
  chunks: number;
  channelsEmitted: number;
  channelsDropped: number;
}

export type M3ULoadChunk = LoadCounters & ({ kind: 'channels'; channels: Channel[] } | { kind: 'progress' });

export interface M3ULoadResult {
  /** Without the channels already sent in chunks. */
  data: PlaylistParseResult;
  metrics: {
    transport: 'stream' | 'array_buffer';
    filter: LiveFilterKind;
    inputBytes: number;
    chunks: number;
    channelsKept: number;
    channelsDropped: number;
    elapsedMs: number;
  };
}

export interface M3ULoadFailureDetails {
  /** How far the load came. */
  stage: 'fetch' | 'read' | 'decode_parse' | 'finish';
  reason: 'timeout' | 'http' | 'exception';
  filter: LiveFilterKind;
  inputBytes: number;
  chunks: number;
  elapsedMs: number;
}

export class M3UWorkerError extends Error {
  override readonly name = 'M3UWorkerError';

  constructor(
    message: string,
    readonly details: M3ULoadFailureDetails,
  ) {
    super(message);
  }
}

const M3U_BATCH_CHANNELS = 512;
const M3U_PROGRESS_STEP_BYTES = 8 * 1024 * 1024;
/** A list with more has no end. */
const MAX_CHANNELS = 1_000_000;

export function runM3ULoad(
  request: M3ULoadRequest,
  emit?: (chunk: M3ULoadChunk) => void,
): Promise<M3ULoadResult> {
  return new M3ULoad(request, emit).run();
}

class M3ULoad {
  private readonly start = performance.now();
  private readonly filter: LiveCatalogFilter;
  private readonly parserOptions: M3UParserOptions;
  private transport: M3ULoadResult['metrics']['transport'] = 'stream';
  private stage: M3ULoadFailureDetails['stage'] = 'fetch';
  private inputBytes = 0;
  private chunks = 0;
  private channelsEmitted = 0;
  private nextProgressAt = M3U_PROGRESS_STEP_BYTES;
  private lastSent = '';

  constructor(
    private readonly request: M3ULoadRequest,
    private readonly emit?: (chunk: M3ULoadChunk) => void,
  ) {
    this.filter = new LiveCatalogFilter(request.xtreamLive, request.xtreamBaseUrl);
    this.parserOptions = {
      acceptChannel: this.filter.accept,
      ...(emit && {
        channelBatchSize: M3U_BATCH_CHANNELS,
        onChannelBatch: (channels) => this.sendChannels(channels),
      }),
    };
  }

  async run(): Promise<M3ULoadResult> {
    const limits = new RequestLimits();
    limits.limit('whole', this.request.timeout);
    try {
      const response = await requestBody(this.request.url, limits);
      this.stage = 'read';
      const data = response.body ? await this.readPieces(response) : await this.readWhole(response);
      if (this.countersText() !== this.lastSent) this.sendProgress();
      return { data, metrics: this.metrics(data) };
    } catch (error) {
      throw this.failure(limits.explain(error));
    } finally {
      limits.end();
    }
  }

  private async readPieces(response: Response): Promise<PlaylistParseResult> {
    const parser = new M3UParser(this.request.url, this.parserOptions);
    const decoder = new BomTextDecoder((text) => parser.write(text));
    for await (const piece of readBody(response, 'Playlist cannot be read')) {
      this.countInput(piece.byteLength);
      this.stage = 'decode_parse';
      decoder.write(piece);
      this.stage = 'read';
    }
    this.stage = 'decode_parse';
    decoder.finish();
    this.stage = 'finish';
    return parser.finish();
  }

  private async readWhole(response: Response): Promise<PlaylistParseResult> {
    this.transport = 'array_buffer';
    const bytes = new Uint8Array(await response.arrayBuffer());
    if (bytes.length) this.countInput(bytes.length);
    this.stage = 'decode_parse';
    return parsePlaylistBytes(bytes, this.request.url, this.parserOptions);
  }

  private countInput(bytes: number): void {
    this.inputBytes += bytes;
    this.chunks++;
    // No timer fires while pieces come faster than they are read.
    if (this.elapsedMs() > this.request.timeout) throw new FetchTextError('timeout', 'Request timed out');
    if (this.inputBytes < this.nextProgressAt) return;
    this.sendProgress();
    const steps = Math.floor(this.inputBytes / M3U_PROGRESS_STEP_BYTES);
    this.nextProgressAt = (steps + 1) * M3U_PROGRESS_STEP_BYTES;
  }

  private sendChannels(channels: Channel[]): void {
    this.channelsEmitted += channels.length;
    if (this.channelsEmitted > MAX_CHANNELS) throw new FetchTextError('timeout', 'Playlist without an end');
    this.send({ kind: 'channels', channels, ...this.counters() });
  }

  private sendProgress(): void {
    this.send({ kind: 'progress', ...this.counters() });
  }

  private send(chunk: M3ULoadChunk): void {
    this.lastSent = this.countersText();
    this.emit?.(chunk);
  }

  private counters(): LoadCounters {
    const { inputBytes, chunks, channelsEmitted } = this;
    return { inputBytes, chunks, channelsEmitted, channelsDropped: this.filter.dropped };
  }

  private countersText(): string {
    return `${this.inputBytes} ${this.channelsEmitted} ${this.filter.dropped}`;
  }

  private metrics(data: PlaylistParseResult): M3ULoadResult['metrics'] {
    return {
      transport: this.transport,
      filter: this.filter.kind,
      inputBytes: this.inputBytes,
      chunks: this.chunks,
      channelsKept: this.channelsEmitted + data.channels.length,
      channelsDropped: this.filter.dropped,
      elapsedMs: this.elapsedMs(),
    };
  }

  private failure(error: unknown): M3UWorkerError {
    const code = error instanceof FetchTextError ? error.code : null;
    return new M3UWorkerError(error instanceof Error ? error.message : String(error), {
      stage: this.stage,
      reason: code === 'timeout' || code === 'http' ? code : 'exception',
      filter: this.filter.kind,
      inputBytes: this.inputBytes,
      chunks: this.chunks,
      elapsedMs: this.elapsedMs(),
    });
  }

  private elapsedMs(): number {
    return Math.round(performance.now() - this.start);
  }
}
