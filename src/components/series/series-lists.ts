/** Series on the viewer's lists: their tiles among the categories, and what plays when one of them goes on. */

import { episodeTitleAfterCode } from '../../services/catalog/episode-names';
import { resumedEpisode } from '../../services/catalog/renumbered-titles';
import { tmdbIdOf } from '../../services/catalog/title-group';
import { cleanTitleName } from '../../services/catalog/title-names';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import { StorageService } from '../../services/storage/storage-service';
import { type ResumePoint, titleIdOf } from '../../services/storage/user-data-records';
import type { XtreamSeries } from '../../services/xtream/xtream-records';
import type { CatalogHost, TitleLists } from '../catalog/catalog-host';
import { maySavedShow, savedTile, tile } from '../catalog/tiles';
import { html, type SafeMarkup } from '../toolkit/html';
import { playbackInSeries } from './episode-playback';
import { allEpisodes } from './episodes';
import { SERIES, seriesOf } from './series';

/**
 * The functions below are hoisted declarations, so they can be listed here before they are
 * written.
 */
export const SERIES_LISTS: TitleLists = { resumeExtras: resumedInSeries, continueTiles, watchlistTiles };

/** The episodes around the one that goes on; nothing when the series isn't known any more. */
async function resumedInSeries(
  { account, home }: CatalogHost,
  point: ResumePoint,
): Promise<Partial<VodPlayback>> {
  // A point saved without a queue counts as one with an empty queue.
  const { accountId, name, watchlistOwner, episodeQueue = [] } = point;
  const seriesId = watchlistOwner?.itemId;
  // The id of the series comes from the owner on the watchlist, as the point's own `itemId` is an
  // episode's. A point of another account gives nothing, since its ids mean nothing in this one.
  if (!account || account.id !== accountId || !seriesId) return {};
  // Nobody holds this controller, so the read can't be cancelled from outside.
  const info = await cachedSeriesInfo(account, seriesId, new AbortController().signal);
  const entry = home.getIndexEntries().find(({ id }) => id === seriesId);
  // A series that has left the index can still be had from the viewer's watchlist; `item` is null
  // if it isn't there either.
  const item = entry ? SERIES.itemFromIndex(accountId, entry) : SERIES.fallbackItem(accountId, seriesId);
  if (!info || !item) return {};
  const series = item as XtreamSeries;
  const group = home.groupForVersion(seriesId);
  const wanted = {
    ...{ account, series, title: group?.displayName || cleanTitleName(series.name) },
    ...{ tmdbId: tmdbIdOf(group, info.about.tmdbId), originalLanguage: group?.originalLanguage ?? '' },
    episodeName: ({ title }: { title: string }) => episodeTitleAfterCode(title),
  };
  // This may differ from `point.itemId`: in the test the point says `former`, and season 1,
  // episode 2 leads to e2. From here on the found id is used, also in the result.
  const itemId = resumedEpisode(point, info)?.id ?? '';
  const playback = playbackInSeries(wanted, allEpisodes(info), itemId);
  if (!playback) return {};
  // Their names may be another copy's: they stay as the page showed them.
  const titles = new Map([[itemId, name], ...episodeQueue.map((one) => [one.itemId, one.title] as const)]);
  // An episode without a saved title keeps the one `playbackInSeries` gave it. Copies are
  // returned, so the playback itself isn't changed.
  const named = (episodes: readonly VodPlayback[] = []) =>
    episodes.map((one) => ({ ...one, title: titles.get(one.itemId) ?? one.title }));
  return {
    ...{ url: playback.url, itemId, subtitles: playback.subtitles, searchMeta: playback.searchMeta },
    ...{ seriesEpisodes: named(playback.seriesEpisodes), episodeQueue: named(playback.episodeQueue) },
  };
}

/**
 * Without an account there are no tiles. The parental check goes by the title the episode belongs
 * to, while the tile's data carries the episode's id, which `selectExtra` on the series page reads
 * as `resumeEpisode`.
 */
function continueTiles(host: CatalogHost): SafeMarkup[] {
  const points = host.account ? StorageService.getResumeList(host.account.id) : [];
  return points
    .filter((point) => point.kind === 'episode' && maySavedShow(host, titleIdOf(point), point.name))
    .map((point) => {
      const { itemId: id } = point;
      return savedTile(host, titleIdOf(point), point, html`data-key="r:${id}" data-resume-episode="${id}"`);
    });
}

/**
 * Unlike the tiles above, these stand for whole series: `seriesOf` turns each entry into the shape
 * the catalog's own tiles are made from.
 */
function watchlistTiles(host: CatalogHost): SafeMarkup[] {
  const listed = host.account ? StorageService.getWatchlist(host.account.id, 'series') : [];
  return listed
    .filter(({ itemId, name }) => maySavedShow(host, itemId, name))
    .map((entry) => tile(host, seriesOf(entry)));
}
