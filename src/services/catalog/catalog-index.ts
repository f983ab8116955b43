/** The catalogue of an account's films and series. Its categories are read; its titles aren't indexed yet. */

import type { PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import { createXtreamClient } from '../xtream/xtream-client';
import type { CatalogIndexEntry } from './catalog-entry';

export type CatalogKind = 'movies' | 'series';

export interface CatalogCategory {
  id: string;
  name: string;
}

/** Exactly one of the last three is set right after a build. */
export interface IndexCategory extends CatalogCategory {
  /** Why it is indexed. */
  ruleId: string;
  count: number;
  fetchedAt?: number;
  failed?: true;
  carried?: true;
}

/** All copies that an account has of films or of series. */
export interface CatalogIndexRecord {
  kind: CatalogKind;
  entries: readonly CatalogIndexEntry[];
  /** In the provider's order. */
  categories: readonly IndexCategory[];
  syncedAt: number;
  rulesVersion: number;
}

export interface IndexProgress {
  categoriesDone: number;
  categoriesTotal: number;
  entries: number;
}

export interface IndexOptions {
  signal?: AbortSignal;
  /** Builds it anew, however fresh it is. */
  force?: boolean;
  onProgress?: (progress: IndexProgress) => void;
}

/** "due" is worth building anew, "skip" was built a moment ago. */
export type IndexRefreshNeed = 'missing' | 'due' | 'skip';

export interface CatalogMatch {
  id: string;
  name: string;
  categoryName: string;
  tmdbId: number | null;
  /** Its category is one that the viewer sees. */
  visible: boolean;
}

export interface CatalogSearchResult {
  /** False when nothing is stored for the account. */
  indexed: boolean;
  totalEntries: number;
  /** The best ones; `totalMatches` counts all. */
  matches: readonly CatalogMatch[];
  totalMatches: number;
}

export async function warmCatalogIndex(_account: PlaylistSource, _kind: CatalogKind): Promise<void> {}

/** Fails when it can't be had. */
export async function getCatalogIndex(
  account: PlaylistSource,
  kind: CatalogKind,
  _options: IndexOptions = {},
): Promise<CatalogIndexRecord> {
  const credentials = sourceCredentials(account);
  if (!credentials) throw new Error('Only accounts have a catalogue');
  const client = createXtreamClient(credentials, account.id);
  const categories = await (kind === 'movies' ? client.getVodCategories() : client.getSeriesCategories());
  return {
    kind,
    entries: [],
    categories: categories.map(({ id, name }) => ({ id, name, ruleId: '', count: 0 })),
    syncedAt: Date.now(),
    rulesVersion: 0,
  };
}

export async function catalogIndexRefreshNeed(
  _account: PlaylistSource,
  _kind: CatalogKind,
): Promise<IndexRefreshNeed> {
  return 'skip';
}

/** Fails when the provider doesn't answer. */
export async function rebuildCatalogIndex(_account: PlaylistSource, _kind: CatalogKind): Promise<void> {}

/** Without what the parental lock hides at the moment. An empty text finds everything. */
export async function searchCatalogIndex(
  _account: PlaylistSource,
  _kind: CatalogKind,
  _query: string,
): Promise<CatalogSearchResult> {
  return { indexed: false, totalEntries: 0, matches: [], totalMatches: 0 };
}

export function clearCatalogIndexCaches(): void {}
