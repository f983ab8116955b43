/** The visible channels with every way to look them up. One object for each state of the list. */
import {
  ALL_CHANNELS,
  type Channel,
  FAVORITES,
  RECENTLY_WATCHED,
  SIMPLE_GROUP_PREFIX,
  SOURCE_GROUP_PREFIX,
} from '../playlist/channel';
import {
  buildFieldDocuments,
  channelSearchFields,
  type FieldDocument,
  type SearchHits,
  searchFieldIndex,
} from '../search/field-search';
import { runGeneratorSync } from '../timing/input-yield';
import { ChannelIndexes, type GroupEdits } from './channel-indexes';
import { SimpleGroups } from './simple-groups';

/**
 * `ChannelIndexes.build` lists the viewer's own groups even when no channel is in them, so the
 * empty list is built with these edits, which name none.
 */
const NO_EDITS: GroupEdits = {
  customGroups: [],
  groupLabel: (key) => key,
  groupRank: (_key, position) => position,
};

export class ChannelList {
  readonly simple: SimpleGroups;
  /**
   * Made by the first search that isn't blank, then kept for the life of this object, whose
   * channels stay the same.
   */
  private channelSearchIndex: FieldDocument<Channel>[] | null = null;

  private constructor(readonly indexes: ChannelIndexes) {
    this.simple = new SimpleGroups(indexes);
  }

  /** Without channels there are no groups either, not even the viewer's own. */
  static empty(): ChannelList {
    return runGeneratorSync(ChannelList.build([], NO_EDITS));
  }

  static *build(channels: readonly Channel[], edits: GroupEdits): Generator<void, ChannelList> {
    // No separate provider list is handed on, so groups without a rank from the viewer are placed
    // by positions in `channels` itself.
    return new ChannelList(yield* ChannelIndexes.build(channels, edits));
  }

  get channels(): readonly Channel[] {
    return this.indexes.channels;
  }

  /** @param favorites gives the stream keys of the favourites, in any order */
  byGroup(
    groupId: string,
    playlistId: string | undefined,
    favorites: () => readonly string[],
  ): readonly Channel[] {
    if (groupId.startsWith(SIMPLE_GROUP_PREFIX)) return this.simple.channelsIn(groupId, playlistId);
    // Recently watched channels are not picked out or sorted here: that id gives the same list as
    // all channels.
    if (groupId === ALL_CHANNELS || groupId === RECENTLY_WATCHED) return this.indexes.channelsOf(playlistId);
    if (groupId === FAVORITES) return this.withKeys(favorites(), playlistId);
    // Any other id is taken for a source group: the prefix is cut off by length, unchecked, and an
    // unknown group gives an empty list.
    return this.indexes.inGroup(groupId.slice(SOURCE_GROUP_PREFIX.length), playlistId);
  }

  search(query: string, limit: number, playlistId?: string): SearchHits<Channel> {
    if (!query.trim()) return { items: [], hasMore: false };
    // Covers all sources, so that one index serves every `playlistId`; the filter below narrows it
    // for each search.
    this.channelSearchIndex ??= buildFieldDocuments(this.channels, channelSearchFields);
    const documents = playlistId
      ? this.channelSearchIndex.filter(({ item }) => item.playlistIds.includes(playlistId))
      : this.channelSearchIndex;
    return searchFieldIndex(documents, query, limit);
  }

  private withKeys(keys: readonly string[], playlistId?: string): Channel[] {
    // Sorting positions gives list order. A key that isn't listed becomes -1 and drops out at the
    // lookup: 7, -1, 2 sorts to -1, 2, 7 and leaves the channels at 2 and 7.
    return keys
      .map((key) => this.indexes.findStreamKey(key))
      .sort((a, b) => a - b)
      .flatMap((position) => this.channels[position] ?? [])
      .filter((channel) => !playlistId || channel.playlistIds.includes(playlistId));
  }
}
