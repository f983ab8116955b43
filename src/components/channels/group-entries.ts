/** The groups that the viewer can choose from: the built-in ones, then the providers' or the simplified categories. */

import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { homeCountry } from '../../services/channels/countries';
import { groupDisplayName, regionLabel } from '../../services/channels/group-label';
import { eventsParentId, type SimpleCategory } from '../../services/channels/simple-categories';
import {
  ALL_CHANNELS,
  FAVORITES,
  RECENTLY_WATCHED,
  SIMPLE_GROUP_PREFIX,
  sourceGroupId,
} from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';

/** The switch between simple and provider categories. It stands among the groups but is none. */
export const VIEW_TOGGLE_ID = 'view-toggle';

export interface GroupEntry {
  id: string;
  label: string;
  builtin?: 'all' | 'favorites' | 'recently-watched';
  /** Only for simple categories: how deep the entry lies in their tree. */
  depth?: 0 | 1 | 2;
  expandable?: boolean;
  expanded?: boolean;
  /** A folder of events, or in one. */
  events?: boolean;
}

/** The entries above the categories. */
export function builtinEntries(withToggle: boolean): GroupEntry[] {
  const entries: GroupEntry[] = [
    { id: ALL_CHANNELS, label: translate('common.all'), builtin: 'all' },
    { id: FAVORITES, label: translate('channel.favorites'), builtin: 'favorites' },
    { id: RECENTLY_WATCHED, label: translate('channel.recentlyWatched'), builtin: 'recently-watched' },
  ];
  if (withToggle) entries.push({ id: VIEW_TOGGLE_ID, label: translate('live.simpleCategories') });
  return entries;
}

export function providerGroupEntries(groups: readonly string[]): GroupEntry[] {
  return groups.map((group) => ({ id: sourceGroupId(group), label: groupDisplayName(group) }));
}

/** For lists in which nothing unfolds: the providers' groups, or the regions with all that stands directly in them. */
export function flatCategoryEntries(source?: string): GroupEntry[] {
  if (StorageService.getLiveCategoryView() !== 'simple') {
    return providerGroupEntries(channelStore.getGroupsForPlaylist(source));
  }
  return channelStore
    .getSimpleCategories(source, homeCountry())
    .filter(({ depth }) => depth < 2)
    .map((category) => ({ id: category.id, label: regionLabel(category), depth: category.depth }));
}

/** The part of the category tree that is unfolded. */
export function simpleGroupEntries(
  categories: readonly SimpleCategory[],
  expandedIds: ReadonlySet<string>,
): GroupEntry[] {
  return categories.flatMap((category, position) => {
    const { id, depth, region } = category;
    if (depth >= 1 && !expandedIds.has(SIMPLE_GROUP_PREFIX + region)) return [];
    if (depth === 2 && !expandedIds.has(eventsParentId(id))) return [];
    const expandable = (categories[position + 1]?.depth ?? 0) > depth;
    return {
      id,
      label: regionLabel(category),
      depth,
      expandable,
      expanded: expandable && expandedIds.has(id),
      events: eventsParentId(id) !== '',
    };
  });
}

/** The folders that hold a simple category, outermost first; they stay open while it is shown. */
export function foldersAround(groupId: string): string[] {
  const region = /^simple:[^/~]+/.exec(groupId)?.[0];
  if (!region || region === groupId) return [];
  const events = eventsParentId(groupId);
  return events && events !== groupId ? [region, events] : [region];
}
