/*
 * Times `XMLTVParser` on a large generated guide against a general XML reader that has no handlers
 * attached. The guide is built and cut into pieces once, and both sides read the same pieces, so
 * making the text isn't part of what is compared. One parse before the comparison checks the
 * counts, which shows that the parser went through the whole guide.
 */
import { SaxesParser } from 'saxes';
import { expect, test } from 'vitest';
import { compare } from '../../../tests/bench/compare';
import { GUIDE_LIMITS } from './guide-loader';
import { XMLTVParser } from './xmltv-parser';

const CHANNELS = 3000;
const PROGRAMMES = 100;
const PIECE_UNITS = 64 * 1024;
const NOW = Date.parse('2026-03-01T00:00Z');
/**
 * The 100 programmes of a channel cover 75 hours. The 36 expected to be kept are the first 27 of
 * them.
 */
const LENGTH = 45 * 60_000;

/** 86 MB. */
function guidePieces(): string[] {
  // Leaving only the digits and cutting after 14 drops the milliseconds: 00:45 on that day becomes
  // "20260301004500 +0000".
  const stamp = (time: number) => `${new Date(time).toISOString().replace(/\D/g, '').slice(0, 14)} +0000`;
  // One more than there are programmes, because each ends at the stamp where the next begins.
  const stamps = Array.from({ length: PROGRAMMES + 1 }, (_, i) => stamp(NOW + i * LENGTH));
  const parts = ['<?xml version="1.0" encoding="UTF-8"?>\n<tv generator-info-name="Bench">\n'];
  for (let channel = 0; channel < CHANNELS; channel++) {
    parts.push(
      `<channel id="channel${channel}.example"><display-name>Channel ${channel}</display-name></channel>\n`,
    );
  }
  for (let channel = 0; channel < CHANNELS; channel++) {
    for (let i = 0; i < PROGRAMMES; i++) {
      parts.push(
        `<programme start="${stamps[i]}" stop="${stamps[i + 1]}" channel="channel${channel}.example">` +
          `<title lang="en">The evening in pictures ${i}</title>` +
          `<desc lang="en">Reports &amp; talks from channel ${channel}: what moved the country today, who decides tomorrow, and a walk along the shore.</desc>` +
          '<category>News</category></programme>\n',
      );
    }
  }
  parts.push('</tv>\n');
  const text = parts.join('');
  const count = Math.ceil(text.length / PIECE_UNITS);
  // Cuts fall wherever the length says, also inside tags, and the last piece may be shorter.
  return Array.from({ length: count }, (_, i) => text.slice(i * PIECE_UNITS, (i + 1) * PIECE_UNITS));
}

test('reading a guide of 300,000 programmes', async () => {
  const pieces = guidePieces();
  const parse = () => {
    const parser = new XMLTVParser({ nowMs: NOW, ...GUIDE_LIMITS });
    for (const piece of pieces) parser.write(piece);
    parser.finish();
    return parser.stats;
  };
  // What lies further ahead than the viewer can go is read, too, but not kept.
  expect(parse()).toMatchObject({ programmesSeen: CHANNELS * PROGRAMMES, programmesKept: CHANNELS * 36 });
  await compare(
    {
      'a general XML reader, building nothing': () => {
        const reader = new SaxesParser();
        for (const piece of pieces) reader.write(piece);
        reader.close();
      },
      'into the finished guide': parse,
    },
    { rounds: 5, atMost: { 'into the finished guide': 1 } },
  );
});
