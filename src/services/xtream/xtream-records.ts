/**
 * The records of the Player API, read out of loosely typed JSON: providers mix numbers, texts and flags,
 * and leave fields out. Nothing here fails; odd rows are dropped.
 */

import { MINUTE } from '../../config/durations';
import { leadingNumber } from '../catalog/catalog-entry';
import { asRecord, isFiniteNumber, isRecord, isString, recordsOf, plainText as text } from '../json-values';

export interface XtreamAccountInfo {
  auth: boolean;
  status: string;
  /** Unix seconds; null never expires. */
  expiresAt: number | null;
  maxConnections: number;
  activeConnections: number;
  allowedOutputFormats: string[];
}

export interface XtreamServerClock {
  /** Zone name, or empty. */
  timeZone: string;
  /** The server's wall clock minus UTC. */
  offsetMinutes: number | null;
}

export interface XtreamLiveStream {
  streamId: string;
  name: string;
  icon: string;
  epgChannelId: string;
  categoryId: string;
  directSource: string;
  archive: boolean;
  archiveDurationDays: number;
}

export interface XtreamLiveStreamsResult {
  /** Whether the provider answered with a catalogue, be it empty. */
  available: boolean;
  streams: XtreamLiveStream[];
}

export interface XtreamCategory {
  id: string;
  name: string;
  /** Live categories only. */
  parentId?: string;
}

/** One programme of a channel's archive table, in Unix seconds. */
export interface XtreamArchiveListing {
  start: number;
  stop: number;
  /** null when the provider does not say. */
  hasArchive: boolean | null;
}

export interface XtreamVodStream {
  accountId: string;
  streamId: string;
  name: string;
  poster: string;
  rating: string;
  categoryId: string;
  containerExtension: string;
}

export interface XtreamSubtitle {
  id: string;
  name: string;
  lang: string;
  /** Always http or https. */
  url: string;
}

export interface XtreamVodInfo {
  plot: string;
  cast: string;
  director: string;
  genre: string;
  releaseDate: string;
  durationSecs: number;
  poster: string;
  subtitles: XtreamSubtitle[];
  /** Without its leading "tt". */
  imdbId: string;
  tmdbId: string;
  /** 0 when unknown. */
  year: number;
}

export interface XtreamSeries {
  accountId: string;
  seriesId: string;
  name: string;
  poster: string;
  rating: string;
  categoryId: string;
}

export interface XtreamEpisode {
  id: string;
  title: string;
  season: number;
  episode: number;
  containerExtension: string;
  durationSecs: number;
  plot: string;
  poster: string;
  subtitles: XtreamSubtitle[];
  video?: { codec: string; width: number; height: number };
}

export interface XtreamSeriesInfo {
  /** Ascending. */
  seasons: number[];
  episodesBySeason: Map<number, XtreamEpisode[]>;
  about: {
    plot: string;
    genre: string;
    releaseDate: string;
    cast: string;
    director: string;
    tmdbId: string;
  };
}

/** A JSON object of the provider. Some write an empty one as an empty list. */
type JsonObject = Readonly<Record<string, unknown>>;

function isObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null;
}

function number(value: unknown): number {
  const read = typeof value === 'string' && value.trim() ? Number(value) : value;
  return isFiniteNumber(read) ? read : 0;
}

function flag(value: unknown): boolean {
  return value === 1 || value === '1' || value === true;
}

/** The value of the first key that holds one. */
function first(from: JsonObject, ...keys: string[]): unknown {
  return keys.map((key) => from[key]).find((value) => value !== undefined && value !== null);
}

export function readAccountInfo(answer: unknown): XtreamAccountInfo | null {
  const user = isObject(answer) ? answer.user_info : null;
  if (!isObject(user)) return null;
  const formats = user.allowed_output_formats;
  return {
    auth: flag(user.auth),
    status: typeof user.status === 'string' ? user.status : '',
    expiresAt: number(user.exp_date) || null,
    maxConnections: number(user.max_connections),
    activeConnections: number(user.active_cons),
    allowedOutputFormats: Array.isArray(formats) ? formats.filter(isString) : [],
  };
}

/**
 * Why a login that the provider knows gives nothing: its subscription has ended, or the provider has blocked it. Some
 * leave the end to the date; while one calls the account active, the device's clock may be wrong.
 */
export function accountProblem(
  { status, expiresAt }: Pick<XtreamAccountInfo, 'status' | 'expiresAt'>,
  now: number,
): 'ended' | 'blocked' | null {
  if (/^(?:banned|disabled)$/i.test(status)) return 'blocked';
  const isPast = expiresAt !== null && expiresAt * 1000 < now;
  return /^expired$/i.test(status) || (isPast && !/^active$/i.test(status)) ? 'ended' : null;
}

export function readServerClock(answer: unknown): XtreamServerClock | null {
  const server = isObject(answer) ? answer.server_info : null;
  if (!isObject(server)) return null;
  return {
    timeZone: text(server.timezone),
    offsetMinutes: serverClockOffsetMinutes(server.time_now, server.timestamp_now),
  };
}

const WALL_CLOCK = /^(\d{4})-(\d{2})-(\d{2})[ T](\d{2}):(\d{2})(?::(\d{2}))?/;

/** How far the server's wall clock is from UTC, from the same moment told both ways. */
export function serverClockOffsetMinutes(timeNow: unknown, timestampNow: unknown): number | null {
  const seconds = number(timestampNow);
  const match = WALL_CLOCK.exec(text(timeNow));
  if (!seconds || !match) return null;
  const [year, month, day, hour, minute, second] = match.slice(1).map((part) => Number(part ?? 0));
  const wall = Date.UTC(year!, month! - 1, day, hour, minute, second);
  return Math.round((wall - seconds * 1000) / MINUTE);
}

export function readLiveStreams(answer: unknown): XtreamLiveStream[] {
  return recordsOf(answer)
    .map((row) => ({
      streamId: text(row.stream_id),
      name: text(row.name),
      icon: text(row.stream_icon),
      epgChannelId: text(row.epg_channel_id),
      categoryId: text(row.category_id),
      directSource: text(row.direct_source),
      archive: flag(row.tv_archive),
      archiveDurationDays: Math.max(0, number(row.tv_archive_duration)),
    }))
    .filter((stream) => stream.streamId);
}

export function readCategories(answer: unknown): XtreamCategory[] {
  return recordsOf(answer)
    .map((row) => ({ id: text(row.category_id), name: text(row.category_name) }))
    .filter((category) => category.id);
}

export function readLiveCategories(answer: unknown): XtreamCategory[] {
  return recordsOf(answer)
    .map((row) => ({
      id: text(row.category_id),
      name: text(row.category_name),
      parentId: text(row.parent_id),
    }))
    .filter((category) => category.id);
}

/** null when the answer holds no archive table. */
export function readArchiveListings(answer: unknown): XtreamArchiveListing[] | null {
  if (!isObject(answer) || !Array.isArray(answer.epg_listings)) return null;
  return recordsOf(answer.epg_listings)
    .map((row) => ({
      start: number(row.start_timestamp),
      stop: number(row.stop_timestamp),
      hasArchive: first(row, 'has_archive') === undefined ? null : flag(row.has_archive),
    }))
    .filter(({ start, stop }) => start > 0 && stop > start);
}

export function readVodStreams(answer: unknown, accountId: string): XtreamVodStream[] {
  return recordsOf(answer)
    .map((row) => ({
      accountId,
      streamId: text(row.stream_id),
      name: text(row.name),
      poster: text(row.stream_icon),
      rating: text(row.rating),
      categoryId: text(row.category_id),
      containerExtension: text(row.container_extension),
    }))
    .filter((stream) => stream.streamId);
}

export function readVodInfo(answer: unknown): XtreamVodInfo | null {
  const info = isObject(answer) ? answer.info : null;
  if (!isRecord(info)) return null; // an empty list says that there is nothing
  const releaseDate = text(first(info, 'releasedate', 'release_date'));
  return {
    plot: text(info.plot),
    cast: text(info.cast),
    director: text(info.director),
    genre: text(info.genre),
    releaseDate,
    durationSecs: parseXtreamDuration(info.duration, info.duration_secs),
    poster: text(first(info, 'movie_image', 'cover_big')),
    subtitles: readSubtitles(info.subtitles),
    imdbId: text(first(info, 'imdb_id', 'imdb')).replace(/^tt/i, ''),
    tmdbId: readTmdbId(info),
    year: number(releaseDate.slice(0, 4)),
  };
}

export function readSeries(answer: unknown, accountId: string): XtreamSeries[] {
  return recordsOf(answer)
    .map((row) => ({
      accountId,
      seriesId: text(row.series_id),
      name: text(row.name),
      poster: text(row.cover),
      rating: text(row.rating),
      categoryId: text(row.category_id),
    }))
    .filter((series) => series.seriesId);
}

export function readSeriesInfo(answer: unknown): XtreamSeriesInfo | null {
  if (!isObject(answer)) return null;
  const info = asRecord(answer.info);
  const episodesBySeason = readSeasons(answer.episodes);
  return {
    seasons: [...episodesBySeason.keys()].sort((a, b) => a - b),
    episodesBySeason,
    about: {
      plot: text(first(info, 'plot', 'description')),
      genre: text(info.genre),
      releaseDate: text(first(info, 'releaseDate', 'release_date', 'releasedate')),
      cast: text(info.cast),
      director: text(info.director),
      tmdbId: readTmdbId(info),
    },
  };
}

/** By number. Seasons that count from 0, the specials, may come as a list: there the episodes tell which one is theirs. */
function readSeasons(seasons: unknown): Map<number, XtreamEpisode[]> {
  if (!Array.isArray(seasons)) {
    const numbered = Object.entries(asRecord(seasons));
    return new Map(numbered.map(([key, rows]) => [number(key), readEpisodes(rows, number(key))]));
  }
  const episodes = seasons.flatMap(readEpisodes);
  const numbers = new Set(episodes.map(({ season }) => season));
  return new Map(Array.from(numbers, (one) => [one, episodes.filter(({ season }) => season === one)]));
}

function readEpisodes(rows: unknown, listedSeason: number): XtreamEpisode[] {
  return recordsOf(rows)
    .map((row) => readEpisode(row, listedSeason))
    .filter((episode) => episode.id);
}

function readEpisode(row: JsonObject, listedSeason: number): XtreamEpisode {
  const info = asRecord(row.info);
  const episode: XtreamEpisode = {
    id: text(row.id),
    title: text(row.title),
    season: number(row.season) || listedSeason,
    episode: number(row.episode_num),
    containerExtension: text(row.container_extension),
    durationSecs: parseXtreamDuration(info.duration, info.duration_secs),
    plot: text(info.plot),
    poster: text(info.movie_image),
    subtitles: readSubtitles(first(row, 'subtitles') ?? info.subtitles),
  };
  const video = asRecord(info.video);
  const codec = text(video.codec_name).toLowerCase();
  if (codec) episode.video = { codec, width: number(video.width), height: number(video.height) };
  return episode;
}

/** Empty for a title that isn't in the film database: many write 0 then. */
function readTmdbId(info: JsonObject): string {
  return leadingNumber(text(first(info, 'tmdb_id', 'tmdb')));
}

function readSubtitles(value: unknown): XtreamSubtitle[] {
  return recordsOf(value)
    .map((row) => ({
      id: text(first(row, 'subtitle_id', 'id')),
      name: text(first(row, 'title', 'name')),
      lang: text(first(row, 'language', 'lang')),
      url: text(first(row, 'url', 'subtitle_url')),
    }))
    .filter((subtitle) => /^https?:\/\//i.test(subtitle.url));
}

/** "01:30:00" where it says something, else the number of seconds. */
function parseXtreamDuration(duration: unknown, seconds: unknown): number {
  const match = /^(\d{1,3}):(\d{2}):(\d{2})$/.exec(text(duration).trim());
  const total = match ? Number(match[1]) * 3600 + Number(match[2]) * 60 + Number(match[3]) : 0;
  return total || number(seconds);
}
