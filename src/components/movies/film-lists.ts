/** Films on the viewer's lists: their tiles among the categories, and what is known of one that goes on. */

import { tmdbIdOf } from '../../services/catalog/title-group';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { cachedVodInfo } from '../../services/catalog/xtream-lists';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import type { CatalogHost, TitleLists } from '../catalog/catalog-host';
import { maySavedShow, savedTile, tile } from '../catalog/tiles';
import { html, type SafeMarkup } from '../toolkit/html';
import { filmSearchMeta } from './film-playback';
import { begunFilm } from './films';

export const FILM_LISTS: TitleLists = { resumeExtras: resumedFilm, continueTiles, watchlistTiles };

/**
 * Looks up what a resume point doesn't store: subtitles and search data. An empty object means
 * nothing to add, and a failed request rejects to the caller, as nothing is caught here.
 */
async function resumedFilm(
  { account, home }: CatalogHost,
  { accountId, itemId }: ResumePoint,
): Promise<Partial<VodPlayback>> {
  // The point may belong to another account than the open one, whose item ids would mean something
  // else.
  if (!account || account.id !== accountId) return {};
  // The signal belongs to a controller nobody keeps, so this request can't be aborted from
  // outside.
  const info = await cachedVodInfo(account, itemId, new AbortController().signal);
  if (!info) return {};
  const tmdbId = tmdbIdOf(home.groupForVersion(itemId), info.tmdbId);
  return { subtitles: info.subtitles, searchMeta: filmSearchMeta(info, tmdbId) };
}

/**
 * Keeps the order of the resume list; without an account there are no tiles.
 */
function continueTiles(host: CatalogHost): SafeMarkup[] {
  const points = host.account ? StorageService.getResumeList(host.account.id) : [];
  return points
    .filter(({ kind, itemId, name }) => kind === 'vod' && maySavedShow(host, itemId, name))
    .map((point) => tile(host, begunFilm(point)));
}

/**
 * Like `continueTiles`, but from the watchlist, and each tile is built from the stored entry.
 */
function watchlistTiles(host: CatalogHost): SafeMarkup[] {
  const listed = host.account ? StorageService.getWatchlist(host.account.id, 'vod') : [];
  return listed
    .filter(({ itemId, name }) => maySavedShow(host, itemId, name))
    .map((entry) => {
      const { itemId: id, categoryId } = entry;
      // `data-watchlist-id` is what `FilmPage.selectExtra` looks for to open the film as one from
      // the list.
      const attributes = html`data-key="w:${id}" data-item-id="${id}" data-category-id="${categoryId}"
        data-watchlist-id="${id}"`;
      return savedTile(host, id, entry, attributes);
    });
}
