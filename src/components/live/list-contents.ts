/** The groups and stations that the live list shows, made anew only when something they depend on changes. */

import { currentLocale } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import { type RecentItem, recentlyWatched } from '../../services/channels/recently-watched';
import { Memo } from '../../services/memo';
import {
  ALL_CHANNELS,
  type Channel,
  FAVORITES,
  RECENTLY_WATCHED,
  SIMPLE_GROUP_PREFIX,
} from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import { categoryVersionGroups } from '../../services/stations/category-stations';
import {
  type ChannelVersionGroup,
  cachedChannelVersionGroups,
  channelVersionGroups,
  stationCount,
} from '../../services/stations/station-versions';
import { stationOf } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import type { ListEditor } from './list-editor';
import type { LiveScope } from './live-scope';
import {
  builtinEntries,
  foldersAround,
  type GroupEntry,
  providerGroupEntries,
  simpleGroupEntries,
  startGroup,
} from './rail-entries';

export type EditorModes = Pick<ListEditor, 'isChannelEditing' | 'isManagingFavorites'>;

export class ListContents {
  currentGroup = ALL_CHANNELS;
  /** The source whose tab is selected; '' for all. */
  currentPlaylist = '';
  readonly expandedGroups = new Set<string>();
  recentItems: readonly RecentItem[] = [];
  private startGroupChosen = false;
  private readonly entriesMemo = new Memo<GroupEntry[]>();
  private readonly rowsMemo = new Memo<readonly ChannelVersionGroup[]>();
  /** How many stations of a source a simple category has. */
  private readonly stationCounts = new WeakMap<readonly ChannelVersionGroup[], Map<string, number>>();

  constructor(private readonly editor: EditorModes) {}

  /** Stations are shown one row for each channel while every channel counts by itself. */
  get isRaw(): boolean {
    return this.editor.isChannelEditing || this.editor.isManagingFavorites;
  }

  get isRecent(): boolean {
    return this.currentGroup === RECENTLY_WATCHED;
  }

  get scope(): LiveScope {
    return this.currentPlaylist
      ? { group: this.currentGroup, playlist: this.currentPlaylist }
      : { group: this.currentGroup };
  }

  get usesSimpleCategories(): boolean {
    return StorageService.getLiveCategoryView() === 'simple' && !this.editor.isManagingFavorites;
  }

  get entries(): readonly GroupEntry[] {
    const { channels, groupsRevision } = channelStore;
    const { currentPlaylist: playlist, isRaw, usesSimpleCategories } = this;
    const home = homeCountry();
    const open = new Set([...this.expandedGroups, ...foldersAround(this.currentGroup)]);
    const choices = [playlist, currentLocale(), usesSimpleCategories, home, isRaw, JSON.stringify([...open])];
    return this.entriesMemo.get([channels, groupsRevision, ...choices], () => [
      ...builtinEntries(!isRaw),
      ...(usesSimpleCategories
        ? simpleGroupEntries(channelStore.getSimpleCategories(playlist, home), open)
        : providerGroupEntries(channelStore.getGroupsForPlaylist(playlist))),
    ]);
  }

  /** One row for each station of the group. The recently watched ones are `recentItems`. */
  get rows(): readonly ChannelVersionGroup[] {
    const { currentGroup: group, currentPlaylist: playlist, isRaw } = this;
    if (this.isRecent) return [];
    const { channels, groupsRevision } = channelStore;
    const favorites = group === FAVORITES ? StorageService.getFavorites().join() : '';
    return this.rowsMemo.get([channels, groupsRevision, group, playlist, isRaw, favorites], () => {
      if (!isRaw && group === ALL_CHANNELS) return this.stations;
      const members = channelStore.getByGroup(group, playlist || undefined);
      return isRaw ? members.map(channelRow) : categoryVersionGroups(this.stations, group, members, playlist);
    });
  }

  /** All stations of the selected source. */
  get stations(): readonly ChannelVersionGroup[] {
    return channelVersionGroups(this.currentPlaylist);
  }

  /** Falls back where the chosen group or source is gone; with the first channels it finds the group to open with. */
  update(reloadRecent: boolean): void {
    if (this.currentPlaylist && !channelStore.playlistTabs.some(({ id }) => id === this.currentPlaylist))
      this.currentPlaylist = '';
    if (!this.startGroupChosen && channelStore.channels.length > 0) {
      this.startGroupChosen = true;
      this.currentGroup = startGroup(this.entries, StorageService.getLiveGroup(), {
        favorites: () => channelStore.getGroupCount(FAVORITES) > 0,
        recent: () => recentlyWatched.getItems().length > 0,
      });
    } else if (!this.entries.some(({ id }) => id === this.currentGroup)) {
      this.currentGroup = ALL_CHANNELS;
    }
    if (reloadRecent || this.recentItems.length === 0) {
      this.recentItems = recentlyWatched.getItems(this.currentPlaylist || undefined);
    }
  }

  /** Works out what a drawing shows beside the groups, one after another: each takes a while in a long list. */
  *prepare(): Generator<void, void> {
    this.update(true);
    const { stations } = this;
    for (const entry of this.entries) {
      yield;
      if (cachedChannelVersionGroups(this.currentPlaylist) !== stations) return; // all is different again
      this.countOf(entry);
    }
  }

  foldOf(id: string): 'open' | 'folded' | 'none' {
    const entry = this.entries.find((other) => other.id === id);
    if (!entry?.expandable) return 'none';
    return entry.expanded ? 'open' : 'folded';
  }

  /** The station of a channel, wherever it is listed. */
  stationOf(index: number): ChannelVersionGroup | null {
    return stationOf(index);
  }

  /** The row that shows a channel; -1 when the group has none. */
  findRow(index: number): number {
    return index < 0 ? -1 : this.rows.findIndex((row) => holdsChannel(row, index));
  }

  /** As `findRow`, but goes to all groups, then to all sources, until one has the channel. */
  widenTo(index: number): number {
    let position = this.findRow(index);
    if (position < 0 && this.currentGroup !== ALL_CHANNELS) {
      this.currentGroup = ALL_CHANNELS;
      position = this.findRow(index);
    }
    if (position < 0 && this.currentPlaylist) {
      this.currentPlaylist = '';
      position = this.findRow(index);
    }
    return position;
  }

  /** What the rail shows behind an entry. */
  countOf({ id }: GroupEntry): number {
    if (id === RECENTLY_WATCHED) return this.recentItems.length;
    const { isChannelEditing } = this.editor;
    if (id === ALL_CHANNELS && this.usesSimpleCategories && !isChannelEditing) return this.stations.length;
    if (!id.startsWith(SIMPLE_GROUP_PREFIX) || isChannelEditing) {
      return channelStore.getGroupCount(id, this.currentPlaylist || undefined);
    }
    return this.simpleStationCount(id);
  }

  private simpleStationCount(id: string): number {
    const { stations, currentPlaylist } = this;
    const counts = this.stationCounts.get(stations) ?? new Map<string, number>();
    this.stationCounts.set(stations, counts);
    let count = counts.get(id);
    if (count === undefined) {
      const channels = channelStore.getByGroup(id, currentPlaylist || undefined);
      count = stationCount(
        stations,
        channels.map((channel) => channelStore.indexOf(channel)),
      );
      counts.set(id, count);
    }
    return count;
  }
}

function holdsChannel({ versions }: ChannelVersionGroup, index: number): boolean {
  return versions.some(({ globalIndex }) => globalIndex === index);
}

/** A channel as a row of its own. */
function channelRow(channel: Channel): ChannelVersionGroup {
  const version = { channel, globalIndex: channelStore.indexOf(channel), label: '', groupName: '' };
  return { key: streamKey(channel), displayName: channel.name, versions: [version], primary: version };
}
