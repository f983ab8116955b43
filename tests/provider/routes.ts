/** Which address of the sample provider answers what. Effects on the connection are not decided here. */

import { existsSync, readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { stationLogo } from './artwork/station-logo.ts';
import { poster } from './artwork/title-pictures.ts';
import {
  type DashChannel,
  type DashTrack,
  dashHeader,
  dashManifest,
  dashPlaylist,
  dashSegment,
} from './dash.ts';
import { xmltv } from './guide.ts';
import { heavyFilm } from './heavy-film.ts';
import { FILMS, SERIES } from './library.ts';
import { findStation, type Quality } from './line-up.ts';
import { archiveStream, liveStream, SEGMENT_SECONDS, segmentBytes } from './live-media.ts';
import { manyCategories, manyFilmRows } from './many-films.ts';
import { channelPlaylist, hlsArchive, hlsLive, hlsMaster, manyChannels } from './playlists.ts';
import type { Reply } from './reply.ts';
import { type LiveLanguage, liveSubtitleSegment, subtitleFile } from './subtitles.ts';
import { withAc3Sound } from './transport-stream.ts';
import { type Account, accountAnswer, fromWallClock, isAccount } from './xtream-api.ts';

/**
 * What an answer may draw on. The time comes in as a value, so an answer that reads `now` more
 * than once works with a single moment.
 */
export interface RouteRequest {
  url: URL;
  account: Account;
  /** Reach of live HLS playlists that don't name another one (`?window=120`). */
  windowSeconds: number;
  /** Milliseconds since 1970. */
  now: number;
}

/**
 * The strings after the request are the pattern's groups in order. A group that took no part
 * arrives as undefined, which is why the answers give their parameters defaults.
 */
type Route = [path: RegExp, answer: (request: RouteRequest, ...parts: string[]) => Reply];

const HLS = 'application/vnd.apple.mpegurl';
const MPEGTS = 'video/mp2t';
/**
 * One object serves many requests, so a reply must be copied before anything is added to it.
 */
const NOT_FOUND: Reply = { status: 404, body: 'Not found\n' };
const REFUSED: Reply = { status: 403, body: 'Forbidden\n' };

/**
 * The first pattern that matches decides, even if its answer is then a 404, so exact addresses
 * belong above loose ones. An entry without a wrapper asks for no login here; only `playerApi`
 * checks it by itself. The `/many/…` prefix of films is not captured, because `withPathAccount`
 * expects the user name as the first group.
 */
const ROUTES: Route[] = [
  [/^\/playlist\.m3u8?$/, withQueryAccount(playlist)],
  [/^\/get\.php$/, withQueryAccount(playlist)],
  [/^\/many\/(\d+)\.m3u$/, many],
  [/^\/many\/(\d+)\/player_api\.php$/, withQueryAccount(manyFilms)],
  [/^\/xmltv\.php$/, withQueryAccount(guide)],
  [/^\/guide\.xml(\.gz)?$/, guide],
  [/^\/player_api\.php$/, playerApi],
  [/^\/logo\/(\d+)\.svg$/, (_, id = '') => drawn(findStation(id), stationLogo)],
  [
    /^\/poster\/(\d+)\.svg$/,
    (_, id = '') =>
      drawn(
        [...FILMS, ...SERIES].find((one) => one.id === id),
        ({ about }) => poster(about),
      ),
  ],
  [/^\/hls\/(\d+)\/(hd|sd|text-en|text-de)\.m3u8$/, hlsPlaylist],
  [/^\/hls\/(\d+)\/text-(en|de)\/(\d+)\.vtt$/, liveSubtitles],
  [/^\/hls\/(\d+)\/(hd|sd)\/(\d+)\.ts$/, hlsSegment],
  [/^\/dash\.m3u$/, ({ url }) => ({ type: 'audio/x-mpegurl', body: dashPlaylist(url.origin) })],
  [/^\/dash\/(clear|protected)\/live\.mpd$/, dashChannel],
  [/^\/dash\/(clear|protected)\/(video|audio)\/(header|\d+)\.mp4$/, dashFile],
  [/^\/live\/([^/]+)\/([^/]+)\/(\d+)(?:\.(ts|m3u8))?$/, withPathAccount(live)],
  [/^\/timeshift\/([^/]+)\/([^/]+)\/(\d+)\/([^/]+)\/(\d+)(?:\.(ts|m3u8))?$/, withPathAccount(timeshift)],
  [/^\/streaming\/timeshift\.php$/, withQueryAccount(legacyTimeshift)],
  [/^(?:\/many\/\d+)?\/(?:movie|series)\/([^/]+)\/([^/]+)\/(\d+)\.(mp4|mkv)$/, withPathAccount(film)],
  [/^\/subtitles\/([\w.-]+)$/, subtitles],
  [/^\/media\/([\w-]+\.\w+)$/, (_, name = '') => file(name)],
  [/^\/embed\/[\w-]{11}$/, trailerPage],
  [/^\/([^/]+)\/([^/]+)\/(\d+)(?:\.(ts|m3u8))?$/, withPathAccount(live)],
];

/**
 * Matches the path alone; the query is left to the answers.
 */
export function findReply(request: RouteRequest): Reply {
  for (const [pattern, answer] of ROUTES) {
    const match = pattern.exec(request.url.pathname);
    // Decoding comes after matching, so an escaped slash in a user name doesn't split the path.
    // `part &&` keeps a missing group undefined: `/live/u/p/7` has no ending, and `live` falls
    // back to `ts`. Decoded, it would become the word "undefined".
    if (match) return answer(request, ...match.slice(1).map((part) => part && decodeURIComponent(part)));
  }
  return NOT_FOUND;
}

/**
 * Checks the login in the query before `answer` runs, and passes the path's groups on unchanged.
 */
function withQueryAccount(answer: Route[1]): Route[1] {
  return (request, ...parts) => {
    const { searchParams } = request.url;
    const known = isAccount(request.account, searchParams.get('username'), searchParams.get('password'));
    return known ? answer(request, ...parts) : REFUSED;
  };
}

/**
 * Uses up the first two groups, so a wrapped pattern must capture user name and password first.
 * `/live/u/p/7.ts` ends in `live(request, '7', 'ts')`.
 */
function withPathAccount(answer: Route[1]): Route[1] {
  return (request, username = '', password = '', ...parts) =>
    isAccount(request.account, username, password) ? answer(request, ...parts) : REFUSED;
}

function playlist({ url, account }: RouteRequest): Reply {
  // Anything but `ts`, a missing value included, means HLS.
  const output = url.searchParams.get('output') === 'ts' ? 'ts' : 'm3u8';
  return { type: 'audio/x-mpegurl', body: channelPlaylist(url.origin, account, output) };
}

/**
 * The number in the address is how many channels to list: `/many/500.m3u` asks for 500.
 */
function many({ url, account }: RouteRequest, count = '0'): Reply {
  const output = url.searchParams.get('output') === 'ts' ? 'ts' : 'm3u8';
  return { type: 'audio/x-mpegurl', body: manyChannels(url.origin, account, Number(count), output) };
}

/** An account whose address says how many films it has. */
function manyFilms(request: RouteRequest, count = '0'): Reply {
  const { searchParams } = request.url;
  // Null when the query names no category.
  const category = searchParams.get('category_id');
  switch (searchParams.get('action')) {
    case 'get_vod_categories':
      return { type: 'application/json', body: JSON.stringify(manyCategories()) };
    case 'get_vod_streams':
      return { type: 'application/json', body: manyFilmRows(Number(count), category) };
    default:
      // Other actions, and the login without one, get the ordinary provider's answer.
      return playerApi(request);
  }
}

/**
 * Serves two addresses. `/xmltv.php` captures nothing and so gets plain text; `/guide.xml.gz`
 * captures `.gz` and gets a gzip file, labelled as such, which the client has to unpack itself.
 */
function guide({ url, now }: RouteRequest, packed?: string): Reply {
  const text = xmltv(url.origin, now);
  return packed ? { type: 'application/gzip', body: gzipSync(text) } : { type: 'text/xml', body: text };
}

/**
 * A wrong login gets JSON with `auth: 0` here, not the 403 of the wrappers, which is why the route
 * has none.
 */
function playerApi({ url, account, now }: RouteRequest): Reply {
  const { searchParams } = url;
  const known = isAccount(account, searchParams.get('username'), searchParams.get('password'));
  const answer = known
    ? accountAnswer(url.origin, account, searchParams, now)
    : { user_info: { auth: 0 }, server_info: {} };
  return answer === undefined ? NOT_FOUND : { type: 'application/json', body: JSON.stringify(answer) };
}

/**
 * Joins a lookup to its drawing: whatever was not found becomes a 404, and `draw` is not called.
 */
function drawn<T>(subject: T | undefined, draw: (subject: T) => string): Reply {
  return subject ? { type: 'image/svg+xml', body: draw(subject) } : NOT_FOUND;
}

/**
 * One address for live and past programmes: a `utc` in the query turns it into an archive request.
 */
function live({ url, now }: RouteRequest, id = '', ending = 'ts'): Reply {
  const station = findStation(id);
  if (!station) return NOT_FOUND;
  // Seconds become milliseconds. A missing `utc` gives 0 and an unreadable one NaN; both count as
  // live below.
  const past = Number(url.searchParams.get('utc')) * 1000;
  // Without `utcend` the programme lasts an hour: `utc=1000` runs from 1,000,000 to 4,600,000.
  const until = Number(url.searchParams.get('utcend')) * 1000 || past + 3600_000;
  // A programme still on air is cut off at the present. A start in the future makes the length
  // negative, which `archive` answers with a 404.
  if (past) return archive(id, ending, past, (Math.min(until, now) - past) / 1000);
  if (ending === 'm3u8') return { type: HLS, body: hlsMaster(station, url.search), stream: id };
  // `?jump=6` and `?sound=ac3` make a stream that players stumble over.
  const faults = {
    jumpAfter: Number(url.searchParams.get('jump')),
    hasAc3: url.searchParams.get('sound') === 'ac3',
  };
  return { type: MPEGTS, body: liveStream(station.brand, station.quality, faults), stream: id };
}

/**
 * `quality` may also be `text-en` or `text-de`, since the route sends subtitle playlists here too.
 */
function hlsPlaylist({ url, windowSeconds, now }: RouteRequest, id = '', quality = 'hd'): Reply {
  // A missing `window` and `window=0` both fall back to the request's setting.
  const reach = Number(url.searchParams.get('window')) || windowSeconds;
  // `?seconds=6` makes longer segments.
  const seconds = Number(url.searchParams.get('seconds')) || undefined;
  return { type: HLS, body: hlsLive(id, quality, now, reach, seconds), stream: id };
}

/**
 * `number` counts segments of the basic length even when longer ones are asked for. At three times
 * that length, number 30 joins 30, 31 and 32, and the one after it is 33.
 */
function hlsSegment({ url }: RouteRequest, id = '', quality = 'hd', number = '0'): Reply {
  const station = findStation(id);
  if (!station) return NOT_FOUND;
  const parts = (Number(url.searchParams.get('seconds')) || SEGMENT_SECONDS) / SEGMENT_SECONDS;
  // Shared by the joined parts, so that the packet counters run on from one to the next.
  const continuity = new Map();
  const body = Array.from({ length: parts }, (_, part) =>
    segmentBytes(station.brand, quality as Quality, Number(number) + part, continuity),
  );
  const segment = Buffer.concat(body);
  const hasAc3 = url.searchParams.get('sound') === 'ac3';
  return { type: MPEGTS, body: hasAc3 ? withAc3Sound(segment) : segment, stream: id };
}

/**
 * The text depends on language and number alone, not on the channel. The cast holds because the
 * route lets only `en` and `de` through.
 */
function liveSubtitles(_: RouteRequest, _id = '', language = '', number = '0'): Reply {
  return { type: 'text/vtt', body: liveSubtitleSegment(language as LiveLanguage, Number(number)) };
}

function subtitles(_: RouteRequest, name = ''): Reply {
  // Undefined means an unknown name; an empty file would still be sent.
  const body = subtitleFile(name);
  return body === undefined ? NOT_FOUND : { type: 'text/plain', body };
}

function dashChannel({ windowSeconds, now }: RouteRequest, channel = ''): Reply {
  return { type: 'application/dash+xml', body: dashManifest(channel as DashChannel, now, windowSeconds) };
}

/**
 * `name` is `header` or digits, as the route ensures. The track's name doubles as the first half
 * of the media type, giving `video/mp4` or `audio/mp4`.
 */
function dashFile({ now }: RouteRequest, channel = '', track = '', name = ''): Reply {
  const [from, kind] = [channel as DashChannel, track as DashTrack];
  const body = name === 'header' ? dashHeader(from, kind) : dashSegment(from, kind, Number(name), now);
  return body ? { type: `${track}/mp4`, body } : NOT_FOUND;
}

function timeshift({ url }: RouteRequest, minutes = '', start = '', id = '', ending = 'ts'): Reply {
  // `?padding=20000` swells every picture by so many bytes, for archives as heavy as real ones.
  const padding = Number(url.searchParams.get('padding'));
  // The address gives minutes and `archive` takes seconds: 90 becomes 5400.
  return archive(id, ending, fromWallClock(start), Number(minutes) * 60, padding);
}

/**
 * The same archive with everything in the query. A missing duration becomes 0 seconds, so
 * `archive` answers with a 404.
 */
function legacyTimeshift({ url: { searchParams } }: RouteRequest): Reply {
  const part = (name: string) => searchParams.get(name) ?? '';
  // `||` is needed because `part` returns an empty string, not undefined, for a missing value.
  const ending = part('extension') || 'ts';
  return archive(part('stream'), ending, fromWallClock(part('start')), Number(part('duration')) * 60);
}

/**
 * `from` is in milliseconds, `seconds` is a length.
 */
function archive(id: string, ending: string, from: number, seconds: number, padding = 0): Reply {
  const station = findStation(id);
  // Written as `!(from > 0)` so that NaN from an unreadable number or date is turned away too;
  // `from <= 0` would let it pass.
  if (!station || station.archiveDays === 0 || !(from > 0) || !(seconds > 0)) return NOT_FOUND;
  return ending === 'm3u8'
    ? { type: HLS, body: hlsArchive(id, station.quality, from, seconds), stream: id }
    : {
        type: MPEGTS,
        body: archiveStream(station.brand, station.quality, from, seconds, padding),
        stream: id,
      };
}

/**
 * The number is not looked up: each film and episode plays the same recording.
 */
function film({ url }: RouteRequest, id = '', container = ''): Reply {
  // `?megabytes=75` makes a Matroska film as heavy as real ones, with 200 subtitle lines.
  const megabytes = Number(url.searchParams.get('megabytes'));
  // Comes out as Matroska, even if the address ends in `.mp4`.
  if (megabytes) return { type: FILE_TYPES.mkv, body: heavyFilm(megabytes), stream: id };
  // The spread makes a new object, so the shared `NOT_FOUND` never picks up a stream number.
  return { ...file(container === 'mkv' ? 'film.mkv' : 'film.mp4'), stream: id };
}

/** As the video service shows a trailer in a frame. */
function trailerPage(): Reply {
  // The film comes from this provider's own `/media/` route, by a path on the same host.
  const body = `<!doctype html><title>Trailer</title><style>body{margin:0;background:#000}video{width:100vw;height:100vh}</style>
<video src="/media/film.mp4" autoplay controls></video>`;
  return { type: 'text/html', body };
}

/**
 * By file ending; `file` sends others as plain bytes.
 */
const FILE_TYPES: Record<string, string> = { mp4: 'video/mp4', mkv: 'video/x-matroska', srt: 'text/plain' };

/** A file of the media folder; `name` holds no slash. */
function file(name: string): Reply {
  // Relative to this module, so the working directory doesn't matter.
  const path = new URL(`../media/${name}`, import.meta.url);
  if (!existsSync(path)) return NOT_FOUND;
  // The route allows a single dot in a name, so the second piece is the ending.
  return {
    type: FILE_TYPES[name.split('.')[1] ?? ''] ?? 'application/octet-stream',
    body: readFileSync(path),
  };
}
