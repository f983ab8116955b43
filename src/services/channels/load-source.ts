/** Loads one source: a playlist, or an Xtream account with all the ways its provider may answer. */
import { createLogger, elapsedSince } from '../log/logger';
import type { PlaylistParseResult } from '../playlist/channel';
import { loadM3UStream, type M3ULoadProgress } from '../playlist/m3u-load-client';
import type { PlaylistSource } from '../sources/playlist-source';
import {
  type LiveOutput,
  normalizeLiveOutput,
  resolveLiveOutput,
  sourceCredentials,
  type XtreamCredentials,
  xtreamPlaylistUrl,
} from '../streams/xtream-urls';
import { createXtreamClient, playlistFromLiveCatalog, type XtreamClient } from '../xtream/xtream-client';
import {
  accountProblem,
  type XtreamLiveStream,
  type XtreamLiveStreamsResult,
} from '../xtream/xtream-records';
import { applyXtreamCatchup } from './xtream-archive';

const logger = createLogger('Playlist');

/** The address of a link answers, but with something else. */
export class NoPlaylistError extends Error {}

export interface SourceAnswer extends PlaylistParseResult {
  /** The account didn't tell which of the channels its archive keeps. */
  lacksArchive?: boolean;
}

/** @param load number of the source in this run, for the log */
export async function loadSource(
  source: PlaylistSource,
  load: number,
  timeoutMs: number,
  onProgress: (progress: M3ULoadProgress) => void,
): Promise<SourceAnswer> {
  // Credentials decide the path: a source that has them is loaded as an account, with its
  // fallbacks, while one without is fetched straight from its own address.
  const credentials = sourceCredentials(source);
  const result: SourceAnswer = credentials
    ? await new XtreamSourceLoad(credentials, source.id, load, timeoutMs, onProgress).run()
    : (await loadM3UStream(source.url, timeoutMs, undefined, '', onProgress)).data;
  if (result.issues.length) {
    const issues = result.issues.slice(0, 5).map(({ code, line }) => `${code}@${line}`);
    logger.warn('Playlist diagnostics:', issues.join(', '));
  }
  // An error page or nothing in the playlist's place: the source has failed, and still has its channels.
  const refusal = result.issues.find(({ code }) => code === 'wrong-format');
  // An account throws a plain Error here, not NoPlaylistError. SourceLoads tells the two apart by
  // class and lists only the latter among its stray sources.
  if (credentials && refusal) throw new Error(refusal.message);
  // A link also fails when its format stays unknown and no channel was found. An unknown format
  // with even one channel passes, and so does a recognised playlist that is empty: it returns
  // normally with zero channels.
  if (!credentials && (refusal || (result.format === 'unknown' && !result.channels.length))) {
    throw new NoPlaylistError(refusal?.message ?? 'Received neither a playlist nor addresses');
  }
  logger.info(
    `Parsed ${result.channels.length} channels, ${result.groups.length} groups`,
    ...(result.epgUrl ? ['| epg:', result.epgUrl] : []),
  );
  return result;
}

/**
 * A failed request is kept as a value instead of being thrown, so that the catalogue can still be
 * tried. Callers tell the two forms apart by which property is present.
 */
type PlaylistAttempt = PlaylistParseResult | { failure: unknown };

/**
 * One load of one account. The catalogue is asked for first because it serves three times: it goes
 * into the parsing of the playlist, can replace a playlist that gives nothing, and supplies the
 * streams from which catch-up is applied.
 */
class XtreamSourceLoad {
  private readonly client: XtreamClient;

  constructor(
    private readonly credentials: XtreamCredentials,
    private readonly sourceId: string,
    private readonly load: number,
    private readonly timeoutMs: number,
    private readonly onProgress: (progress: M3ULoadProgress) => void,
  ) {
    this.client = createXtreamClient(credentials, sourceId);
  }

  async run(): Promise<SourceAnswer> {
    const { client, credentials, sourceId } = this;
    // These three steps depend on each other and run in turn: the output is part of the playlist's
    // address, and the catalogue's streams are handed to the playlist's loader.
    const output = await this.liveOutput();
    const catalog = await this.loadLiveCatalog();
    const playlist = await this.loadPlaylist(output, catalog);
    // An attempt that failed has no "channels" at all, and an empty playlist has none in it; both
    // go to the fallback, which returns its own streams along with its result.
    const { result, streams } =
      'channels' in playlist && playlist.channels.length
        ? { result: playlist, streams: catalog.streams }
        : await this.fallBack(playlist, output, catalog);
    // Only an empty result costs this extra question about the account. When it throws, the source
    // counts as failed instead of having answered with nothing.
    if (!result.channels.length) await this.failIfLost();
    // Works on the channels that were finally chosen, so it has to follow the fallback. Its return
    // value isn't used; the list returned below is this same array.
    await applyXtreamCatchup(result.channels, { client, credentials, sourceId, output, streams });
    // True only if the first catalogue request brought no answer and no streams came from the
    // fallback either. A catalogue that was available but empty gives false. On true,
    // SourceLoads.merge calls keepArchive with the channels of the earlier list.
    return { ...result, lacksArchive: !catalog.available && !streams.length };
  }

  /** Some providers have empty lists for a login that they no longer serve. */
  private async failIfLost(): Promise<void> {
    const account = await this.client.getAccountInfo();
    // No answer about the account proves nothing, so the empty result then stands. Only a refused
    // login or a reported problem makes the load fail.
    if (account && (!account.auth || accountProblem(account, Date.now()))) {
      throw new Error('The account has ended or is blocked');
    }
  }

  /** The provider's own playlist gives nothing: its catalogue may. */
  private async fallBack(
    playlist: PlaylistAttempt,
    output: LiveOutput,
    catalog: XtreamLiveStreamsResult,
  ): Promise<{ result: PlaylistParseResult; streams: XtreamLiveStream[] }> {
    // A catalogue that did answer isn't requested again, even if it was empty; only an unavailable
    // one gets a second try.
    const streams = catalog.available ? catalog.streams : await this.client.getLiveStreams();
    // A silent provider, for which the viewer may be waiting, isn't asked for what nothing needs.
    const categories = streams.length ? await this.client.getLiveCategories() : [];
    logger.info(
      'Xtream Player API live catalog completed',
      'event=xtream.live_api.completed',
      `load=${this.load}`,
      `categories=${categories.length}`,
      `streams=${streams.length}`,
    );
    if (streams.length) {
      return { result: playlistFromLiveCatalog(this.credentials, output, categories, streams), streams };
    }
    // With no streams either, the playlist's own error is what the caller sees. A playlist that
    // merely was empty goes back to run(), which then checks the account.
    if ('failure' in playlist) throw playlist.failure;
    return { result: playlist, streams };
  }

  private async liveOutput(): Promise<LiveOutput> {
    const setting = normalizeLiveOutput(this.credentials.liveOutput);
    // A fixed setting needs no request. For "auto" the account's formats are asked for, and an
    // account that doesn't answer counts as one that names no formats.
    const account = setting === 'auto' ? await this.client.getAccountInfo() : null;
    return resolveLiveOutput(setting, account?.allowedOutputFormats ?? []);
  }

  private async loadLiveCatalog(): Promise<XtreamLiveStreamsResult> {
    const start = performance.now();
    logger.info(
      'Xtream Live catalog load started',
      'event=xtream.live_catalog.started',
      `load=${this.load}`,
      'endpoint=get_live_streams',
    );
    const catalog = await this.client.getLiveStreamsResult();
    // The two fields keep different cases apart: "available=1 items=0" is an empty catalogue,
    // "available=0" is one that couldn't be had and is logged as a warning.
    logger[catalog.available ? 'info' : 'warn'](
      'Xtream Live catalog load completed',
      'event=xtream.live_catalog.completed',
      `load=${this.load}`,
      `available=${catalog.available ? 1 : 0}`,
      `items=${catalog.streams.length}`,
      elapsedSince(start),
    );
    return catalog;
  }

  private async loadPlaylist(output: LiveOutput, catalog: XtreamLiveStreamsResult): Promise<PlaylistAttempt> {
    const url = xtreamPlaylistUrl(this.credentials, output);
    const liveStreams = catalog.streams.length ? catalog.streams : undefined; // an empty one proves nothing
    const { timeoutMs, onProgress } = this;
    const { baseUrl } = this.credentials;
    try {
      const { data } = await loadM3UStream(url, timeoutMs, liveStreams, baseUrl, onProgress);
      // Only logs: the empty playlist is still returned, and run() makes the same test on its
      // channels to choose the fallback. Change both together, or the log will announce a fallback
      // that doesn't happen.
      if (!data.channels.length) this.logFallback('contained no channels', 'no_channels');
      return data;
    } catch (failure) {
      this.logFallback('failed', 'request_failed');
      return { failure };
    }
  }

  private logFallback(what: string, reason: string): void {
    logger.warn(
      `Xtream playlist ${what}; trying the Player API live catalog`,
      'event=xtream.live_fallback.used',
      `load=${this.load}`,
      `reason=${reason}`,
    );
  }
}
