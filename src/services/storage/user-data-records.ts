/** What the viewer's own lists hold, and the keys their records are filed under. Times in ms since the epoch. */

import type { VodPlayback, VodSearchMeta } from '../catalog/vod-playback';

/** How far a film or an episode was watched. */
export interface ResumePoint {
  accountId: string;
  kind: 'vod' | 'episode';
  itemId: string;
  name: string;
  poster: string;
  /** Container extension of the stream address. */
  ext: string;
  /** Seconds. */
  position: number;
  /** Seconds. */
  duration: number;
  updatedAt: number;
  /** The episodes that play next. */
  episodeQueue?: VodPlayback[];
  /** The series an episode belongs to. */
  watchlistOwner?: VodPlayback['watchlistOwner'];
  searchMeta?: VodSearchMeta;
  versionTag?: string;
  originalLanguage?: string;
}

export interface WatchHistoryEntry {
  accountId: string;
  kind: 'movies' | 'series';
  /** The film, or the series of an episode. */
  itemId: string;
  name: string;
  /** The largest part seen, 0 to 1. */
  progress: number;
  plays: number;
  watchedAt: number;
  lastEpisode?: { season: number; episode: number; finished: boolean };
}

export interface WatchlistEntry {
  accountId: string;
  kind: 'vod' | 'series';
  itemId: string;
  name: string;
  poster: string;
  /** As the provider gives it. */
  rating: string | number;
  categoryId: string;
  /** Films only. */
  containerExtension?: string;
  addedAt: number;
}

/** How far a programme was watched from a channel's archive. */
export interface CatchupProgress {
  /** The channel's `streamKey`. */
  channelKey: string;
  /** As the guide gave them. */
  progStart: number;
  progEnd: number;
  /** The guide the times came from. */
  epgSourceUrl?: string;
  title: string;
  description: string;
  icon: string;
  /** Seconds. */
  position: number;
  /** Seconds. */
  duration: number;
  updatedAt: number;
  completed: boolean;
}

/** A channel that something of the viewer's belongs to, as its provider last gave it. */
export interface SeenChannel {
  name: string;
  group: string;
  playlistIds: string[];
}

export interface RecentLiveEntry {
  channelKey: string;
  updatedAt: number;
}

/** The online subtitle chosen for a title. */
export interface OnlineSubtitlePick {
  providerId: string;
  id: string;
  name: string;
  lang: string;
  format: string;
  /** Only when it isn't 1. */
  speedFactor?: number;
}

export interface AudioPreference {
  name: string;
  lang: string;
}

export interface SubtitlePreference {
  off?: boolean;
  name: string;
  lang: string;
  /** The television's closed captions were chosen. */
  cc?: boolean;
}

/** The picture size of a stream when it last played. */
export interface StreamResolution {
  width: number;
  height: number;
  measuredAt: number;
}

/** What the container of one copy of a title says of it. */
export interface VersionFactsRecord {
  /** Of the first video track; 0 when there is none. */
  width: number;
  height: number;
  /** As the container writes them, one for each language. */
  audioLanguages: string[];
  /** ISO 639-1, of the text tracks that can be read out of the file. */
  subtitleLanguages: string[];
  hdr: boolean;
  /** Matroska codec id, whatever the container; empty without video. */
  videoCodec: string;
  durationSeconds: number;
  /** 0 when it can't be told. */
  frameRate: number;
  factsVersion: number;
  probedAt: number;
}

/** The film that goes on, or the series of the episode. */
export function titleIdOf({ itemId, watchlistOwner }: ResumePoint): string {
  return watchlistOwner?.itemId ?? itemId;
}

/** One title's key: "account|kind|item". */
export function itemKey(item: { accountId: string; kind: string; itemId: string }): string {
  return `${item.accountId}|${item.kind}|${item.itemId}`;
}

/** One programme's key: "channel|start in ms". */
export function programmeKey(channelKey: string, startMs: number): string {
  return `${channelKey}|${startMs}`;
}
