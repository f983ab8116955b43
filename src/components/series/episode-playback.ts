/** What the player is asked for when an episode is to play. */

import { joinTitleParts } from '../../services/catalog/episode-names';
import { namePrefix } from '../../services/catalog/title-names';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { sourceCredentials, xtreamSeriesUrl } from '../../services/streams/xtream-urls';
import type { XtreamEpisode, XtreamSeries } from '../../services/xtream/xtream-records';
import { episodeCode } from './episodes';

export interface SeriesToPlay {
  account: PlaylistSource;
  /** The copy that plays. */
  series: XtreamSeries;
  /** As the page shows it. */
  title: string;
  /** Its number in the film database, or empty. */
  tmdbId: string;
  originalLanguage: string;
  /** Empty for an episode without a name. */
  episodeName(episode: XtreamEpisode): string;
}

export function episodeUrl(account: PlaylistSource, { id, containerExtension }: XtreamEpisode): string {
  const credentials = sourceCredentials(account);
  return credentials ? xtreamSeriesUrl(credentials, id, containerExtension) : '';
}

/** An episode with those that follow it and all others of the series; null when it isn't one of them. */
export function playbackInSeries(
  wanted: SeriesToPlay,
  episodes: readonly XtreamEpisode[],
  episodeId: string,
): VodPlayback | null {
  const place = episodes.findIndex(({ id }) => id === episodeId);
  if (place < 0) return null;
  const seriesEpisodes = episodes.map((episode) => playbackOf(wanted, episode));
  return { ...seriesEpisodes[place]!, episodeQueue: seriesEpisodes.slice(place + 1), seriesEpisodes };
}

function playbackOf(wanted: SeriesToPlay, episode: XtreamEpisode): VodPlayback {
  const { account, series, title, originalLanguage } = wanted;
  const { id: itemId, season, episode: number, poster, subtitles } = episode;
  const tmdbId = Number(wanted.tmdbId);
  return {
    url: episodeUrl(account, episode),
    title: joinTitleParts(title, episodeCode(episode), wanted.episodeName(episode)),
    ...{ historyName: series.name, poster: poster || series.poster, accountId: account.id },
    ...{ itemId, kind: 'episode', subtitles, versionTag: namePrefix(series.name) },
    searchMeta: { season, episode: number, ...(tmdbId > 0 && { tmdbId }) },
    watchlistOwner: { kind: 'series', itemId: series.seriesId },
    ...(originalLanguage && { originalLanguage }),
  };
}
