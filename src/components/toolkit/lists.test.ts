/*
 * Checks the arithmetic behind the lists on plain numbers, with no element drawn: which rows a
 * window needs, how far to scroll for a row, where arrows lead in a grid, and how wheel movement
 * adds up to steps. Most tests drive one object through several calls, so an expectation often
 * rests on the state that the calls before it left.
 */
import { describe, expect, test } from 'vitest';
import { GridVirtualizer } from './grid-virtualizer';
import { ListVirtualizer } from './list-virtualizer';
import { WheelNotches, wheelDeltaPixels } from './wheel-notches';

describe('a list of equal rows', () => {
  test.each([
    // row size, overscan, offset, rows, window, start, end
    [88, 3, 0, 1000, 880, 0, 16],
    [88, 3, 44000, 1000, 880, 497, 513],
    [100, 2, 0, 5, 1000, 0, 5],
    [100, 2, 99_000, 1000, 1000, 988, 1000],
    [100, 2, 0, 0, 1000, 0, 0],
  ])(
    'of %i px, overscan %i, at %i, %i rows in %i px',
    (itemSize, overscan, offset, count, size, start, end) => {
      // For the second case, 44000 / 88 is row 500, less 3 gives 497; the 10 visible rows and
      // twice the overscan then end at 513. At 99,000 the end would be 1002 and is cut to the
      // count.
      const list = new ListVirtualizer({ itemSize, overscan, fallbackViewportSize: size });
      list.setScrollOffset(offset);
      expect(list.getRange(count)).toEqual({ start, end });
    },
  );

  test('scrolls by the least that shows a row, leading block included', () => {
    const list = new ListVirtualizer({ itemSize: 100, overscan: 0, fallbackViewportSize: 1000 });
    list.setLeadingSize(300);
    expect([list.ensureVisible(0), list.scrollOffset]).toEqual([false, 0]);
    // Row 9 ends at 300 + 1000, which is 300 beyond the window of 1000.
    expect([list.ensureVisible(9), list.scrollOffset]).toEqual([true, 300]);
    list.setScrollOffset(500);
    expect([list.ensureVisible(0), list.scrollOffset]).toEqual([true, 300]);
    list.centerOn(20);
    expect(list.scrollOffset).toBe(300 + 2000 - 450);
    expect(list.ensureVisible(-1)).toBe(false);
  });
});

test('a list of differing rows', () => {
  const list = new ListVirtualizer({ overscan: 0, fallbackViewportSize: 10 });
  list.setItemSizes([10, 20, 30]);
  list.setScrollOffset(15);
  // The rows start at 0, 10 and 30, and the window covers 15 to 25, which lies wholly in row 1.
  expect(list.getRange(3)).toEqual({ start: 1, end: 2 });
  // A difference of up to 0.1 counts as no change, so the size stays 20.
  expect(list.updateItemSizes([{ index: 1, size: 20.05 }])).toBe(false);
  expect(
    list.updateItemSizes([
      { index: 1, size: 4 },
      { index: 7, size: 5 }, // a row that is gone
    ]),
  ).toBe(true);
  // With sizes 10, 4 and 30 the starts are 0, 10 and 14; an index past the end yields the total,
  // 44.
  expect([list.getItemOffset(2), list.getItemOffset(9), list.getTotalSize(3)]).toEqual([14, 44, 44]);
  expect(list.getRange(3)).toEqual({ start: 2, end: 3 });
  expect(() => list.updateItemSizes([{ index: 0, size: 0 }])).toThrow(RangeError);
});

test('arrows in a grid hold at its edges', () => {
  const grid = new GridVirtualizer({
    columnStride: 200,
    rowStride: 300,
    overscanRows: 1,
    fallbackViewportWidth: 1000,
    fallbackViewportHeight: 600,
  });
  // Nine items in five columns leave a second row of four, so down from 3 finds 8 while 4 and 8
  // are both the last of their rows.
  const moves = [
    [7, 'down', 7],
    [7, 'right', 8],
    [8, 'right', 8],
    [4, 'right', 4],
    [5, 'left', 5],
    [3, 'down', 8],
    [7, 'up', 2],
  ] as const;
  for (const [from, direction, to] of moves) expect(grid.getAdjacentIndex(from, direction, 9)).toBe(to);
  expect(grid.getRange(9)).toEqual({ start: 0, end: 9, startRow: 0, endRow: 2, columns: 5 });
  expect(grid.getItemPosition(7, 5)).toEqual({ left: 400, top: 300 });
});

test('wheel movement becomes whole steps', () => {
  const wheel = new WheelNotches();
  const steps = [
    [30, 1000, 0],
    [30, 1100, 1], // 60 of 100: 40 are owed
    [30, 1200, 0],
    [-100, 1300, -1], // another direction starts anew
    [-900, 1400, -1], // a flick banks half a notch at most
    [-10, 1500, -1],
    [30, 2100, 0], // after a pause too
  ] as const;
  for (const [delta, now, step] of steps) expect(wheel.step(delta, now)).toBe(step);
  expect([0, 1, 2].map((mode) => wheelDeltaPixels(3, mode, 1920))).toEqual([3, 120, 5760]);
});
