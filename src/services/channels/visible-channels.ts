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
import { runGeneratorSync } from '../timing/page-turns';
import { ChannelIndexes, type GroupEdits } from './channel-indexes';
import { buildSimpleCategories, type SimpleCategory } from './simple-categories';

/**
 * Edits that change nothing: a group is labelled with its own key and ranked by the position it
 * already has.
 */
const NO_EDITS: GroupEdits = {
  customGroups: [],
  groupLabel: (key) => key,
  groupRank: (_key, position) => position,
};

export class VisibleChannels {
  readonly simple: SimpleGroups;
  /**
   * Built by the first search and kept. It needs no clearing, because a changed list comes as a
   * new object with its own index.
   */
  private channelSearchIndex: FieldDocument<Channel>[] | null = null;

  /**
   * Private, so that an instance comes only from `empty`, `build` or `withMoved`, each of which
   * brings finished indexes.
   */
  private constructor(readonly indexes: ChannelIndexes) {
    this.simple = new SimpleGroups(indexes);
  }

  /** Without channels there are no groups either, not even the viewer's own. */
  static empty(): VisibleChannels {
    // Runs the generator to its end in one go, which suits an empty list: callers get the object
    // at once instead of a generator.
    return runGeneratorSync(VisibleChannels.build([], NO_EDITS));
  }

  /** As `ChannelIndexes.build`. */
  static *build(
    channels: readonly Channel[],
    edits: GroupEdits,
    provided = channels,
  ): Generator<void, VisibleChannels> {
    // `yield*` hands the pauses of the index building on to whoever drives this generator, then
    // takes the finished indexes as its value.
    return new VisibleChannels(yield* ChannelIndexes.build(channels, edits, provided));
  }

  /** As `ChannelIndexes.withMoved`. */
  withMoved(key: string, other: string, after: boolean): VisibleChannels | null {
    const indexes = this.indexes.withMoved(key, other, after);
    // A null from the indexes is passed on. Otherwise the new object starts with empty caches, so
    // nothing worked out for the former order is carried over.
    return indexes && new VisibleChannels(indexes);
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
    // The id goes on with its prefix, because it is compared whole with the ids of the categories.
    if (groupId.startsWith(SIMPLE_GROUP_PREFIX)) return this.simple.channelsIn(groupId, playlistId);
    // For the recently watched group this gives the same channels in the same order as for all
    // channels; nothing here looks at what was watched.
    if (groupId === ALL_CHANNELS || groupId === RECENTLY_WATCHED) return this.indexes.channelsOf(playlistId);
    // The favourites are asked for only in this branch, so other groups don't pay for reading
    // them.
    if (groupId === FAVORITES) return this.withKeys(favorites(), playlistId);
    // What is left is taken for a source group: the prefix is cut off by its length, without a
    // check that it is there.
    return this.indexes.inGroup(groupId.slice(SOURCE_GROUP_PREFIX.length), playlistId);
  }

  search(query: string, limit: number, playlistId?: string): SearchHits<Channel> {
    // A blank query returns before the index is built.
    if (!query.trim()) return { items: [], hasMore: false };
    this.channelSearchIndex ??= buildFieldDocuments(this.channels, channelSearchFields);
    // One index serves all playlists and is narrowed for each search, before the limit is applied,
    // so channels of other playlists don't use up places.
    const documents = playlistId
      ? this.channelSearchIndex.filter(({ item }) => item.playlistIds.includes(playlistId))
      : this.channelSearchIndex;
    return searchFieldIndex(documents, query, limit);
  }

  /**
   * Gives the channels in list order, whatever the order of the keys. Positions 7, -1 and 2 are
   * sorted to -1, 2, 7; no channel stands at -1, so `flatMap` drops it and the channels at 2 and 7
   * remain.
   */
  private withKeys(keys: readonly string[], playlistId?: string): Channel[] {
    return keys
      .map((key) => this.indexes.findStreamKey(key))
      .sort((a, b) => a - b)
      .flatMap((position) => this.channels[position] ?? [])
      .filter((channel) => !playlistId || channel.playlistIds.includes(playlistId));
  }
}

/** The simple categories and the channels in them. Everything is worked out once. */
class SimpleGroups {
  /**
   * Never cleared: these maps are valid as long as the indexes, and new indexes come with a new
   * instance.
   */
  private readonly categories = new Map<string, readonly SimpleCategory[]>();
  private readonly channels = new Map<string, readonly Channel[]>();

  constructor(private readonly indexes: ChannelIndexes) {}

  categoriesOf(playlistId = '', homeRegion = ''): readonly SimpleCategory[] {
    const key = `${playlistId}|${homeRegion}`;
    let categories = this.categories.get(key);
    if (!categories) {
      categories = buildSimpleCategories(this.indexes.groupsOf(playlistId), homeRegion);
      this.categories.set(key, categories);
    }
    return categories;
  }

  /** Shown group names inside a category. */
  members(categoryId: string, playlistId = ''): readonly string[] {
    // Looks among the categories built without a home region, whatever region other callers of
    // `categoriesOf` pass.
    return this.categoriesOf(playlistId).find(({ id }) => id === categoryId)?.members ?? [];
  }

  /** In list order. */
  channelsIn(categoryId: string, playlistId = ''): readonly Channel[] {
    const key = `${playlistId}|${categoryId}`;
    let channels = this.channels.get(key);
    if (!channels) {
      channels = this.join(this.members(categoryId, playlistId), playlistId);
      this.channels.set(key, channels);
    }
    return channels;
  }

  private join(groups: readonly string[], playlistId: string): readonly Channel[] {
    // One list for each group name. No names give no lists, and the join is then empty.
    const lists = groups.map((group) => this.indexes.inGroup(group, playlistId));
    if (lists.length === 1) return lists[0]!;
    // Joined lists stand group after group, so they are sorted by each channel's position. The
    // position is looked up once per channel, not in every comparison.
    return lists
      .flat()
      .map((channel) => ({ channel, index: this.indexes.indexOf(channel) }))
      .sort((a, b) => a.index - b.index)
      .map(({ channel }) => channel);
  }
}
