/**
 * The one owner of programme data on the page. Guides are not loaded yet: every question is answered as for a
 * channel without a guide.
 */

import { type MappingCandidate, MappingIndex, type MappingSearchEntry } from '../../worker/mapping-search';
import { Changes } from '../changes';
import { channelCustomization } from '../channels/channel-customization';
import type { Channel, EpgSource } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import type { GuideChannelId, Programme } from './guide-types';

export class EpgStore {
  /** Programme lists of the merged guides. */
  readonly programmes: Readonly<Record<GuideChannelId, Programme[]>> = Object.create(null);
  /** The feed's own offset from UTC in minutes, null while no guide gives one. */
  readonly tzOffsetMinutes: number | null = null;
  /** Raised whenever the merged guide channels change. */
  readonly mappingRevision: number = 0;
  private readonly changes = new Changes();
  readonly onChange = this.changes.onChange;

  async restoreCached(_sources: readonly EpgSource[], _channels: readonly Channel[] | null): Promise<void> {}

  async load(
    _sources: readonly EpgSource[],
    _channels: readonly Channel[] | null,
    _onPublish: () => void,
  ): Promise<void> {}

  async refresh(_onPublish?: () => void): Promise<void> {}

  reset(): void {}

  findChannelId(_channel: Channel): GuideChannelId | null {
    return null;
  }

  getNowPlaying(_id: GuideChannelId): Programme | null {
    return null;
  }

  getUpcoming(_id: GuideChannelId, _count = 5): Programme[] {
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
