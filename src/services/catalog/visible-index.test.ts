/*
 * Checks what a viewer sees of an index as categories are hidden, moved or locked, the parental
 * lock changes state, and versions are hidden by tag. The tests change stored preferences and the
 * shared lock, then read the same index again, so the order of steps within a test matters.
 * Reading the visible categories also records whether the lock hid any, and
 * parentalLockAffectsIndex answers from that record.
 */
import { beforeEach, expect, test } from 'vitest';
import { parentalLock } from '../parental/parental-lock';
import { StorageService } from '../storage/storage-service';
import type { CatalogIndexEntry, CatalogIndexRecord } from './catalog-entry';
import {
  categoryPrefs,
  moveCategory,
  saveCategoryPrefs,
  setCategoriesLocked,
  setCategoryHidden,
  visibleCategories,
} from './category-prefs';
import { groupTitlesSync } from './title-group';
import {
  forgetLockedIndexes,
  hiddenVersionEntries,
  lockedTitles,
  parentalLockAffectsIndex,
  visibilityKey,
  visibleIndexEntries,
} from './visible-index';

const CATEGORIES = ['Action', 'Drama', 'Adults 18+', 'SOCCER 1', 'SOCCER 2'].map((name, id) => ({
  id: String(id),
  name,
}));

/**
 * Ids are places in the argument list. All entries share one tmdbId, so grouping makes one title
 * of whatever is passed on, whether or not the names agree.
 */
function index(...entries: [name: string, categoryId: string][]): CatalogIndexRecord {
  const categories = CATEGORIES.slice(0, 3).map((category) => ({ ...category, ruleId: '', count: 1 }));
  return {
    ...{ kind: 'movies', categories, syncedAt: 0, rulesVersion: 6 },
    entries: entries.map(
      ([name, categoryId], id): CatalogIndexEntry => ({
        ...{
          id: String(id),
          name,
          categoryId,
          tmdbId: '7',
          dedupKey: 'tmdb:7',
          icon: '',
          ext: '',
          addedAt: 0,
        },
      }),
    ),
  };
}

const namesOf = (categories: readonly { name: string }[]) => categories.map(({ name }) => name);

// The record of what the lock hid lives in the module and would outlast a test; the check that
// nothing is known yet needs it empty.
beforeEach(() => {
  localStorage.clear();
  parentalLock.clearPin();
  forgetLockedIndexes();
});

test('live sport is left out, unless nothing else is there', () => {
  const visible = (...ids: number[]) =>
    namesOf(
      visibleCategories(
        ids.map((id) => CATEGORIES[id]!),
        'movies',
        categoryPrefs('a', 'movies'),
      ),
    );
  expect(visible(0, 3)).toEqual(['Action']);
  expect(visible(3)).toEqual(['SOCCER 1']);
  setCategoryHidden('a', 'movies', '0', true);
  // Hiding the one ordinary category doesn't bring sport back: what counts is that the list has
  // such a category, not that it shows.
  expect(visible(0, 3)).toEqual([]);
  setCategoryHidden('a', 'movies', '3', true);
  expect(visible(3, 4)).toEqual(['SOCCER 2']); // hiding one keeps the others
  setCategoryHidden('a', 'movies', '3', false);
  setCategoryHidden('a', 'movies', '0', false);
  // Showing a category again removes its override instead of storing a second one.
  expect(categoryPrefs('a', 'movies').overrides.size).toBe(0);
  // A forced category shows beside ordinary ones, and those that the order doesn't name come after
  // it.
  saveCategoryPrefs('a', 'movies', { overrides: new Map([['3', { forced: true }]]), order: ['3'] });
  expect(visible(0, 3)).toEqual(['SOCCER 1', 'Action']);
});

test('moving a category keeps the order that the viewer sees', () => {
  const shown = CATEGORIES.slice(0, 2);
  moveCategory('a', 'movies', shown, '0', -1);
  // The first category can't go further up, so no order is saved; the next move saves the whole
  // order as shown.
  expect(categoryPrefs('a', 'movies').order).toEqual([]);
  moveCategory('a', 'movies', shown, '1', -1);
  expect(categoryPrefs('a', 'movies').order).toEqual(['1', '0']);
});

test('saved titles of locked categories are out of sight, and unknown ones while any is locked', () => {
  const films = index(['Dune', '0'], ['Rocky', '1'], ['Night', '2']);
  // "0" has a copy in an unlocked category and drops out. "gone" isn't in the index, so the lock
  // may be the reason and it stays.
  expect([...lockedTitles(films, 'a', ['0', '2', 'gone'])]).toEqual(['2', 'gone']);
  parentalLock.setAdultShown(true);
  expect([...lockedTitles(films, 'a', ['0', '2', 'gone'])]).toEqual([]);
});

test('what is locked, hidden or of a hidden version is out of sight, and has another key', () => {
  const films = index(['EN - Dune', '0'], ['DE - Dune', '0'], ['EN - Rocky', '1'], ['Night', '2']);
  const keys = new Set<string>();
  const see = () => {
    keys.add(visibilityKey('a', 'movies'));
    return namesOf(visibleIndexEntries(films, 'a'));
  };
  expect(parentalLockAffectsIndex('a', 'movies')).toBe(true); // nobody knows yet
  expect(see()).toEqual(['EN - Dune', 'DE - Dune', 'EN - Rocky']);
  expect(parentalLockAffectsIndex('a', 'movies')).toBe(true);
  expect(visibleIndexEntries(films, 'a')).toBe(visibleIndexEntries(films, 'a'));

  parentalLock.setPin('1234');
  // The same four entries show before and after locking, yet the two keys differ, as the lock's
  // state is part of the key.
  expect(see()).toHaveLength(4);
  parentalLock.lock();
  expect(see()).toHaveLength(4);
  // False because the read just before recorded, for this state of the lock, that no category was
  // hidden. Locking one changes the lookup key, so the next answer is true again until the index
  // is read.
  expect(parentalLockAffectsIndex('a', 'movies')).toBe(false);
  setCategoriesLocked('a', 'movies', ['1'], true);
  expect(parentalLockAffectsIndex('a', 'movies')).toBe(true);
  expect(see()).toEqual(['EN - Dune', 'DE - Dune', 'Night']);
  setCategoryHidden('a', 'movies', '2', true);
  expect(see()).toEqual(['EN - Dune', 'DE - Dune']);
  StorageService.setHiddenVersionTags('a', ['DE']);
  expect(see()).toEqual(['EN - Dune']);
  // Only "EN - Dune" is visible by now, so the group lacks the German copy that
  // hiddenVersionEntries has to find in the full index.
  const [dune] = groupTitlesSync(visibleIndexEntries(films, 'a'));
  expect(namesOf(hiddenVersionEntries(films, 'a', dune!))).toEqual(['DE - Dune']);
  expect(keys.size).toBe(6);
});

test('hidden copies of a remake aren’t those of the film', () => {
  const films = index(['EN - Dune (2021)', '0'], ['DE - Dune (2021)', '0'], ['DE - Dune (1984)', '0']);
  // Without a tmdbId, copies are matched by dedupKey alone, which the 1984 film shares. Only
  // grouping them again by year keeps its copy out of the result.
  const entries = films.entries.map((entry) => ({ ...entry, tmdbId: '', dedupKey: 'title:dune' }));
  StorageService.setHiddenVersionTags('b', ['DE']);
  const [dune] = groupTitlesSync(entries.slice(0, 1));
  expect(namesOf(hiddenVersionEntries({ ...films, entries }, 'b', dune!))).toEqual(['DE - Dune (2021)']);
});
