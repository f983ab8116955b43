/** What the viewer decided about the categories of films and series, for each account and kind, and what it means. */

import { asRecord, isRecord, textsOf } from '../json-values';
import { isAdultName, parentalLock } from '../parental/parental-lock';
import { StorageService } from '../storage/storage-service';
import type { CatalogCategory, CatalogKind } from './catalog-entry';
import { matchCategoryRule } from './category-rules';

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

export function setCategoryHidden(
  accountId: string,
  kind: CatalogKind,
  id: string,
  hidden: boolean,
): CategoryPrefs {
  return changeOverrides(accountId, kind, [id], ({ hidden: _hidden, forced, ...others }) => {
    if (hidden) return { ...others, hidden };
    return forced ? { ...others, forced } : others;
  });
}

export function setCategoriesLocked(
  accountId: string,
  kind: CatalogKind,
  ids: readonly string[],
  locked: boolean,
): CategoryPrefs {
  return changeOverrides(accountId, kind, ids, ({ locked: _former, ...others }) =>
    locked ? { ...others, locked } : others,
  );
}

/**
 * Moves a category one place up (-1) or down (+1) among those that the viewer sees; their order is the saved one from
 * then on. A move over either end changes nothing.
 */
export function moveCategory(
  accountId: string,
  kind: CatalogKind,
  shown: readonly CatalogCategory[],
  id: string,
  step: -1 | 1,
): CategoryPrefs {
  const prefs = categoryPrefs(accountId, kind);
  const order = shown.map((category) => category.id);
  const from = order.indexOf(id);
  const neighbour = order[from + step];
  if (from < 0 || neighbour === undefined) return prefs;
  order[from + step] = id;
  order[from] = neighbour;
  const moved = { ...prefs, order };
  saveCategoryPrefs(accountId, kind, moved);
  return moved;
}

function changeOverrides(
  accountId: string,
  kind: CatalogKind,
  ids: readonly string[],
  change: (override: CategoryOverride) => CategoryOverride,
): CategoryPrefs {
  const { overrides, order } = categoryPrefs(accountId, kind);
  const next = new Map(overrides);
  for (const id of ids) {
    const override = change(next.get(id) ?? {});
    if (Object.keys(override).length) next.set(id, override);
    else next.delete(id);
  }
  const prefs = { overrides: next, order };
  saveCategoryPrefs(accountId, kind, prefs);
  return prefs;
}

export function lockedOverrideIds(prefs: CategoryPrefs): string[] {
  return idsWith(prefs, ({ locked }) => locked);
}

/** Taken into the index whatever the category rules say. */
export function forcedCategoryIds(prefs: CategoryPrefs): string[] {
  return idsWith(prefs, ({ forced, hidden }) => forced && !hidden);
}

/** Never taken into it. */
export function hiddenCategoryIds(prefs: CategoryPrefs): string[] {
  return idsWith(prefs, ({ hidden }) => hidden);
}

function idsWith(
  { overrides }: CategoryPrefs,
  test: (override: CategoryOverride) => boolean | undefined,
): string[] {
  return [...overrides].filter(([, override]) => test(override)).map(([id]) => id);
}

// What a list of categories becomes

/** By the lock's state at this moment: ask again after it changed. */
function lockPredicate({ overrides }: CategoryPrefs): (category: CatalogCategory) => boolean {
  if (parentalLock.active) return ({ id }) => overrides.get(id)?.locked === true;
  if (parentalLock.hidesAdult) return ({ name }) => isAdultName(name);
  return () => false;
}

export function lockedCategoryIds(categories: readonly CatalogCategory[], prefs: CategoryPrefs): string[] {
  return categories.filter(lockPredicate(prefs)).map(({ id }) => id);
}

function applySavedOrder<Category extends CatalogCategory>(
  categories: readonly Category[],
  order: readonly string[],
): Category[] {
  const places = new Map(order.map((id, place) => [id, place]));
  const placeOf = ({ id }: Category): number => places.get(id) ?? order.length;
  return categories.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/** Of an index, whose categories have passed the rules already. */
export function visibleInOrder<Category extends CatalogCategory>(
  categories: readonly Category[],
  prefs: CategoryPrefs,
): Category[] {
  const isLocked = lockPredicate(prefs);
  const visible = categories.filter(
    (category) => !prefs.overrides.get(category.id)?.hidden && !isLocked(category),
  );
  return applySavedOrder(visible, prefs.order);
}

/** Of the provider's own list. Where the rules alone would leave nothing, they don't count. */
export function visibleCategories<Category extends CatalogCategory>(
  categories: readonly Category[],
  kind: CatalogKind,
  prefs: CategoryPrefs,
): Category[] {
  const isIncluded = ({ id, name }: CatalogCategory) =>
    prefs.overrides.get(id)?.forced || matchCategoryRule(name, kind).included;
  const visible = visibleInOrder(categories, prefs);
  return categories.some(isIncluded) ? visible.filter(isIncluded) : visible;
}

/** Those that the viewer may have back. */
export function hiddenCategories<Category extends CatalogCategory>(
  categories: readonly Category[],
  prefs: CategoryPrefs,
): Category[] {
  const isLocked = lockPredicate(prefs);
  return categories.filter((category) => prefs.overrides.get(category.id)?.hidden && !isLocked(category));
}
