/**
 * Categories of films and series have other numbers at another provider. What the viewer hid, locked or put in order goes
 * over to the categories of the same names.
 */

import { deleteCatalogCache, readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import type { CatalogCategory, CatalogKind } from './catalog-entry';
import { type CategoryOverride, categoryPrefs, saveCategoryPrefs } from './category-prefs';

/** Where the provider's own lists are cached. */
export const CATEGORY_LISTS = { movies: 'vod_categories', series: 'series_categories' } as const;

function formerKey(accountId: string, kind: CatalogKind): string {
  return `${accountId}|former_categories|${kind}`;
}

/** Those that the viewer's choices name, as far as they are known. */
export async function readChosenCategories(
  accountId: string,
  kind: CatalogKind,
  indexed: readonly CatalogCategory[] = [],
): Promise<CatalogCategory[]> {
  const { overrides, order } = categoryPrefs(accountId, kind);
  if (!overrides.size && !order.length) return [];
  const listed = await readCatalogCache<CatalogCategory[]>(`${accountId}|${CATEGORY_LISTS[kind]}`);
  const known = [...(await readFormerCategories(accountId, kind)), ...indexed, ...(listed?.data ?? [])];
  const names = new Map(known.map(({ id, name }) => [id, name]));
  return [...new Set([...overrides.keys(), ...order])].flatMap((id) => {
    const name = names.get(id);
    return name === undefined ? [] : { id, name };
  });
}

/** Until the new provider's are known. */
export async function keepFormerCategories(
  accountId: string,
  kind: CatalogKind,
  categories: readonly CatalogCategory[],
): Promise<void> {
  if (categories.length) await writeCatalogCache(formerKey(accountId, kind), categories, null);
}

export async function readFormerCategories(accountId: string, kind: CatalogKind): Promise<CatalogCategory[]> {
  return (await readCatalogCache<CatalogCategory[]>(formerKey(accountId, kind)))?.data ?? [];
}

/** @param categories all that the provider has */
export async function followFormerCategories(
  accountId: string,
  kind: CatalogKind,
  categories: readonly CatalogCategory[],
): Promise<void> {
  const former = await readFormerCategories(accountId, kind);
  if (!former.length || !categories.length) return;
  const formerNames = new Map(former.map(({ id, name }) => [id, name]));
  const names = new Map(categories.map(({ id, name }) => [id, name]));
  const ids = new Map(categories.map(({ id, name }) => [name, id]));
  /** Nothing for one whose number is that of another category now. */
  const follow = (id: string): string[] => {
    const name = formerNames.get(id);
    if (name === undefined || names.get(id) === name) return [id];
    return [ids.get(name) ?? []].flat();
  };
  const { overrides, order } = categoryPrefs(accountId, kind);
  const followed = [...overrides].flatMap(([id, override]) =>
    follow(id).map((next): [string, CategoryOverride] => [next, override]),
  );
  saveCategoryPrefs(accountId, kind, { overrides: new Map(followed), order: order.flatMap(follow) });
  await deleteCatalogCache(formerKey(accountId, kind));
}
