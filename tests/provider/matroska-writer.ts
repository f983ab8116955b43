/** Writes Matroska files out of single blocks, with an index of every line and keyframe, for tests and the provider. */

export interface TrackBlock {
  /**
   * Written into a single byte beside its marker bit, so it must stay below 127.
   */
  track: number;
  /** Milliseconds. */
  time: number;
  data: Uint8Array;
  /** Blocks of lines have one; they stand in the index, as keyframes do. */
  duration?: number;
  keyframe?: boolean;
}

export interface MatroskaContent {
  /** TrackEntry elements. */
  tracks: Uint8Array[];
  /** As they shall stand in the file. */
  blocks: TrackBlock[];
  /** Empty bytes after each block, for files as heavy as real ones. */
  padding?: number;
}

type Content = Uint8Array | number | string;

/**
 * A block's time is stored as signed 16 bits relative to its cluster, which ends at 32767 ms. New
 * clusters every 5 seconds keep well within that.
 */
const CLUSTER_MS = 5000;

const encoder = new TextEncoder();

/** Numbers are written as short as they can be. */
export function element(id: number, ...content: Content[]): Uint8Array {
  const parts = content.map((part) => {
    if (typeof part === 'string') return encoder.encode(part);
    // Numbers become whole numbers of the fewest bytes; a float has to be handed over as bytes, as
    // the duration is.
    return typeof part === 'number' ? bigEndian(part) : part;
  });
  const size = parts.reduce((sum, { length }) => sum + length, 0);
  return join([bigEndian(id), sizeOf(size), ...parts]);
}

export function subtitleTrack(number: number, codec: string, language: string, ...more: Uint8Array[]) {
  const fields = [element(0xd7, number), element(0x73c5, number), element(0x83, 17), element(0x86, codec)];
  return element(0xae, ...fields, element(0x22b59c, language), ...more);
}

export function matroska({ tracks, blocks, padding = 0 }: MatroskaContent): Uint8Array {
  const duration = new Uint8Array(8);
  // The latest start among the blocks, so there must be at least one block.
  new DataView(duration.buffer).setFloat64(0, Math.max(...blocks.map(({ time }) => time)));
  // A million nanoseconds a tick makes all times in the file milliseconds.
  const info = element(0x1549a966, element(0x2ad7b1, 1_000_000), element(0x4489, duration));
  const start = [info, element(0x1654ae6b, ...tracks)];
  // Positions in the index count from the start of the segment's content. The seek head's length
  // is known before its value is, so a dummy can stand in for it here.
  let position = seekHead(0).length + start.reduce((sum, { length }) => sum + length, 0);
  const cues: Uint8Array[] = [];
  const clusters: { from: number; members: TrackBlock[] }[] = [];
  for (const block of blocks) {
    const cluster = clusters.at(-1);
    // With a cluster from 0, a block at 4999 joins it and one at 5000 opens the next. A block
    // earlier than the cluster's start stays in it too, with a negative relative time.
    if (cluster && block.time < cluster.from + CLUSTER_MS) cluster.members.push(block);
    else clusters.push({ from: block.time, members: [block] });
  }
  // A Void element, which players skip. Its id and size add 6 bytes to the padding asked for.
  const filling = padding > 0 ? element(0xec, new Uint8Array(padding)) : new Uint8Array();
  const written = clusters.map(({ from, members }) => {
    const parts = [element(0xe7, from)];
    let inside = parts[0]!.length;
    for (const block of members) {
      const part = blockElement(block, from);
      // Has to come before inside and position move on, as both still point at this block and its
      // cluster.
      if (block.keyframe || block.duration) cues.push(cuePoint(block, position, inside));
      parts.push(part, filling);
      inside += part.length + filling.length;
    }
    const cluster = element(0x1f43b675, ...parts);
    position += cluster.length;
    return cluster;
  });
  // After the clusters are written, position is their end, which is where the index begins.
  const segment = [seekHead(position), ...start, ...written, element(0x1c53bb6b, ...cues)];
  const size = segment.reduce((sum, { length }) => sum + length, 0);
  const kind = element(0x1a45dfa3, element(0x4282, 'matroska'), element(0x4287, 4), element(0x4285, 2));
  return join([kind, bigEndian(0x18538067), sizeOf(size), ...segment]);
}

export function join(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

function blockElement({ track, time, data, duration, keyframe }: TrackBlock, clusterTime: number) {
  const head = new DataView(new ArrayBuffer(4));
  head.setUint8(0, 0x80 | track);
  // Relative to the cluster, and negative for pictures shown before its first block.
  head.setInt16(1, time - clusterTime);
  head.setUint8(3, keyframe && !duration ? 0x80 : 0);
  const content = [new Uint8Array(head.buffer), data];
  // A simple block has no room for a duration, so lines are wrapped in a group.
  return duration
    ? element(0xa0, element(0xa1, ...content), element(0x9b, duration))
    : element(0xa3, ...content);
}

function cuePoint({ track, time, duration }: TrackBlock, cluster: number, inside: number): Uint8Array {
  const place = [element(0xf7, track), element(0xf1, cluster), element(0xf0, inside)];
  if (duration) place.push(element(0xb2, duration));
  return element(0xbb, element(0xb3, time), element(0xb7, ...place));
}

/** Always of the same length, so that everything behind it keeps its place. */
function seekHead(cuesPosition: number): Uint8Array {
  // Eight fixed bytes instead of a number, which element would shorten and so shift everything
  // behind it.
  const position = new DataView(new ArrayBuffer(8));
  position.setBigUint64(0, BigInt(cuesPosition));
  const entry = [element(0x53ab, 0x1c53bb6b), element(0x53ac, new Uint8Array(position.buffer))];
  return element(0x114d9b74, element(0x4dbb, ...entry));
}

function bigEndian(value: number): Uint8Array {
  const bytes = [value % 256];
  // Division instead of bit shifts, which would cut values to 32 bits. 300 gives 1 and 44, and 0
  // gives a single zero byte.
  for (let rest = Math.floor(value / 256); rest > 0; rest = Math.floor(rest / 256)) bytes.unshift(rest % 256);
  return new Uint8Array(bytes);
}

/**
 * 300 becomes 08 00 00 01 2c. The fixed length holds sizes below 2 ** 32.
 */
function sizeOf(size: number): Uint8Array {
  const bytes = new Uint8Array(5);
  new DataView(bytes.buffer).setUint32(1, size);
  bytes[0] = 0x08; // five bytes, always
  return bytes;
}
