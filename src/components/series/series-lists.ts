/** Series on the viewer's lists: their tiles among the categories, and what plays when one of them goes on. */

import { episodeTitleAfterCode } from '../../services/catalog/episode-names';
import { cleanTitleName } from '../../services/catalog/title-names';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import type { XtreamSeries } from '../../services/xtream/xtream-records';
import type { CatalogHost } from '../catalog/catalog-host';
import { html, type SafeMarkup } from '../toolkit/html';
import { SERIES, seriesOf } from './all-series';
import { playbackInSeries } from './episode-playback';
import { allEpisodes } from './episodes';

/** The episodes around the one that goes on; nothing when the series isn't known any more. */
export async function resumedInSeries(
  { account, home }: CatalogHost,
  { accountId, itemId, watchlistOwner }: ResumePoint,
): Promise<Partial<VodPlayback>> {
  const seriesId = watchlistOwner?.itemId;
  if (!account || account.id !== accountId || !seriesId) return {};
  const info = await cachedSeriesInfo(account, seriesId, new AbortController().signal);
  const entry = home.getIndexEntries().find(({ id }) => id === seriesId);
  const item = entry ? SERIES.itemFromIndex(accountId, entry) : SERIES.fallbackItem(accountId, seriesId);
  if (!info || !item) return {};
  const series = item as XtreamSeries;
  const group = home.groupForVersion(seriesId);
  const ownId = info.about.tmdbId === group?.rejectedTmdbId ? '' : info.about.tmdbId;
  const wanted = {
    ...{ account, series, title: group?.displayName || cleanTitleName(series.name) },
    ...{ tmdbId: group?.tmdbId || ownId, originalLanguage: group?.originalLanguage ?? '' },
    episodeName: ({ title }: { title: string }) => episodeTitleAfterCode(title),
  };
  const playback = playbackInSeries(wanted, allEpisodes(info), itemId);
  if (!playback) return {};
  const { seriesEpisodes, episodeQueue, subtitles, searchMeta } = playback;
  return { seriesEpisodes, episodeQueue, subtitles, searchMeta };
}

export function continueTiles({ account, browse }: CatalogHost): SafeMarkup[] {
  const points = account ? StorageService.getResumeList(account.id) : [];
  return points
    .filter(({ kind }) => kind === 'episode')
    .map(
      ({ itemId, name, poster }) => html`<div class="catalog-tile" data-focusable data-key="r:${itemId}"
        data-resume-episode="${itemId}">
        ${browse.posterCell(name, poster)}
        <div class="catalog-tile-name">${name}</div>
      </div>`,
    );
}

export function watchlistTiles({ account, browse }: CatalogHost): SafeMarkup[] {
  const listed = account ? StorageService.getWatchlist(account.id, 'series') : [];
  return listed.map((entry) => browse.tile(seriesOf(entry)));
}
