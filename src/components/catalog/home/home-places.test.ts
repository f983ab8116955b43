import { expect, test } from 'vitest';
import {
  cardRange,
  columnBelow,
  HERO,
  offsetShowing,
  pagedColumn,
  placeAfterWheel,
  rowsOffset,
  stageOffset,
  viewPosition,
} from './home-places';

test.each([
  // row with the focus, picture and rows moved up, rows moved up further, screenful
  [HERO, 0, 0, 0],
  [0, 0, 0, 0],
  [1, 904, 0, 444],
  [2, 904, 0, 444],
  [3, 904, 444, 888],
  [9, 904, 3108, 3552],
])('with the focus in row %i', (place, stage, rows, view) => {
  expect([stageOffset(place), rowsOffset(place), viewPosition(place)]).toEqual([stage, rows, view]);
});

test.each([
  [HERO, 1, 1],
  [0, 1, 1],
  [1, 1, 3], // row 2 was in sight already
  [2, -1, 0],
  [1, -1, 0],
  [0, -1, null], // the picture is in sight
  [9, 1, null],
] as const)('the wheel leads from row %i by %i to %s', (place, step, next) => {
  expect(placeAfterWheel(place, step, 10)).toBe(next);
});

test('a row scrolls by whole cards, and only when the focus would leave it', () => {
  expect(offsetShowing(0, 7)).toBe(0);
  expect(offsetShowing(0, 8)).toBe(208);
  expect(offsetShowing(208, 1)).toBe(208);
  expect(offsetShowing(208, 0)).toBe(0);
});

test.each([
  [12, 10, 0, 31, 2], // the third in sight stays the third in sight
  [2, 0, 10, 31, 12],
  [12, 10, 0, 2, 1], // a short row ends before
])(
  'from column %i of a row scrolled by %i cards into one scrolled by %i with %i cards: %i',
  (column, scrolled, nextScrolled, count, next) => {
    expect(columnBelow(column, 208 * scrolled, 208 * nextScrolled, count)).toBe(next);
  },
);

test('paging ends with a full page', () => {
  const pages = [0, 7, 14, 21, 23].map((first) => pagedColumn(208 * first, 7, 31));
  expect(pages).toEqual([7, 14, 21, 23, 23]);
  expect(pagedColumn(0, 7, 5)).toBe(0);
});

test('only the cards in sight and three beside them are drawn', () => {
  expect(cardRange(0, 31)).toEqual({ start: 0, end: 15 });
  expect(cardRange(208 * 10, 31)).toEqual({ start: 7, end: 22 });
});
