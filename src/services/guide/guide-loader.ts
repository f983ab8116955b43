/** Loads the guides of the viewer's sources, and keeps them in the cache. What is shown already outlives every failure. */

import { CONFIG } from '../../config/config';
import { HOUR, MINUTE } from '../../config/durations';
import type { XMLTVLoadResult } from '../../worker/xmltv-load';
import { deleteEpgCache, readEpgCache, writeEpgCache } from '../cache/guide-cache';
import { channelCustomization } from '../channels/channel-customization';
import { createLogger } from '../log/logger';
import type { Channel, EpgSource } from '../playlist/channel';
import { ageOf } from '../timing/age';
import { runInTurns } from '../timing/page-turns';
import { TaskQueue } from '../timing/task-queue';
import {
  buildGuideFilters,
  covers,
  type GuideChannelFilter,
  inBoth,
  isSameFilter,
  packFilter,
  pruneGuideToFilter,
  unpackFilter,
} from './guide-filter';
import type { GuideData } from './guide-types';
import { SourceGuide } from './source-guide';
import { requestXMLTVLoad, unpackXMLTV } from './xmltv-load-client';
import type { XMLTVParserOptions } from './xmltv-parser';

export interface GuideLoaderHandlers {
  /** Other guides are there than before. */
  onGuides(): void;
  /** A guide couldn't be loaded; its old programmes stay. */
  onFailure(): void;
}

interface Download {
  readonly filter: GuideChannelFilter | null;
  readonly result: Promise<XMLTVLoadResult>;
  /** What had come when it broke off. */
  broken?: GuideData;
}

const { EPG } = CONFIG;
const LOAD_TIMEOUT_MS = 120_000;

/** How much of a guide is kept. */
export const GUIDE_LIMITS: XMLTVParserOptions = {
  retainPastDays: EPG.RETAIN_PAST_DAYS,
  retainFutureDays: EPG.RETAIN_FUTURE_DAYS,
  maxProgrammes: EPG.MAX_RETAINED_PROGRAMMES,
  maxProgrammesPerChannel: EPG.MAX_PROGRAMMES_PER_CHANNEL,
  recentPastMs: EPG.RECENT_PAST_HOURS * HOUR,
  maxDescriptionChars: EPG.MAX_DESCRIPTION_CHARS,
};

const logger = createLogger('EPG');

export class GuideLoader {
  sources: readonly EpgSource[] = [];
  /** By the address of the source. */
  readonly guides = new Map<string, SourceGuide>();
  /** Of each source, by its address; null when every channel is wanted. */
  private filters: ReadonlyMap<string, GuideChannelFilter> | null = null;
  /** The guides have changed since `onGuides` said so. */
  private isDirty = false;
  private isLoaded = false;
  /** The viewer wants new guides, however young these are. */
  private isExpired = false;
  /** One operation at a time. */
  private queue = new TaskQueue();
  /** The refresh that was asked for last, while nothing else waits behind it. */
  private lastRefresh: Promise<boolean> | null = null;
  /** Ends when other sources come: what was asked for before comes to nothing. */
  private life = new AbortController();
  /** On their way, by address: whoever takes the place of another goes on with its downloads. */
  private readonly downloads = new Map<string, Download>();

  constructor(private readonly handlers: GuideLoaderHandlers) {}

  get isDownloading(): boolean {
    return this.downloads.size > 0;
  }

  /** A guide is missing or out of date; the next refresh tries again. */
  get isIncomplete(): boolean {
    return this.sources.some(({ url }) => this.filterOf(url) !== undefined && this.isLacking(url));
  }

  /** When the oldest of the guides was loaded; those that are lacking don't count. */
  get loadedAt(): number {
    const known = [...this.guides].filter(([url]) => !this.isLacking(url));
    return Math.min(...known.map(([, { timestamp }]) => timestamp));
  }

  private isLacking(url: string): boolean {
    const guide = this.guides.get(url);
    return !guide || guide.needsRefresh || guide.refreshFailed;
  }

  /** Doesn't wait for anything asked for before: a provider may hang for minutes. */
  restoreCached(sources: readonly EpgSource[], channels: readonly Channel[] | null): Promise<void> {
    this.restart();
    return this.run(async (signal) => {
      await this.setSources(sources, channels, signal);
      await Promise.all(this.sources.map((source) => this.restore(source, signal)));
      this.publish(signal);
    });
  }

  load(sources: readonly EpgSource[], channels: readonly Channel[] | null): Promise<void> {
    return this.run(async (signal) => {
      const isNew = await this.setSources(sources, channels, signal);
      if (this.isLoaded && !isNew) return;
      await Promise.all(
        this.sources.map(async (source) => {
          if (await this.restore(source, signal)) return;
          this.publish(signal); // the old programmes, until there are new ones
          await this.fetch(source, signal);
        }),
      );
      this.publish(signal);
    });
  }

  /** The next refresh fetches every guide. */
  expire(): void {
    this.isExpired = true;
    this.lastRefresh = null;
  }

  /** True when new programmes came. One that is under way serves all who ask: a provider may take minutes to fail. */
  refresh(maxAge: number): Promise<boolean> {
    if (this.lastRefresh) return this.lastRefresh;
    const refresh = this.run(async (signal) => {
      const { isExpired } = this;
      const isDue = ({ url }: EpgSource) =>
        isExpired || this.isLacking(url) || ageOf(this.guides.get(url)!.timestamp) >= maxAge;
      const due = this.sources.filter(isDue);
      const outcomes = await Promise.all(due.map((source) => this.fetch(source, signal)));
      if (isExpired && !signal.aborted) this.isExpired = false;
      return outcomes.includes(true);
    }).finally(() => {
      if (this.lastRefresh === refresh) this.lastRefresh = null;
    });
    this.lastRefresh = refresh;
    return refresh;
  }

  reset(): void {
    this.restart();
    this.sources = [];
    this.filters = null;
    this.isLoaded = false;
    this.guides.clear();
    this.handlers.onGuides();
  }

  private restart(): void {
    this.life.abort();
    this.life = new AbortController();
    this.queue = new TaskQueue();
  }

  private run<Result>(operation: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const { signal } = this.life;
    this.lastRefresh = null;
    return this.queue.run(() => operation(signal));
  }

  private publish(signal: AbortSignal): void {
    if (signal.aborted || !this.isDirty) return;
    this.isDirty = false;
    this.isLoaded = this.sources.length > 0;
    this.handlers.onGuides();
  }

  private setGuide(url: string, guide: SourceGuide): void {
    this.guides.set(url, guide);
    this.isDirty = true;
  }

  private dropGuide(url: string): void {
    if (this.guides.delete(url)) this.isDirty = true;
  }

  // What is wanted

  /** False when nothing has changed. */
  private async setSources(
    given: readonly EpgSource[],
    channels: readonly Channel[] | null,
    signal: AbortSignal,
  ): Promise<boolean> {
    const sources = mergeSources(given);
    const mappedIdOf = (key: string) => channelCustomization.overrideFor(key)?.epgChannelId;
    const filters = channels && (await runInTurns(buildGuideFilters(sources, channels, mappedIdOf)));
    if (signal.aborted) return false;
    const { sources: oldSources, filters: oldFilters } = this;
    const isSame =
      sources.length === oldSources.length &&
      sources.every((source, i) => isSameSource(source, oldSources[i]!)) &&
      sources.every(({ url }) => isSameFilter(filters?.get(url) ?? null, oldFilters?.get(url) ?? null));
    this.sources = sources;
    this.filters = filters;
    for (const url of this.guides.keys())
      if (!sources.some((source) => source.url === url)) this.dropGuide(url);
    if (!isSame) this.isDirty = true;
    return !isSame;
  }

  /** Undefined when no channel needs the guide. */
  private filterOf(url: string): GuideChannelFilter | null | undefined {
    const filter = this.filters ? this.filters.get(url) : null;
    return filter && filter.ids.size + filter.names.size === 0 ? undefined : filter;
  }

  // The cache

  /** Shows what there is already of a guide. True when that is fresh and whole. */
  private async restore({ url }: EpgSource, signal: AbortSignal): Promise<boolean> {
    if (signal.aborted) return false;
    const filter = this.filterOf(url);
    if (filter === undefined) {
      this.dropGuide(url);
      return true;
    }
    const shown = this.guides.get(url) ?? null;
    const known = shown && covers(shown.filter, filter) ? shown : ((await readCached(url)) ?? shown);
    if (signal.aborted || !known) return false;
    const data = pruneGuideToFilter(known.data, filter);
    const isWhole =
      !known.needsRefresh &&
      covers(known.filter, filter) &&
      // Fewer channels leave room for more programmes of each.
      (!isFull(known) || isSameFilter(known.filter, filter)) &&
      (known.filter === null || data.channelCatalogComplete === true) &&
      data.tzOffsetMinutes !== undefined;
    const isFresh = isWhole && isRecent(known.timestamp);
    if (known !== shown || data !== known.data) {
      this.setGuide(url, new SourceGuide(data, known.timestamp, inBoth(known.filter, filter), !isWhole));
    }
    if (!isFresh) return false;
    logger.info(
      'Loaded cache:',
      url,
      `| ${Object.keys(data.programmes).length} channels with programmes, age ${ageMinutes(known.timestamp)} min`,
    );
    return true;
  }

  // The download

  /** True when new programmes are there. Never fails. */
  private async fetch({ url }: EpgSource, signal: AbortSignal): Promise<boolean> {
    const filter = this.filterOf(url);
    if (signal.aborted || filter === undefined) return false;
    const stopTimer = logger.time(`fetch '${url}'`);
    const download = this.download(url, filter);
    try {
      const { data, packed, stats } = await download.result;
      if (signal.aborted) return false;
      const { programmesKept, programmesSeen, droppedBudget } = stats;
      if (programmesKept === 0 && this.guides.get(url)?.hasProgrammes) {
        logger.warn('EPG has 0 programmes — keeping the previous data:', url);
        this.markOutdated(url);
        return false;
      }
      const guide = new SourceGuide(data, Date.now(), filter, programmesSeen === 0);
      this.setGuide(url, guide);
      this.publish(signal);
      const seen = filter ? ` (of ${programmesSeen} seen)` : '';
      logger.info(
        'Loaded',
        url,
        `| ${Object.keys(data.channels).length} channels, ${programmesKept} programmes${seen}`,
      );
      if (droppedBudget > 0) {
        logger.warn(
          'EPG hit its retention ceiling; partial guide',
          'event=epg.budget.exhausted',
          `kept=${programmesKept}`,
          `dropped=${droppedBudget}`,
          'hint=hide the channels you do not watch',
        );
      }
      if (programmesKept === 0) logger.warn('EPG has 0 programmes — not caching:', url);
      else await writeCached(url, packed, guide);
      return programmesKept > 0;
    } catch (error) {
      logger.error('Failed to load EPG:', url, error);
      if (signal.aborted) return false;
      const broken = download.broken && new SourceGuide(download.broken, Date.now(), filter, true);
      if (broken?.hasProgrammes && !this.guides.get(url)?.hasProgrammes) {
        this.setGuide(url, broken); // a part of the guide is better than none
        this.publish(signal);
      } else this.markOutdated(url);
      return false;
    } finally {
      stopTimer();
    }
  }

  private download(url: string, filter: GuideChannelFilter | null): Download {
    const running = this.downloads.get(url);
    if (running && isSameFilter(running.filter, filter)) return running;
    const options = {
      ...GUIDE_LIMITS,
      ...(filter && {
        channelIds: filter.ids,
        channelNames: filter.names,
        archiveChannelIds: filter.archiveIds,
        archiveChannelNames: filter.archiveNames,
        retainChannelCatalog: true,
      }),
    };
    const keepBroken = (data: GuideData) => {
      download.broken = data;
    };
    const result = requestXMLTVLoad(url, LOAD_TIMEOUT_MS, options, keepBroken).finally(() => {
      if (this.downloads.get(url) === download) this.downloads.delete(url);
    });
    const download: Download = { filter, result };
    this.downloads.set(url, download);
    return download;
  }

  private markOutdated(url: string): void {
    const guide = this.guides.get(url);
    if (guide?.hasProgrammes) {
      guide.refreshFailed = true;
      logger.warn(
        'Showing an older guide',
        'event=epg.outdated',
        url,
        `ageMinutes=${ageMinutes(guide.timestamp)}`,
      );
    }
    this.handlers.onFailure();
  }
}

/** One entry for each address, which serves all that the entries with it served. */
function mergeSources(given: readonly EpgSource[]): EpgSource[] {
  const sources = new Map<string, EpgSource>();
  for (const source of given) {
    const { url, playlistIds, kind, offsetMinutes } = source;
    const known = sources.get(url);
    if (!url) continue;
    if (!known) {
      sources.set(url, { ...source });
      continue;
    }
    known.playlistIds = [...new Set([...known.playlistIds, ...playlistIds])];
    if (kind === 'manual') known.kind = kind;
    if (offsetMinutes !== undefined) known.offsetMinutes = offsetMinutes;
  }
  return [...sources.values()];
}

function isSameSource(a: EpgSource, b: EpgSource): boolean {
  return (
    a.url === b.url &&
    a.kind === b.kind &&
    (a.offsetMinutes ?? 0) === (b.offsetMinutes ?? 0) &&
    a.playlistIds.join() === b.playlistIds.join()
  );
}

/** Null also for a guide that can't be read, or is too large to be shown. */
async function readCached(url: string): Promise<SourceGuide | null> {
  try {
    const record = await readEpgCache(url);
    if (!record) return null;
    const { packed, timestamp, filter } = record;
    const guide = new SourceGuide(await unpackXMLTV(packed), timestamp, unpackFilter(filter), false);
    if (guide.programmeCount <= EPG.MAX_RETAINED_PROGRAMMES) return guide;
    logger.warn('Discarding oversized EPG cache', 'event=epg.cache.oversized', url);
    await deleteEpgCache(url);
  } catch (error) {
    logger.warn('Cache read failed:', url, error);
  }
  return null;
}

async function writeCached(url: string, packed: Blob, { filter, timestamp }: SourceGuide): Promise<void> {
  try {
    await writeEpgCache(url, packed, packFilter(filter), timestamp);
  } catch (error) {
    logger.warn('EPG cache write failed:', url, error);
  }
}

/** It may lack programmes of some channels. */
function isFull({ programmeCount }: SourceGuide): boolean {
  return programmeCount >= GUIDE_LIMITS.maxProgrammes!;
}

function isRecent(timestamp: number): boolean {
  return ageOf(timestamp) < CONFIG.EPG_REFRESH_INTERVAL;
}

function ageMinutes(timestamp: number): number {
  return Math.round((Date.now() - timestamp) / MINUTE);
}
