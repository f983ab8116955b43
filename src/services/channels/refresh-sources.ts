/** Loads every enabled source and merges what they hold into one list. */
import { createLogger } from '../log/logger';
import type { Channel, EpgSource, PlaylistParseResult } from '../playlist/channel';
import type { M3ULoadProgress } from '../playlist/m3u-load-client';
import type { PlaylistSource } from '../sources/playlist-source';
import { normalizeXtreamBaseUrl, sourceCredentials, xtreamEpgUrl } from '../streams/xtream-urls';
import { eachInTurns, runInTurns } from '../timing/page-turns';
import { loadSource, NoPlaylistError } from './load-source';

export interface PlaylistLoadProgress {
  /** From 1, among the enabled sources. */
  sourceNumber: number;
  sourceCount: number;
  /** Of the current source. */
  inputBytes: number;
  /** Over all sources so far. */
  channelsProcessed: number;
  channelsKept: number;
}

export interface MergedSources {
  channels: Channel[];
  epgSources: EpgSource[];
  failedIds: string[];
  /** Those of the failed ones whose address gives no playlist. */
  strayIds: string[];
}

const logger = createLogger('Playlist');

/**
 * Sources load one after another. One that fails is noted and left out; the others are not affected.
 * @param signal nobody waits for the remaining sources once it has ended
 */
export async function refreshSources(
  sources: readonly PlaylistSource[],
  onProgress: (progress: PlaylistLoadProgress) => void,
  signal: AbortSignal,
): Promise<MergedSources> {
  const merge = new SourceMerge();
  const failedIds: string[] = [];
  const strayIds: string[] = [];
  let processed = 0;
  let kept = 0;
  for (const [index, source] of sources.entries()) {
    if (signal.aborted) break;
    const load = index + 1;
    const kind = sourceCredentials(source) ? 'xtream' : 'm3u';
    const stopTimer = logger.time(`fetch '${source.name || source.url}'`);
    const start = performance.now();
    const fields = [`load=${load}`, `source=${kind}`];
    let ownProcessed = 0;
    let ownKept = 0;
    const report = (progress: M3ULoadProgress) => {
      ownProcessed = Math.max(ownProcessed, progress.channelsProcessed);
      ownKept = Math.max(ownKept, progress.channelsKept);
      onProgress({
        sourceNumber: load,
        sourceCount: sources.length,
        inputBytes: progress.inputBytes,
        channelsProcessed: processed + ownProcessed,
        channelsKept: kept + ownKept,
      });
    };
    logger.info('Playlist source load started', 'event=playlist.source.load.started', ...fields);
    try {
      const result = await loadSource(source, load, report);
      const counts = await merge.add(source, result);
      logger.info(
        'Playlist source load completed',
        'event=playlist.source.load.completed',
        ...fields,
        `channels=${result.channels.length}`,
        `added=${counts.added}`,
        `duplicates=${counts.duplicates}`,
        `epg=${counts.guides}`,
        elapsed(start),
      );
    } catch (error) {
      failedIds.push(source.id);
      if (error instanceof NoPlaylistError) strayIds.push(source.id);
      logFailure(source, kind, fields, start, error);
    }
    processed += ownProcessed;
    kept += ownKept;
    stopTimer();
  }
  return { channels: merge.channels, epgSources: merge.epgSources, failedIds, strayIds };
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
    elapsed(start),
    error,
  );
  const name = source.name || source.url;
  if (kind === 'xtream') {
    logger.error(`Failed to load Xtream playlist '${name}'`, 'event=xtream.playlist.load.failed', fields[0]);
  } else logger.error(`Failed to load playlist '${name}':`, error);
}

function elapsed(start: number): string {
  return `elapsedMs=${Math.round(performance.now() - start)}`;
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
