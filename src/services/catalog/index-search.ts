/** For whoever helps a viewer: what the stored index of an account holds of a text. */

import type { PlaylistSource } from '../sources/playlist-source';
import type { CatalogKind } from './catalog-entry';
import { categoryPrefs, lockedCategoryIds } from './category-prefs';
import { readCatalogIndex } from './stored-index';
import { visibleIndexCategories } from './visible-index';

export interface IndexSearchMatch {
  id: string;
  name: string;
  categoryId: string;
  categoryName: string;
  tmdbId: string;
  /** Its category is one that the viewer sees. */
  visible: boolean;
}

export interface IndexSearchResult {
  /** False when nothing is stored for the account. */
  indexed: boolean;
  syncedAt: number;
  totalEntries: number;
  /** Entries in categories that the viewer sees. */
  visibleEntries: number;
  categories: number;
  /** The first ones; `totalMatches` counts all. */
  matches: readonly IndexSearchMatch[];
  totalMatches: number;
}

const NOTHING: IndexSearchResult = {
  ...{ indexed: false, syncedAt: 0, totalEntries: 0, visibleEntries: 0, categories: 0 },
  ...{ matches: [], totalMatches: 0 },
};

/** Without what the parental lock hides at the moment. An empty text finds everything. */
export async function searchCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  query: string,
  limit = 40,
): Promise<IndexSearchResult> {
  const index = await readCatalogIndex(source.id, kind);
  if (!index) return NOTHING;
  const visible = new Set(visibleIndexCategories(index, source.id).map(({ id }) => id));
  const locked = new Set(lockedCategoryIds(index.categories, categoryPrefs(source.id, kind)));
  const names = new Map(index.categories.map(({ id, name }) => [id, name]));
  const wanted = query.trim().toLowerCase();
  const matches: IndexSearchMatch[] = [];
  let totalMatches = 0;
  let visibleEntries = 0;
  for (const { id, name, categoryId, tmdbId } of index.entries) {
    const isVisible = visible.has(categoryId);
    if (isVisible) visibleEntries++;
    if (locked.has(categoryId) || !name.toLowerCase().includes(wanted)) continue;
    totalMatches++;
    if (matches.length >= limit) continue;
    const categoryName = names.get(categoryId) || categoryId;
    matches.push({ id, name, categoryId, categoryName, tmdbId, visible: isVisible });
  }
  return {
    ...{ indexed: true, syncedAt: index.syncedAt, totalEntries: index.entries.length, visibleEntries },
    ...{ categories: index.categories.length, matches, totalMatches },
  };
}
