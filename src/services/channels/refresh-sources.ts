/** Asks every enabled source for its channels, and merges what they hold into one list. */
import { createLogger, elapsedSince } from '../log/logger';
import { hostOf } from '../net/host-gate';
import type { Channel, EpgSource } from '../playlist/channel';
import type { M3ULoadProgress } from '../playlist/m3u-load-client';
import type { PlaylistSource } from '../sources/playlist-source';
import { normalizeXtreamBaseUrl, sourceCredentials, xtreamEpgUrl } from '../streams/xtream-urls';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import { answerWithin } from '../timing/waiting';
import { keepArchive, partOfSource, type SourceLists } from './cached-channels';
import { loadSource, NoPlaylistError, type SourceAnswer } from './load-source';

export interface PlaylistLoadProgress {
  /** From 1, among the enabled sources. */
  sourceNumber: number;
  sourceCount: number;
  /** Of that source. */
  inputBytes: number;
  /** Over all sources. */
  channelsProcessed: number;
  channelsKept: number;
}

/** The enabled sources that have given no channels. */
export interface MissingSources {
  failedIds: string[];
  /** Those of the failed ones whose address gives no playlist. */
  strayIds: string[];
  /** Those that haven't answered yet. */
  awaitedIds: string[];
}

/** How long sources that keep silent hold back the channels of the others. */
const PATIENCE_MS = 10_000;
/** For a source alone; those that are asked at once share the viewer's line. */
const LOAD_TIMEOUT_MS = 60_000;
/** How long a provider that has several of the sources may take for one before it is asked for the next. */
const TURN_MS = 5000;

/** What a list is merged from. */
type SourceChannels = Pick<SourceAnswer, 'channels' | 'epgUrls' | 'lacksArchive'>;

const logger = createLogger('Playlist');

/** The enabled sources on their way into one list. All providers are asked at once, and none waits for another. */
export class SourceLoads {
  private readonly results = new Map<PlaylistSource, SourceAnswer>();
  private readonly failures = new Map<PlaylistSource, unknown>();
  private readonly running = new Map<PlaylistSource, Promise<void>>();
  private readonly lastOfProvider = new Map<string, Promise<void>>();
  private readonly progress = new Map<PlaylistSource, M3ULoadProgress>();
  /** Log the answers that aren't merged yet: only then it is known what they add. */
  private readonly completions = new Map<PlaylistSource, (gain: SourceGain) => void>();
  private heardAt = 0;
  /** A source has answered, or failed for the first time. Who has taken that in sets it back. */
  hasNews = false;

  /** @param failedIds sources that had nothing to give when they were last asked */
  constructor(
    private readonly sources: readonly PlaylistSource[],
    private readonly onProgress?: (progress: PlaylistLoadProgress) => void,
    failedIds: readonly string[] = [],
  ) {
    for (const source of sources) if (failedIds.includes(source.id)) this.failures.set(source, null);
  }

  get hasAnswers(): boolean {
    return this.results.size > 0;
  }

  /** Nothing of an earlier list is needed. */
  get isWhole(): boolean {
    return this.results.size === this.sources.length && !this.poorIds.length;
  }

  /** Those that have answered without something that an earlier list may have. */
  get poorIds(): string[] {
    const isPoor = ({ channels, lacksArchive }: SourceAnswer) => !channels.length || lacksArchive;
    return Array.from(this.results).flatMap(([{ id }, answer]) => (isPoor(answer) ? id : []));
  }

  get isAsking(): boolean {
    return this.running.size > 0;
  }

  get missing(): MissingSources {
    const idsOf = (sources: Iterable<PlaylistSource>) => Array.from(sources, ({ id }) => id);
    const failed = [...this.failures.keys()];
    return {
      failedIds: idsOf(failed),
      strayIds: idsOf(failed.filter((source) => this.failures.get(source) instanceof NoPlaylistError)),
      awaitedIds: idsOf(this.running.keys()).filter((id) => !failed.some((source) => source.id === id)),
    };
  }

  /** Asks the sources that haven't been asked yet. */
  ask(): void {
    for (const source of this.sources) {
      if (!this.results.has(source) && !this.failures.has(source)) this.start(source);
    }
  }

  askFailed(): void {
    for (const source of this.failures.keys()) this.start(source);
  }

  /** Until one of those that were asked has answered or failed. */
  async next(): Promise<void> {
    await Promise.race(this.running.values());
  }

  /** Until all have, but once there are channels nobody waits for a source that keeps silent. */
  async enough(): Promise<void> {
    while (this.isAsking) {
      const hasChannels = [...this.results.values()].some(({ channels }) => channels.length);
      const left = hasChannels ? this.heardAt + PATIENCE_MS - performance.now() : PATIENCE_MS;
      if (left <= 0) return;
      await answerWithin(left, this.next(), undefined);
    }
  }

  /**
   * What has come so far, in the order of the sources.
   * @param known an earlier list, which stands in for what the sources have not given: a provider in trouble may
   * answer with an empty playlist, or not tell what its archive keeps
   */
  async merge(known: SourceLists = { channels: [], epgSources: [] }): Promise<SourceLists> {
    const merge = new SourceMerge();
    const results = this.sources.map((source) => {
      const given = this.results.get(source);
      const result: SourceChannels | undefined = given?.channels.length
        ? given
        : (partOfSource(known, source.id) ?? given);
      return { source, result, tellGain: this.completions.get(source) };
    });
    this.completions.clear();
    for (const { source, result, tellGain } of results) {
      if (!result) continue;
      if (result.lacksArchive) await runInTurns(keepArchive(result.channels, known.channels, source.id));
      const gain = await merge.add(source, result);
      tellGain?.(gain);
    }
    return merge;
  }

  private start(source: PlaylistSource): void {
    if (this.running.has(source)) return;
    const provider = hostOf(addressOf(source));
    const load = this.load(source, this.lastOfProvider.get(provider));
    this.lastOfProvider.set(provider, load);
    this.running.set(source, load);
  }

  /** Never fails. */
  private async load(source: PlaylistSource, before = Promise.resolve()): Promise<void> {
    await answerWithin(TURN_MS, before, undefined);
    const number = this.sources.indexOf(source) + 1;
    const kind = sourceCredentials(source) ? 'xtream' : 'm3u';
    const stopTimer = logger.time(`fetch '${source.name || source.url}'`);
    const start = performance.now();
    const fields = [`load=${number}`, `source=${kind}`];
    logger.info('Playlist source load started', 'event=playlist.source.load.started', ...fields);
    try {
      const timeoutMs = LOAD_TIMEOUT_MS * this.running.size;
      const result = await loadSource(source, number, timeoutMs, (progress) => this.report(source, progress));
      this.results.set(source, result);
      this.failures.delete(source);
      this.hasNews = true;
      const elapsed = elapsedSince(start);
      this.completions.set(source, ({ added, duplicates, guides }) =>
        logger.info(
          'Playlist source load completed',
          'event=playlist.source.load.completed',
          ...fields,
          `channels=${result.channels.length}`,
          `added=${added}`,
          `duplicates=${duplicates}`,
          `epg=${guides}`,
          elapsed,
        ),
      );
    } catch (error) {
      if (!this.failures.has(source)) this.hasNews = true;
      this.failures.set(source, error);
      logFailure(source, kind, fields, start, error);
    }
    this.heardAt = performance.now();
    this.running.delete(source);
    stopTimer();
  }

  private report(source: PlaylistSource, progress: M3ULoadProgress): void {
    this.heardAt = performance.now();
    this.progress.set(source, progress);
    const all = [...this.progress.values()];
    this.onProgress?.({
      sourceNumber: this.sources.indexOf(source) + 1,
      sourceCount: this.sources.length,
      inputBytes: progress.inputBytes,
      channelsProcessed: all.reduce((sum, { channelsProcessed }) => sum + channelsProcessed, 0),
      channelsKept: all.reduce((sum, { channelsKept }) => sum + channelsKept, 0),
    });
  }
}

/** Accounts may be given without "http://". */
function addressOf(source: PlaylistSource): string {
  return sourceCredentials(source) ? normalizeXtreamBaseUrl(source.url) : source.url;
}

function logFailure(
  source: PlaylistSource,
  kind: 'xtream' | 'm3u',
  fields: readonly string[],
  start: number,
  error: unknown,
): void {
  logger.error(
    'Playlist source load failed',
    'event=playlist.source.load.failed',
    ...fields,
    'reason=request_failed',
    elapsedSince(start),
    error,
  );
  const name = source.name || source.url;
  if (kind === 'xtream') {
    logger.error(`Failed to load Xtream playlist '${name}'`, 'event=xtream.playlist.load.failed', fields[0]);
  } else logger.error(`Failed to load playlist '${name}':`, error);
}

/** What a source, or what was known of it, has brought into the merged list. */
interface SourceGain {
  added: number;
  /** Channels whose address was there already. */
  duplicates: number;
  guides: number;
}

/** Channels by address: the first source that brings one gives its name, group and picture. */
export class SourceMerge {
  readonly channels: Channel[] = [];
  readonly epgSources: EpgSource[] = [];
  private readonly byUrl = new Map<string, Channel>();

  async add(source: PlaylistSource, result: SourceChannels): Promise<SourceGain> {
    const channelsBefore = this.channels.length;
    const guidesBefore = this.epgSources.length;
    await runInTurns(eachInTurns(result.channels, (channel) => this.addChannel(source.id, channel)));
    const added = this.channels.length - channelsBefore;
    const duplicates = result.channels.length - added;
    logger.debug(`Added ${added} channels (${duplicates} duplicates skipped)`);

    const credentials = sourceCredentials(source);
    if (credentials) this.addGuide(source, xtreamEpgUrl(credentials), 'xtream');
    for (const url of result.epgUrls) this.addGuide(source, url, 'm3u');
    return { added, duplicates, guides: this.epgSources.length - guidesBefore };
  }

  private addChannel(sourceId: string, channel: Channel): void {
    const known = this.byUrl.get(channel.url);
    if (!known) {
      channel.playlistIds = [sourceId];
      this.byUrl.set(channel.url, channel);
      this.channels.push(channel);
    } else if (!known.playlistIds.includes(sourceId)) known.playlistIds.push(sourceId);
  }

  private addGuide(source: PlaylistSource, address: string, kind: 'xtream' | 'm3u'): void {
    const url = reachableGuideUrl(address, source);
    const known = this.epgSources.find((guide) => guide.url === url);
    if (!known) this.epgSources.push({ url, playlistIds: [source.id], kind });
    else if (!known.playlistIds.includes(source.id)) known.playlistIds.push(source.id);
  }
}

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1'];

/** Some providers name their guide as they see it themselves: on "localhost". It is where the source is. */
function reachableGuideUrl(address: string, source: PlaylistSource): string {
  const url = URL.parse(address);
  const host = URL.parse(addressOf(source))?.hostname;
  if (!url || !host) {
    logger.warn('Could not parse EPG URL:', address);
    return address;
  }
  if (!LOOPBACK_HOSTS.includes(url.hostname) || url.hostname === host) return address;
  url.hostname = host;
  logger.info('Rewrote loopback EPG host to', host);
  return url.href;
}
