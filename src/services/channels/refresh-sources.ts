/** Asks every enabled source for its channels, and merges what they hold into one list. */
import { createLogger, elapsedSince } from '../log/logger';
import type { Channel, EpgSource, PlaylistParseResult } from '../playlist/channel';
import type { M3ULoadProgress } from '../playlist/m3u-load-client';
import type { PlaylistSource } from '../sources/playlist-source';
import { normalizeXtreamBaseUrl, sourceCredentials, xtreamEpgUrl } from '../streams/xtream-urls';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import { answerWithin } from '../timing/waiting';
import { loadSource, NoPlaylistError } from './load-source';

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

export interface MergedSources {
  channels: Channel[];
  epgSources: EpgSource[];
  failedIds: string[];
  /** Those of the failed ones whose address gives no playlist. */
  strayIds: string[];
  /** Those that haven't answered yet. */
  awaitedIds: string[];
}

/** How long sources that keep silent hold back the channels of the others. */
const PATIENCE_MS = 10_000;

const logger = createLogger('Playlist');

/** The enabled sources on their way into one list. All are asked at once, and none waits for another. */
export class SourceLoads {
  private readonly results = new Map<PlaylistSource, PlaylistParseResult>();
  private readonly failures = new Map<PlaylistSource, unknown>();
  private readonly running = new Map<PlaylistSource, Promise<void>>();
  private readonly progress = new Map<PlaylistSource, M3ULoadProgress>();
  private heardAt = 0;

  constructor(
    private readonly sources: readonly PlaylistSource[],
    private readonly onProgress?: (progress: PlaylistLoadProgress) => void,
  ) {}

  /** How many have given their channels. */
  get answered(): number {
    return this.results.size;
  }

  /** Asks those of the sources that have given nothing yet. */
  ask(isWanted: (source: PlaylistSource) => boolean = () => true): void {
    for (const source of this.sources) {
      if (!isWanted(source) || this.results.has(source) || this.running.has(source)) continue;
      this.running.set(source, this.load(source));
    }
  }

  /** Until every source that was asked has answered or failed. */
  async end(): Promise<void> {
    await Promise.all(this.running.values());
  }

  /** The same, but once there are channels nobody waits for a source that keeps silent. */
  async enough(): Promise<void> {
    while (this.running.size) {
      const hasChannels = [...this.results.values()].some(({ channels }) => channels.length);
      const left = hasChannels ? this.heardAt + PATIENCE_MS - performance.now() : PATIENCE_MS;
      if (left <= 0) return;
      await answerWithin(left, Promise.race(this.running.values()), undefined);
    }
  }

  /** What has come so far, in the order of the sources. */
  async merge(): Promise<MergedSources> {
    const idsOf = (sources: readonly PlaylistSource[]) => sources.map(({ id }) => id);
    const failed = [...this.failures.keys()];
    const missing = {
      failedIds: idsOf(failed),
      strayIds: idsOf(failed.filter((source) => this.failures.get(source) instanceof NoPlaylistError)),
      awaitedIds: idsOf([...this.running.keys()].filter((source) => !this.failures.has(source))),
    };
    const merge = new SourceMerge();
    const results = this.sources.map((source) => ({ source, result: this.results.get(source) }));
    for (const { source, result } of results) if (result) await merge.add(source, result);
    return { channels: merge.channels, epgSources: merge.epgSources, ...missing };
  }

  /** Never fails. */
  private async load(source: PlaylistSource): Promise<void> {
    const number = this.sources.indexOf(source) + 1;
    const kind = sourceCredentials(source) ? 'xtream' : 'm3u';
    const stopTimer = logger.time(`fetch '${source.name || source.url}'`);
    const start = performance.now();
    const fields = [`load=${number}`, `source=${kind}`];
    logger.info('Playlist source load started', 'event=playlist.source.load.started', ...fields);
    try {
      const result = await loadSource(source, number, (progress) => this.report(source, progress));
      this.results.set(source, result);
      this.failures.delete(source);
      logger.info(
        'Playlist source load completed',
        'event=playlist.source.load.completed',
        ...fields,
        `channels=${result.channels.length}`,
        elapsedSince(start),
      );
    } catch (error) {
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

/** Channels by address: the first source that brings one gives its name, group and picture. */
export class SourceMerge {
  readonly channels: Channel[] = [];
  readonly epgSources: EpgSource[] = [];
  private readonly byUrl = new Map<string, Channel>();

  async add(
    source: PlaylistSource,
    result: PlaylistParseResult,
  ): Promise<{ added: number; duplicates: number; guides: number }> {
    const channelsBefore = this.channels.length;
    await runInTurns(eachInTurns(result.channels, (channel) => this.addChannel(source.id, channel)));
    const added = this.channels.length - channelsBefore;
    const duplicates = result.channels.length - added;
    logger.debug(`Added ${added} channels (${duplicates} duplicates skipped)`);

    const guidesBefore = this.epgSources.length;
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
  const host = URL.parse(
    sourceCredentials(source) ? normalizeXtreamBaseUrl(source.url) : source.url,
  )?.hostname;
  if (!url || !host) {
    logger.warn('Could not parse EPG URL:', address);
    return address;
  }
  if (!LOOPBACK_HOSTS.includes(url.hostname) || url.hostname === host) return address;
  url.hostname = host;
  logger.info('Rewrote loopback EPG host to', host);
  return url.href;
}
