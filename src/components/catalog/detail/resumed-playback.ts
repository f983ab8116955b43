/** What plays when a title goes on from one of the viewer's lists. */

import type { TitleGroup } from '../../../services/catalog/title-group';
import { cleanTitleName, yearInName } from '../../../services/catalog/title-names';
import type { VodPlayback, VodSearchMeta } from '../../../services/catalog/vod-playback';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { urlExtension } from '../../../services/streams/stream-type';
import {
  type XtreamCredentials,
  xtreamMovieUrl,
  xtreamSeriesUrl,
} from '../../../services/streams/xtream-urls';

/**
 * @param group the title, when the catalogue has it
 * @param extras what the title's page knows of the copy; it counts for more
 */
export function resumedPlayback(
  point: ResumePoint,
  credentials: XtreamCredentials,
  group: TitleGroup | null,
  extras: Partial<VodPlayback> = {},
): VodPlayback {
  const { kind, name, itemId, ext, watchlistOwner, episodeQueue } = point;
  const originalLanguage = point.originalLanguage || group?.originalLanguage;
  return {
    url: addressOf(credentials, kind, itemId, ext),
    title: kind === 'vod' ? cleanTitleName(name) : name,
    poster: point.poster,
    accountId: point.accountId,
    itemId,
    kind,
    subtitles: [],
    versionTag: point.versionTag ?? '',
    resumeSecs: point.position,
    ...(originalLanguage && { originalLanguage }),
    ...(watchlistOwner && { watchlistOwner }),
    ...(episodeQueue && { episodeQueue: episodeQueue.map((episode) => withAddress(episode, credentials)) }),
    ...extras,
    searchMeta: searchMetaOf(point, group, extras.searchMeta),
  };
}

/** The account may have another password, or server, since the episode was stored. */
function withAddress(episode: VodPlayback, credentials: XtreamCredentials): VodPlayback {
  const { kind, itemId, url } = episode;
  return { ...episode, url: addressOf(credentials, kind, itemId, urlExtension(url)) };
}

function addressOf(
  credentials: XtreamCredentials,
  kind: ResumePoint['kind'],
  itemId: string,
  extension: string,
): string {
  const toUrl = kind === 'vod' ? xtreamMovieUrl : xtreamSeriesUrl;
  return toUrl(credentials, itemId, extension);
}

/** The provider's number in the film database may be another title's; then the catalogue knows that. */
function searchMetaOf(
  { kind, name, searchMeta }: ResumePoint,
  group: TitleGroup | null,
  extras: VodSearchMeta = {},
): VodSearchMeta {
  const { year: _year, tmdbId: _tmdbId, ...known } = { ...searchMeta, ...extras };
  const year = kind === 'vod' ? extras.year || yearInName(name) || searchMeta?.year : 0;
  const provided = [extras.tmdbId, searchMeta?.tmdbId].find(
    (id) => id && String(id) !== group?.rejectedTmdbId,
  );
  const tmdbId = Number(group?.tmdbId) || provided;
  return { ...known, ...(year && { year }), ...(tmdbId && { tmdbId }) };
}
