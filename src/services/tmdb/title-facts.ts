/**
 * Where every page gets the facts of titles from: the cache first, then the metadata server, then the film database
 * itself when the viewer has a key for it.
 */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-entry';
import { setTmdbCorrectionsStore, type TmdbCorrections } from '../catalog/title-group';
import { asRecord, entriesOf, isText } from '../json-values';
import { createLogger } from '../log/logger';
import { FetchTextError } from '../net/fetch-text';
import { StorageService } from '../storage/storage-service';
import { visitAll } from '../timing/input-yield';
import { runConcurrently } from '../timing/task-queue';
import { resolveLocalTitles, tmdbLanguage } from './local-titles';
import { areOverviewsMoved, moveOverviews } from './overviews';
import { loadTitleCache, saveTitleCache, type TitleCache } from './title-cache';
import { normalizeTitleRecord, type TmdbTitleRecord } from './title-record';
import {
  askInBatches,
  fetchServerTitles,
  fetchTmdbSearch,
  fetchTmdbTitle,
  type SearchHit,
  statusOf,
} from './tmdb-requests';

/** All by TMDB id; titles about which nothing is known are left out. */
export interface TitleFactsProvider {
  readonly kind: CatalogKind;
  resolve(ids: readonly string[]): Promise<Map<string, TmdbTitleRecord>>;
  /**
   * Whether a visit brings the facts of all titles. Not with the viewer's own key, which is good for some hundred a
   * visit, nor once the server has left some out. Absent for yes.
   */
  tellsAll?(): boolean;
  /** How many of them would have to be looked up. */
  missing(ids: readonly string[]): Promise<number>;
  originalTitles(ids: readonly string[], cacheOnly?: boolean): Promise<Map<string, string>>;
  /** In the viewer's language; absent for English. */
  localTitles?(ids: readonly string[], cacheOnly?: boolean): Promise<Map<string, string>>;
  /** Fails when nobody answers. Absent where only the cache is used. */
  search?(title: string, year: number): Promise<{ hits: SearchHit[]; cached: boolean }>;
}

const CORRECTIONS = 'tmdb_id_corrections';
const SEARCHES = 'tmdb_title_search';
const MAX_SEARCHES = 400;
const MAX_STORED_HITS = 5;
/** The key, not the title, is what the film database doesn't accept; or it wants to be left alone. */
const REFUSALS: ReadonlySet<number | undefined> = new Set([401, 403, 429]);
/** So many in a row say that nobody is there; a time-out for each of thousands of titles would take an hour. */
const MAX_FAILURES = 4;

const { TMDB } = CONFIG;
const log = createLogger('TMDB');

/** Of these, somebody was asked in vain since the start. */
const withGaps = new Set<CatalogKind>();

setTmdbCorrectionsStore({
  load: () => {
    const stored = Object.entries(asRecord(StorageService.get<unknown>(CORRECTIONS, {})));
    return new Map(stored.map(([id, names]) => [id, new Map(Object.entries(entriesOf(names, isText)))]));
  },
  save: (corrections: TmdbCorrections) => {
    const rows = Array.from(corrections, ([id, names]) => [id, Object.fromEntries(names)]);
    StorageService.set(CORRECTIONS, Object.fromEntries(rows));
  },
});

/** Null when there is nobody to ask. */
export function tmdbResolver(kind: CatalogKind, { cacheOnly = false } = {}): TitleFactsProvider | null {
  const base = TMDB.PROXY_URL;
  const key = StorageService.getTmdbApiKey();
  if (!base && !key) return null;
  const language = tmdbLanguage();
  return {
    kind,
    resolve: (ids) => resolveTitles(kind, ids, cacheOnly ? null : { base, key }),
    tellsAll: () => base !== '' && !withGaps.has(kind),
    missing: async (ids) => (cacheOnly ? 0 : (await readKnown(kind, ids)).needed.length),
    originalTitles: (ids, isCacheOnly = false) =>
      resolveLocalTitles(kind, 'original', ids, cacheOnly || isCacheOnly),
    ...(language && {
      localTitles: (ids, isCacheOnly = false) =>
        resolveLocalTitles(kind, language, ids, cacheOnly || isCacheOnly),
    }),
    ...(!cacheOnly && { search: (title, year) => searchTmdbTitles(kind, title, year, key, base) }),
  };
}

/** The stored answer when the same was asked before. */
async function searchTmdbTitles(
  kind: CatalogKind,
  title: string,
  year: number,
  key: string,
  base: string,
): Promise<{ hits: SearchHit[]; cached: boolean }> {
  const search = `${kind}|${title.toLowerCase()}|${year}`;
  const isHitList = (value: unknown): value is SearchHit[] => Array.isArray(value);
  const storedSearches = () =>
    new Map(Object.entries(entriesOf(StorageService.get<unknown>(SEARCHES, {}), isHitList)));
  const known = storedSearches().get(search);
  if (known) return { hits: known, cached: true };
  const hits = await fetchTmdbSearch(kind, title.toLowerCase(), year, key, base);
  const searches = [...storedSearches()].slice(1 - MAX_SEARCHES);
  searches.push([search, hits.slice(0, MAX_STORED_HITS)]);
  StorageService.set(SEARCHES, Object.fromEntries(searches));
  return { hits, cached: false };
}

interface KnownTitles {
  cache: TitleCache;
  records: Map<string, TmdbTitleRecord>;
  /** Never looked up, or by an earlier version that asked for less. */
  needed: string[];
}

async function readKnown(kind: CatalogKind, ids: readonly string[]): Promise<KnownTitles> {
  const cache = await loadTitleCache(kind);
  const records = new Map<string, TmdbTitleRecord>();
  const needed: string[] = [];
  await visitAll(ids, (id) => {
    const entry = cache.get(id);
    const { record, complete } =
      entry === undefined ? { record: null, complete: false } : normalizeTitleRecord(entry, kind);
    if (record) records.set(id, record);
    if (!complete) needed.push(id);
  });
  return { cache, records, needed };
}

async function resolveTitles(
  kind: CatalogKind,
  ids: readonly string[],
  sources: { base: string; key: string } | null,
): Promise<Map<string, TmdbTitleRecord>> {
  const { cache, records, needed } = await readKnown(kind, ids);
  if (needed.length === 0 || !sources) return records;
  const fresh = new Map<string, TmdbTitleRecord>();
  let answers = 0;
  const store = (id: string, record: TmdbTitleRecord | null): void => {
    cache.set(id, record);
    answers += 1;
    if (!record) return;
    records.set(id, record);
    fresh.set(id, record);
  };
  const server = sources.base
    ? await askServer(kind, sources.base, needed, store)
    : { left: needed, answered: 0, pending: 0 };
  const direct = sources.key
    ? await askDirectly(kind, sources.key, server.left, store)
    : { asked: 0, failed: 0 };
  if (areOverviewsMoved(kind)) {
    await moveOverviews(kind, fresh).catch((error) =>
      log.warn('Storing overviews failed', 'event=tmdb.overviews.store_failed', `kind=${kind}`, error),
    );
  }
  if (answers < needed.length) withGaps.add(kind);
  if (answers > 0) await saveTitleCache(kind);
  log.info(
    'Canonical titles resolved',
    'event=tmdb.resolve.completed',
    ...[`kind=${kind}`, `requested=${ids.length}`, `fromCache=${ids.length - needed.length}`],
    ...[`viaProxy=${server.answered}`, `proxyPending=${server.pending}`, `looked_up=${direct.asked}`],
    ...[`added=${fresh.size}`, `failed=${direct.failed}`],
  );
  return records;
}

type StoreTitle = (id: string, record: TmdbTitleRecord | null) => void;

/** `left` are the ids that got no answer. A server that is asked too often is left alone until the next call. */
async function askServer(kind: CatalogKind, base: string, ids: readonly string[], store: StoreTitle) {
  const left: string[] = [];
  let answered = 0;
  let failures = 0;
  let isRefused = false;
  const ask = async (batch: string[]): Promise<number> => {
    if (failures >= MAX_FAILURES) {
      left.push(...batch);
      return 0;
    }
    try {
      const { found, pending } = await fetchServerTitles(base, kind, batch);
      failures = 0;
      for (const id of batch) {
        const record = found.get(id);
        if (record === undefined) continue;
        store(id, record);
        answered += 1;
      }
      return pending;
    } catch (error) {
      const status = statusOf(error);
      if (status === 429) {
        isRefused = true;
        return 0;
      }
      failures += 1;
      left.push(...batch);
      const code = error instanceof FetchTextError ? error.code : 'exception';
      const fields = [`kind=${kind}`, `status=${status ?? ''}`, `code=${code}`];
      log.warn('Metadata server batch failed', 'event=tmdb.proxy.batch.failed', ...fields, error);
      return 0;
    }
  };
  const pending = await askInBatches(ids, ask, () => isRefused);
  return { left, answered, pending };
}

async function askDirectly(kind: CatalogKind, key: string, ids: readonly string[], store: StoreTitle) {
  let asked = 0;
  let failed = 0;
  let failures = 0;
  let isRefused = false;
  await runConcurrently(ids.slice(0, TMDB.LOOKUPS_PER_SESSION), TMDB.CONCURRENCY, async (id) => {
    if (isRefused || failures >= MAX_FAILURES) return;
    asked += 1;
    try {
      const record = await fetchTmdbTitle(kind, id, key);
      store(id, record === 'absent' ? null : record);
      failures = 0;
    } catch (error) {
      failed += 1;
      failures += 1;
      if (REFUSALS.has(statusOf(error))) isRefused = true;
    }
  });
  return { asked, failed };
}
