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
import { eachInTurns, runInTurns } from '../timing/page-turns';
import { RetryPause } from '../timing/retry-pause';
import { cutToSources, reuseChannels, type SourceLists } from './cached-channels';
import { channelCustomization } from './channel-customization';
import { followChannels, isOutdated } from './followed-channels';
import { LiveGroups, regionsToRead } from './live-countries';
import { type MissingSources, type PlaylistLoadProgress, SourceLoads } from './refresh-sources';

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
  readonly loadedAt: number;
  /** Makes the visible list of it and puts all in place at once; false when it was no longer wanted by then. */
  holdChannels(loaded: LoadedChannels, isWanted: () => boolean): Promise<boolean>;
  clear(): void;
}

export type ProgressListener = (progress: PlaylistLoadProgress) => void;

/** A source that failed this often in a row no longer keeps the others from being cached. */
const FAILURES_UNTIL_LEFT_OUT = 2;

/** Sources that are asked again until all have given their channels. */
interface SourceRun {
  readonly loads: SourceLoads;
  /**
   * The viewer has an older list. What that holds of a source stays until the source has given its channels. Otherwise
   * it only fills up what sources answer, and the channels of those that fail are missing.
   */
  isRenewal: boolean;
  /** The older list, once it is needed. */
  known: SourceLists | null;
  /** Of the sources as they were asked. */
  readonly signature: string;
  /** How often in a row each source had failed before. */
  readonly earlierFailures: Readonly<Record<string, number>>;
}

const NOTHING: SourceLists = { channels: [], epgSources: [] };

const logger = createLogger('Playlist');

/** Loads may overlap: only the newest one counts, and the others answer with its list. */
export class ChannelLoading {
  private readonly loads = new NewestLoad<readonly Channel[]>();
  /** All sources of the last load answered with something else than a playlist. */
  gotNoPlaylist = false;
  /** Sources whose channels are still to come. */
  awaitedIds: readonly string[] = [];
  /** All sources are being asked, and the list doesn't have their answers yet. */
  private isAsking = false;
  /** What sources had that have nothing at the moment: they may be back with other addresses. */
  private absent = NOTHING;
  private onRenewed = () => {};

  constructor(private readonly holder: ChannelHolder) {}

  /** From the cache when it is good, else from the network. */
  load(
    onProgress?: ProgressListener,
    onCacheMiss?: () => void,
    onRenewed?: () => void,
  ): Promise<readonly Channel[]> {
    return this.loads.run(async (signal) => {
      const { length } = enabledSources();
      if (!length) return this.finishEmpty();
      const missing = this.missingIds();
      if (await this.loadFromCache(signal, false)) {
        this.logLoadCompleted('cache', length, 0);
        void this.getMissing(startRenewal(missing), signal);
        return this.holder.channels;
      }
      if (onRenewed && (await this.loadFromCache(signal, true))) {
        this.logLoadCompleted('cache', length, 0);
        this.onRenewed = onRenewed;
        void this.renew(signal);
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
      const missing = this.missingIds();
      await flushPlaylistCacheWrites();
      if (await this.loadFromCache(signal, true)) {
        // The load that ended for this one may have been asking.
        void (this.isAsking ? this.renew(signal) : this.getMissing(startRenewal(missing), signal));
        return this.holder.channels;
      }
      return this.loadFromNetwork(signal);
    });
  }

  /** Whatever is under way no longer counts. */
  abandon(): void {
    void this.loads.run(async () => this.holder.channels);
  }

  /** The sources that had nothing to give when they were last asked, or haven't answered that load, which ends now. */
  private missingIds(): string[] {
    const failures = StorageService.getPlaylistFailStreaks();
    return enabledSources().flatMap(({ id }) => (failures[id] || this.awaitedIds.includes(id) ? [id] : []));
  }

  /** @param isLastResort also a list whose addresses and groups had other channels than the viewer's records mean now */
  private async loadFromCache(signal: AbortSignal, anyAge: boolean, isLastResort = false): Promise<boolean> {
    while (!signal.aborted) {
      const choice = StorageService.getLiveCountries();
      const wanted = regionsToRead(choice, channelCustomization.regroupedKeys());
      const read = await readPlaylistCache(anyAge, wanted);
      if (!read || (!isLastResort && isOutdated(read.loadedAt))) return false;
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
    const loaded: LoadedChannels & { loadedAt: number } = {
      channels: await runInTurns(reuseChannels(channels, atHand)),
      epgSources,
      loadedAt: read.loadedAt,
    };
    if (!read.complete && read.groupCounts) loaded.groups = new LiveGroups(read.groupCounts);
    this.awaitedIds = [];
    this.absent = NOTHING; // the cache may have it
    if (read.complete) await followChannels(loaded, isWanted); // a later list may not have been cached
    if (!(await this.holder.holdChannels(loaded, isWanted))) return false;
    if (!isOutdated(loaded.loadedAt)) await runInTurns(StorageService.noteSeenChannels(loaded.channels));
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
    const { length } = enabledSources();
    if (!length) {
      logger.info('No playlist sources enabled');
      return this.finishEmpty();
    }
    const run = startRun((progress) => {
      if (!signal.aborted) onProgress?.(progress);
    });
    this.awaitedIds = enabledSources().map(({ id }) => id);
    this.isAsking = true;
    run.loads.ask();
    await run.loads.enough();
    const { failedIds, strayIds } = run.loads.missing;
    if (signal.aborted) return this.holder.channels;
    this.gotNoPlaylist = strayIds.length === length;
    // While no source answers, an old list is better than none: its channels may well play.
    run.isRenewal = failedIds.length === length && (await this.loadFromCache(signal, true, true));
    if (!(await this.install(run, signal))) return this.holder.channels;

    const { allChannels, epgSources } = this.holder;
    logger.info(`Refresh complete: ${allChannels.length} total channels, ${epgSources.length} epg sources`);
    stopTimer();
    this.logLoadCompleted('network', length, failedIds.length);
    void this.getMissing(run, signal);
    return this.holder.channels;
  }

  /** The viewer has an old list, and goes on with it until the sources have answered. */
  private async renew(signal: AbortSignal): Promise<void> {
    const run = startRenewal();
    this.isAsking = true;
    run.loads.ask();
    await run.loads.enough();
    if (!(await this.install(run, signal))) return;
    this.onRenewed();
    await this.getMissing(run, signal);
  }

  /** Who is silent is waited for, and who has failed is asked again, until the channels of all are there. */
  private async getMissing(run: SourceRun, signal: AbortSignal): Promise<void> {
    const { loads } = run;
    const pause = new RetryPause();
    while (!signal.aborted) {
      if (loads.hasNews) {
        loads.ask(); // those whose channels came from the cache: it is written anew only as a whole
        if (!(await this.install(run, signal))) return;
      } else if (loads.isAsking) {
        await loads.next();
      } else if (loads.missing.failedIds.length) {
        await pause.wait(signal);
        if (!signal.aborted) loads.askFailed();
      } else return;
    }
  }

  /** Puts what has come so far in place, and remembers what is missing. False when it was no longer wanted. */
  private async install(run: SourceRun, signal: AbortSignal): Promise<boolean> {
    const { loads, isRenewal, signature } = run;
    const { missing } = loads;
    const loadedAt = Date.now();
    loads.hasNews = false;
    let merged: SourceLists = NOTHING;
    if (loads.hasAnswers || !isRenewal) {
      const { poorIds } = loads;
      if (isRenewal ? !loads.isWhole : poorIds.length) run.known ??= await readPlaylistCache(true);
      const known = run.known ?? NOTHING;
      merged = await loads.merge(isRenewal ? known : cutToSources(known, new Set(poorIds)));
    }
    if (signal.aborted) return false;
    this.awaitedIds = missing.awaitedIds;
    if (merged !== NOTHING) {
      const isWanted = () => !signal.aborted;
      const { holder, absent } = this;
      const former = {
        channels: [...holder.allChannels, ...absent.channels],
        epgSources: [...holder.epgSources, ...absent.epgSources],
        loadedAt: holder.loadedAt,
      };
      const absentIds = await runInTurns(absentSources(merged.channels));
      await followChannels({ ...merged, loadedAt }, isWanted, former);
      if (!(await holder.holdChannels({ ...merged, loadedAt }, isWanted))) return false;
      this.absent = absentIds.size ? cutToSources(former, absentIds) : NOTHING;
      await runInTurns(StorageService.noteSeenChannels(merged.channels));
    }
    this.isAsking = false;
    cacheMerged(merged, missing, updateFailStreaks(run, missing), signature, loadedAt);
    return true;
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

/** Those of the viewer's sources that have no channels in a list. */
function* absentSources(channels: readonly Channel[]): Generator<void, Set<string>> {
  const absent = new Set(StorageService.getPlaylists().map(({ id }) => id));
  yield* eachInTurns(channels, ({ playlistIds }) => {
    for (const id of playlistIds) absent.delete(id);
  });
  return absent;
}

function isStoredChoice(choice: readonly string[] | null): boolean {
  return JSON.stringify(choice) === JSON.stringify(StorageService.getLiveCountries());
}

function startRun(onProgress?: ProgressListener, failedIds?: readonly string[]): SourceRun {
  return {
    loads: new SourceLoads(enabledSources(), onProgress, failedIds),
    isRenewal: false,
    known: null,
    signature: playlistSourceSignature(),
    earlierFailures: StorageService.getPlaylistFailStreaks(),
  };
}

function startRenewal(failedIds?: readonly string[]): SourceRun {
  return { ...startRun(undefined, failedIds), isRenewal: true };
}

/** How often in a row each source has failed now. Those that have answered start anew. */
function updateFailStreaks({ earlierFailures }: SourceRun, missing: MissingSources): number[] {
  const failed = missing.failedIds.map((id) => [id, (earlierFailures[id] ?? 0) + 1] as const);
  const awaited = missing.awaitedIds.flatMap((id) =>
    earlierFailures[id] ? [[id, earlierFailures[id]]] : [],
  );
  StorageService.setPlaylistFailStreaks(Object.fromEntries([...failed, ...awaited]));
  return failed.map(([, count]) => count);
}

/** One failure must not replace a good cache by a list without that source's channels; a second one may. */
function cacheMerged(
  merged: SourceLists,
  { failedIds, awaitedIds }: MissingSources,
  failures: readonly number[],
  signature: string,
  loadedAt: number,
): void {
  const answered = new Set(enabledSources().flatMap(({ id }) => (failedIds.includes(id) ? [] : id)));
  const isTooEarly = awaitedIds.length || failures.some((count) => count < FAILURES_UNTIL_LEFT_OUT);
  const { channels, epgSources } = isTooEarly ? NOTHING : cutToSources(merged, answered);
  if (isTooEarly || (failures.length && !channels.length)) {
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
