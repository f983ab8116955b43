import { expect, test } from 'vitest';
import type { Programme } from '../../services/guide/guide-types';
import { daysOf, todayIndex } from './guide-days';

const HOUR = 3_600_000;
const now = new Date(2026, 4, 10, 12).getTime();
const midnight = new Date(2026, 4, 10).getTime();

const list = (...starts: number[]) => starts.map((start) => ({ start }) as Programme);

test.each([
  ['yesterday to the day after tomorrow', [list(now - 24 * HOUR, now), list(now, now + 48 * HOUR)], 4, 1],
  ['tomorrow on', [list(now + 24 * HOUR)], 1, 0],
  ['until yesterday', [list(now - 72 * HOUR, now - 24 * HOUR)], 3, 2],
  ['thirty days', [list(now, now + 30 * 24 * HOUR)], 21, 0],
  ['a first time that is none', [list(Number.NaN, now)], 1, 0],
  ['nothing', [[]], 0, 0],
])('programmes of %s', (_, lists, count, today) => {
  const days = daysOf(lists);
  expect(days).toHaveLength(count);
  expect(todayIndex(days, now)).toBe(today);
  if (days.includes(midnight)) expect(days.indexOf(midnight)).toBe(today);
});
