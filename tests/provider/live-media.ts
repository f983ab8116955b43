/** The live channels' pictures: short recorded loops that go on for ever, as segments and as streams. */

import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';
import type { Brand, Quality } from './line-up.ts';
import {
  type Continuity,
  cutSegments,
  type Segment,
  shiftSegment,
  withAc3Sound,
} from './transport-stream.ts';

export const SEGMENT_SECONDS = 2;

/**
 * Segments are counted from some eight days ago, so that archives have numbers too. MPEG-TS clocks start
 * anew every 26.5 hours; with 6 hours on top none does so while a test runs.
 */
const CLOCK_TURN = 2 ** 33 / 90_000;
const EPOCH = Math.floor((Date.now() / 1000 - 7 * CLOCK_TURN) / SEGMENT_SECONDS) * SEGMENT_SECONDS - 6 * 3600;
/** A new viewer gets this much at once, as players want something to start with. */
const BURST_SEGMENTS = 2;
const PARTS_PER_SEGMENT = 10;

const loops = new Map<string, Segment[]>();

function loopOf(brand: Brand, quality: Quality): Segment[] {
  const name = `${brand}-${quality}`;
  const known = loops.get(name);
  if (known) return known;
  const file = new URL(`../media/live/${name}.ts.gz`, import.meta.url);
  const segments = cutSegments(gunzipSync(readFileSync(file)), SEGMENT_SECONDS);
  loops.set(name, segments);
  return segments;
}

/** The number of the segment that is being broadcast at a moment (milliseconds since 1970). */
export function segmentNumber(at: number): number {
  return Math.floor((at / 1000 - EPOCH) / SEGMENT_SECONDS);
}

export function segmentTime(number: number): Date {
  return new Date((EPOCH + number * SEGMENT_SECONDS) * 1000);
}

/** One segment of a channel. Numbers before the first and after the newest one work too. */
export function segmentBytes(
  brand: Brand,
  quality: Quality,
  number: number,
  continuity: Continuity = new Map(),
  padding = 0,
): Buffer {
  const loop = loopOf(brand, quality);
  const turn = Math.floor(number / loop.length);
  const segment = loop[number - turn * loop.length];
  if (!segment) throw new Error(`No segment ${number} of ${brand}`);
  return shiftSegment(segment, turn * loop.length * SEGMENT_SECONDS, continuity, padding);
}

/** What a channel's stream has that players stumble over. */
export interface StreamFaults {
  /** After so many seconds the time stamps jump an hour ahead. */
  jumpAfter: number;
  /** The sound is AC-3, which browsers don't decode. */
  hasAc3: boolean;
}

/** A channel as one endless stream, sent as fast as it is watched. */
export async function* liveStream(
  brand: Brand,
  quality: Quality,
  { jumpAfter, hasAc3 }: StreamFaults,
): AsyncGenerator<Uint8Array> {
  const continuity: Continuity = new Map();
  const startedAt = Date.now();
  const first = segmentNumber(startedAt);
  for (let count = 0; ; count++) {
    const jump = jumpAfter > 0 && count * SEGMENT_SECONDS >= jumpAfter ? 3600 / SEGMENT_SECONDS : 0;
    const segment = segmentBytes(brand, quality, first + count + jump, continuity);
    const bytes = hasAc3 ? withAc3Sound(segment) : segment;
    if (count < BURST_SEGMENTS) {
      yield bytes;
      continue;
    }
    const size = Math.ceil(bytes.length / PARTS_PER_SEGMENT);
    for (let part = 0; part < PARTS_PER_SEGMENT; part++) {
      const sent = count - BURST_SEGMENTS + part / PARTS_PER_SEGMENT;
      await sleep(Math.max(0, startedAt + sent * SEGMENT_SECONDS * 1000 - Date.now()));
      yield bytes.subarray(part * size, (part + 1) * size);
    }
  }
}

/** A past programme as one stream that ends, as fast as the viewer takes it. */
export async function* archiveStream(
  brand: Brand,
  quality: Quality,
  from: number,
  seconds: number,
  padding = 0,
): AsyncGenerator<Uint8Array> {
  const continuity: Continuity = new Map();
  const first = segmentNumber(from);
  for (let count = 0; count < seconds / SEGMENT_SECONDS; count++) {
    yield segmentBytes(brand, quality, first + count, continuity, padding);
  }
}
