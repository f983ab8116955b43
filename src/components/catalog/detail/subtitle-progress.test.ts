/*
 * Checks how reports of a subtitle read become a percentage, and how that and the time passed
 * become the seconds left.
 */
import { expect, test } from 'vitest';
import { subtitleReadEta, subtitleReadProgress } from './subtitle-progress';

const reading = { stage: 'reading', candidate: 1, candidateCount: 1, lang: 'en' } as const;

// At an even pace, 30 % in 20 s leaves about 47 s, told as 50; 90 % in 9 s leaves 1 s, told as 5.
// Too small a share or too short a time gives null.
test.each([
  [3, 10, null], // hardly begun
  [50, 2, null],
  [50, 20, 20],
  [30, 20, 50],
  [80, 40, 10],
  [90, 9, 5],
])('%i %% after %i s: %s seconds left', (percent, seconds, left) => {
  expect(subtitleReadEta({ percent, startedAt: 1000, lang: 'en' }, 1000 + seconds * 1000)).toBe(left);
});

test('the time of a read counts from its first report, and it is never done before it ends', () => {
  const first = subtitleReadProgress({ ...reading, done: 1, total: 200 }, null, 5000);
  const last = subtitleReadProgress({ ...reading, done: 200, total: 200 }, first, 9000);
  expect(last).toEqual({ percent: 99, startedAt: 5000, lang: 'en' });
  // Another language is another read, so its time starts afresh.
  expect(subtitleReadProgress({ ...reading, lang: 'de', done: 1, total: 2 }, last, 9000)?.startedAt).toBe(
    9000,
  );
  expect(subtitleReadProgress({ ...reading, stage: 'probing', done: 0, total: 0 }, last)).toBeNull();
});
