/**
 * The facts of all titles of a kind: one map in memory, which everybody shares, and packed rows in the catalogue cache.
 */

import { readCatalogCache } from '../cache/category-caches';
import type { CatalogKind } from '../catalog/catalog-entry';
import { isPartsHead, readParts, rewriteParts, writeParts } from '../catalog/catalog-parts';
import { asRecord, isRecord } from '../json-values';
import { createLogger, elapsedSince } from '../log/logger';
import { createInterner } from '../shared-texts';
import { visitAll } from '../timing/input-yield';
import { forgetLocalTitles } from './local-titles';
import {
  areOverviewsMoved,
  cutOverview,
  forgetOverviews,
  markOverviewsMoved,
  moveOverviews,
} from './overviews';
import { readTitleRecord, type TitleCacheEntry, type TmdbTitleRecord } from './title-record';

/** By TMDB id. A title that was never looked up has no entry. */
export type TitleCache = Map<string, TitleCacheEntry>;

const PART_SIZE = 8000;
const REWRITE_DELAY_MS = 10_000;
const MOVE_DELAY_MS = 20_000;

const log = createLogger('TMDB');

const loads = new Map<CatalogKind, Promise<TitleCache>>();
const loaded = new Map<CatalogKind, TitleCache>();
/** The last save of each kind, and the one that hasn't begun yet: it will write whatever comes until then. */
const lastSaves = new Map<CatalogKind, Promise<void>>();
const waitingSaves = new Map<CatalogKind, Promise<void>>();

/** Never fails: what can't be read is empty, and fetched again. */
export function loadTitleCache(kind: CatalogKind): Promise<TitleCache> {
  let load = loads.get(kind);
  if (!load) {
    load = readTitles(kind).then((cache) => {
      if (loads.get(kind) === load) adopt(kind, cache);
      return cache;
    });
    loads.set(kind, load);
  }
  return load;
}

/** Writes the map in memory; after a clearing there is nothing to write. Never fails. */
export function saveTitleCache(kind: CatalogKind, write = writeParts): Promise<void> {
  let save = waitingSaves.get(kind);
  if (!save) {
    save = (lastSaves.get(kind) ?? Promise.resolve()).then(async () => {
      waitingSaves.delete(kind);
      const cache = loaded.get(kind);
      if (cache) await write(cacheKey(kind), {}, await packAll(cache), PART_SIZE).catch(() => false);
    });
    waitingSaves.set(kind, save);
    lastSaves.set(kind, save);
  }
  return save;
}

/** The stored cache is gone, or about to be. */
export function clearTitleCaches(): void {
  loads.clear();
  loaded.clear();
  forgetLocalTitles();
  forgetOverviews();
}

function adopt(kind: CatalogKind, cache: TitleCache): void {
  loaded.set(kind, cache);
  if (!areOverviewsMoved(kind)) setTimeout(() => void emptyOfOverviews(kind, cache), MOVE_DELAY_MS);
}

async function readTitles(kind: CatalogKind): Promise<TitleCache> {
  const startedAt = performance.now();
  const key = cacheKey(kind);
  const stored = (await readCatalogCache(key).catch(() => null))?.data;
  const unpack = createUnpacker();
  let cache: TitleCache = new Map();
  if (isPartsHead(stored)) {
    const decode = (rows: unknown[]) =>
      (rows as [string, unknown][]).map(([id, row]) => [id, unpack(row)] as const);
    cache = new Map((await readParts(key, stored, decode))?.rows);
  } else if (isRecord(stored)) {
    // As earlier versions wrote it, in one piece.
    const isPacked = stored.packed === 1;
    await visitAll(Object.entries(isPacked ? asRecord(stored.rows) : stored), ([id, row]) =>
      cache.set(id, unpack(row)),
    );
    if (isPacked) {
      setTimeout(() => {
        if (loaded.get(kind) === cache) void saveTitleCache(kind, rewriteParts);
      }, REWRITE_DELAY_MS);
    }
  }
  log.info(
    'Metadata cache read',
    'event=catalog.home.metadata_cache',
    ...[`kind=${kind}`, elapsedSince(startedAt), `records=${cache.size}`],
  );
  return cache;
}

async function emptyOfOverviews(kind: CatalogKind, cache: TitleCache): Promise<void> {
  if (loaded.get(kind) !== cache || areOverviewsMoved(kind)) return;
  let titles = 0;
  let moved = 0;
  try {
    do {
      const records = [...cache].filter((row): row is [string, TmdbTitleRecord] => isRecord(row[1]));
      moved = await moveOverviews(kind, records);
      if (loaded.get(kind) !== cache) return;
      titles += moved;
    } while (moved > 0); // titles that were looked up meanwhile came with theirs
  } catch (error) {
    log.warn(
      'Moving overviews failed; they stay in the title cache',
      'event=tmdb.overviews.move_failed',
      `kind=${kind}`,
      error,
    );
    return;
  }
  markOverviewsMoved(kind);
  log.info(
    'Overviews moved out of the title cache',
    'event=tmdb.overviews.moved',
    ...[`kind=${kind}`, `titles=${titles}`],
  );
  await saveTitleCache(kind);
}

async function packAll(cache: TitleCache): Promise<[string, unknown][]> {
  const rows: [string, unknown][] = [];
  await visitAll(cache, ([id, entry]) => rows.push([id, packTitle(entry)]));
  return rows;
}

/** A record as a list, without its empty end. */
export function packTitle(entry: TitleCacheEntry): unknown {
  if (entry === null || typeof entry === 'string') return entry;
  const { releaseDate, originalLanguage, collection } = entry;
  return [
    ...[entry.title, entry.genres, entry.backdrop, entry.poster, cutOverview(entry.overview)],
    ...[oneDecimal(entry.popularity), oneDecimal(entry.voteAverage), entry.voteCount, entry.keywords],
    ...[entry.discoveryVersion, releaseDate ? 0 : entry.year, releaseDate],
    ...(originalLanguage || collection ? [originalLanguage] : []),
    ...(collection ? [collection, entry.collectionName] : []),
  ];
}

/** Records that say the same share their lists and texts: there are tens of thousands of them. */
export function createUnpacker(): (row: unknown) => TitleCacheEntry {
  const genreLists = new Map<string, readonly number[]>();
  const sharedGenres = (genres: readonly number[]): readonly number[] => {
    const key = genres.join();
    if (!genreLists.has(key)) genreLists.set(key, genres);
    return genreLists.get(key)!;
  };
  const shared = createInterner();
  return (row) => {
    if (row === null || typeof row === 'string') return row;
    if (!Array.isArray(row)) return readTitleRecord(row) ?? '';
    const [title, genres = [], backdrop, poster, overview, popularity, voteAverage, voteCount, ...more] = row;
    const [keywords = [], discoveryVersion, year, releaseDate, language = '', collection = 0, name = ''] =
      more;
    return {
      ...{ title, genres: sharedGenres(genres), backdrop, poster, overview },
      ...{ popularity, voteAverage, voteCount, discoveryVersion, releaseDate, collection },
      keywords: keywords.map(shared),
      year: releaseDate > 0 ? Math.floor(releaseDate / 10_000) : year,
      originalLanguage: shared(language),
      collectionName: shared(name),
    };
  };
}

function oneDecimal(value: number): number {
  return Math.round(value * 10) / 10;
}

function cacheKey(kind: CatalogKind): string {
  return `tmdb_titles|${kind}`;
}
