/** What sets series apart from films: their lists, and what is known of each copy. */

import { seriesItemFromIndexEntry } from '../../services/catalog/visible-index';
import { cachedSeries, cachedSeriesCategories } from '../../services/catalog/xtream-lists';
import { readVersionFacts } from '../../services/media/version-facts';
import { StorageService } from '../../services/storage/storage-service';
import type { WatchlistEntry } from '../../services/storage/user-data-records';
import type { XtreamSeries } from '../../services/xtream/xtream-records';
import type { TitleKind } from '../catalog/catalog-host';

/**
 * The viewer's resume points are kept per episode, while the watchlist holds whole series; hence
 * the two different kinds.
 */
export const SERIES: TitleKind = {
  catalogKind: 'series',
  resumeKind: 'episode',
  watchlistKind: 'series',
  texts: { kicker: 'common.series', empty: 'catalog.noSeries', emptyCategory: 'catalog.noSeriesCategory' },
  loadCategories: cachedSeriesCategories,
  loadItems: cachedSeries,
  itemFromIndex: seriesItemFromIndexEntry,
  itemUrl: () => '', // a series has no file of its own
  resolutionForItem: () => '',
  // Filed as `episode` but under the id of the series, as `probeItem` on the series page stores
  // them.
  versionFactsForItem: (item) => readVersionFacts(item.accountId, 'episode', (item as XtreamSeries).seriesId),
  versionUnavailable: () => false,
  watchlistEntryFor: (item, accountId): WatchlistEntry => {
    const { seriesId: itemId, name, poster, rating, categoryId } = item as XtreamSeries;
    // `addedAt` is the moment of the call, so two entries made for the same series differ in it.
    return { accountId, kind: 'series', itemId, name, poster, rating, categoryId, addedAt: Date.now() };
  },
  // For a series missing from the index: the watchlist entry has enough for a tile and a page.
  // Null if the viewer never listed it.
  fallbackItem: (accountId, id) => {
    const listed = StorageService.getWatchlist(accountId, 'series').find(({ itemId }) => itemId === id);
    return listed ? seriesOf(listed) : null;
  },
};

/** A series on the viewer's watchlist, as the lists have it. */
export function seriesOf(entry: WatchlistEntry): XtreamSeries {
  const { accountId, itemId, name, poster, rating, categoryId } = entry;
  // The reverse of `watchlistEntryFor`, without `addedAt`. The rating is made a string, as the
  // record of a series wants it.
  return { accountId, seriesId: itemId, name, poster, rating: String(rating), categoryId };
}
