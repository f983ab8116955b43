/** OpenSubtitles, through its REST API version 1. */

import { asRecord, asText, isFiniteNumber, recordsOf } from '../../json-values';
import { createLogger } from '../../log/logger';
import { FetchTextError, fetchText, fetchWithTimeout } from '../../net/fetch-text';
import { subtitleFormatOf } from '../subtitle-text';
import type { OnlineSubtitleResult } from './online-result';
import type { SubtitleQuery } from './subtitle-query';

export interface SubtitleDownload {
  text: string;
  format: string;
}

export interface SubtitleProvider {
  readonly id: string;
  readonly label: string;
  /** The last search has failed: that it found nothing says nothing. */
  readonly hasFailed?: boolean;
  isConfigured(): boolean;
  search(query: SubtitleQuery): Promise<OnlineSubtitleResult[]>;
  download(result: OnlineSubtitleResult): Promise<SubtitleDownload>;
}

export interface OpenSubtitlesSettings {
  /** Address of the API, without a slash at its end. */
  baseUrl: string;
  /** Without one there is nothing to ask. */
  apiKey: string;
  userAgent: string;
}

/** No more downloads until the quota starts anew. */
export class DownloadLimitError extends Error {
  override readonly name = 'DownloadLimitError';

  /**
   * `resetsAt` stays empty when the service refuses with status 406, as that path throws before a
   * body is read. It carries a time only when the answer itself names one.
   */
  constructor(readonly resetsAt = '') {
    super('OpenSubtitles download limit reached');
  }
}

const TIMEOUT_MS = 30_000;
const MAX_FILE_BYTES = 8 * 1024 * 1024;

const log = createLogger('OpenSubs');

export function openSubtitlesProvider(
  { baseUrl, apiKey, userAgent }: OpenSubtitlesSettings,
  languages: () => readonly string[],
): SubtitleProvider {
  // Spread after `init` in `request`, so these replace headers that a caller passes there.
  const headers = {
    'Api-Key': apiKey,
    'X-User-Agent': userAgent,
    'Content-Type': 'application/json',
    Accept: '*/*',
  };
  const request = async (path: string, init: RequestInit = {}) => {
    const signal = AbortSignal.timeout(TIMEOUT_MS); // for the body, too
    return fetchWithTimeout(`${baseUrl}${path}`, { ...init, headers, signal }, TIMEOUT_MS);
  };

  // Shared by the searches of this provider object: it holds the outcome of whichever finished
  // last.
  let hasFailed = false;
  return {
    id: 'opensubtitles',
    label: 'OpenSubtitles',
    // A getter, because a plain property would keep the value from when the object was made.
    get hasFailed() {
      return hasFailed;
    },
    isConfigured: () => apiKey !== '',

    /** Never fails. */
    async search(query) {
      try {
        // `languages()` is called anew for each search, so a changed preference counts without
        // building another provider.
        const response = await request(`/subtitles?${openSubtitlesQuery(query, languages())}`);
        const { data } = asRecord(await response.json());
        // Cleared only once the body has been parsed: an answer that isn't JSON counts as a
        // failure, too.
        hasFailed = false;
        return recordsOf(data).flatMap(readResult);
      } catch (error) {
        log.warn('search failed:', error);
        hasFailed = true;
        return [];
      }
    },

    async download({ id, format }) {
      const body = JSON.stringify({ file_id: Number(id) });
      // Only a 406 becomes a `DownloadLimitError`; other errors pass through unchanged.
      const response = await request('/download', { method: 'POST', body }).catch((error: unknown) => {
        throw error instanceof FetchTextError && error.status === 406 ? new DownloadLimitError() : error;
      });
      const answer = asRecord(await response.json());
      const link = asText(answer.link);
      // Both conditions are needed: `remaining` may be 0 while a link is given, and that last
      // download still goes through.
      if (!link && isFiniteNumber(answer.remaining) && answer.remaining <= 0) {
        const resetsAt = asText(answer.reset_time_utc);
        log.warn('download limit reached', 'event=subtitle.opensubtitles.limit', resetsAt);
        throw new DownloadLimitError(resetsAt);
      }
      if (!link) {
        throw new Error(`OpenSubtitles: no download link (${asText(answer.message) || response.status})`);
      }
      log.info('downloaded', 'event=subtitle.opensubtitles.download', `remaining=${answer.remaining ?? '?'}`);
      // The text comes from a second request, to the link and without the API headers. The format
      // is the one guessed at search time from the file's name, not read from the text.
      return { text: await fetchText(link, MAX_FILE_BYTES, TIMEOUT_MS), format };
    },
  };
}

/** In the order and spelling that the service has in its cache: other forms cost a redirection. */
export function openSubtitlesQuery(query: SubtitleQuery, languages: readonly string[]): string {
  const fields: Record<string, string | number | undefined> = { type: query.type };
  // The viewer's words replace ids, title and hash, but type, languages, season and episode are
  // still sent.
  if (query.manualQuery) {
    fields.query = query.manualQuery.toLowerCase();
  } else {
    // One identifier is enough: IMDb before TMDB before the title. The hash goes along with
    // whichever is chosen.
    const imdbId = plainId(query.imdbId);
    const tmdbId = plainId(query.tmdbId);
    if (imdbId) fields.imdb_id = imdbId;
    else if (tmdbId) fields.tmdb_id = tmdbId;
    else fields.query = query.title.toLowerCase();
    fields.moviehash = query.movieHash?.toLowerCase();
  }
  if (languages.length > 0) {
    // `map` makes a new array, so `sort` leaves the caller's order of preference alone: ['en',
    // 'de'] is sent as "de,en".
    fields.languages = languages
      .map((language) => language.toLowerCase())
      .sort()
      .join(',');
  }
  if (query.type === 'episode') {
    fields.season_number = query.season;
    fields.episode_number = query.episode;
  }
  // Drops fields that are undefined or empty, then sorts by name. A season 0 is kept, since only
  // those two values are filtered. Spaces become "+", so "the long tide" is sent as
  // "the+long+tide".
  return Object.entries(fields)
    .filter(([, value]) => value !== undefined && value !== '')
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => `${name}=${encodeURIComponent(value!).replaceAll('%20', '+')}`)
    .join('&');
}

/**
 * Removes "tt" and leading zeros: "tt0012345" gives "12345". A missing id, or one of zeros alone,
 * gives an empty string, and the query falls back to the next identifier.
 */
function plainId(id: string | number = ''): string {
  return String(id).replace(/^(?:tt)?0*/i, '');
}

/**
 * Gives a list of one or none, so that `flatMap` in `search` drops rows without a usable file.
 * Only the first file of a row is read.
 */
function readResult(row: Record<string, unknown>): OnlineSubtitleResult[] {
  const attributes = asRecord(row.attributes);
  const [file] = recordsOf(attributes.files);
  if (!file?.file_id) return [];
  const fileName = asText(file.file_name);
  const { fps, download_count: downloads } = attributes;
  // `hashMatch` and `fps` are left out rather than set to false or 0; a result without `fps` then
  // counts as of unknown speed in the ranking.
  return [
    {
      providerId: 'opensubtitles',
      id: String(file.file_id),
      language: asText(attributes.language),
      releaseName: asText(attributes.release) || fileName,
      fileName,
      format: subtitleFormatOf(fileName),
      hearingImpaired: attributes.hearing_impaired === true,
      downloads: isFiniteNumber(downloads) ? downloads : 0,
      ...(attributes.moviehash_match === true && { hashMatch: true }),
      ...(isFiniteNumber(fps) && fps > 0 && { fps }),
    },
  ];
}
