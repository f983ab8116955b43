/**
 * The one owner of programme data on the page. Guides are not loaded yet: every question is answered as for a
 * channel without a guide.
 */

import { type MappingCandidate, MappingIndex, type MappingSearchEntry } from '../../worker/mapping-search';
import { Changes } from '../changes';
import { channelCustomization } from '../channels/channel-customization';
import type { Channel, EpgSource } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import type { GuideChannel, GuideChannelId, Programme } from './guide-types';

export class EpgStore {
  private readonly changes = new Changes();
  /** New programmes are there, or a guide is known to be out of date now. */
  readonly onChange = this.changes.onChange;
  /** The guide channels of all guides. A new table whenever guides have come in; the same holds for `programmes`. */
  readonly channels: Readonly<Record<GuideChannelId, GuideChannel>> = Object.create(null);
  /** Their programmes, with the viewer's time corrections. */
  readonly programmes: Readonly<Record<GuideChannelId, readonly Programme[]>> = Object.create(null);
  /** The feed's own offset from UTC in minutes, null while no guide gives one. */
  readonly tzOffsetMinutes: number | null = null;
  /** Raised whenever the merged guide channels change. */
  readonly mappingRevision: number = 0;
  /** Raised whenever a list of `programmes` comes, goes or is replaced; also by `findChannelId`. */
  readonly programmesRevision: number = 0;

  /** Shows what the cache has. `channels` are those whose guide is wanted; null means all. */
  async restoreCached(_sources: readonly EpgSource[], _channels: readonly Channel[] | null): Promise<void> {}

  /** For other sources or channels: from the cache first, then anew where that isn't enough. */
  async load(_sources: readonly EpgSource[], _channels: readonly Channel[] | null): Promise<void> {}

  /** Fetches the guides that are missing or old. True when new programmes came. */
  async refresh(): Promise<boolean> {
    return false;
  }

  /** Forgets everything at once; what is still on its way is dropped. */
  reset(): void {}

  /** The guide channel of a channel. */
  findChannelId(_channel: Channel): GuideChannelId | null {
    return null;
  }

  getNowPlaying(_id: GuideChannelId): Programme | null {
    return null;
  }

  getUpcoming(_id: GuideChannelId, _count = 5): Programme[] {
    return [];
  }

  /** Those that begin from `from` on and before `to`. */
  getProgrammesStartingInRange(_id: GuideChannelId, _from: number, _to: number): Programme[] {
    return [];
  }

  /** Those that are on at some moment between the two. */
  getProgrammesIntersectingRange(_id: GuideChannelId, _from: number, _to: number): Programme[] {
    return [];
  }

  getProgrammeAtStart(_id: GuideChannelId, _startMs: number): Programme | null {
    return null;
  }

  getSourceUrl(_channel: Channel): string | null {
    return null;
  }

  getSourceOffsetMinutes(_channel: Channel): number {
    return 0;
  }

  getSourceName(_url: string): string | null {
    return null;
  }

  /** Since when the oldest guide that couldn't be renewed is out of date; null when all are fresh. */
  getOutdatedSince(): number | null {
    return null;
  }

  // Choosing a channel's guide by hand

  /** Every guide channel of the guides that serve a channel, guide by guide. A new list each time. */
  getMappingSearchEntries(_channel: Channel): MappingSearchEntry[] {
    return [];
  }

  /** For when the background search is not available: what it would answer. */
  getLocalMappingCandidates(channel: Channel, query: string, limit?: number): MappingCandidate[] {
    const entries = this.getMappingSearchEntries(channel);
    const selectedId = channelCustomization.overrideFor(streamKey(channel))?.epgChannelId ?? '';
    const found = new MappingIndex(entries).search(query, selectedId);
    return found.slice(0, limit).map((position) => entries[position]!);
  }
}

export const epgStore = new EpgStore();
