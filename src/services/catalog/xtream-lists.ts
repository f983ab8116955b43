/**
 * A provider's own lists of films and series, and what it says of each: asked for when older than six hours. A provider
 * that is down or refuses leaves what was read before, however old.
 */

import { CONFIG } from '../../config/config';
import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import { createLogger } from '../log/logger';
import type { PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import {
  createXtreamClient,
  isCancelledXtreamError,
  type XtreamClient,
  XtreamRequestError,
} from '../xtream/xtream-client';
import type {
  XtreamCategory,
  XtreamSeries,
  XtreamSeriesInfo,
  XtreamVodInfo,
  XtreamVodStream,
} from '../xtream/xtream-records';
import type { CatalogKind } from './catalog-entry';
import { CATEGORY_LISTS, followCategories } from './renumbered-categories';
import { followRenumberedEpisodes } from './renumbered-titles';

const log = createLogger('Catalog');

/**
 * The client is made inside the callback, so an account's credentials are looked at only when the
 * cache has no fresh answer.
 */
export function cachedVodCategories(source: PlaylistSource, signal: AbortSignal): Promise<XtreamCategory[]> {
  return cachedCategories(source, 'movies', signal, () => clientOf(source).getVodCategories(signal));
}

export function cachedVodStreams(
  source: PlaylistSource,
  categoryId: string,
  signal: AbortSignal,
): Promise<XtreamVodStream[]> {
  // The category is part of the key, so each category's list ages and is refreshed on its own.
  return cachedCatalogList(`${source.id}|vod_streams|${categoryId}`, signal, () =>
    clientOf(source).getVodStreams(categoryId, signal),
  );
}

export function cachedVodInfo(
  source: PlaylistSource,
  filmId: string,
  signal: AbortSignal,
): Promise<XtreamVodInfo | null> {
  return cachedCatalogDetail(`${source.id}|vod_info.v2|${filmId}`, signal, () =>
    clientOf(source).getVodInfo(filmId, signal),
  );
}

export function cachedSeriesCategories(
  source: PlaylistSource,
  signal: AbortSignal,
): Promise<XtreamCategory[]> {
  return cachedCategories(source, 'series', signal, () => clientOf(source).getSeriesCategories(signal));
}

export function cachedSeries(
  source: PlaylistSource,
  categoryId: string,
  signal: AbortSignal,
): Promise<XtreamSeries[]> {
  return cachedCatalogList(`${source.id}|series|${categoryId}`, signal, () =>
    clientOf(source).getSeries(categoryId, signal),
  );
}

/** What the viewer filed under its episodes follows them when they have other numbers than before. */
export async function cachedSeriesInfo(
  source: PlaylistSource,
  seriesId: string,
  signal: AbortSignal,
): Promise<XtreamSeriesInfo | null> {
  const info = await cachedCatalogDetail(
    `${source.id}|series_info.v2|${seriesId}`,
    signal,
    () => clientOf(source).getSeriesInfo(seriesId, signal),
    hasNoEpisodes,
  );
  // Runs on cached and stale answers too, not just after a request; only a null answer is passed
  // over.
  if (info) followRenumberedEpisodes(source.id, seriesId, info);
  return info;
}

/**
 * Both kinds of category list pass through here, so that what depends on category ids is brought
 * in line before a caller sees the list. If the list can't be had at all, the error leaves before
 * that step.
 */
async function cachedCategories(
  { id }: PlaylistSource,
  kind: CatalogKind,
  signal: AbortSignal,
  fetch: () => Promise<XtreamCategory[]>,
): Promise<XtreamCategory[]> {
  const categories = await cachedCatalogList(`${id}|${CATEGORY_LISTS[kind]}`, signal, fetch);
  followCategories(id, kind, categories);
  return categories;
}

/** Listed before its first episode is there, or by a provider in trouble: the next look may find some. */
function hasNoEpisodes(info: XtreamSeriesInfo | null): boolean {
  // No seasons at all also counts, as every() is true for an empty list. { 1: [] } has no
  // episodes; { 1: [], 2: [one] } has some and is cached.
  return !info || [...info.episodesBySeason.values()].every(({ length }) => length === 0);
}

function clientOf(source: PlaylistSource): XtreamClient {
  const credentials = sourceCredentials(source);
  // Thrown within the fetch callback, so cached() treats it like any failed request: a stored
  // answer is served, and the caller gets the error only without one.
  if (!credentials) throw new XtreamRequestError('request_failed', 'Only accounts have films and series');
  return createXtreamClient(credentials, source.id);
}

export function cachedCatalogList<Item>(
  key: string,
  signal: AbortSignal,
  fetch: () => Promise<Item[]>,
): Promise<Item[]> {
  return cached(key, signal, fetch, {
    // An empty list is never written, so a category that really is empty is asked for at every
    // look.
    isEmpty: (items) => items.length === 0,
    countOf: (items) => [`items=${items.length}`],
    texts: {
      failed: 'Catalog refresh failed; serving stale data',
      empty: 'Catalog refresh was empty; serving stale data',
      nothing: 'Catalog returned no items and has no cache',
    },
  });
}

/**
 * Whoever passes an own isEmpty must let it accept null and count it as empty, as hasNoEpisodes
 * does; otherwise null would be cached as an answer.
 */
export function cachedCatalogDetail<Item>(
  key: string,
  signal: AbortSignal,
  fetch: () => Promise<Item | null>,
  isEmpty = (item: Item | null) => item === null,
): Promise<Item | null> {
  return cached(key, signal, fetch, {
    isEmpty,
    countOf: () => [],
    texts: {
      failed: 'Catalog detail refresh failed; serving stale data',
      empty: 'Catalog detail refresh was empty; serving stale data',
      nothing: 'Catalog detail returned no item and has no cache',
    },
  });
}

/**
 * What differs between lists and details; the steps in cached() are the same for both.
 */
interface CachedKind<Value> {
  isEmpty(value: Value): boolean;
  /** For the log. */
  countOf(value: Value): string[];
  /**
   * "failed" and "empty" go with a stored answer that is served instead, "nothing" with an empty
   * answer and no stored one.
   */
  texts: { failed: string; empty: string; nothing: string };
}

/**
 * Answers from the cache while the entry is fresh, else from the provider, and falls back on the
 * old entry if the request fails or brings nothing. Only a non-empty answer replaces an entry and
 * renews its timestamp.
 */
async function cached<Value>(
  key: string,
  signal: AbortSignal,
  fetch: () => Promise<Value>,
  { isEmpty, countOf, texts }: CachedKind<Value>,
): Promise<Value> {
  throwIfCancelled(signal);
  const stored = await readCatalogCache<Value>(key);
  // The signal may have been aborted during the read; without this second look a caller that has
  // left would still get data or start a request.
  throwIfCancelled(signal);
  // With six hours, an entry from 10:00 is a hit until just before 16:00; at 16:00 sharp the
  // provider is asked.
  if (stored && Date.now() - stored.timestamp < CONFIG.XTREAM.CATALOG_TTL_MS) {
    log.debug('hit', key, ...countOf(stored.data));
    return stored.data;
  }
  // The second part of the key, without account and title: 'a|vod_info.v2|1' gives
  // 'resource=vod_info.v2'.
  const resource = `resource=${key.split('|')[1] ?? 'unknown'}`;
  const stale = ({ data }: { data: Value }, text: string, reason: string, ...cause: unknown[]): Value => {
    log.warn(text, 'event=xtream.catalog.stale', resource, `reason=${reason}`, ...countOf(data), ...cause);
    return data;
  };

  let fresh: Value;
  try {
    fresh = await fetch();
  } catch (error) {
    // A cancellation goes to the caller even if there is an old entry, and is not logged as a
    // stale answer.
    if (isCancelledXtreamError(error) || !stored) throw error;
    return stale(stored, texts.failed, 'request_failed', error);
  }
  // A fetch may finish in spite of the abort; its answer is then neither stored nor returned.
  throwIfCancelled(signal);
  if (!isEmpty(fresh)) {
    await writeCatalogCache(key, fresh);
    log.debug('fetched', key, ...countOf(fresh));
    return fresh;
  }
  // The entry keeps its old timestamp, so the next call tries the provider again.
  if (stored) return stale(stored, texts.empty, 'empty');
  // No error: the caller gets the empty answer itself, such as [] or null, and it stays out of the
  // cache.
  log.warn(texts.nothing, 'event=xtream.catalog.empty', resource);
  return fresh;
}

function throwIfCancelled(signal: AbortSignal): void {
  if (signal.aborted) throw new XtreamRequestError('cancelled', 'Xtream request was cancelled');
}
