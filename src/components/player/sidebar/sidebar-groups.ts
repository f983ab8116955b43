/** The sidebar's group pane: what it lists, and how it looks. */

import { currentLocale, translate } from '../../../i18n/translate';
import { channelStore } from '../../../services/channels/channel-store';
import { groupIconMarkup } from '../../../services/channels/group-icons';
import { recentlyWatched } from '../../../services/channels/recently-watched';
import { Memo } from '../../../services/memo';
import { RECENTLY_WATCHED } from '../../../services/playlist/channel';
import { countInGroup } from '../../../services/stations/category-stations';
import { StorageService } from '../../../services/storage/storage-service';
import { builtinEntries, flatCategoryEntries } from '../../channels/group-entries';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { DrawItem, LongList } from '../../toolkit/long-list';

export interface SidebarGroup {
  id: string;
  label: string;
  count: number;
  builtin?: 'all' | 'favorites' | 'recently-watched';
  /** A category inside the one above it. */
  nested: boolean;
}

/** The groups of a source, or of all with ''. Kept until something they are made from changes. */
export class SidebarGroups {
  private memo = new Memo<readonly SidebarGroup[]>();

  of(playlistId: string): readonly SidebarGroup[] {
    const { channels, groupsRevision } = channelStore;
    const view = StorageService.getLiveCategoryView();
    return this.memo.get([channels, groupsRevision, playlistId, currentLocale(), view], () =>
      listGroups(playlistId || undefined),
    );
  }

  /** Favourites and what was watched last change without the list. */
  forget(): void {
    this.memo = new Memo();
  }
}

/** The entry that needs the most room; the pane is as wide as it. */
function widestGroup(groups: readonly SidebarGroup[]): SidebarGroup | undefined {
  let widest: SidebarGroup | undefined;
  let most = -1;
  for (const group of groups) {
    const score = widthScore(group);
    if (score > most) {
      widest = group;
      most = score;
    }
  }
  return widest;
}

function listGroups(playlistId: string | undefined): SidebarGroup[] {
  const entries = [...builtinEntries(false), ...flatCategoryEntries(playlistId)];
  return entries.map(({ id, label, builtin, depth }) => ({
    id,
    label,
    builtin,
    nested: depth === 1,
    count:
      id === RECENTLY_WATCHED ? recentlyWatched.getItems(playlistId).length : countInGroup(id, playlistId),
  }));
}

/** Chinese and the like take about two letters' room for each sign. */
function widthScore({ label, count }: SidebarGroup): number {
  let score = String(count).length;
  for (const char of label) score += char.codePointAt(0)! > 255 ? 2 : 1;
  return score;
}

// How it looks

export function groupPane(groups: readonly SidebarGroup[], list: LongList): SafeMarkup {
  const widest = widestGroup(groups);
  return html`<div class="sidebar-group is-widest" aria-hidden="true">${widest && groupContent(widest)}</div>
    <h2 class="panel-title">${translate('common.groups')}</h2>
    <div class="sidebar-rows">${list.markup()}</div>`;
}

export function drawGroup(groups: readonly SidebarGroup[], selected: string): DrawItem {
  return (position, place) => {
    const group = groups[position]!;
    const marks = `${group.id === selected ? 'selected' : ''} ${group.nested ? 'is-nested' : ''}`;
    return html`<div class="sidebar-group ${marks}" data-key="${groupKey(group)}" data-focusable
      data-group-id="${group.id}" ${place}>${groupContent(group)}</div>`;
  };
}

function groupContent({ label, builtin, count }: SidebarGroup): SafeMarkup {
  return html`<span class="sidebar-group-icon">${raw(groupIconMarkup(label, builtin))}</span>
    <span class="sidebar-group-label" dir="auto">${label}</span><span class="sidebar-count">${count}</span>`;
}

export function groupKey({ id }: SidebarGroup): string {
  return `group:${id}`;
}
