/** What the film database recommends to who likes a title. */

import { DAY } from '../../config/durations';
import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import type { CatalogKind } from '../catalog/catalog-entry';
import { asRecord, isFiniteNumber, recordsOf, textsOf } from '../json-values';
import { createLogger } from '../log/logger';
import { isTmdbId } from './title-details';
import { requestTmdb, typeOf } from './tmdb-requests';

const log = createLogger('TitleRecs');

const RECOMMENDATIONS = 20;
const RECOMMENDATIONS_LIFETIME_MS = 7 * DAY;

/**
 * Read before the stored cache; holds an empty list too, if that was the answer.
 */
const knownRecommendations = new Map<string, readonly string[]>();

/** The titles' numbers, the best first. Never fails. */
export async function fetchTitleRecommendations(
  kind: CatalogKind,
  tmdbId: string,
  signal: AbortSignal = new AbortController().signal,
): Promise<readonly string[]> {
  // The id goes into the request path as it is, so nothing but digits may pass.
  if (!isTmdbId(tmdbId)) return [];
  const key = `tmdb_recs|${kind}:${tmdbId}`;
  const known = knownRecommendations.get(key);
  if (known) return known;
  const stored = await readCatalogCache(key).catch(() => null);
  let ids = textsOf(stored?.data);
  if (!stored || Date.now() - stored.timestamp >= RECOMMENDATIONS_LIFETIME_MS) {
    try {
      const path = `${typeOf(kind)}/${tmdbId}?append_to_response=recommendations`;
      const { recommendations } = await requestTmdb(path, signal);
      // Left before either cache is written, as after a failure, so the next call asks again.
      if (!recommendations) return []; // nobody could be asked
      ids = recommendedIds(recommendations);
    } catch (error) {
      // A request that the caller gave up is no failure worth a warning.
      if (!signal.aborted) log.warn('recommendations failed', `kind=${kind}`, `id=${tmdbId}`, error);
      return [];
    }
    // Not waited for: if the write fails, the list is still known until the page is reloaded.
    void writeCatalogCache(key, ids, RECOMMENDATIONS_LIFETIME_MS).catch(() => {});
  }
  knownRecommendations.set(key, ids);
  return ids;
}

function recommendedIds(recommendations: unknown): string[] {
  const ids = recordsOf(asRecord(recommendations).results)
    .map(({ id }) => id)
    .filter((id) => isFiniteNumber(id) && id > 0);
  // The set keeps the first of equal ids and with it the order; cutting comes after, so that
  // doubles don't use up the 20 places.
  return [...new Set(ids.map(String))].slice(0, RECOMMENDATIONS);
}
