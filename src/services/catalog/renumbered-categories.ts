/**
 * Categories of films and series have other numbers at another provider. What the viewer hid, locked or put in order is
 * filed under their names until a provider has categories of these names.
 */

import { readCatalogCache } from '../cache/category-caches';
import type { CatalogCategory, CatalogKind } from './catalog-entry';
import { type CategoryOverride, categoryPrefs, saveCategoryPrefs } from './category-prefs';

/** Where the provider's own lists are cached. */
export const CATEGORY_LISTS = { movies: 'vod_categories', series: 'series_categories' } as const;

const nameKey = (name: string) => `name:${name}`;

/** Before the account's numbers are forgotten. */
export async function fileCategoriesByName(
  accountId: string,
  kind: CatalogKind,
  indexed: readonly CatalogCategory[] = [],
): Promise<void> {
  const listed = await readCatalogCache<CatalogCategory[]>(`${accountId}|${CATEGORY_LISTS[kind]}`);
  const names = new Map([...indexed, ...(listed?.data ?? [])].map(({ id, name }) => [id, nameKey(name)]));
  refile(accountId, kind, (id) => [names.get(id) ?? id]);
}

export function hasCategoriesByName(accountId: string, kind: CatalogKind): boolean {
  const { overrides, order } = categoryPrefs(accountId, kind);
  return [...overrides.keys(), ...order].some((id) => id.startsWith(nameKey('')));
}

/** @param categories all that the provider has, perhaps several of a name */
export function findCategoriesByName(
  accountId: string,
  kind: CatalogKind,
  categories: readonly CatalogCategory[],
): void {
  if (!hasCategoriesByName(accountId, kind)) return;
  refile(accountId, kind, (key) => {
    const named = categories.filter(({ name }) => nameKey(name) === key);
    return named.length ? named.map(({ id }) => id) : [key];
  });
}

function refile(accountId: string, kind: CatalogKind, next: (id: string) => readonly string[]): void {
  const { overrides, order } = categoryPrefs(accountId, kind);
  if (!overrides.size && !order.length) return;
  const refiled = new Map<string, CategoryOverride>();
  for (const [id, override] of overrides) {
    for (const key of next(id)) refiled.set(key, { ...refiled.get(key), ...override });
  }
  saveCategoryPrefs(accountId, kind, { overrides: refiled, order: [...new Set(order.flatMap(next))] });
}
