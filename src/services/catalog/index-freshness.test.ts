/*
 * Checks when an index is fresh, which categories wait for a later reading, and what a partial
 * reading keeps of the index before it. The records are built from short texts, with ages counted
 * back from a fixed time.
 */
import { expect, test } from 'vitest';
import type { CatalogIndexEntry, CatalogIndexRecord, IndexCategory } from './catalog-entry';
import { categoriesToCarry, isIndexFresh, mergeIndexCategories } from './index-freshness';

const HOUR = 3_600_000;
const NOW = 1_800_000_000_000;

/** "a1 b- c2h25": a has one entry, b none and has failed, c has two that were read 25 hours ago. */
function index(text: string, syncedHoursAgo = 0): CatalogIndexRecord {
  const categories = text.split(' ').flatMap((part): IndexCategory[] => {
    const [, id, count, hours = syncedHoursAgo] = /^(\w)(\d|-|~)(?:h(\d+))?$/.exec(part) ?? [];
    // Splitting an empty text still gives one empty part, which must not become a category.
    if (!id) return [];
    const about = { id, name: id, ruleId: '', count: Number(count) || 0 };
    if (count === '~') return [{ ...about, carried: true }];
    return [{ ...about, ...(count === '-' ? { failed: true } : { fetchedAt: NOW - Number(hours) * HOUR }) }];
  });
  const entries = categories.flatMap(({ id: categoryId, count }) =>
    Array.from({ length: count }, (_, n) => ({ id: `${categoryId}${n}`, categoryId }) as CatalogIndexEntry),
  );
  const syncedAt = NOW - syncedHoursAgo * HOUR;
  return { kind: 'movies', entries, categories, syncedAt, rulesVersion: 6 };
}

test.each([
  ['a1 b-', 0.1, true], // whatever is missing, it was just built
  ['a1 b1', 23, true],
  ['a1 b-', 1, false],
  ['a1 b1h25', 1, false],
  ['', 0.1, true],
  ['', 1, false],
  ['a1', -9000, false], // the clock was a year ahead
])('an index of %j from %d hours ago is fresh: %s', (text, hoursAgo, isFresh) => {
  expect(isIndexFresh(index(text, hoursAgo), NOW)).toBe(isFresh);
});

// In the first case b is missing and c, at 40 hours, is the oldest, so they use up the budget of
// 2; a is due as well but waits, and d is too young.
test.each([
  ['the missing ones first', 'a1h30 b- c1h40 d1h2', 2, false, 'ad'],
  ['the rest too when the viewer asks', 'a1h2 b1h3 c-', 2, true, 'a'],
  ['none that is young', 'a1h2 b1h3', 9, false, 'ab'],
])('%s are read again', (_, text, budget, forced, carried) => {
  expect(categoriesToCarry(index(text, 1), budget, forced, NOW).join('')).toBe(carried);
});

test('what was not read, or could not be, stays as it was', () => {
  // a was read, so its one new entry replaces the two old ones. b and c keep theirs with the old
  // time, x is not in the new list and loses its entry, and d has nothing to keep, so it counts as
  // failed.
  const { entries, categories } = mergeIndexCategories(index('a2h30 b1h30 c1h30 x1'), index('a1 b~ c- d~'));
  expect(entries.map(({ id }) => id)).toEqual(['a0', 'b0', 'c0']);
  const readAt = NOW - 30 * HOUR;
  expect(categories.map(({ name: _name, ruleId: _rule, ...rest }) => rest)).toEqual([
    { id: 'a', count: 1, fetchedAt: NOW },
    { id: 'b', count: 1, fetchedAt: readAt },
    { id: 'c', count: 1, fetchedAt: readAt, failed: true },
    { id: 'd', count: 0, failed: true },
  ]);
});
