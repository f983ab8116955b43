/** The catalogue of an account's films and series. Its categories are read; its titles aren't indexed yet. */

import type { PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import { createXtreamClient } from '../xtream/xtream-client';

export type CatalogKind = 'movies' | 'series';

export interface CatalogCategory {
  id: string;
  name: string;
}

export interface CatalogIndexRecord {
  categories: readonly CatalogCategory[];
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
): Promise<CatalogIndexRecord> {
  const credentials = sourceCredentials(account);
  if (!credentials) throw new Error('Only accounts have a catalogue');
  const client = createXtreamClient(credentials, account.id);
  return {
    categories: await (kind === 'movies' ? client.getVodCategories() : client.getSeriesCategories()),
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

export function clearPopularLogos(): void {}
