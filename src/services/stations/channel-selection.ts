/** Which live channels a screen lists: those of a group of a source, narrowed by a text. */
import { channelStore } from '../channels/channel-store';
import { homeCountry } from '../channels/countries';
import { type RecentCatchupItem, recentlyWatched } from '../channels/recently-watched';
import { Memo } from '../memo';
import { ALL_CHANNELS, type Channel, FAVORITES, RECENTLY_WATCHED, sourceGroupId } from '../playlist/channel';
import { channelSearchFields, searchChannelsLocally } from '../search/field-search';
import { ListNarrowing, ListSearchClient } from '../search/list-search-client';
import { searchItemsByName } from '../search/name-search';
import { StorageService } from '../storage/storage-service';
import { categoryVersionGroups, channelsInGroup } from './category-stations';
import {
  type ChannelVersionGroup,
  cachedChannelVersionGroups,
  channelVersionGroups,
  stationPosition,
  stationsSoon,
} from './station-versions';

/** The list a live channel was chosen from; channel up and down can stay inside it. */
export interface LiveScope {
  /** A group id, as `services/playlist/channel` names them. */
  group: string;
  /** The source whose tab was selected; absent while all sources are shown. */
  playlist?: string;
}

export interface ListedChannel {
  channel: Channel;
  /** Position in the channel store's list. */
  index: number;
  /** Set for a programme from the archive that can be resumed. */
  recent?: RecentCatchupItem;
}

/** A list of any length; its items may be made only when they are drawn. */
export interface LazyList<T> {
  readonly length: number;
  at(position: number): T | undefined;
}

const BUILTIN_GROUPS = [ALL_CHANNELS, FAVORITES, RECENTLY_WATCHED];

/**
 * Follows the channel store and the favourites by itself; what was watched lately stays as it is until `refresh`, so
 * that no row moves under the viewer's thumb.
 */
export class ChannelSelection {
  /** What the viewer is looking for, among what `by` names. */
  text = '';
  /** Single channels stand as in the channel list, where they can be moved, instead of in the order of their stations. */
  inListOrder = false;
  private groupId = ALL_CHANNELS;
  private sourceId = '';
  private readonly stationsMemo = new Memo<readonly ChannelVersionGroup[]>();
  private readonly channelsMemo = new Memo<readonly Channel[]>();
  private readonly recentMemo = new Memo<readonly ListedChannel[]>();
  private recentRevision = 0;
  private readonly stationSearch = new ListNarrowing(
    new ListSearchClient<ChannelVersionGroup>('epg-grid', 'names', ({ displayName, primary }) => [
      displayName,
      primary.channel.name,
    ]),
    searchStationsLocally,
  );
  private readonly channelSearch = new ListNarrowing(
    new ListSearchClient<Channel>('sidebar', 'fields', channelSearchFields),
    searchChannelsLocally,
  );

  /** @param by what a row stands for; it may change at any time */
  constructor(public by: 'station' | 'channel') {}

  /** The id of the group whose channels are listed. */
  get group(): string {
    return this.groupId;
  }

  /** The source whose tab is selected; '' for all. */
  get source(): string {
    return this.sourceId;
  }

  get scope(): LiveScope {
    return this.source ? { group: this.group, playlist: this.source } : { group: this.group };
  }

  /** One row for each station, which stands for a version in the group. What was watched last has only `channels`. */
  get stations(): readonly ChannelVersionGroup[] {
    return this.stationSearch.narrow(this.groupStations, this.query);
  }

  /** Each channel by itself, in the order of their stations. */
  get channels(): LazyList<ListedChannel> {
    if (this.isRecent) return this.recent;
    const channels = this.channelSearch.narrow(this.groupChannels, this.query);
    return {
      length: channels.length,
      at(position) {
        const channel = channels.at(position);
        return channel && { channel, index: channelStore.indexOf(channel) };
      },
    };
  }

  select(group: string, source: string): void {
    this.groupId = group;
    this.sourceId = source;
  }

  /** Before a drawing: goes back to all where the group or the source has gone since it was chosen. */
  followStore(): void {
    if (this.source && !channelStore.playlistTabs.some(({ id }) => id === this.source)) this.sourceId = '';
    if (!isListed(this.group, this.source)) this.groupId = ALL_CHANNELS;
  }

  /** Takes up what was watched since. */
  refresh(): void {
    this.recentRevision++;
  }

  // Finding a channel

  /** The position of the row with the channel of a store index; -1 when it isn't listed. */
  find(index: number): number {
    const channel = channelStore.getByIndex(index);
    if (!channel) return -1;
    if (this.isRecent) return this.recent.findIndex((item) => item.index === index);
    if (this.by === 'channel')
      return this.channelSearch.narrow(this.groupChannels, this.query).indexOf(channel);
    return stationPosition(this.stationSearch.narrow(this.groupStations, this.query), index);
  }

  /** As `find`, but goes over to all groups, then to all sources, until the channel is among them. */
  widenTo(index: number): number {
    if (!channelStore.getByIndex(index)) return -1;
    for (const source of [this.source, '']) {
      const position = this.find(index);
      if (position >= 0) return position;
      this.select(ALL_CHANNELS, source);
    }
    return this.find(index);
  }

  // Looking for a text

  /** Results are on their way. */
  get isSearching(): boolean {
    return this.stationSearch.isPending || this.channelSearch.isPending;
  }

  /** The results are from a list that has changed since: search again. */
  get isSearchOutdated(): boolean {
    return this.by === 'station'
      ? this.stationSearch.isOutdated(this.groupStations)
      : this.channelSearch.isOutdated(this.groupChannels);
  }

  /** Nothing is listed until the results are there: true when they are to be drawn. */
  async search(text: string): Promise<boolean> {
    this.text = text;
    const query = this.isRecent ? '' : this.query; // few enough to be looked through at each drawing
    return this.by === 'station'
      ? this.stationSearch.search(this.groupStations, query)
      : this.channelSearch.search(this.groupChannels, query);
  }

  /** Ends the search; the text is empty again. */
  clearSearch(): void {
    this.text = '';
    this.stationSearch.clear();
    this.channelSearch.clear();
  }

  /** Lets go of what the search holds in the background. */
  release(): void {
    this.stationSearch.release();
    this.channelSearch.release();
  }

  // What the lists are made from

  private get isRecent(): boolean {
    return this.group === RECENTLY_WATCHED;
  }

  private get query(): string {
    return this.text.trim();
  }

  /** Everything that decides which channels a group has. */
  private get inputs(): unknown[] {
    const favorites = this.group === FAVORITES && [StorageService.getFavorites().join(), stationsSoon()];
    return [
      channelStore.channels,
      channelStore.groupsRevision,
      this.group,
      this.source,
      ...(favorites || []),
    ];
  }

  private get groupStations(): readonly ChannelVersionGroup[] {
    if (this.isRecent) return [];
    const stations = channelVersionGroups(this.source);
    if (this.group === ALL_CHANNELS) return stations;
    return this.stationsMemo.get([stations, ...this.inputs], () => {
      const members = channelsInGroup(this.group, this.source);
      return categoryVersionGroups(stations, this.group, members, this.source);
    });
  }

  private get groupChannels(): readonly Channel[] {
    const { group, source, inListOrder } = this;
    const order = cachedChannelVersionGroups(source); // until the stations are built, that of the channel list
    return this.channelsMemo.get([...this.inputs, inListOrder, order], () =>
      inListOrder ? channelStore.getByGroup(group, source) : channelsInGroup(group, source),
    );
  }

  private get recent(): readonly ListedChannel[] {
    const { query, source, recentRevision } = this;
    return this.recentMemo.get([channelStore.channels, recentRevision, source, query], () =>
      recentlyWatched
        .getItems(source)
        .map((item) => ({
          channel: item.channel,
          index: item.channelIndex,
          recent: item.kind === 'catchup' ? item : undefined,
        }))
        .filter((item) => !query || isAbout(item, query)),
    );
  }
}

/** Whether the group can be chosen, as the viewer has channels sorted now. */
export function isListed(group: string, source: string): boolean {
  if (BUILTIN_GROUPS.includes(group)) return true;
  // A simple category can be a group of the provider as it is.
  return StorageService.getLiveCategoryView() === 'simple'
    ? channelStore.getSimpleCategories(source, homeCountry()).some(({ id }) => id === group)
    : channelStore.getGroupsForPlaylist(source).some((name) => sourceGroupId(name) === group);
}

/** By the channel, or by the programme's title. */
function isAbout({ channel, recent }: ListedChannel, query: string): boolean {
  if (searchChannelsLocally([channel], query).length > 0) return true;
  const title = recent?.progress.title ?? '';
  return title.toLocaleLowerCase().includes(query.toLocaleLowerCase());
}

function searchStationsLocally(
  stations: readonly ChannelVersionGroup[],
  query: string,
): ChannelVersionGroup[] {
  const named = stations.map((station) => ({ name: station.displayName, station }));
  return searchItemsByName(named, query).map(({ station }) => station);
}
