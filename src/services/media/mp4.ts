/** Reads what an MP4 film says of itself: a few boxes out of the many that its head is made of. */

import { transferToVideoRange } from '../tracks/stream-labels';
import type { RangeReader } from './range-reader';

export interface Mp4Facts {
  /** 0 when the file doesn't tell. */
  durationSeconds: number;
  videoTracks: Mp4VideoTrack[];
  audioTracks: { codec: string; language: string }[];
}

export interface Mp4VideoTrack {
  /** The name of its sample entry, such as "avc1". */
  codec: string;
  width: number;
  height: number;
  /** "PQ", "HLG" or empty. */
  videoRange: string;
  /** 0 when it can't be told. */
  frameRate: number;
}

interface Box {
  type: string;
  content: number;
  end: number;
}

type ByteSource = Pick<RangeReader, 'read'>;

const BLOCK_BYTES = 65_536;
const MAX_BLOCKS = 64;
const MAX_TOP_BOXES = 32;
const MAX_TRACKS = 32;
/** Of a table's beginning: what is wanted stands there. */
const TABLE_BYTES = 8192;
/** In front of the boxes inside a picture's sample entry. */
const VIDEO_ENTRY_BYTES = 78;

/** Reads a file in blocks, each once, and no more than a head may take. */
export class BlockReader implements ByteSource {
  private readonly blocks = new Map<number, Promise<Uint8Array>>();

  constructor(private readonly reader: ByteSource) {}

  async read(start: number, length: number): Promise<Uint8Array<ArrayBuffer>> {
    const bytes = new Uint8Array(length);
    let filled = 0;
    while (filled < length) {
      const at = start + filled;
      const number = Math.floor(at / BLOCK_BYTES);
      const part = (await this.block(number))
        .subarray(at - number * BLOCK_BYTES)
        .subarray(0, length - filled);
      if (part.length === 0) break; // the end of the file
      bytes.set(part, filled);
      filled += part.length;
    }
    return bytes.subarray(0, filled);
  }

  private block(number: number): Promise<Uint8Array> {
    const known = this.blocks.get(number);
    if (known) return known;
    if (this.blocks.size === MAX_BLOCKS) {
      throw new Error(`MP4 header spread over more than ${MAX_BLOCKS} blocks`);
    }
    const block = this.reader.read(number * BLOCK_BYTES, BLOCK_BYTES);
    this.blocks.set(number, block);
    return block;
  }
}

/** Null for a file without a head. `size` bounds the search for it. */
export async function readMp4Facts(source: ByteSource, size: number | null): Promise<Mp4Facts | null> {
  let seen = 0;
  for await (const box of walkBoxes(source, 0, size ?? Number.POSITIVE_INFINITY)) {
    if (box.type === 'moov') return readMovie(source, box.content, box.end);
    seen += 1;
    if (seen === MAX_TOP_BOXES) break;
  }
  return null;
}

/** The facts in the content of a "moov" box. */
export async function readMovie(source: ByteSource, start: number, end: number): Promise<Mp4Facts> {
  const facts: Mp4Facts = { durationSeconds: 0, videoTracks: [], audioTracks: [] };
  let tracks = 0;
  for await (const box of walkBoxes(source, start, end)) {
    if (box.type === 'mvhd') {
      const { duration, timescale } = await readTimes(source, box);
      if (timescale > 0) facts.durationSeconds = duration / timescale;
    } else if (box.type === 'trak') {
      await readTrack(source, box, facts);
      tracks += 1;
      if (tracks === MAX_TRACKS) break;
    }
  }
  return facts;
}

async function readTrack(source: ByteSource, trak: Box, facts: Mp4Facts): Promise<void> {
  const media = await findBox(source, trak, 'mdia');
  if (!media) return;
  let handler = '';
  let times = { duration: 0, timescale: 0, language: '' };
  let entry: SampleEntry | null = null;
  let samples = { count: 0, firstDelta: 0 };
  for await (const box of walkBoxes(source, media.content, media.end)) {
    if (box.type === 'hdlr') handler = nameAt(viewOf(await source.read(box.content, 12)), 8);
    else if (box.type === 'mdhd') times = await readTimes(source, box);
    else if (box.type === 'minf') {
      const table = await findBox(source, box, 'stbl');
      const description = table && (await findBox(source, table, 'stsd'));
      const durations = table && (await findBox(source, table, 'stts'));
      if (description) entry = readSampleEntry(await readTable(source, description));
      if (durations) samples = countSamples(await readTable(source, durations));
    }
  }
  if (!entry) return;
  const { codec, width, height, videoRange } = entry;
  if (handler === 'soun') facts.audioTracks.push({ codec, language: times.language });
  if (handler !== 'vide') return;
  const { duration, timescale } = times;
  const average = duration > 0 ? (samples.count * timescale) / duration : 0;
  const frameRate = average || (samples.firstDelta > 0 ? timescale / samples.firstDelta : 0);
  facts.videoTracks.push({ codec, width, height, videoRange, frameRate });
}

/** The boxes of a range, one after another; only their headers are read. */
async function* walkBoxes(source: ByteSource, start: number, end: number): AsyncGenerator<Box, void> {
  for (let at = start; at + 8 <= end; ) {
    const header = viewOf(await source.read(at, 16));
    if (header.byteLength < 8) return;
    const type = nameAt(header, 4);
    let size = header.getUint32(0);
    let headerLength = 8;
    if (size === 1) {
      if (header.byteLength < 16) return;
      size = Number(header.getBigUint64(8));
      headerLength = 16;
    } else if (size === 0) size = end - at;
    if (!/^[ -~]{4}$/.test(type) || size < headerLength) return;
    yield { type, content: at + headerLength, end: Math.min(at + size, end) };
    at += size;
  }
}

async function findBox(source: ByteSource, { content, end }: Box, type: string): Promise<Box | null> {
  for await (const box of walkBoxes(source, content, end)) if (box.type === type) return box;
  return null;
}

async function readTable(source: ByteSource, { content, end }: Box): Promise<DataView> {
  return viewOf(await source.read(content, Math.min(TABLE_BYTES, end - content)));
}

/** Of "mvhd" and "mdhd" boxes, which begin alike. */
async function readTimes(source: ByteSource, { content, end }: Box) {
  const times = { duration: 0, timescale: 0, language: '' };
  const view = viewOf(await source.read(content, Math.min(36, end - content)));
  const isLong = view.byteLength > 0 && view.getUint8(0) === 1;
  const languageAt = isLong ? 32 : 20;
  if (view.byteLength < languageAt) return times;
  times.timescale = view.getUint32(isLong ? 20 : 12);
  const duration = isLong ? view.getBigUint64(24) : BigInt(view.getUint32(16));
  const isKnown = duration !== BigInt.asUintN(isLong ? 64 : 32, -1n);
  times.duration = isKnown ? Number(duration) : 0;
  const packed = view.byteLength >= languageAt + 2 ? view.getUint16(languageAt) : 0;
  // Three letters of five bits each.
  if (packed) {
    times.language = String.fromCharCode(...[10, 5, 0].map((shift) => ((packed >> shift) & 31) + 96));
  }
  return times;
}

type SampleEntry = Omit<Mp4VideoTrack, 'frameRate'>;

/** The first one of a "stsd" box. Its size means something for pictures only. */
function readSampleEntry(view: DataView): SampleEntry | null {
  const start = 8;
  const content = start + 8;
  if (view.byteLength < content) return null;
  const entry: SampleEntry = { codec: nameAt(view, start + 4), width: 0, height: 0, videoRange: '' };
  if (view.byteLength < content + VIDEO_ENTRY_BYTES) return entry;
  entry.width = view.getUint16(content + 24);
  entry.height = view.getUint16(content + 26);
  const end = Math.min(start + view.getUint32(start), view.byteLength);
  for (let at = content + VIDEO_ENTRY_BYTES; at + 8 <= end; ) {
    const size = view.getUint32(at);
    const isColour = nameAt(view, at + 4) === 'colr' && at + 16 <= end && nameAt(view, at + 8) === 'nclx';
    if (isColour) entry.videoRange = transferToVideoRange(view.getUint16(at + 14));
    if (size < 8) break;
    at += size;
  }
  return entry;
}

/** Of a "stts" box. A long table isn't read whole, and so not counted. */
function countSamples(view: DataView): { count: number; firstDelta: number } {
  const entries = view.byteLength >= 16 ? view.getUint32(4) : 0;
  if (entries === 0) return { count: 0, firstDelta: 0 };
  const firstDelta = view.getUint32(12);
  if (8 + entries * 8 > view.byteLength) return { count: 0, firstDelta };
  let count = 0;
  for (let entry = 0; entry < entries; entry++) count += view.getUint32(8 + entry * 8);
  return { count, firstDelta };
}

function viewOf({ buffer, byteOffset, byteLength }: Uint8Array): DataView {
  return new DataView(buffer, byteOffset, byteLength);
}

function nameAt(view: DataView, at: number): string {
  if (at + 4 > view.byteLength) return '';
  return String.fromCharCode(...[0, 1, 2, 3].map((i) => view.getUint8(at + i)));
}
