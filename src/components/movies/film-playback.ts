/** What the player is asked for when a film is to play. */

import { cleanTitleName, namePrefix } from '../../services/catalog/title-names';
import type { VodPlayback, VodSearchMeta } from '../../services/catalog/vod-playback';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { ResumePoint } from '../../services/storage/user-data-records';
import type { XtreamVodInfo, XtreamVodStream } from '../../services/xtream/xtream-records';
import { filmOf, filmUrl } from './films';

export interface FilmToPlay {
  account: PlaylistSource;
  film: XtreamVodStream;
  info: XtreamVodInfo | null;
  /** As the page shows it. */
  title: string;
  /** Its number in the film database, or empty. */
  tmdbId: string;
  originalLanguage: string;
  /** Seconds. */
  resumeSecs: number;
  /** Opened from the viewer's list: the films after it follow. */
  isFromWatchlist: boolean;
}

export function filmPlayback(wanted: FilmToPlay): VodPlayback {
  const { account, film, info, title, tmdbId, originalLanguage, resumeSecs } = wanted;
  return {
    ...playbackOf(account, film),
    ...{ title, resumeSecs, poster: info?.poster || film.poster, subtitles: info?.subtitles ?? [] },
    searchMeta: filmSearchMeta(info, tmdbId),
    ...(originalLanguage && { originalLanguage }),
    ...(wanted.isFromWatchlist && { watchlistQueue: movieWatchlistQueue(account, film.streamId) }),
  };
}

/** Without what isn't known. */
export function filmSearchMeta(info: XtreamVodInfo | null, tmdbId: string): VodSearchMeta {
  const number = Number(tmdbId);
  return {
    ...(info?.imdbId && { imdbId: info.imdbId }),
    ...(number > 0 && { tmdbId: number }),
    ...(info?.year && { year: info.year }),
  };
}

/** The films on the viewer's list after this one; none when it isn't on it any more. */
function movieWatchlistQueue(account: PlaylistSource, streamId: string): VodPlayback[] {
  const listed = StorageService.getWatchlist(account.id, 'vod');
  const place = listed.findIndex(({ itemId }) => itemId === streamId);
  return place < 0 ? [] : listed.slice(place + 1).map((entry) => playbackOf(account, filmOf(entry)));
}

/** Where a film was left last, whichever of its copies that was in: the page may show a better one by now. */
export function filmResumePoint(
  { accountId, streamId }: XtreamVodStream,
  copies: readonly { id: string }[] = [],
): ResumePoint | null {
  const ids = new Set([streamId, ...copies.map(({ id }) => id)]);
  const points = StorageService.getResumeList(accountId); // the newest comes first
  return points.find(({ kind, itemId }) => kind === 'vod' && ids.has(itemId)) ?? null;
}

function playbackOf(account: PlaylistSource, film: XtreamVodStream): VodPlayback {
  const { name, poster, streamId: itemId } = film;
  return {
    ...{ url: filmUrl(account, film), title: cleanTitleName(name) || name, versionTag: namePrefix(name) },
    ...{ poster, accountId: account.id, itemId, kind: 'vod', subtitles: [] },
  };
}
