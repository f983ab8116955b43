/** The simple categories of one channel list, and the channels in them. */
import type { Channel } from '../playlist/channel';
import type { ChannelIndexes } from './channel-indexes';
import { buildSimpleCategories, type SimpleCategory } from './simple-categories';

/** Lives as long as the indexes it reads; everything is worked out once. */
export class SimpleGroups {
  /**
   * Keyed by playlist and home region, because the region goes into the building of the
   * categories. An id left out counts as ''.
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
    // Asks without a home region, so an id is looked up among the categories built for ''. An
    // unknown id gives an empty list.
    return this.categoriesOf(playlistId).find(({ id }) => id === categoryId)?.members ?? [];
  }

  /** In list order. */
  channelsIn(categoryId: string, playlistId = ''): readonly Channel[] {
    const key = `${playlistId}|${categoryId}`;
    let channels = this.channels.get(key);
    // Only a missing entry is worked out: an empty array is truthy, so a category without channels
    // is remembered too.
    if (!channels) {
      channels = this.join(this.members(categoryId, playlistId), playlistId);
      this.channels.set(key, channels);
    }
    return channels;
  }

  private join(groups: readonly string[], playlistId: string): readonly Channel[] {
    const lists = groups.map((group) => this.indexes.inGroup(group, playlistId));
    // The list of a single group is handed on as it is, neither copied nor sorted.
    if (lists.length === 1) return lists[0]!;
    // Lists of several groups are put back into list order by position: positions 2, 9 and 5
    // become 2, 5, 9.
    return lists
      .flat()
      .map((channel) => ({ channel, index: this.indexes.indexOf(channel) }))
      .sort((a, b) => a.index - b.index)
      .map(({ channel }) => channel);
  }
}
