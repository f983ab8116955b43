/** The Player API of an Xtream Codes provider: one operation for each thing the system asks. */

import { CONFIG } from '../../config/config';
import { CodedError } from '../coded-error';
import { createLogger } from '../log/logger';
import { FetchTextError, fetchText } from '../net/fetch-text';
import { HostGate, hostOf, ProviderRefusedError } from '../net/host-gate';
import { type Channel, newChannel, type PlaylistParseResult, UNCATEGORIZED_GROUP } from '../playlist/channel';
import {
  httpUrlOrEmpty,
  type LiveOutput,
  type XtreamCredentials,
  xtreamApiUrl,
  xtreamLiveUrl,
} from '../streams/xtream-urls';
import {
  readAccountInfo,
  readArchiveListings,
  readCategories,
  readLiveCategories,
  readLiveStreams,
  readSeries,
  readSeriesInfo,
  readServerClock,
  readVodInfo,
  readVodStreams,
  type XtreamAccountInfo,
  type XtreamArchiveListing,
  type XtreamCategory,
  type XtreamLiveStream,
  type XtreamLiveStreamsResult,
  type XtreamSeries,
  type XtreamSeriesInfo,
  type XtreamServerClock,
  type XtreamVodInfo,
  type XtreamVodStream,
} from './xtream-records';

/**
 * What toXtreamError can make of a failure. Callers must tell "cancelled" from the rest, as it
 * passes even through operations that otherwise hide their failures.
 */
export type XtreamErrorCode =
  'refused' | 'cancelled' | 'timeout' | 'too_large' | 'request_failed' | 'invalid_json';

export class XtreamRequestError extends CodedError<XtreamErrorCode> {
  override readonly name = 'XtreamRequestError';
}

export function isCancelledXtreamError(error: unknown): boolean {
  return error instanceof XtreamRequestError && error.code === 'cancelled';
}

/**
 * Every operation may be cancelled and then fails with "cancelled". Otherwise those of the live catalogue
 * never fail: they answer null or an empty list. Those of films and series fail with their error.
 */
export interface XtreamClient {
  /**
   * null covers a failed request as well as an answer without user_info. A refused login may still
   * give a record, with auth false, so check that too.
   */
  getAccountInfo(signal?: AbortSignal): Promise<XtreamAccountInfo | null>;
  getServerClock(signal?: AbortSignal): Promise<XtreamServerClock | null>;
  getLiveStreams(signal?: AbortSignal): Promise<XtreamLiveStream[]>;
  /**
   * Tells a catalogue that is empty from one that couldn't be had; getLiveStreams gives an empty
   * list for both.
   */
  getLiveStreamsResult(signal?: AbortSignal): Promise<XtreamLiveStreamsResult>;
  getLiveCategories(signal?: AbortSignal): Promise<XtreamCategory[]>;
  /**
   * null when neither spelling gave a table; an empty list when there is one without usable rows.
   */
  getArchiveListings(streamId: string, signal?: AbortSignal): Promise<XtreamArchiveListing[] | null>;
  getVodCategories(signal?: AbortSignal): Promise<XtreamCategory[]>;
  getVodStreams(categoryId?: string, signal?: AbortSignal): Promise<XtreamVodStream[]>;
  getVodInfo(vodId: string, signal?: AbortSignal): Promise<XtreamVodInfo | null>;
  getSeriesCategories(signal?: AbortSignal): Promise<XtreamCategory[]>;
  getSeries(categoryId?: string, signal?: AbortSignal): Promise<XtreamSeries[]>;
  getSeriesInfo(seriesId: string, signal?: AbortSignal): Promise<XtreamSeriesInfo | null>;
}

const ACCOUNT_TIMEOUT_MS = 15_000;
const REQUEST_TIMEOUT_MS = 30_000;

const logger = createLogger('Xtream');

/** Shared by all accounts: a provider's host sees few requests at a time, and none while it refuses. */
export const xtreamGate = new HostGate({
  concurrency: CONFIG.XTREAM.GATE_CONCURRENCY,
  gapMs: CONFIG.XTREAM.GATE_GAP_MS,
  cooldownMs: CONFIG.XTREAM.GATE_COOLDOWN_MS,
  maxCooldownMs: CONFIG.XTREAM.GATE_MAX_COOLDOWN_MS,
});

/**
 * Bounds for one request, handed to fetchText: exceeding them ends in "timeout" or "too_large".
 */
interface Limits {
  timeoutMs: number;
  maxBytes: number;
}

const ACCOUNT: Limits = { timeoutMs: ACCOUNT_TIMEOUT_MS, maxBytes: CONFIG.XTREAM.ACCOUNT_MAX_BYTES };
const CATALOG: Limits = { timeoutMs: REQUEST_TIMEOUT_MS, maxBytes: CONFIG.XTREAM.CATALOG_MAX_BYTES };
const CATEGORY: Limits = { timeoutMs: REQUEST_TIMEOUT_MS, maxBytes: CONFIG.XTREAM.CATEGORY_MAX_BYTES };
const DETAIL: Limits = { timeoutMs: REQUEST_TIMEOUT_MS, maxBytes: CONFIG.XTREAM.DETAIL_MAX_BYTES };

/** Sends nothing by itself. The account id is written into film and series rows. */
export function createXtreamClient(credentials: XtreamCredentials, accountId = ''): XtreamClient {
  // Without an action this is the address of the account request.
  const url = (action?: string, parameters?: Record<string, string>) =>
    xtreamApiUrl(credentials, action, parameters);
  // An empty id counts as none: the parameter is left out instead of being sent empty.
  const inCategory = (categoryId?: string) => (categoryId ? { category_id: categoryId } : undefined);

  const getLiveStreamsResult = async (signal?: AbortSignal): Promise<XtreamLiveStreamsResult> => {
    const answer = await requestXtreamJsonOrNull(url('get_live_streams'), CATALOG, signal);
    // A failed request comes as null and an error object isn't a list, so both read as unavailable
    // with no streams.
    return { available: Array.isArray(answer), streams: readLiveStreams(answer) };
  };

  // The raw answer of the latest account request, kept for this client alone so that the clock can
  // be read from it without asking again.
  let account: unknown = null;
  const requestAccount = async (signal?: AbortSignal): Promise<unknown> => {
    // Asks every time, so account details are fresh. A failure puts null in place of the earlier
    // answer, and the next getServerClock then asks again; a cancelled request throws first and
    // leaves the earlier answer.
    account = await requestXtreamJsonOrNull(url(), ACCOUNT, signal);
    return account;
  };

  return {
    getAccountInfo: async (signal) => readAccountInfo(await requestAccount(signal)),
    /** Comes with the account: how far the clock is from UTC is the same in every answer. */
    getServerClock: async (signal) => readServerClock(account ?? (await requestAccount(signal))),
    getLiveStreams: async (signal) => (await getLiveStreamsResult(signal)).streams,
    getLiveStreamsResult,
    getLiveCategories: async (signal) =>
      readLiveCategories(await requestXtreamJsonOrNull(url('get_live_categories'), CATEGORY, signal)),

    getArchiveListings: async (streamId, signal) => {
      // providers know the table under one of two spellings
      for (const action of ['get_simple_data_table', 'get_simple_date_table']) {
        const table = url(action, { stream_id: streamId });
        // A failed request and an answer without a table both give null here and lead on to the
        // other spelling. A cancelled one throws and ends the loop.
        const listings = readArchiveListings(await requestXtreamJsonOrNull(table, DETAIL, signal));
        // An empty list is truthy, so a table without rows ends the search too.
        if (listings) return listings;
      }
      return null;
    },

    // From here on requestXtreamJson is used directly, so failures reach the caller as
    // XtreamRequestError instead of turning into null or an empty list.
    getVodCategories: async (signal) =>
      readCategories(await requestXtreamJson(url('get_vod_categories'), CATEGORY, signal)),
    getVodStreams: async (categoryId, signal) =>
      readVodStreams(
        await requestXtreamJson(url('get_vod_streams', inCategory(categoryId)), CATALOG, signal),
        accountId,
      ),
    getVodInfo: async (vodId, signal) =>
      readVodInfo(await requestXtreamJson(url('get_vod_info', { vod_id: vodId }), DETAIL, signal)),

    getSeriesCategories: async (signal) =>
      readCategories(await requestXtreamJson(url('get_series_categories'), CATEGORY, signal)),
    getSeries: async (categoryId, signal) =>
      readSeries(
        await requestXtreamJson(url('get_series', inCategory(categoryId)), CATALOG, signal),
        accountId,
      ),
    getSeriesInfo: async (seriesId, signal) =>
      readSeriesInfo(
        await requestXtreamJson(url('get_series_info', { series_id: seriesId }), DETAIL, signal),
      ),
  };
}

/** Checks a login that was typed anew, even if the provider has refused the one before; null without an answer. */
export function askForAccount(
  credentials: XtreamCredentials,
  signal: AbortSignal,
): Promise<XtreamAccountInfo | null> {
  // The gate goes by host, not by login, so a refusal earned with the old password would hold back
  // this request as well. It must be lifted before asking.
  xtreamGate.resume(hostOf(xtreamApiUrl(credentials)));
  // A cancelled check also ends as null here, unlike getAccountInfo on its own.
  return createXtreamClient(credentials)
    .getAccountInfo(signal)
    .catch(() => null);
}

/**
 * The one way out to the provider: waits for the gate, fetches within the limits, then parses.
 * Whatever goes wrong on the way leaves as an XtreamRequestError.
 */
async function requestXtreamJson(url: string, limits: Limits, signal?: AbortSignal): Promise<unknown> {
  try {
    // The signal goes to the gate as well as to the fetch, so that it covers the wait for a turn
    // and not just the transfer.
    const text = await xtreamGate.run(
      hostOf(url),
      () => fetchText(url, limits.maxBytes, limits.timeoutMs, signal),
      signal,
    );
    // Parsed outside the gate's run, so a page of HTML sent with a good status fails as
    // "invalid_json" without counting as a failed run at the gate.
    return parseJson(text);
  } catch (error) {
    const failure = toXtreamError(error);
    // Cancelling is the caller's own wish and not worth a warning.
    if (failure.code !== 'cancelled') {
      logger.warn(
        'Xtream request failed',
        'event=xtream.request.failed',
        `endpoint=${xtreamEndpointName(url)}`,
        `code=${failure.code}`,
        `timeoutMs=${limits.timeoutMs}`,
        `limitBytes=${limits.maxBytes}`,
      );
    }
    throw failure;
  }
}

/**
 * For the account and the live catalogue, where a failure counts as no answer. It has been logged
 * by then, so the cause isn't lost.
 */
async function requestXtreamJsonOrNull(url: string, limits: Limits, signal?: AbortSignal): Promise<unknown> {
  try {
    return await requestXtreamJson(url, limits, signal);
  } catch (error) {
    // Must be thrown on: as null, a cancelled request would look like a provider without an
    // answer.
    if (isCancelledXtreamError(error)) throw error;
    return null;
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new XtreamRequestError('invalid_json', 'Xtream response was not valid JSON');
  }
}

function toXtreamError(error: unknown): XtreamRequestError {
  // Errors from parseJson already carry their code and pass unchanged; without this they would end
  // as "request_failed".
  if (error instanceof XtreamRequestError) return error;
  if (error instanceof ProviderRefusedError) {
    // The one case that keeps the HTTP status, such as 403. The others leave it undefined.
    return new XtreamRequestError('refused', error.message, error.status);
  }
  // For an error of another class this is false, which matches no case and falls to the default,
  // as do fetch codes not listed here. A status of 500 ends there too.
  switch (error instanceof FetchTextError && error.code) {
    case 'aborted':
      return new XtreamRequestError('cancelled', 'Xtream request was cancelled');
    case 'timeout':
      return new XtreamRequestError('timeout', 'Xtream request timed out');
    case 'too_large':
      return new XtreamRequestError('too_large', 'Xtream response exceeded its size limit');
    default:
      return new XtreamRequestError('request_failed', 'Xtream request failed');
  }
}

/** What was asked, without the address: that holds the password. */
function xtreamEndpointName(url: string): string {
  // URL.parse gives null for a bad address instead of throwing, so logging can't replace the
  // failure being reported.
  const parsed = URL.parse(url);
  // Only the account request has no action, hence the name given to it here.
  return parsed ? (parsed.searchParams.get('action') ?? 'account_info') : 'unknown';
}

/**
 * Builds the playlist from records already read and asks the provider nothing. Channels keep the
 * order of the streams.
 */
export function playlistFromLiveCatalog(
  credentials: XtreamCredentials,
  output: LiveOutput,
  categories: readonly XtreamCategory[],
  streams: readonly XtreamLiveStream[],
): PlaylistParseResult {
  // If an id comes twice, the later name wins.
  const categoryNames = new Map(categories.map(({ id, name }) => [id, name]));
  const channels = streams.map((stream): Channel => {
    // A direct source counts only if it is http or https. Otherwise the address is built and holds
    // the login, so such a playlist is as private as the password.
    const url = httpUrlOrEmpty(stream.directSource) || xtreamLiveUrl(credentials, stream.streamId, output);
    // A name of nothing but spaces is replaced by the stream id. The channel id prefers the
    // guide's id, so catchupStreamId keeps the provider's own number for the archive.
    return {
      ...newChannel(stream.name.trim() || stream.streamId, url),
      id: stream.epgChannelId || stream.streamId,
      logo: stream.icon,
      group: categoryNames.get(stream.categoryId) || UNCATEGORIZED_GROUP,
      catchupStreamId: stream.streamId,
    };
  });
  // Groups come from the channels, in order of first appearance: categories without a stream are
  // left out, and the uncategorized group is there only if a channel needs it.
  return {
    channels,
    groups: [...new Set(channels.map((channel) => channel.group))],
    epgUrl: '',
    epgUrls: [],
    headerAttributes: {},
    format: 'unknown',
    issues: [],
  };
}
