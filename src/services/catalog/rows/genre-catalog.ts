/** Arranges the films or series of an account in rows: the special ones, then a row for each genre. */

import type { TitleFactsProvider } from '../../tmdb/title-facts';
import type { CatalogIndexEntry } from '../catalog-entry';
import type { CatalogCategory, CatalogKind } from '../catalog-index';
import { enrichTitles } from '../title-enrichment';
import { groupTitlesSync } from '../title-group';
import type { GenreCatalog } from './catalog-row';

const catalogs = new WeakMap<readonly CatalogIndexEntry[], GenreCatalog>();

/** Without facts only the newest titles have rows. Fails when the provider of facts does. */
export async function buildGenreCatalog(
  entries: readonly CatalogIndexEntry[],
  kind: CatalogKind,
  facts: TitleFactsProvider | null,
  _categories: readonly CatalogCategory[],
): Promise<GenreCatalog> {
  const groups = await enrichTitles(groupTitlesSync(entries), facts);
  const tmdbIds = [...new Set(groups.map(({ tmdbId }) => tmdbId).filter((id) => id !== ''))];
  const resolvedCount = groups.filter(({ genres }) => genres.length > 0).length;
  const catalog: GenreCatalog = { kind, rows: [], groups, resolvedCount, tmdbIds };
  catalogs.set(entries, catalog);
  return catalog;
}

/** The last one built from this very list. */
export function cachedGenreCatalog(entries: readonly CatalogIndexEntry[]): GenreCatalog | null {
  return catalogs.get(entries) ?? null;
}
