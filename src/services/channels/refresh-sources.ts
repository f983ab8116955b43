/** Loads every enabled source and merges what they hold into one list. */
import { createLogger } from '../log/logger';
import type { Channel, EpgSource } from '../playlist/channel';
import type { M3ULoadProgress } from '../playlist/m3u-load-client';
import type { PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import { loadSource } from './load-source';
import { SourceMerge } from './source-merge';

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
}

const logger = createLogger('Playlist');

/**
 * Sources load one after another. One that fails is noted and left out; the others are not affected.
 * @param isWanted asked before each source: nobody waits for the rest of an outdated load
 */
export async function refreshSources(
  sources: readonly PlaylistSource[],
  onProgress: (progress: PlaylistLoadProgress) => void,
  isWanted: () => boolean,
): Promise<MergedSources> {
  const merge = new SourceMerge();
  const failedIds: string[] = [];
  let processed = 0;
  let kept = 0;
  for (const [index, source] of sources.entries()) {
    if (!isWanted()) break;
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
      logFailure(source, kind, fields, start, error);
    }
    processed += ownProcessed;
    kept += ownKept;
    stopTimer();
  }
  return { channels: merge.channels, epgSources: merge.epgSources, failedIds };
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
