/** The channels that the sidebar lists: those of a group, narrowed by what is typed in the search field. */

import { channelStore } from '../../../services/channels/channel-store';
import { type RecentCatchupItem, recentlyWatched } from '../../../services/channels/recently-watched';
import { createLogger } from '../../../services/log/logger';
import { ALL_CHANNELS, type Channel, RECENTLY_WATCHED } from '../../../services/playlist/channel';
import { channelSearchFields, searchChannelsLocally } from '../../../services/search/field-search';
import { ListSearchClient } from '../../../services/search/list-search-client';
import { categoryStationChannels } from '../../../services/stations/category-stations';
import { type SidebarGroup, SidebarGroups } from './sidebar-groups';

const log = createLogger('Sidebar');

export interface SidebarEntry {
  channel: Channel;
  /** Position in the channel store's list. */
  index: number;
  /** Set for a programme from the archive that can be resumed. */
  recent?: RecentCatchupItem;
}

/** A list of any length; entries are made for the rows that are drawn. */
interface EntryList {
  length: number;
  at(position: number): SidebarEntry | undefined;
  positionOf(channel: Channel, index: number): number;
}

export class SidebarSource {
  private groupId = ALL_CHANNELS;
  private playlistId = '';
  private text = '';
  private pending = false;
  private list: EntryList | null = null;
  /** The channels that are searched, and the group, source and store state they were taken from. */
  private scope: { channels: readonly Channel[]; key: readonly unknown[] } | null = null;
  private results: { channels: readonly Channel[]; of: readonly Channel[]; query: string } | null = null;
  /** One for each search; answers to an earlier one are late. */
  private searchGeneration = 0;
  private readonly groupList = new SidebarGroups();
  private readonly client = new ListSearchClient<Channel>('sidebar', 'fields', channelSearchFields);

  get group(): string {
    return this.groupId;
  }

  /** The source whose tab is selected; '' for all. */
  get playlist(): string {
    return this.playlistId;
  }

  /** What can be chosen from the selected source. */
  get groups(): readonly SidebarGroup[] {
    return this.groupList.of(this.playlistId);
  }

  /** What is typed in the search field. */
  get query(): string {
    return this.text;
  }

  /** Results are on their way. */
  get searchPending(): boolean {
    return this.pending;
  }

  /** The results are from a list that has changed since. */
  get isSearchOutdated(): boolean {
    return this.results !== null && this.results.of !== this.searchScope();
  }

  get length(): number {
    return this.entries.length;
  }

  at(position: number): SidebarEntry | undefined {
    return this.entries.at(position);
  }

  /**
   * Where the channel of the store's index stands in the list; -1 when it doesn't.
   * @param widen then goes over to all groups, and to all sources, to find it
   */
  locate(index: number, widen: boolean): number {
    const channel = channelStore.getByIndex(index);
    const position = () => (channel ? this.entries.positionOf(channel, index) : -1);
    for (const playlist of widen ? [this.playlistId, ''] : []) {
      if (position() >= 0) break;
      this.select(ALL_CHANNELS, playlist);
    }
    return position();
  }

  select(group: string, playlist: string): void {
    this.groupId = group;
    this.playlistId = playlist;
    this.list = null;
  }

  /** Before a drawing: a source or a group may have gone since it was chosen, and the store's list be another. */
  followStore(): void {
    const { playlistId } = this;
    if (this.groupId !== RECENTLY_WATCHED) this.list = null;
    if (playlistId && !channelStore.playlistTabs.some(({ id }) => id === playlistId)) {
      this.select(this.groupId, '');
    }
    if (!this.groups.some(({ id }) => id === this.groupId)) this.select(ALL_CHANNELS, this.playlistId);
  }

  /** Takes up changes of the store, the favourites and what was watched. */
  refresh(): void {
    this.groupList.forget();
    this.scope = null;
    this.list = null;
  }

  /** Ends the search; the text is empty again. */
  clearSearch(): void {
    this.searchGeneration++;
    this.text = '';
    this.pending = false;
    this.results = null;
    this.list = null;
  }

  /** Lets go of what the search holds in the background. */
  release(): void {
    this.searchGeneration++;
    this.pending = false;
    this.client.release();
  }

  /** Looks for a text; true when there are new results to draw. */
  async search(text: string): Promise<boolean> {
    const generation = ++this.searchGeneration;
    const query = text.trim();
    this.text = text;
    this.results = null;
    this.list = null;
    this.pending = query !== '' && this.group !== RECENTLY_WATCHED;
    if (!this.pending) return false;

    const scope = this.searchScope();
    let channels: readonly Channel[];
    try {
      channels = await this.client.query(scope, query);
    } catch {
      if (generation !== this.searchGeneration) return false;
      log.warn(
        'Worker search failed; using main-thread fallback',
        'event=search.worker.fallback.used',
        'scope=list',
        'owner=sidebar',
      );
      channels = searchChannelsLocally(scope, query);
    }
    if (generation !== this.searchGeneration) return false;
    this.pending = false;
    this.results = { channels, of: scope, query };
    this.list = null;
    return true;
  }

  private get entries(): EntryList {
    this.list ??=
      this.group === RECENTLY_WATCHED ? this.recentEntries() : channelEntries(this.shownChannels());
    return this.list;
  }

  private shownChannels(): readonly Channel[] {
    const scope = this.searchScope();
    const query = this.query.trim();
    if (!query) return scope;
    const { results } = this;
    return results?.of === scope && results.query === query ? results.channels : [];
  }

  private searchScope(): readonly Channel[] {
    const { group, playlist, scope } = this;
    const key = [channelStore.channels, channelStore.groupsRevision, group, playlist];
    if (scope && key.every((part, place) => part === scope.key[place])) return scope.channels;
    const channels =
      categoryStationChannels(group, playlist) ?? channelStore.getByGroup(group, playlist || undefined);
    this.scope = { channels, key };
    return channels;
  }

  private recentEntries(): EntryList {
    const query = this.query.trim();
    const items = recentlyWatched.getItems(this.playlist || undefined).filter((item) => {
      if (!query || searchChannelsLocally([item.channel], query).length > 0) return true;
      const title = item.kind === 'catchup' ? (item.progress.title ?? '') : '';
      return title.toLocaleLowerCase().includes(query.toLocaleLowerCase());
    });
    const entries = items.map<SidebarEntry>((item) => ({
      channel: item.channel,
      index: item.channelIndex,
      recent: item.kind === 'catchup' ? item : undefined,
    }));
    return {
      length: entries.length,
      at: (position) => entries[position],
      positionOf: (_channel, index) => entries.findIndex((entry) => entry.index === index),
    };
  }
}

function channelEntries(channels: readonly Channel[]): EntryList {
  return {
    length: channels.length,
    at(position) {
      const channel = channels[position];
      return channel && { channel, index: channelStore.indexOf(channel) };
    },
    positionOf: (channel) => channels.indexOf(channel),
  };
}
