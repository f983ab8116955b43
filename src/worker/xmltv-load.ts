/** Downloads and reads one programme guide; what is in it leaves in batches while the download still runs. */
import { type FlateError, FlateErrorCode, Gunzip } from 'fflate';
import { GuidePacker, unpackGuide } from '../services/cache/packed-guide';
import type { GuideChannel, GuideData, Programme } from '../services/guide/guide-types';
import {
  XMLTVParser,
  type XMLTVParserOptions,
  type XMLTVParseStats,
  type XMLTVSink,
} from '../services/guide/xmltv-parser';
import { ANEW, type RequestLimits, readBody, requestBody, withinTime } from '../services/net/bounded-request';
import { nextTurn } from '../services/timing/waiting';
import { LoadCourse, LoadError, type LoadFailureDetails, type LoadTransport } from './load-course';

export interface XMLTVLoadRequest {
  url: string;
  /** Milliseconds for each reading of the guide. */
  timeout: number;
  options: XMLTVParserOptions;
}

type Encoding = 'gzip' | 'plain';

/** A second attempt begins again with everything. */
export type XMLTVLoadChunk = { attempt: number } & (
  | { kind: 'reset' }
  | { kind: 'progress'; encoding: Encoding; inputBytes: number; chunks: number }
  | { kind: 'channels'; entries: [id: string, channel: GuideChannel][] }
  | { kind: 'programmes'; entries: [id: string, programmes: Programme[]][] }
);

export interface XMLTVLoadResult {
  /** Without the channels and programmes already sent in chunks. */
  data: GuideData;
  /** All of it, for the cache. */
  packed: Blob;
  stats: XMLTVParseStats;
  metrics: {
    transport: LoadTransport;
    encoding: Encoding;
    attempts: number;
    /** Of all attempts together; so are the pieces of the body. */
    inputBytes: number;
    chunks: number;
    elapsedMs: number;
  };
}

export interface XMLTVLoadFailureDetails extends LoadFailureDetails {
  pass: 'initial' | 'retry';
  retried: boolean;
  transport: LoadTransport;
  encoding: Encoding;
}

class XMLTVWorkerError extends LoadError<XMLTVLoadFailureDetails> {
  override readonly name = 'XMLTVWorkerError';
}

type Emit = (chunk: XMLTVLoadChunk) => void;

const PROGRESS_STEP_BYTES = 8 * 1024 * 1024;
const BATCH_CHANNELS = 128;
const BATCH_PROGRAMMES = 256;
/** Then other tasks get a turn. */
const SLICE_MS = 16;

/** A guide that names channels behind their programmes is read twice: only then is it known which are wanted. */
export async function loadXMLTVStream(
  { url, timeout, options }: XMLTVLoadRequest,
  emit: Emit = () => {},
): Promise<XMLTVLoadResult> {
  const start = performance.now();
  const passes = [new XMLTVPass(1, options, emit)];
  let result = await passes[0]!.run(url, timeout);
  const { needsOrderRetry, acceptedChannelIds, archiveChannelIds } = passes[0]!.parser;
  if (needsOrderRetry) {
    const learnt = { ...options, channelIds: acceptedChannelIds, archiveChannelIds };
    passes.push(new XMLTVPass(2, learnt, emit));
    result = await passes[1]!.run(url, timeout);
  }
  const { parser, encoding, course } = passes.at(-1)!;
  return {
    ...result,
    stats: parser.stats,
    metrics: {
      transport: course.transport,
      encoding,
      attempts: passes.length,
      inputBytes: passes.reduce((sum, pass) => sum + pass.course.inputBytes, 0),
      chunks: passes.reduce((sum, pass) => sum + pass.course.chunks, 0),
      elapsedMs: Math.round(performance.now() - start),
    },
  };
}

/** Reads a guide that `loadXMLTVStream` packed: sends the same batches again, and answers with the rest. */
export async function readPackedGuide(packed: Blob, emit: Emit = () => {}): Promise<GuideData> {
  let data: GuideData = { channels: {}, programmes: {} };
  for await (const part of unpackGuide(packed)) {
    const { channels, programmes } = part;
    emit({ kind: 'channels', attempt: 0, entries: Object.entries(channels) });
    emit({ kind: 'programmes', attempt: 0, entries: Object.entries(programmes) });
    data = { ...part, channels: {}, programmes: {} };
  }
  return data;
}

/** One reading of the guide, from the request to the end. */
class XMLTVPass {
  readonly course = new LoadCourse(PROGRESS_STEP_BYTES);
  readonly parser: XMLTVParser;
  private readonly sink: XMLTVBatchSink;
  private readonly decoder: GuideDecoder;

  constructor(
    private readonly attempt: number,
    options: XMLTVParserOptions,
    private readonly emit: Emit,
  ) {
    this.sink = new XMLTVBatchSink(attempt, emit);
    this.parser = new XMLTVParser(options, this.sink);
    this.decoder = new GuideDecoder((text) => this.parser.write(text));
  }

  get encoding(): Encoding {
    return this.decoder.encoding;
  }

  async run(url: string, timeout: number): Promise<Pick<XMLTVLoadResult, 'data' | 'packed'>> {
    const { course, attempt } = this;
    try {
      return await withinTime(timeout, undefined, (limits) => this.load(url, limits));
    } catch (error) {
      this.sink.flush();
      throw new XMLTVWorkerError(error, {
        ...course.failure(error),
        ...{ pass: attempt === 1 ? 'initial' : 'retry', retried: attempt > 1 },
        ...{ transport: course.transport, encoding: this.encoding },
      });
    }
  }

  private async load(url: string, limits: RequestLimits): Promise<Pick<XMLTVLoadResult, 'data' | 'packed'>> {
    const response = await requestBody(url, limits, this.attempt === 1 ? ANEW : {});
    this.course.stage = 'read';
    this.emit({ kind: 'reset', attempt: this.attempt });
    if (response.body) await this.readPieces(response);
    else await this.readWhole(response);
    this.decoder.finish();
    this.course.stage = 'finish';
    const data = this.parser.finish();
    return { data, packed: await this.sink.finish(data) };
  }

  private async readPieces(response: Response): Promise<void> {
    let sliceStart = performance.now();
    for await (const piece of withEncodingMark(readBody(response, 'Guide cannot be read'))) {
      this.take(piece);
      this.course.stage = 'read';
      if (performance.now() - sliceStart < SLICE_MS) continue;
      await nextTurn(); // for other tasks, and the time limit: pieces may come faster than they are read
      sliceStart = performance.now();
    }
    this.course.stage = 'decode_parse';
  }

  private async readWhole(response: Response): Promise<void> {
    this.course.transport = 'array_buffer';
    this.course.stage = 'decode_parse';
    const bytes = new Uint8Array(await response.arrayBuffer());
    if (bytes.length) this.take(bytes);
  }

  private take(piece: Uint8Array): void {
    const { course, attempt } = this;
    const isWorthTelling = course.count(piece);
    course.stage = 'decode_parse';
    this.decoder.write(piece);
    if (!isWorthTelling) return;
    const { inputBytes, chunks } = course;
    this.emit({ kind: 'progress', attempt, encoding: this.encoding, inputBytes, chunks });
  }
}

/** Collects what the parser finds, and sends and packs it in batches. */
class XMLTVBatchSink implements XMLTVSink {
  private readonly packer = new GuidePacker();
  private channels: [string, GuideChannel][] = [];
  private programmes = new Map<string, Programme[]>();
  private programmeCount = 0;

  constructor(
    private readonly attempt: number,
    private readonly emit: Emit,
  ) {}

  channel(id: string, channel: GuideChannel): void {
    this.channels.push([id, channel]);
    if (this.channels.length === BATCH_CHANNELS) this.sendChannels();
  }

  programme(id: string, programme: Programme): void {
    const list = this.programmes.get(id);
    if (list) list.push(programme);
    else this.programmes.set(id, [programme]);
    this.programmeCount++;
    if (this.programmeCount === BATCH_PROGRAMMES) this.sendProgrammes();
  }

  /** The whole guide packed. */
  finish(data: GuideData): Promise<Blob> {
    this.flush();
    this.packer.add(data);
    return this.packer.finish();
  }

  /** Sends what no full batch has taken. */
  flush(): void {
    if (this.channels.length) this.sendChannels();
    if (this.programmeCount) this.sendProgrammes();
  }

  private sendChannels(): void {
    this.emit({ kind: 'channels', attempt: this.attempt, entries: this.channels });
    this.packer.add({ channels: Object.fromEntries(this.channels), programmes: {} });
    this.channels = [];
  }

  private sendProgrammes(): void {
    const entries = [...this.programmes];
    this.emit({ kind: 'programmes', attempt: this.attempt, entries });
    this.packer.add({ channels: {}, programmes: Object.fromEntries(entries) });
    this.programmes = new Map();
    this.programmeCount = 0;
  }
}

/** From the bytes of a guide to its text. The first two tell whether it is packed; no header or address does. */
class GuideDecoder {
  private readonly text = new TextDecoder();
  private gunzip: Gunzip | null = null;
  private isStarted = false;
  private hasUnpacked = false;
  /** What follows the packed text is padding. */
  private isOver = false;

  constructor(private readonly consume: (text: string) => void) {}

  get encoding(): Encoding {
    return this.gunzip ? 'gzip' : 'plain';
  }

  write(bytes: Uint8Array): void {
    if (!this.isStarted && bytes[0] === 0x1f && bytes[1] === 0x8b) {
      this.gunzip = new Gunzip((unpacked) => {
        this.hasUnpacked = true;
        this.decode(unpacked);
      });
    }
    this.isStarted = true;
    if (this.gunzip) this.unpack(this.gunzip, bytes, false);
    else this.decode(bytes);
  }

  finish(): void {
    if (this.gunzip) this.unpack(this.gunzip, new Uint8Array(0), true);
    const rest = this.text.decode();
    if (rest) this.consume(rest);
  }

  private unpack(gunzip: Gunzip, bytes: Uint8Array, final: boolean): void {
    if (this.isOver) return;
    try {
      gunzip.push(bytes, final);
    } catch (error) {
      // Only behind a part that has ended well is another header looked for.
      const isBehindEnd = (error as FlateError).code === FlateErrorCode.InvalidHeader;
      if (!isBehindEnd || !this.hasUnpacked) throw error;
      this.isOver = true;
    }
  }

  private decode(bytes: Uint8Array): void {
    const text = this.text.decode(bytes, { stream: true });
    if (text) this.consume(text);
  }
}

/** The first piece has both bytes that tell the encoding, unless there are no two. */
async function* withEncodingMark(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array, void> {
  let single: Uint8Array | null = null;
  let isFirst = true;
  for await (const piece of pieces) {
    if (!isFirst) {
      yield piece;
    } else if (!single && piece.length === 1) {
      single = piece;
    } else {
      isFirst = false;
      yield single ? joined(single, piece) : piece;
    }
  }
  if (isFirst && single) yield single;
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array {
  const all = new Uint8Array(first.length + second.length);
  all.set(first);
  all.set(second, first.length);
  return all;
}
