/** Where the channel list comes from: the cache, or the sources themselves. */
import {
  flushPlaylistCacheWrites,
  type PlaylistCacheRead,
  playlistSourceSignature,
  readPlaylistCache,
  schedulePlaylistCacheWrite,
} from '../cache/playlist-cache';
import { createLogger } from '../log/logger';
import type { Channel, EpgSource } from '../playlist/channel';
import { isSourceEnabled, type PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { runInTurns } from '../timing/page-turns';
import { cutToSources, reuseChannels } from './cached-channels';
import { channelCustomization } from './channel-customization';
import { LiveGroups, regionsToRead } from './live-countries';
import { type MergedSources, type PlaylistLoadProgress, refreshSources } from './refresh-sources';

/** A merged list on its way into the store. */
export interface LoadedChannels {
  channels: readonly Channel[];
  epgSources: readonly EpgSource[];
  /** When they came from the sources. */
  loadedAt?: number;
  /** Of all channels; only needed when some are missing from the list. */
  groups?: LiveGroups;
}

/** The store as a load sees it. */
export interface ChannelHolder {
  readonly allChannels: readonly Channel[];
  readonly channels: readonly Channel[];
  readonly groups: readonly string[];
  readonly epgSources: readonly EpgSource[];
  /** Makes the visible list of it and puts all in place at once; false when it was no longer wanted by then. */
  holdChannels(loaded: LoadedChannels, isWanted: () => boolean): Promise<boolean>;
  clear(): void;
}

export type ProgressListener = (progress: PlaylistLoadProgress) => void;

/** A source that failed this often in a row no longer keeps the others from being cached. */
const FAILURES_UNTIL_LEFT_OUT = 2;

const logger = createLogger('Playlist');

/** Loads may overlap: only the newest one counts, and the others answer with its list. */
export class ChannelLoading {
  private readonly loads = new NewestLoad<readonly Channel[]>();
  /** All sources of the last load answered with something else than a playlist. */
  gotNoPlaylist = false;

  constructor(private readonly holder: ChannelHolder) {}

  /** From the cache when it is good, else from the network. */
  load(onProgress?: ProgressListener, onCacheMiss?: () => void): Promise<readonly Channel[]> {
    return this.loads.run(async (signal) => {
      const { length } = enabledSources();
      if (!length) return this.finishEmpty();
      if (await this.loadFromCache(signal, false)) {
        this.logLoadCompleted('cache', length, 0);
        return this.holder.channels;
      }
      if (!signal.aborted) {
        logger.info('Cache miss — refreshing from network');
        onCacheMiss?.();
      }
      return this.loadFromNetwork(signal, onProgress);
    });
  }

  refresh(onProgress?: ProgressListener): Promise<readonly Channel[]> {
    return this.loads.run((signal) => this.loadFromNetwork(signal, onProgress));
  }

  /** Brings back channels that an earlier choice of countries left out. An old cache is good enough for that. */
  reread(): Promise<readonly Channel[]> {
    return this.loads.run(async (signal) => {
      await flushPlaylistCacheWrites();
      if (await this.loadFromCache(signal, true)) return this.holder.channels;
      return this.loadFromNetwork(signal);
    });
  }

  /** Whatever is under way no longer counts. */
  abandon(): void {
    void this.loads.run(async () => this.holder.channels);
  }

  private async loadFromCache(signal: AbortSignal, anyAge: boolean): Promise<boolean> {
    while (!signal.aborted) {
      const choice = StorageService.getLiveCountries();
      const wanted = regionsToRead(choice, channelCustomization.regroupedKeys());
      const read = await readPlaylistCache(anyAge, wanted);
      if (!read) return false;
      // a part of the list serves only the choice it was read for
      const isWanted = () => !signal.aborted && (read.complete || isStoredChoice(choice));
      const atHand = anyAge ? this.holder.allChannels : [];
      if (await this.adoptCached(read, atHand, isWanted)) return true;
    }
    return false;
  }

  private async adoptCached(
    read: PlaylistCacheRead,
    atHand: readonly Channel[],
    isWanted: () => boolean,
  ): Promise<boolean> {
    const enabled = new Set(enabledSources().map(({ id }) => id));
    const { channels, epgSources } = cutToSources(read, enabled);
    const loaded: LoadedChannels = {
      channels: await runInTurns(reuseChannels(channels, atHand)),
      epgSources,
      loadedAt: read.loadedAt,
    };
    if (!read.complete && read.groupCounts) loaded.groups = new LiveGroups(read.groupCounts);
    if (!(await this.holder.holdChannels(loaded, isWanted))) return false;
    const held = this.holder.allChannels.length;
    logger.info(`Cache hit: ${held} channels held, ${epgSources.length} epg sources`);
    return true;
  }

  private async loadFromNetwork(
    signal: AbortSignal,
    onProgress?: ProgressListener,
  ): Promise<readonly Channel[]> {
    if (signal.aborted) return this.holder.channels;
    const stopTimer = logger.time('refresh');
    const sources = enabledSources();
    const signature = playlistSourceSignature();
    if (!sources.length) {
      logger.info('No playlist sources enabled');
      return this.finishEmpty();
    }
    const report: ProgressListener = (progress) => {
      if (!signal.aborted) onProgress?.(progress);
    };
    const merged = await refreshSources(sources, report, signal);
    if (!signal.aborted) this.gotNoPlaylist = merged.strayIds.length === sources.length;
    const loadedAt = Date.now();
    const isKept = await this.keepCached(merged, sources.length, signal);
    if (
      signal.aborted ||
      !(isKept || (await this.holder.holdChannels({ ...merged, loadedAt }, () => !signal.aborted)))
    ) {
      return this.holder.channels;
    }

    cacheMerged(merged, updateFailStreaks(merged.failedIds), signature, loadedAt);
    const guides = merged.epgSources.length;
    logger.info(`Refresh complete: ${merged.channels.length} total channels, ${guides} epg sources`);
    stopTimer();
    this.logLoadCompleted('network', sources.length, merged.failedIds.length);
    return this.holder.channels;
  }

  /** While no source answers, an old list is better than none: its channels may well play. */
  private async keepCached(merged: MergedSources, sources: number, signal: AbortSignal): Promise<boolean> {
    const isUnanswered = merged.failedIds.length === sources && !merged.channels.length;
    return isUnanswered && (await this.loadFromCache(signal, true));
  }

  private finishEmpty(): readonly Channel[] {
    this.holder.clear();
    this.logLoadCompleted('none', 0, 0);
    return this.holder.channels;
  }

  private logLoadCompleted(from: 'none' | 'cache' | 'network', sources: number, failed: number): void {
    const { channels, allChannels, groups, epgSources } = this.holder;
    const isPoor = failed > 0 || (sources > 0 && !channels.length);
    logger[isPoor ? 'warn' : 'info'](
      'Playlist load completed',
      'event=playlist.load.completed',
      `source=${from}`,
      `channels=${channels.length}`,
      `all=${allChannels.length}`,
      `groups=${groups.length}`,
      `epg=${epgSources.length}`,
      `sources=${sources}`,
      `failed=${failed}`,
    );
  }
}

export function enabledSources(): PlaylistSource[] {
  return StorageService.getPlaylists().filter(isSourceEnabled);
}

function isStoredChoice(choice: readonly string[] | null): boolean {
  return JSON.stringify(choice) === JSON.stringify(StorageService.getLiveCountries());
}

/** How often in a row each of the failed sources has failed now. All others start anew. */
function updateFailStreaks(failedIds: readonly string[]): number[] {
  const before = StorageService.getPlaylistFailStreaks();
  const streaks = failedIds.map((id) => [id, (before[id] ?? 0) + 1] as const);
  StorageService.setPlaylistFailStreaks(Object.fromEntries(streaks));
  return streaks.map(([, count]) => count);
}

/** One failure must not replace a good cache by a list without that source's channels; a second one may. */
function cacheMerged(
  { channels, epgSources }: MergedSources,
  failures: readonly number[],
  signature: string,
  loadedAt: number,
): void {
  if (failures.some((count) => count < FAILURES_UNTIL_LEFT_OUT) || (failures.length && !channels.length)) {
    logger.warn('Skipping cache write because one or more playlists failed');
    return;
  }
  if (failures.length) {
    logger.warn(
      'Caching without playlists that keep failing',
      'event=playlist.cache.partial',
      `failed=${failures.length}`,
    );
  }
  schedulePlaylistCacheWrite(channels, epgSources, loadedAt, signature);
}

class NewestLoad<Result> {
  private current = new AbortController();
  private newest: Promise<Result> | null = null;

  /** @param work installs nothing once its signal has ended: a newer load has begun */
  run(work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    this.current.abort();
    this.current = new AbortController();
    const load = this.outcome(work, this.current.signal);
    this.newest = load;
    return load;
  }

  private async outcome(
    work: (signal: AbortSignal) => Promise<Result>,
    signal: AbortSignal,
  ): Promise<Result> {
    try {
      const result = await work(signal);
      if (!signal.aborted) return result;
    } catch (error) {
      if (!signal.aborted) throw error;
    }
    return this.newest!;
  }
}
