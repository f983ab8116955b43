/** What sets films apart from series: their lists, their files, and what is known of each copy. */

import { vodItemFromIndexEntry } from '../../services/catalog/visible-index';
import { cachedVodCategories, cachedVodStreams } from '../../services/catalog/xtream-lists';
import { isVersionUnavailable, readVersionFacts } from '../../services/media/version-facts';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint, WatchlistEntry } from '../../services/storage/user-data-records';
import { readStreamResolution, resolutionLabel } from '../../services/streams/stream-resolutions';
import { sourceCredentials, xtreamMovieUrl } from '../../services/streams/xtream-urls';
import type { XtreamVodStream } from '../../services/xtream/xtream-records';
import type { CatalogItem, TitleKind } from '../catalog/catalog-host';

/**
 * The catalogue deals in general items, so the functions here cast them to `XtreamVodStream`; they
 * must be handed films only.
 */
export const FILMS: TitleKind = {
  catalogKind: 'movies',
  resumeKind: 'vod',
  watchlistKind: 'vod',
  texts: { kicker: 'common.movies', empty: 'catalog.noMovies', emptyCategory: 'catalog.noMoviesCategory' },
  loadCategories: cachedVodCategories,
  loadItems: cachedVodStreams,
  itemFromIndex: vodItemFromIndexEntry,
  itemUrl: (account, item) => filmUrl(account, item as XtreamVodStream),
  resolutionForItem: (item) => {
    const { accountId, streamId } = item as XtreamVodStream;
    // Resolution and version facts are stored under account, kind and stream id, whereas
    // availability below is looked up by the copy's address.
    return resolutionLabel(readStreamResolution(accountId, 'vod', streamId));
  },
  versionFactsForItem: (item) => readVersionFacts(item.accountId, 'vod', (item as XtreamVodStream).streamId),
  versionUnavailable: (account, item) => isVersionUnavailable(filmUrl(account, item as XtreamVodStream)),
  // Stamps the entry with the present time, so two calls for the same film differ in `addedAt`.
  watchlistEntryFor: (item, accountId): WatchlistEntry => {
    const {
      streamId: itemId,
      name,
      poster,
      rating,
      categoryId,
      containerExtension,
    } = item as XtreamVodStream;
    const listed = { name, poster, rating, categoryId, containerExtension, addedAt: Date.now() };
    return { accountId, kind: 'vod', itemId, ...listed };
  },
  // Rebuilds a film from the viewer's own records, by its id alone. The resume list is asked
  // before the watchlist, so a film on both comes back without rating and category; on neither,
  // the result is null.
  fallbackItem: (accountId, id): CatalogItem | null => {
    const resumed = StorageService.getResumeList(accountId).find(
      ({ kind, itemId }) => kind === 'vod' && itemId === id,
    );
    if (resumed) return begunFilm(resumed);
    const listed = StorageService.getWatchlist(accountId, 'vod').find(({ itemId }) => itemId === id);
    return listed ? filmOf(listed) : null;
  },
};

/**
 * Empty when the source yields no credentials, so callers must be ready for a film without an
 * address.
 */
export function filmUrl(account: PlaylistSource, { streamId, containerExtension }: XtreamVodStream): string {
  const credentials = sourceCredentials(account);
  return credentials ? xtreamMovieUrl(credentials, streamId, containerExtension) : '';
}

/** A film that goes on, as the provider's lists would have it. */
export function begunFilm({ accountId, itemId: streamId, name, poster, ext }: ResumePoint): XtreamVodStream {
  // A resume point holds neither rating nor category, so both are left blank.
  return { accountId, streamId, name, poster, containerExtension: ext, rating: '', categoryId: '' };
}

/** One on the viewer's watchlist, likewise. */
export function filmOf(entry: WatchlistEntry): XtreamVodStream {
  // The rating is made a string, as a stream has it, and a missing extension becomes an empty one.
  // `itemId` turns into `streamId`, the reverse of what `watchlistEntryFor` does.
  const { accountId, itemId, name, poster, rating, categoryId, containerExtension } = entry;
  return {
    ...{ accountId, streamId: itemId, name, poster, rating: String(rating), categoryId },
    containerExtension: containerExtension ?? '',
  };
}
