/*
 * Checks the look-ups of `ProgrammeTimeIndex` on one small list that overlaps itself and isn't in
 * order of start, so that both the sorting and the running maximum of the ends matter.
 */
import { expect, test } from 'vitest';
import type { Programme } from './guide-types';
import { ProgrammeTimeIndex } from './programme-time-index';

/** Hours. */
const programme = (title: string, start: number, stop: number) => ({ title, start, stop }) as Programme;

const LIST = [
  programme('late', 14, 15),
  programme('long', 6, 12),
  programme('short', 8, 9),
  programme('next', 9, 10),
];
const index = new ProgrammeTimeIndex(LIST);
const titles = (programmes: Programme[]) => programmes.map(({ title }) => title).join(' ');

test.each([
  [5, undefined],
  [8.5, 'long'], // began first
  [12, undefined],
  [14, 'late'],
  [15, undefined],
])('on at %f: %s', (time, title) => expect(index.currentAt(time)?.title).toBe(title));

test('ranges leave out what only touches them; the list itself keeps its order', () => {
  expect(titles(index.startingInRange(6, 9))).toBe('long short');
  // The maximum end is 12 from `long` on, so the slice still holds `short`, which ended at 9. Only
  // the filter on `stop` takes it out.
  expect(titles(index.intersectingRange(9, 14))).toBe('long next');
  expect(titles(index.intersectingRange(8.2, 8.4))).toBe('long short');
  expect(titles(index.upcomingAfter(8, 5))).toBe('next late');
  expect(index.upcomingAfter(0, 0)).toEqual([]);
  expect(index.intersectingRange(9, 9)).toEqual([]);
  expect([index.atStart(8)?.title, index.atStart(8.5)]).toEqual(['short', null]);
  expect(LIST[0]!.title).toBe('late');
});
