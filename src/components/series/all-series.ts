/** What sets series apart from films: their lists, and what is known of each copy. */

import type { CatalogIndexEntry } from '../../services/catalog/catalog-entry';
import { readVersionFacts } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { WatchlistEntry } from '../../services/storage/user-data-records';
import { sourceCredentials } from '../../services/streams/xtream-urls';
import { createXtreamClient } from '../../services/xtream/xtream-client';
import type { XtreamSeries } from '../../services/xtream/xtream-records';
import type { TitleKind } from '../catalog/catalog-host';

/**
 * Online lists come from a client made anew for each call, while itemFromIndex and fallbackItem
 * build the same XtreamSeries shape from stored records without a request. The item callbacks get
 * a general item and cast it, so they must only be handed series.
 */
export const SERIES: TitleKind = {
  catalogKind: 'series',
  resumeKind: 'episode',
  watchlistKind: 'series',
  texts: { kicker: 'common.series', empty: 'catalog.noSeries', emptyCategory: 'catalog.noSeriesCategory' },
  // Without credentials there is no client, and the list is empty. The ?? covers only that case: a
  // request that fails still rejects for the caller.
  loadCategories: async (account, signal) => client(account)?.getSeriesCategories(signal) ?? [],
  loadItems: async (account, categoryId, signal) => client(account)?.getSeries(categoryId, signal) ?? [],
  itemFromIndex: (accountId, { id, name, icon, categoryId }: CatalogIndexEntry): XtreamSeries => ({
    ...{ accountId, seriesId: id, name, poster: icon, rating: '', categoryId },
  }),
  itemUrl: () => '', // a series has no file of its own
  resolutionForItem: () => '',
  // Filed under 'episode' but with the series' id, the same key that OpenSeries.subtitleFiles
  // reads with its copy ids; change both together.
  versionFactsForItem: (item) => readVersionFacts(item.accountId, 'episode', (item as XtreamSeries).seriesId),
  versionUnavailable: () => false,
  watchlistEntryFor: (item, accountId): WatchlistEntry => {
    const { seriesId: itemId, name, poster, rating, categoryId } = item as XtreamSeries;
    return { accountId, kind: 'series', itemId, name, poster, rating, categoryId, addedAt: Date.now() };
  },
  fallbackItem: (accountId, id) => {
    // Only a series on this account's watchlist can be restored; any other id gives null.
    const listed = StorageService.getWatchlist(accountId, 'series').find(({ itemId }) => itemId === id);
    return listed ? seriesOf(listed) : null;
  },
};

/** A series on the viewer's watchlist, as the lists have it. */
export function seriesOf(entry: WatchlistEntry): XtreamSeries {
  const { accountId, itemId, name, poster, rating, categoryId } = entry;
  // The entry's rating is turned into text here, as XtreamSeries holds it.
  return { accountId, seriesId: itemId, name, poster, rating: String(rating), categoryId };
}

function client(account: PlaylistSource) {
  // Missing credentials are handed back as they are, which is why callers use ?. on the result.
  const credentials = sourceCredentials(account);
  return credentials && createXtreamClient(credentials, account.id);
}
