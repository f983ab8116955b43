/**
 * Providers give the categories of films and series other numbers. What the viewer hid, locked or put in order follows
 * them by their names. When the account is another provider's, it is filed under these until a provider has them.
 */

import { readCatalogCache } from '../cache/category-caches';
import { asRecord } from '../json-values';
import { StorageService } from '../storage/storage-service';
import type { CatalogCategory, CatalogKind } from './catalog-entry';
import { type CategoryOverride, categoryPrefs, saveCategoryPrefs } from './category-prefs';

/** Where the provider's own lists are cached. */
export const CATEGORY_LISTS = { movies: 'vod_categories', series: 'series_categories' } as const;

/** What the categories were called when last seen: by account and kind, then by number. */
const NAMES = 'category_names';

const NAME_KEY = 'name:';

/** Before the account's numbers are forgotten. */
export async function fileCategoriesByName(
  accountId: string,
  kind: CatalogKind,
  indexed: readonly CatalogCategory[] = [],
): Promise<void> {
  const listed = await readCatalogCache<CatalogCategory[]>(`${accountId}|${CATEGORY_LISTS[kind]}`);
  const names = knownNames(accountId, kind);
  for (const { id, name } of [...indexed, ...(listed?.data ?? [])]) names.set(id, name);
  refile(accountId, kind, (id) => [names.has(id) ? NAME_KEY + names.get(id) : id]);
  saveNames(accountId, kind, []);
}

export function hasCategoryPrefs(accountId: string, kind: CatalogKind): boolean {
  const { overrides, order } = categoryPrefs(accountId, kind);
  return overrides.size > 0 || order.length > 0;
}

/** @param categories all that the provider has, perhaps several of a name */
export function followCategories(
  accountId: string,
  kind: CatalogKind,
  categories: readonly CatalogCategory[],
): void {
  if (!categories.length) return;
  const before = knownNames(accountId, kind);
  const now = new Map(categories.map(({ id, name }) => [id, name]));
  refile(accountId, kind, (id) => {
    const name = id.startsWith(NAME_KEY) ? id.slice(NAME_KEY.length) : before.get(id);
    if (name === undefined || now.get(id) === name) return [id];
    const come = categories.filter((category) => category.name === name && before.get(category.id) !== name);
    if (come.length) return come.map((category) => category.id);
    // Gone, and perhaps back tomorrow: its number may be another one's by then.
    const isRenamed = now.has(id) && ![...before.values()].includes(now.get(id));
    return [isRenamed ? id : NAME_KEY + name];
  });
  saveNames(accountId, kind, [...now]);
}

function knownNames(accountId: string, kind: CatalogKind): Map<string, unknown> {
  return new Map(Object.entries(asRecord(asRecord(StorageService.get(NAMES, {}))[`${accountId}|${kind}`])));
}

function saveNames(accountId: string, kind: CatalogKind, names: readonly [string, string][]): void {
  const stored = asRecord(StorageService.get(NAMES, {}));
  const next = { ...stored, [`${accountId}|${kind}`]: Object.fromEntries(names) };
  if (JSON.stringify(next) !== JSON.stringify(stored)) StorageService.set(NAMES, next);
}

function refile(accountId: string, kind: CatalogKind, next: (id: string) => readonly string[]): void {
  if (!hasCategoryPrefs(accountId, kind)) return;
  const { overrides, order } = categoryPrefs(accountId, kind);
  const refiled = new Map<string, CategoryOverride>();
  for (const [id, override] of overrides) {
    for (const key of next(id)) refiled.set(key, { ...refiled.get(key), ...override });
  }
  saveCategoryPrefs(accountId, kind, { overrides: refiled, order: [...new Set(order.flatMap(next))] });
}
