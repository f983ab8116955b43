/** Downloads and reads one playlist; its channels leave in batches while the download still runs. */
import {
  ANEW,
  FetchTextError,
  type RequestLimits,
  readBody,
  requestBody,
  withinTime,
} from '../services/net/bounded-request';
import type { Channel, PlaylistParseResult } from '../services/playlist/channel';
import {
  type LiveCatalogEntry,
  LiveCatalogFilter,
  type LiveFilterKind,
} from '../services/playlist/live-catalog-matcher';
import { M3UParser, type M3UParserOptions, parsePlaylistBytes } from '../services/playlist/m3u-parser';
import { BomTextDecoder } from '../services/playlist/playlist-text';
import { LoadCourse, LoadError, type LoadFailureDetails, type LoadTransport } from './load-course';

export interface M3ULoadRequest {
  url: string;
  /** Milliseconds for the whole load. */
  timeout: number;
  /** The account's live catalogue; only channels it confirms are kept. */
  xtreamLive?: LiveCatalogEntry[];
  /**
   * Handed to the filter together with the catalogue.
   */
  xtreamBaseUrl?: string;
}

interface LoadCounters {
  inputBytes: number;
  /** Pieces of the body. */
  chunks: number;
  channelsEmitted: number;
  channelsDropped: number;
}

/**
 * Each chunk carries the counters as they stand when it is sent, a batch's own channels included.
 */
export type M3ULoadChunk = LoadCounters & ({ kind: 'channels'; channels: Channel[] } | { kind: 'progress' });

export interface M3ULoadResult {
  /** Without the channels already sent in chunks. */
  data: PlaylistParseResult;
  metrics: {
    transport: LoadTransport;
    filter: LiveFilterKind;
    inputBytes: number;
    chunks: number;
    channelsKept: number;
    channelsDropped: number;
    elapsedMs: number;
  };
}

export interface M3ULoadFailureDetails extends LoadFailureDetails {
  filter: LiveFilterKind;
}

class M3UWorkerError extends LoadError<M3ULoadFailureDetails> {
  /**
   * loadFailureOf finds the details by comparing this name, so whoever looks for them must use the
   * same text.
   */
  override readonly name = 'M3UWorkerError';
}

const M3U_PROGRESS_STEP_BYTES = 8 * 1024 * 1024;
const M3U_BATCH_CHANNELS = 512;
/** Longest wait for the next bytes, however much time there is for the whole. */
const IDLE_TIMEOUT_MS = 60_000;
/** A list with more has no end. */
const MAX_CHANNELS = 1_000_000;

/**
 * Without emit no batches are cut, and all channels come in the result.
 */
export function runM3ULoad(
  request: M3ULoadRequest,
  emit?: (chunk: M3ULoadChunk) => void,
): Promise<M3ULoadResult> {
  return new M3ULoad(request, emit).run();
}

class M3ULoad {
  private readonly course = new LoadCourse(M3U_PROGRESS_STEP_BYTES);
  private readonly filter: LiveCatalogFilter;
  private readonly parserOptions: M3UParserOptions;
  private channelsEmitted = 0;
  /**
   * The counters as last sent, so that load can tell whether a closing progress chunk would bring
   * news.
   */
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
        // Called by the parser during its writes, so an error thrown in sendChannels stops the
        // load from there.
        onChannelBatch: (channels) => this.sendChannels(channels),
      }),
    };
  }

  async run(): Promise<M3ULoadResult> {
    const { course, filter } = this;
    try {
      return await withinTime(this.request.timeout, undefined, (limits) => this.load(limits));
    } catch (error) {
      // The course still holds the stage and counts of the moment of failure, which is why they
      // are read here.
      throw new M3UWorkerError(error, { ...course.failure(error), filter: filter.kind });
    }
  }

  private async load(limits: RequestLimits): Promise<M3ULoadResult> {
    limits.limit('idle', IDLE_TIMEOUT_MS);
    const response = await requestBody(this.request.url, limits, ANEW);
    this.course.stage = 'read';
    const data = response.body ? await this.readPieces(response, limits) : await this.readWhole(response);
    // Sends the final numbers unless the last chunk already had them.
    if (this.countersText() !== this.lastSent) this.sendProgress();
    return { data, metrics: this.metrics(data) };
  }

  private async readPieces(response: Response, limits: RequestLimits): Promise<PlaylistParseResult> {
    const { course } = this;
    const parser = new M3UParser(this.request.url, this.parserOptions);
    // Text goes straight from the decoder into the parser, so no piece of the playlist has to be
    // kept once it is parsed.
    const decoder = new BomTextDecoder((text) => parser.write(text));
    for await (const piece of readBody(response, 'Playlist cannot be read')) {
      // Each piece starts the idle limit anew; the limit for the whole load keeps running.
      limits.limit('idle', IDLE_TIMEOUT_MS);
      this.countInput(piece);
      // The stage changes around the decoder for each piece, so that a failure while waiting for
      // bytes is told apart from one in the text.
      course.stage = 'decode_parse';
      decoder.write(piece);
      course.stage = 'read';
    }
    course.stage = 'decode_parse';
    // The decoder has to finish before the parser, since it may still hold the last text.
    decoder.finish();
    course.stage = 'finish';
    return parser.finish();
  }

  private async readWhole(response: Response): Promise<PlaylistParseResult> {
    this.course.transport = 'array_buffer';
    const bytes = new Uint8Array(await response.arrayBuffer());
    // An empty body counts as no piece at all.
    if (bytes.length) this.countInput(bytes);
    this.course.stage = 'decode_parse';
    return parsePlaylistBytes(bytes, this.request.url, this.parserOptions);
  }

  private countInput(piece: Uint8Array): void {
    const isWorthTelling = this.course.count(piece);
    // No timer fires while pieces come faster than they are read.
    if (this.course.elapsedMs > this.request.timeout) {
      // The code makes the failure's reason a timeout, just as if a timer had fired.
      throw new FetchTextError('timeout', 'Request timed out');
    }
    if (isWorthTelling) this.sendProgress();
  }

  private sendChannels(channels: Channel[]): void {
    this.channelsEmitted += channels.length;
    // Checked after adding and before sending: a batch that reaches exactly the maximum still
    // leaves, the one that passes it doesn't. In full batches of 512 the 1954th is too much, with
    // 1,000,448 channels.
    if (this.channelsEmitted > MAX_CHANNELS) throw new FetchTextError('timeout', 'Playlist without an end');
    this.send({ kind: 'channels', channels, ...this.counters() });
  }

  private sendProgress(): void {
    this.send({ kind: 'progress', ...this.counters() });
  }

  private send(chunk: M3ULoadChunk): void {
    // Noted for every chunk, so a batch of channels also makes a closing progress chunk needless.
    this.lastSent = this.countersText();
    this.emit?.(chunk);
  }

  private counters(): LoadCounters {
    const { inputBytes, chunks } = this.course;
    return {
      inputBytes,
      chunks,
      channelsEmitted: this.channelsEmitted,
      channelsDropped: this.filter.dropped,
    };
  }

  private countersText(): string {
    // The number of pieces is left out: a change in it alone isn't worth a message.
    return `${this.course.inputBytes} ${this.channelsEmitted} ${this.filter.dropped}`;
  }

  /**
   * Channels kept are those sent in batches plus those left in the result: 1024 sent and 176 left
   * make 1200.
   */
  private metrics(data: PlaylistParseResult): M3ULoadResult['metrics'] {
    const { transport, inputBytes, chunks, elapsedMs } = this.course;
    return {
      ...{ transport, filter: this.filter.kind, inputBytes, chunks, elapsedMs },
      channelsKept: this.channelsEmitted + data.channels.length,
      channelsDropped: this.filter.dropped,
    };
  }
}
