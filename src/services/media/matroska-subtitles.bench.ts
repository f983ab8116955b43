/*
 * Weighs extraction of subtitle lines from an in-memory film against a plain sum over the same
 * bytes. One extraction runs first to record what the reader handed out, and those recorded slices
 * then feed the baseline that `compare` gets beside it.
 */
import { expect, test } from 'vitest';
import { compare } from '../../../tests/bench/compare';
import { matroska, subtitleTrack, type TrackBlock } from '../../../tests/provider/matroska-writer';
import { readMatroskaHead } from './matroska';
import { extractMatroskaSubtitles } from './matroska-subtitles';
import type { RangeReader } from './range-reader';

const LINES = 1000;

/** A film of 10 MB with a line every few seconds. */
function film(): Uint8Array<ArrayBuffer> {
  const blocks = Array.from({ length: LINES }, (_, line): TrackBlock => {
    const data = new TextEncoder().encode(
      `This is line ${line} of the film,\nand it goes on in a second row.`,
    );
    return { track: 3, time: line * 2400, duration: 2000, data };
  });
  return matroska({ tracks: [subtitleTrack(3, 'S_TEXT/UTF8', 'eng')], blocks, padding: 10_000 }).slice();
}

test('reading 1000 subtitle lines out of a film in memory', async () => {
  const file = film();
  const reads: Uint8Array<ArrayBuffer>[] = [];
  const reader: RangeReader = {
    size: async () => file.length,
    async read(start, length) {
      // A view costs no copy, so the reader adds next to nothing to the extraction's time.
      const bytes = file.subarray(start, start + length);
      reads.push(bytes);
      return bytes;
    },
  };
  const head = await readMatroskaHead(reader);
  const extract = () => extractMatroskaSubtitles(reader, head!, head!.subtitleTracks[0]!);
  expect((await extract()).cueCount).toBe(LINES);
  // Later runs of `extract` go on pushing to `reads`; without this copy the baseline would grow
  // while it is measured.
  const needed = reads.slice();
  const sumUp = () => {
    let sum = 0;
    for (const bytes of needed) for (let at = 0; at < bytes.length; at++) sum += bytes[at]!;
    return sum;
  };
  await compare(
    { 'one pass over its bytes': sumUp, 'reading the lines': extract },
    { atMost: { 'reading the lines': 20 } },
  );
});
