/*
 * Saves small homes through `saveHomeSnapshot` and reads them back with `loadHomeSnapshot`, to pin
 * down what is kept, what is cut and when nothing is given. The cache entry's key holds the
 * visibility at saving, and loading works it out anew from the stored settings. So both the caches
 * and the settings are emptied before each test, or one test's home or hidden tags would reach the
 * next.
 */
import { beforeEach, expect, test } from 'vitest';
import { clearAllCaches } from '../../cache/cache-storage';
import { StorageService } from '../../storage/storage-service';
import type { ResumePoint } from '../../storage/user-data-records';
import { setCategoriesLocked } from '../category-prefs';
import { groupTitlesSync } from '../title-group';
import { visibilityKey } from '../visible-index';
import type { CatalogRow, GenreCatalog } from './catalog-row';
import { loadHomeSnapshot, saveHomeSnapshot } from './home-snapshot';

const groups = groupTitlesSync(
  Array.from({ length: 60 }, (_, index) => ({
    ...{ id: String(index), name: `Film ${index}`, dedupKey: '', categoryId: '1', tmdbId: '' },
    ...{ icon: '', ext: 'mkv', addedAt: 0 },
  })),
);
const row = (id: number, from: number, count: number, more: Partial<CatalogRow> = {}): CatalogRow => ({
  ...{ id, name: `Row ${id}`, titles: groups.slice(from, from + count), ...more },
});

/**
 * The visibility is read at this moment, so settings must be changed before the call to count for
 * the saved home and after it to make that home stale.
 */
async function save(rows: CatalogRow[], resumed = '58'): Promise<void> {
  const catalog: GenreCatalog = { kind: 'movies', rows, groups, resolvedCount: 0, tmdbIds: [] };
  await saveHomeSnapshot('a', {
    ...{ catalog, personalRows: [row(-11, 40, 12)], building: true, filter: '4k' },
    ...{ resumePoints: [{ itemId: resumed } as ResumePoint], visibility: visibilityKey('a', 'movies') },
  });
}

beforeEach(async () => {
  await clearAllCaches();
  StorageService.clearAll();
});

test('the home comes back as it was shown, with one title more for each row', async () => {
  const ranks = Array.from({ length: 50 }, (_, index) => `${index + 1}.`);
  await save([row(28, 0, 50), row(-3, 0, 50, { titleLimit: 12, prefixes: ranks })]);
  const home = (await loadHomeSnapshot('a', 'movies'))!;
  // Each row keeps its limit plus one: 31 where the general cap applies, 13 for `titleLimit: 12`.
  // `titleCount` still tells the full 50.
  expect(home.rows.map(({ titles, titleCount }) => [titles.length, titleCount])).toEqual([
    [31, 50],
    [13, 50],
  ]);
  // Prefixes are cut to the same length as the titles, as the two belong together by position.
  expect(home.rows[1]!.prefixes).toHaveLength(13);
  // The same object, not merely an equal one: both rows look their keys up in one map.
  expect(home.rows[1]!.titles[4]).toBe(home.rows[0]!.titles[4]);
  expect(home.snapshot).toMatchObject({ building: true, filter: '4k', personalRows: [{ id: -11 }] });
  // Films 0 to 30 from the first row, which include the second row's 13, then 40 to 51 from the
  // personal row and the one to resume.
  expect(home.groups).toHaveLength(31 + 12 + 1);
  expect(home.groups.at(-1)!.displayName).toBe('Film 58'); // it goes on, though no row has it
  expect(await loadHomeSnapshot('a', 'series')).toBeNull();
});

test('what is hidden or locked since then doesn’t come back', async () => {
  await save([row(28, 0, 12)]);
  StorageService.setHiddenVersionTags('a', ['DE']);
  expect(await loadHomeSnapshot('a', 'movies')).toBeNull();
  // The saved home was only out of reach: with the former setting the former key is back.
  StorageService.setHiddenVersionTags('a', []);
  expect(await loadHomeSnapshot('a', 'movies')).not.toBeNull();

  StorageService.set('parental_lock', { salt: 'a', hash: 'b' });
  // Saved again with the lock already set up, so that locking the category is the only change
  // before the last load.
  await save([row(28, 0, 12)]);
  expect(await loadHomeSnapshot('a', 'movies')).not.toBeNull();
  setCategoriesLocked('a', 'movies', ['1'], true);
  expect(await loadHomeSnapshot('a', 'movies')).toBeNull();
});

test('a home without rows is none', async () => {
  // The personal row and the resume point are stored even so, but unpacking gives null as soon as
  // `rows` is empty.
  await save([]);
  expect(await loadHomeSnapshot('a', 'movies')).toBeNull();
});
