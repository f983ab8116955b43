/**
 * What the viewer may see of a stored index. Three things change it without a new build: which categories are hidden or
 * locked, the parental lock's state, and the versions that the account never shows.
 */

import { parentalLock } from '../parental/parental-lock';
import { StorageService } from '../storage/storage-service';
import type { XtreamSeries, XtreamVodStream } from '../xtream/xtream-records';
import type { CatalogIndexEntry, CatalogIndexRecord, CatalogKind, IndexCategory } from './catalog-entry';
import {
  type CategoryPrefs,
  categoryPrefs,
  hiddenCategoryIds,
  lockedCategoryIds,
  lockedOverrideIds,
  visibleInOrder,
} from './category-prefs';
import { groupTitlesSync, type TitleGroup, titlesByVersionId } from './title-group';
import { versionTag } from './title-names';
import { expandTmdbImage } from './tmdb-images';

/** Whether the lock hid any category of an index, when that was last looked at. By account, kind and `lockKey`. */
const hidesAny = new Map<string, boolean>();
const visibleEntries = new WeakMap<
  CatalogIndexRecord,
  { key: string; entries: readonly CatalogIndexEntry[] }
>();

/**
 * What the viewer may see, in one text: what was filtered under one key is never shown under another. Take it before
 * reading what is filtered.
 */
export function visibilityKey(accountId: string, kind: CatalogKind): string {
  const prefs = categoryPrefs(accountId, kind);
  return JSON.stringify([
    lockKey(prefs),
    StorageService.getHiddenVersionTags(accountId).toSorted(),
    hiddenCategoryIds(prefs).sort(),
  ]);
}

/** In the viewer's order. */
export function visibleIndexCategories(index: CatalogIndexRecord, accountId: string): IndexCategory[] {
  const prefs = categoryPrefs(accountId, index.kind);
  const locked = lockedCategoryIds(index.categories, prefs);
  hidesAny.set(`${accountId}|${index.kind}|${lockKey(prefs)}`, locked.length > 0);
  return visibleInOrder(index.categories, prefs);
}

/** Whether a title that the visible index lacks may be missing because of the lock. */
export function parentalLockAffectsIndex(accountId: string, kind: CatalogKind): boolean {
  if (parentalLock.stateKey() === 'open') return false;
  return hidesAny.get(`${accountId}|${kind}|${lockKey(categoryPrefs(accountId, kind))}`) ?? true;
}

/**
 * Those of the viewer's saved titles that the lock keeps out of sight: all of their copies lie in locked categories, or
 * the index lacks them while it has any such category.
 */
export function lockedTitles(
  index: CatalogIndexRecord,
  accountId: string,
  ids: readonly string[],
): Set<string> {
  visibleIndexCategories(index, accountId); // which notes whether any is locked
  if (!parentalLockAffectsIndex(accountId, index.kind)) return new Set();
  const locked = new Set(lockedCategoryIds(index.categories, categoryPrefs(accountId, index.kind)));
  const hidden = new Set(ids);
  for (const { id, categoryId } of hidden.size ? index.entries : []) {
    if (!locked.has(categoryId)) hidden.delete(id);
  }
  return hidden;
}

export function forgetLockedIndexes(): void {
  hidesAny.clear();
}

/** Tells copies of the kinds that the viewer never wants to see. */
export function hiddenVersionTest(accountId: string): (copy: { name: string }) => boolean {
  const tags = new Set(StorageService.getHiddenVersionTags(accountId));
  return ({ name }) => tags.size > 0 && tags.has(versionTag(name));
}

/** In index order. The same list for as long as nothing changed: compare it to see that. */
export function visibleIndexEntries(
  index: CatalogIndexRecord,
  accountId: string,
): readonly CatalogIndexEntry[] {
  const categories = new Set(visibleIndexCategories(index, accountId).map(({ id }) => id));
  const isHidden = hiddenVersionTest(accountId);
  const tags = StorageService.getHiddenVersionTags(accountId).toSorted();
  const key = JSON.stringify([[...categories].sort(), tags]);
  const known = visibleEntries.get(index);
  if (known?.key === key) return known.entries;
  const entries = index.entries.filter((entry) => categories.has(entry.categoryId) && !isHidden(entry));
  visibleEntries.set(index, { key, entries });
  return entries;
}

/** The copies of a title that would show if no version were hidden. */
export function hiddenVersionEntries(
  index: CatalogIndexRecord,
  accountId: string,
  group: Pick<TitleGroup, 'tmdbId' | 'versions'>,
): CatalogIndexEntry[] {
  if (StorageService.getHiddenVersionTags(accountId).length === 0) return [];
  const isHidden = hiddenVersionTest(accountId);
  const categories = new Set(visibleIndexCategories(index, accountId).map(({ id }) => id));
  const keys = new Set(group.versions.map(({ dedupKey }) => dedupKey).filter(Boolean));
  const hidden = index.entries.filter(
    (entry) =>
      ((group.tmdbId && entry.tmdbId === group.tmdbId) || keys.has(entry.dedupKey)) &&
      categories.has(entry.categoryId) &&
      isHidden(entry),
  );
  // Those of a remake have the same key.
  const titles = titlesByVersionId(groupTitlesSync([...group.versions, ...hidden]));
  const own = titles.get(group.versions[0]?.id ?? '');
  return hidden.filter(({ id }) => titles.get(id) === own);
}

export function vodItemFromIndexEntry(accountId: string, entry: CatalogIndexEntry): XtreamVodStream {
  const { id: streamId, ext: containerExtension } = entry;
  return { streamId, containerExtension, ...listedItem(accountId, entry) };
}

export function seriesItemFromIndexEntry(accountId: string, entry: CatalogIndexEntry): XtreamSeries {
  return { seriesId: entry.id, ...listedItem(accountId, entry) };
}

function listedItem(accountId: string, { name, icon, categoryId }: CatalogIndexEntry) {
  return { accountId, name, poster: expandTmdbImage(icon), rating: '', categoryId };
}

/** What the parental lock hides at the moment: by its state, and by the categories that the viewer locked. */
function lockKey(prefs: CategoryPrefs): string {
  return [parentalLock.stateKey(), ...(parentalLock.active ? lockedOverrideIds(prefs).sort() : [])].join();
}
