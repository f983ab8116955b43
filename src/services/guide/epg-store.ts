/** The one owner of programme data on the page: answers which guide channel a channel has, and what is on there. */

import { CONFIG } from '../../config/config';
import { type MappingCandidate, MappingIndex, type MappingSearchEntry } from '../../worker/mapping-search';
import { Changes } from '../changes';
import { channelCustomization } from '../channels/channel-customization';
import { createLogger } from '../log/logger';
import type { Channel, EpgSource } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { splitGuideChannelId } from './guide-channel-id';
import { GuideLoader } from './guide-loader';
import type { GuideChannel, GuideChannelId, Programme } from './guide-types';
import { MergedGuides } from './merged-guides';

const logger = createLogger('EPG');

export class EpgStore {
  private readonly changes = new Changes();
  /** New programmes are there, or a guide couldn't be loaded. */
  readonly onChange = this.changes.onChange;
  /** Raised whenever the guide channels change. */
  mappingRevision = 0;
  private readonly loader = new GuideLoader({
    onGuides: () => this.merge(),
    onFailure: () => this.changes.tell(),
  });
  private merged = new MergedGuides([], this.loader.guides);
  /** Without the changes that the present merge has seen. */
  private earlierChanges = 0;

  /** The guide channels of all guides. A new table whenever guides have come in; the same holds for `programmes`. */
  get channels(): Readonly<Record<GuideChannelId, GuideChannel>> {
    return this.merged.channels;
  }

  /** Their programmes, with the viewer's time corrections. */
  get programmes(): Readonly<Record<GuideChannelId, readonly Programme[]>> {
    return this.merged.programmes;
  }

  /** The feed's own offset from UTC in minutes, null while no guide gives one. */
  get tzOffsetMinutes(): number | null {
    return this.merged.tzOffsetMinutes;
  }

  /** Raised whenever a list of `programmes` comes, goes or is replaced; also by `findChannelId`. */
  get programmesRevision(): number {
    return this.earlierChanges + this.merged.copyChanges;
  }

  /** There are no programmes yet, but some may come. */
  get isAwaited(): boolean {
    return this.loader.isDownloading && Object.keys(this.programmes).length === 0;
  }

  /** A guide is missing or out of date; the next refresh tries again. */
  get isIncomplete(): boolean {
    return this.loader.isIncomplete;
  }

  /** When the oldest guide was loaded that is neither missing nor out of date. */
  get loadedAt(): number {
    return this.loader.loadedAt;
  }

  // Loading. Operations run one after another.

  /** Shows what the cache has. `channels` are those whose guide is wanted; null means all. */
  restoreCached(sources: readonly EpgSource[], channels: readonly Channel[] | null): Promise<void> {
    return this.loader.restoreCached(sources, channels);
  }

  /** For other sources or channels: from the cache first, then anew where that isn't enough. */
  load(sources: readonly EpgSource[], channels: readonly Channel[] | null): Promise<void> {
    return this.loader.load(sources, channels);
  }

  /** The next refresh fetches every guide. What there is stays until then. */
  expire(): void {
    this.loader.expire();
  }

  /** Fetches the guides that are missing or older than `maxAge` (in ms). True when new programmes came. */
  refresh(maxAge = CONFIG.EPG_REFRESH_INTERVAL): Promise<boolean> {
    return this.loader.refresh(maxAge);
  }

  /** Forgets everything at once; what is still on its way is dropped. */
  reset(): void {
    this.loader.reset();
  }

  private merge(): void {
    const { sources, guides } = this.loader;
    this.earlierChanges = this.programmesRevision + 1;
    this.merged = new MergedGuides(sources, guides);
    this.mappingRevision++;
    const isLost = (id: GuideChannelId) =>
      guides.has(splitGuideChannelId(id)?.url ?? '') && !(id in this.merged.channels);
    const lost = channelCustomization.epgChannelIds().filter(isLost);
    if (lost.length) {
      logger.warn(
        'Saved EPG mappings no longer match loaded guide channels',
        'event=epg.mapping.stale',
        `count=${lost.length}`,
      );
    }
    this.changes.tell();
  }

  // The guide channel of a channel

  /** With the viewer's time correction for the channel. */
  findChannelId(channel: Channel): GuideChannelId | null {
    const key = streamKey(channel);
    const override = channelCustomization.overrideFor(key);
    const baseId = this.merged.findBaseChannelId(channel, override);
    return baseId && this.merged.corrected(baseId, key, override?.epgOffsetDeltaMinutes ?? 0);
  }

  /** The address of the guide that the channel's programmes are from. */
  getSourceUrl(channel: Channel): string | null {
    return splitGuideChannelId(this.findChannelId(channel) ?? '')?.url ?? null;
  }

  /** The correction of that whole guide, without the channel's own. */
  getSourceOffsetMinutes(channel: Channel): number {
    const override = channelCustomization.overrideFor(streamKey(channel));
    return this.merged.offsetOf(this.merged.findBaseChannelId(channel, override) ?? '');
  }

  /** Every guide channel of the guides that serve a channel, guide by guide. A new list each time. */
  getMappingSearchEntries(channel: Channel): MappingSearchEntry[] {
    return this.merged.sourcesFor(channel).flatMap(({ guide, idPrefix }, sourceIndex) => {
      const sourceName = guide?.data.sourceName?.trim() || `EPG ${sourceIndex + 1}`;
      const documents = guide?.mappingDocuments ?? [];
      return documents.map((document) => ({
        ...document,
        id: idPrefix + document.channelId,
        sourceName,
        sourceIndex,
      }));
    });
  }

  /** For when the background search is not available: what it would answer. */
  getLocalMappingCandidates(channel: Channel, query: string, limit = Infinity): MappingCandidate[] {
    const entries = this.getMappingSearchEntries(channel);
    const selectedId = channelCustomization.overrideFor(streamKey(channel))?.epgChannelId ?? '';
    const found = new MappingIndex(entries).search(query, selectedId);
    return found.slice(0, Math.max(0, limit)).map((position) => entries[position]!);
  }

  // Programmes of a guide channel, in the order of their start

  getNowPlaying(id: GuideChannelId): Programme | null {
    return this.merged.timeIndex(id)?.currentAt(Date.now()) ?? null;
  }

  /** Those after the one that is on. */
  getUpcoming(id: GuideChannelId, count = 5): Programme[] {
    return this.merged.timeIndex(id)?.upcomingAfter(Date.now(), count) ?? [];
  }

  /** Those that begin from `from` on and before `to`. */
  getProgrammesStartingInRange(id: GuideChannelId, from: number, to: number): Programme[] {
    return this.merged.timeIndex(id)?.startingInRange(from, to) ?? [];
  }

  /** Those that are on at some moment between the two. */
  getProgrammesIntersectingRange(id: GuideChannelId, from: number, to: number): Programme[] {
    return this.merged.timeIndex(id)?.intersectingRange(from, to) ?? [];
  }

  getProgrammeAtStart(id: GuideChannelId, start: number): Programme | null {
    return this.merged.timeIndex(id)?.atStart(start) ?? null;
  }

  // The guides themselves

  /** The name that a guide gives itself. */
  getSourceName(url: string): string | null {
    return this.loader.guides.get(url)?.data.sourceName?.trim() || null;
  }

  /** Since when the oldest guide that couldn't be renewed is out of date; null when all are fresh. */
  getOutdatedSince(): number | null {
    const outdated = [...this.loader.guides.values()].filter(({ refreshFailed }) => refreshFailed);
    return outdated.length ? Math.min(...outdated.map(({ timestamp }) => timestamp)) : null;
  }
}

export const epgStore = new EpgStore();
