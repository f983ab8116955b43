/** What the viewer decided about the categories of films and series, for each account and kind. */

import { asRecord, isRecord, textsOf } from '../json-values';
import { StorageService } from '../storage/storage-service';
import type { CatalogKind } from './catalog-index';

/** A flag is true or absent. */
export interface CategoryOverride {
  /** Never shown. */
  hidden?: true;
  /** Shown even where the category rules leave it out. */
  forced?: true;
  /** Out of sight while the parental lock is active. */
  locked?: true;
}

export interface CategoryPrefs {
  /** By category id. */
  readonly overrides: ReadonlyMap<string, CategoryOverride>;
  /** Category ids; all others follow. */
  readonly order: readonly string[];
}

const KEY = 'vod_category_prefs';

export function categoryPrefs(accountId: string, kind: CatalogKind): CategoryPrefs {
  const stored = asRecord(asRecord(StorageService.get<unknown>(KEY, {}))[`${accountId}|${kind}`]);
  const overrides = Object.entries(asRecord(stored.overrides)).filter(([, override]) => isRecord(override));
  return { overrides: new Map(overrides as [string, CategoryOverride][]), order: textsOf(stored.order) };
}

export function saveCategoryPrefs(accountId: string, kind: CatalogKind, prefs: CategoryPrefs): void {
  const stored = new Map(Object.entries(asRecord(StorageService.get<unknown>(KEY, {}))));
  stored.set(`${accountId}|${kind}`, {
    overrides: Object.fromEntries(prefs.overrides),
    order: prefs.order,
  });
  StorageService.set(KEY, Object.fromEntries(stored));
}

export function setCategoriesLocked(
  accountId: string,
  kind: CatalogKind,
  ids: readonly string[],
  locked: boolean,
): CategoryPrefs {
  const { overrides, order } = categoryPrefs(accountId, kind);
  const next = new Map(overrides);
  for (const id of ids) {
    const { locked: _former, ...others } = next.get(id) ?? {};
    const override: CategoryOverride = locked ? { ...others, locked } : others;
    if (Object.keys(override).length) next.set(id, override);
    else next.delete(id);
  }
  const prefs = { overrides: next, order };
  saveCategoryPrefs(accountId, kind, prefs);
  return prefs;
}

export function lockedOverrideIds({ overrides }: CategoryPrefs): string[] {
  return [...overrides].filter(([, { locked }]) => locked).map(([id]) => id);
}
