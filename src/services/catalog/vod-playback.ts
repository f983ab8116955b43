/** The request to play a film or an episode, as the film and series pages hand it to the player. */

import type { XtreamSubtitle } from '../xtream/xtream-records';

export interface VodSearchMeta {
  imdbId?: string;
  tmdbId?: number;
  year?: number;
  season?: number;
  episode?: number;
}

export interface VodPlayback {
  url: string;
  title: string;
  /** The series name under which an episode enters the watch history. */
  historyName?: string;
  poster: string;
  accountId: string;
  /** The film's or the episode's id at the provider. */
  itemId: string;
  kind: 'vod' | 'episode';
  /** Where playback starts, in seconds. */
  resumeSecs?: number;
  subtitles: XtreamSubtitle[];
  searchMeta?: VodSearchMeta;
  versionTag: string;
  originalLanguage?: string;
  watchlistQueue?: VodPlayback[];
  episodeQueue?: VodPlayback[];
  seriesEpisodes?: VodPlayback[];
  /** The series an episode belongs to. */
  watchlistOwner?: { kind: 'series'; itemId: string };
  onBack?: () => void;
}
