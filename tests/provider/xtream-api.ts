/** The account interface (player_api.php): loosely typed JSON, as such servers send it. */

import { schedule } from './guide.ts';
import { type Category, FILM_CATEGORIES, FILM_SECONDS, FILMS, SERIES, SERIES_CATEGORIES } from './library.ts';
import { findStation, STATIONS } from './line-up.ts';
import { chance, peopleOf, type Title, trailerKey } from './titles.ts';

/**
 * Holds both values as plain text. The two credential helpers below encode them for addresses,
 * while isAccount compares them as they are.
 */
export interface Account {
  username: string;
  password: string;
}

export function credentialQuery({ username, password }: Account): string {
  // Encoding keeps signs such as & and = from ending a value early: a password of a&b goes out as
  // a%26b.
  return `username=${encodeURIComponent(username)}&password=${encodeURIComponent(password)}`;
}

/** `alice/s3cret`, as stream addresses have it. */
export function credentialPath({ username, password }: Account): string {
  // A slash inside a value must not start a new path segment, so a/b becomes a%2Fb and the path
  // keeps exactly two parts.
  return `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
}

/**
 * Compares exactly, including case. URLSearchParams.get gives null for an absent parameter, and
 * null never equals a string, so a request that lacks either value is refused.
 */
export function isAccount(account: Account, username: string | null, password: string | null): boolean {
  return username === account.username && password === account.password;
}

/** The provider keeps its own local time, and names past programmes in it. */
const ZONE = 'Europe/Berlin';

/**
 * The Swedish format puts year, month and day first and uses 24 hours, as in 2026-03-05 08:07:00.
 * fromWallClock turns this text back into a date by swapping the space for a T, so another locale
 * or style would break it.
 */
const wallClock = new Intl.DateTimeFormat('sv-SE', {
  timeZone: ZONE,
  dateStyle: 'short',
  timeStyle: 'medium',
});

/**
 * A Set keeps the order of first appearance, so a group's position serves as its id. The category
 * list and the stream list both count from this array, plus one, and must go on doing so to agree.
 */
const LIVE_GROUPS = [...new Set(STATIONS.map(({ group }) => group))];
/**
 * In milliseconds, like now and the values of getTime().
 */
const DAY = 24 * 3600_000;

/** The answer to one action; undefined when there is no such action. */
export function accountAnswer(
  origin: string,
  account: Account,
  query: URLSearchParams,
  now: number,
): unknown {
  const category = query.get('category_id');
  // Without a category_id everything passes. Otherwise a title passes when any of its categories
  // matches; ids are compared as strings, just as the query delivers them.
  const inCategory = ({ categoryIds }: { categoryIds: readonly string[] }) =>
    !category || categoryIds.includes(category);
  switch (query.get('action')) {
    case null:
    case '':
      // A request without an action, or with an empty one, is the login: it asks for the account
      // itself.
      return accountInfo(origin, account, now);
    case 'get_live_categories':
      return LIVE_GROUPS.map((name, index) => categoryRow({ id: String(index + 1), name }));
    case 'get_live_streams':
      return liveStreams(origin);
    case 'get_simple_data_table':
      return archiveTable(query.get('stream_id') ?? '', now);
    case 'get_vod_categories':
      return FILM_CATEGORIES.map(categoryRow);
    case 'get_vod_streams':
      // Filtering comes before numbering, so num counts from 1 within the requested category,
      // while stream_id stays the same in every list.
      return FILMS.filter(inCategory).map((film, index) => ({
        num: index + 1,
        name: film.title,
        stream_type: 'movie',
        stream_id: Number(film.id),
        stream_icon: `${origin}/poster/${film.id}.svg`,
        rating: String(film.about.rating),
        ...tmdbField(film.tmdbId),
        added: addedAt(film.about, now),
        ...categoryFields(film.categoryIds),
        container_extension: film.container,
        direct_source: '',
      }));
    case 'get_vod_info':
      return filmInfo(origin, query.get('vod_id') ?? '');
    case 'get_series_categories':
      return SERIES_CATEGORIES.map(categoryRow);
    case 'get_series':
      return SERIES.filter(inCategory).map((series, index) => ({
        num: index + 1,
        name: series.title,
        series_id: Number(series.id),
        cover: `${origin}/poster/${series.id}.svg`,
        ...aboutTitle(series.about),
        releaseDate: series.about.date,
        last_modified: addedAt(series.about, now),
        ...tmdbField(series.tmdbId),
        ...categoryFields(series.categoryIds),
      }));
    case 'get_series_info':
      return seriesInfo(origin, query.get('series_id') ?? '');
    default:
      // Differs from the empty answers for unknown ids, so the caller can tell an unknown action
      // from a missing title.
      return undefined;
  }
}

/**
 * The expiry is counted from now, 200 days of 86,400 seconds ahead, so it moves along with each
 * request. It is sent as a string of seconds, whereas timestamp_now is a number.
 */
function accountInfo(origin: string, { username, password }: Account, now: number): unknown {
  const { hostname, port } = new URL(origin);
  return {
    user_info: {
      username,
      password,
      auth: 1,
      status: 'Active',
      exp_date: String(Math.floor(now / 1000) + 200 * 86_400),
      is_trial: '0',
      active_cons: '0',
      max_connections: '2',
      allowed_output_formats: ['m3u8', 'ts'],
    },
    server_info: {
      url: hostname,
      port,
      server_protocol: 'http',
      timezone: ZONE,
      timestamp_now: Math.floor(now / 1000),
      time_now: toWallClock(now),
    },
  };
}

export function categoryRow({ id, name }: Category): unknown {
  return { category_id: id, category_name: name, parent_id: 0 };
}

function liveStreams(origin: string): unknown {
  return STATIONS.map((station) => ({
    num: station.number,
    name: station.name,
    stream_type: 'live',
    stream_id: Number(station.id),
    stream_icon: `${origin}/logo/${station.id}.svg`,
    epg_channel_id: station.guideId,
    category_id: String(LIVE_GROUPS.indexOf(station.group) + 1),
    tv_archive: station.archiveDays > 0 ? 1 : 0,
    tv_archive_duration: String(station.archiveDays),
    direct_source: '',
  }));
}

/**
 * Asks the schedule for the station's archive days back and one day ahead. With 7 archive days
 * that spans eight days; with 0 it starts at now. Only programmes that have ended, on a station
 * with an archive, are marked has_archive. Titles travel as base64 of their UTF-8 bytes.
 */
function archiveTable(id: string, now: number): unknown {
  const station = findStation(id);
  if (!station) return { epg_listings: [] };
  return {
    epg_listings: schedule(station, now - station.archiveDays * DAY, now + DAY).map((programme, index) => ({
      id: String(index),
      title: Buffer.from(programme.title).toString('base64'),
      start: toWallClock(programme.start.getTime()),
      end: toWallClock(programme.stop.getTime()),
      start_timestamp: String(programme.start.getTime() / 1000),
      stop_timestamp: String(programme.stop.getTime() / 1000),
      has_archive: station.archiveDays > 0 && programme.stop.getTime() < now ? 1 : 0,
    })),
  };
}

/**
 * Spreading the empty object adds nothing, so a title without an id has no tmdb key at all rather
 * than an empty one.
 */
function tmdbField(tmdbId: string): { tmdb?: string } {
  return tmdbId ? { tmdb: tmdbId } : {};
}

function categoryFields(ids: readonly string[]) {
  // The first category is the main one: ['3', '7'] gives category_id '3' as a string and
  // category_ids [3, 7] as numbers.
  return { category_id: ids[0], category_ids: ids.map(Number) };
}

/** New titles come soon after their release, older ones whenever the provider gets them. */
function addedAt({ date, name }: Title, now: number): string {
  // The smaller age wins. If chance gives 0.5, the limit is 20 + 300 = 320 days: a film released
  // 10 days ago counts as added on its release date, one from years ago as added 320 days before
  // now.
  const age = Math.min(now - Date.parse(date), (20 + chance('added', name) * 600) * DAY);
  return String(Math.floor((now - age) / 1000));
}

/** What films and series are described with alike. */
function aboutTitle(title: Title) {
  // The order of peopleOf matters: the first person becomes the director, the rest the cast.
  const [director, ...cast] = peopleOf(title).map(({ name }) => name);
  return {
    plot: title.plot,
    cast: cast.join(', '),
    director,
    genre: title.genres.join(', '),
    rating: String(title.rating),
    youtube_trailer: trailerKey(title),
  };
}

function filmInfo(origin: string, id: string): unknown {
  const film = FILMS.find((one) => one.id === id);
  // An unknown film gets info as an empty array, where a known one has an object, so readers have
  // to cope with both shapes.
  if (!film) return { info: [], movie_data: {} };
  return {
    info: {
      name: film.title,
      ...aboutTitle(film.about),
      releasedate: film.about.date,
      duration_secs: FILM_SECONDS,
      duration: '00:06:00',
      movie_image: `${origin}/poster/${film.id}.svg`,
      tmdb_id: film.tmdbId,
      subtitles: [
        { id: '1', title: 'English', language: 'en', url: `${origin}/subtitles/english.srt` },
        { id: '2', title: 'Deutsch', language: 'de', url: `${origin}/subtitles/german.srt` },
        { id: '3', title: 'English with signs', language: 'en', url: `${origin}/subtitles/signs.ass` },
      ],
    },
    movie_data: {
      stream_id: Number(film.id),
      name: film.title,
      category_id: film.categoryIds[0],
      container_extension: film.container,
    },
  };
}

function seriesInfo(origin: string, id: string): unknown {
  const series = SERIES.find((one) => one.id === id);
  // Here episodes is an empty array, though for a known series it is an object keyed by season.
  if (!series) return { seasons: [], info: {}, episodes: [] };
  // Each season once, in the order in which the episodes first mention it.
  const seasons = [...new Set(series.episodes.map(({ season }) => season))];
  const rows = (wanted: number) =>
    series.episodes
      .filter(({ season }) => season === wanted)
      .map(({ id: episodeId, number, title, season, plot }) => ({
        id: episodeId,
        episode_num: number,
        title,
        container_extension: series.container,
        season,
        info: {
          duration_secs: FILM_SECONDS,
          duration: '00:06:00',
          plot,
          movie_image: `${origin}/poster/${series.id}.svg`,
          video: { codec_name: 'h264', width: 640, height: 360 },
        },
      }));
  // Seasons 1, 2, 0 keep that order in the seasons list, with 0 named Specials. In episodes the
  // keys are '1', '2' and '0', and JavaScript enumerates such whole-number keys in ascending
  // order.
  return {
    seasons: seasons.map((season) => ({
      season_number: season,
      name: season === 0 ? 'Specials' : `Season ${season}`,
    })),
    info: {
      ...{ name: series.title, cover: `${origin}/poster/${series.id}.svg` },
      ...{ ...aboutTitle(series.about), ...tmdbField(series.tmdbId), releaseDate: series.about.date },
    },
    episodes: Object.fromEntries(seasons.map((season) => [String(season), rows(season)])),
  };
}

/** `2026-03-05 08:07:00` */
function toWallClock(at: number): string {
  return wallClock.format(at);
}

/** The moment that `2026-03-05:08-07` names, or NaN. */
export function fromWallClock(text: string): number {
  // Takes minutes but no seconds, and the pattern is anchored at both ends, so the output of
  // toWallClock doesn't fit it.
  const [, date, hour, minute] = /^(\d{4}-\d\d-\d\d):(\d\d)-(\d\d)$/.exec(text) ?? [];
  const asUtc = Date.parse(`${date}T${hour}:${minute}:00Z`);
  // Reads the wall time as if it were UTC, then sees how far the zone's clock is ahead at that
  // moment. For 2026-03-05:08-07, 08:07 UTC shows as 09:07 in Berlin, so the offset is one hour
  // and the result is 07:07 UTC.
  const offset = Date.parse(`${toWallClock(asUtc).replace(' ', 'T')}Z`) - asUtc;
  return asUtc - offset;
}
