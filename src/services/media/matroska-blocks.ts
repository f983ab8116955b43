/** Single blocks of a Matroska film, found where its index says that they are, or close by. */

import { childrenOf, type Element, findElement, readUint, readVint, walkElements } from './ebml';
import { MKV_IDS, MKV_LIMITS } from './matroska';
import type { RangeReader } from './range-reader';

export interface MatroskaBlock {
  trackNumber: number;
  /** From its cluster's time on. */
  relativeTime: number;
  /** 0 when absent. */
  duration: number;
  keyframe: boolean;
  lacing: Lacing;
  /** Its frames, as views into the bytes read. */
  payloads: Uint8Array<ArrayBuffer>[];
}

export enum Lacing {
  None,
  Xiph,
  Fixed,
  Ebml,
}

/** The block element that starts there and lies wholly in the bytes. */
export function readBlockAt(bytes: Uint8Array<ArrayBuffer>, position: number): MatroskaBlock | null {
  const [element] = walkElements(bytes, position, bytes.length);
  if (!element?.isWhole) return null;
  if (element.id === MKV_IDS.SIMPLE_BLOCK) {
    return decodeBlock(bytes, element.contentOffset, element.contentEnd, 0, true);
  }
  if (element.id !== MKV_IDS.BLOCK_GROUP) return null;
  let content: Element | null = null;
  let duration = 0;
  let keyframe = true;
  for (const child of childrenOf(bytes, element)) {
    if (child.id === MKV_IDS.BLOCK && child.isWhole) content = child;
    else if (child.id === MKV_IDS.BLOCK_DURATION) duration = readUint(bytes, child);
    else if (child.id === MKV_IDS.REFERENCE_BLOCK) keyframe = false;
  }
  const block = content && decodeBlock(bytes, content.contentOffset, content.contentEnd, duration, false);
  return block && { ...block, keyframe };
}

export function decodeBlock(
  bytes: Uint8Array<ArrayBuffer>,
  start: number,
  end: number,
  duration: number,
  simple: boolean,
): MatroskaBlock | null {
  const track = readVint(bytes, start);
  if (!track || start + track.length + 3 > end) return null;
  const at = start + track.length;
  const flags = bytes[at + 2]!;
  const lacing: Lacing = (flags >> 1) & 3;
  const payloads = splitFrames(bytes.subarray(at + 3, end), lacing);
  return (
    payloads && {
      trackNumber: track.value,
      relativeTime: new DataView(bytes.buffer, bytes.byteOffset + at).getInt16(0),
      duration,
      keyframe: simple && (flags & 0x80) !== 0,
      lacing,
      payloads,
    }
  );
}

/**
 * Where a block element of the track starts, at the given position or up to 16 bytes beside it, the nearest first. It
 * is told by its header and track number alone: its end may lie beyond the bytes.
 */
export function findBlockHeaderNear(
  bytes: Uint8Array,
  position: number,
  trackNumber: number,
): { position: number; length: number } | null {
  for (let distance = 0; distance <= MKV_LIMITS.CLUSTER_HEADER_SLACK; distance++) {
    for (const candidate of distance === 0 ? [position] : [position - distance, position + distance]) {
      const length = candidate < 0 ? null : blockLengthAt(bytes, candidate, trackNumber);
      if (length !== null) return { position: candidate, length };
    }
  }
  return null;
}

/**
 * The block of a track near a file offset, out of a window of bytes already read from there; what of it lies outside
 * is read. Null when there is none.
 */
export async function readBlockNear(
  reader: RangeReader,
  window: { start: number; bytes: Uint8Array<ArrayBuffer> },
  offset: number,
  trackNumber: number,
  checkLength: (length: number) => boolean,
): Promise<MatroskaBlock | null> {
  const found = findBlockHeaderNear(window.bytes, offset - window.start, trackNumber);
  if (!found || !checkLength(found.length)) return null;
  const isInside = found.position + found.length <= window.bytes.length;
  const block = isInside
    ? readBlockAt(window.bytes, found.position)
    : readBlockAt(await reader.read(window.start + found.position, found.length), 0);
  return block?.trackNumber === trackNumber ? block : null;
}

function blockLengthAt(bytes: Uint8Array, position: number, trackNumber: number): number | null {
  const [element] = walkElements(bytes, position, bytes.length);
  if (!element || element.size < 0) return null;
  const isGroup = element.id === MKV_IDS.BLOCK_GROUP;
  if (!isGroup && element.id !== MKV_IDS.SIMPLE_BLOCK) return null;
  const content = isGroup ? findElement(childrenOf(bytes, element), MKV_IDS.BLOCK) : element;
  const track = content && readVint(bytes, content.contentOffset);
  return track?.value === trackNumber ? element.headerLength + element.size : null;
}

/** Several frames may share a block; how their sizes are written is its lacing. Null when they don't fit in. */
function splitFrames(content: Uint8Array<ArrayBuffer>, lacing: Lacing): Uint8Array<ArrayBuffer>[] | null {
  if (lacing === Lacing.None) return [content];
  const last = content[0];
  if (last === undefined) return null;
  if (lacing === Lacing.Fixed) {
    const size = Math.floor((content.length - 1) / (last + 1));
    return Array.from({ length: last + 1 }, (_, i) => content.subarray(1 + i * size, 1 + (i + 1) * size));
  }
  const sizes = lacing === Lacing.Xiph ? xiphSizes(content, last) : ebmlSizes(content, last);
  if (!sizes) return null;
  const frames: Uint8Array<ArrayBuffer>[] = [];
  let { at } = sizes;
  for (const size of sizes.sizes) {
    if (size < 0 || at + size > content.length) return null;
    frames.push(content.subarray(at, at + size));
    at += size;
  }
  return [...frames, content.subarray(at)];
}

function xiphSizes(content: Uint8Array, count: number) {
  const sizes: number[] = [];
  let at = 1;
  while (sizes.length < count) {
    let size = 0;
    let byte: number | undefined;
    do {
      byte = content[at++];
      if (byte === undefined) return null;
      size += byte;
    } while (byte === 255);
    sizes.push(size);
  }
  return { sizes, at };
}

function ebmlSizes(content: Uint8Array, count: number) {
  const sizes: number[] = [];
  let at = 1;
  while (sizes.length < count) {
    const written = readVint(content, at);
    if (!written) return null;
    const { length, value } = written;
    const previous = sizes.at(-1);
    // After the first one come differences, moved up so that none is negative.
    sizes.push(previous === undefined ? value : previous + value - (2 ** (7 * length - 1) - 1));
    at += length;
  }
  return { sizes, at };
}
