/** The catalogue of an account's films and series: every copy that the provider has. */

import type { PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import { createXtreamClient } from '../xtream/xtream-client';
import {
  type CatalogCategory,
  type CatalogIndexEntry,
  type CatalogKind,
  type IndexCategory,
  titleKey,
} from './catalog-entry';
import { forgetLockedIndexes } from './visible-index';

export type { CatalogCategory, CatalogKind, IndexCategory };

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

type BuildListener = (accountId: string, kind: CatalogKind) => void;

const memo = new Map<string, CatalogIndexRecord>();
const listeners = new Set<BuildListener>();

/** Calls back after every build that was stored; the answer ends that. */
export function onCatalogIndexBuilt(listener: BuildListener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Fails when it can't be had. */
export async function getCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  { signal, force }: IndexOptions = {},
): Promise<CatalogIndexRecord> {
  const key = `${source.id}|${kind}`;
  const known = memo.get(key);
  if (known && !force) return known;
  const credentials = sourceCredentials(source);
  if (!credentials) throw new Error('Only accounts have a catalogue');
  const client = createXtreamClient(credentials, source.id);
  const isFilms = kind === 'movies';
  const categories = await (isFilms ? client.getVodCategories(signal) : client.getSeriesCategories(signal));
  const items = await (isFilms ? client.getVodStreams('', signal) : client.getSeries('', signal));
  const entries = items.map((item): CatalogIndexEntry => {
    const { name, categoryId, poster: icon } = item;
    const id = 'streamId' in item ? item.streamId : item.seriesId;
    const ext = 'streamId' in item ? item.containerExtension : '';
    return { id, name, categoryId, tmdbId: '', dedupKey: titleKey('', name, id), icon, ext, addedAt: 0 };
  });
  const now = Date.now();
  const record: CatalogIndexRecord = {
    kind,
    entries,
    categories: categories.map(({ id, name }) => ({ id, name, ruleId: '', count: 0, fetchedAt: now })),
    syncedAt: now,
    rulesVersion: 0,
  };
  memo.set(key, record);
  for (const listener of listeners) listener(source.id, kind);
  return record;
}

/** The stored one, however old; null when there is none. */
export async function readCatalogIndex(
  accountId: string,
  kind: CatalogKind,
): Promise<CatalogIndexRecord | null> {
  return memo.get(`${accountId}|${kind}`) ?? null;
}

export async function warmCatalogIndex(_source: PlaylistSource, _kind: CatalogKind): Promise<void> {}

export async function catalogIndexRefreshNeed(
  _source: PlaylistSource,
  _kind: CatalogKind,
): Promise<IndexRefreshNeed> {
  return 'skip';
}

/** Fails when the provider doesn't answer. */
export async function rebuildCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  onProgress?: IndexOptions['onProgress'],
): Promise<void> {
  await getCatalogIndex(source, kind, { force: true, ...(onProgress && { onProgress }) });
}

export function clearCatalogIndexCaches(): void {
  memo.clear();
  forgetLockedIndexes();
}
