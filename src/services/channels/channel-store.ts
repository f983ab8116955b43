/** The one channel list of the system: every screen that shows or plays live channels reads it here. */
import type { Channel, EpgSource, PlaylistTab } from '../playlist/channel';
import type { SearchHits } from '../search/field-search';
import type { LiveRegion } from './live-countries';
import type { PlaylistLoadProgress } from './refresh-sources';
import type { SimpleCategory } from './simple-categories';

export interface FoundChannel {
  channel: Channel;
  index: number;
}

export class ChannelStore {
  /** All channels of the enabled sources in the chosen countries, before the viewer's edits. */
  allChannels: readonly Channel[] = [];
  /** The visible channels; a channel's position is its index everywhere. A rebuilt list is a new object. */
  channels: readonly Channel[] = [];
  /** Shown group names, in display order. */
  groups: readonly string[] = [];
  epgSources: readonly EpgSource[] = [];
  playlistTabs: readonly PlaylistTab[] = [];
  /** Rises with every new list, so that screens notice. */
  groupsRevision = 0;

  /** Sources are stored, but none is enabled. */
  get allSourcesDisabled(): boolean {
    return false;
  }

  /** From the cache when it is good, else from the network. */
  async load(_onProgress?: (progress: PlaylistLoadProgress) => void): Promise<readonly Channel[]> {
    return this.channels;
  }

  async refresh(_onProgress?: (progress: PlaylistLoadProgress) => void): Promise<readonly Channel[]> {
    return this.channels;
  }

  reset(): void {}

  /** Applies the viewer's edits, the parental lock and the country choice anew. */
  applyCustomization(): void {}

  /** While true, hidden channels are listed too (for the editor). */
  setIncludeHidden(_include: boolean): void {}

  /** Region codes, or null for all. Settles when the new list is in place. */
  async setLiveCountries(_regions: readonly string[] | null): Promise<void> {}

  /** The channels whose guide is worth loading: never hidden ones. */
  getEpgEligibleChannels(): readonly Channel[] {
    return this.channels;
  }

  /** The channels of a group id, limited to a source when one is given. The lists are shared: only read them. */
  getByGroup(_groupId: string, _playlistId?: string): readonly Channel[] {
    return [];
  }

  getGroupCount(groupId: string, playlistId?: string): number {
    return this.getByGroup(groupId, playlistId).length;
  }

  /** Shown group names of a source, or of all. */
  getGroupsForPlaylist(_playlistId?: string): string[] {
    return [...this.groups];
  }

  /** The key under which the viewer's edits of a shown group are filed. */
  getGroupKeyForDisplay(name: string): string {
    return name;
  }

  getSimpleCategories(_playlistId?: string, _homeRegion = ''): readonly SimpleCategory[] {
    return [];
  }

  /** Shown group names inside a simple category. */
  simpleCategoryMembers(_categoryId: string, _playlistId?: string): readonly string[] {
    return [];
  }

  /** The same list object while the groups stay the same. */
  getLiveRegions(_homeRegion = ''): readonly LiveRegion[] {
    return [];
  }

  getByIndex(index: number): Channel | null {
    return this.channels[index] ?? null;
  }

  /** By identity; -1 when the channel is not visible. */
  indexOf(channel: Channel): number {
    return this.channels.indexOf(channel);
  }

  indexOfKey(_streamKey: string): number {
    return -1;
  }

  /** By stream key, or by the older address key where only one channel has it. */
  resolveChannelKey(_key: string): FoundChannel | null {
    return null;
  }

  /** Where the last watched channel is now; the stored index when no key was stored. */
  resolveLastChannelIndex(_key: string, index: number): number {
    return index;
  }

  /** For when the background search is not available. */
  searchLocalRanked(_query: string, _limit: number, _playlistId?: string): SearchHits<Channel> {
    return { items: [], hasMore: false };
  }
}

export const channelStore = new ChannelStore();
