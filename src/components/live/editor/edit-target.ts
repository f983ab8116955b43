/** What an edit applies to, and how it stands in the live list. */

import { channelCustomization } from '../../../services/channels/channel-customization';
import { channelStore } from '../../../services/channels/channel-store';
import {
  type Channel,
  SIMPLE_GROUP_PREFIX,
  SOURCE_GROUP_PREFIX,
  sourceGroupId,
} from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';

export interface EditTarget {
  /** "group" is one of a provider or of the viewer, "simple" a category made of such groups. */
  readonly kind: 'channel' | 'group' | 'simple';
  /** The stream key, the group key under which edits are filed, or the category's id. */
  readonly key: string;
}

/** Null for what can't be edited: tabs, buttons, the groups that are always there. */
export function editTargetForElement(element: HTMLElement | null): EditTarget | null {
  const { recentIndex, channelIndex, group } = element?.dataset ?? {};
  if (recentIndex !== undefined) return null;
  if (channelIndex !== undefined) {
    const channel = channelStore.getByIndex(Number(channelIndex));
    return channel && { kind: 'channel', key: streamKey(channel) };
  }
  return group === undefined ? null : editTargetForGroup(group);
}

export function editTargetForGroup(id: string): EditTarget | null {
  if (id.startsWith(SOURCE_GROUP_PREFIX)) {
    const name = id.slice(SOURCE_GROUP_PREFIX.length);
    return { kind: 'group', key: channelStore.getGroupKeyForDisplay(name) };
  }
  return id.startsWith(SIMPLE_GROUP_PREFIX) ? { kind: 'simple', key: id } : null;
}

/** @param key its stream key */
export function channelOf(key: string): Channel | null {
  return channelStore.getByIndex(channelStore.indexOfKey(key));
}

export function isSameTarget(a: EditTarget | null, b: EditTarget | null): boolean {
  return a !== null && a.kind === b?.kind && a.key === b.key;
}

/** False after a reload that no longer brings it. */
export function isListed({ kind, key }: EditTarget): boolean {
  if (kind === 'channel') return channelStore.indexOfKey(key) >= 0;
  return kind === 'simple' || channelStore.groups.includes(channelCustomization.groupLabel(key));
}

/** The group id under which the live list shows a group, by its group key. */
export function shownGroupId(key: string): string {
  return sourceGroupId(channelCustomization.groupLabel(key));
}

/** Names the target's row to the next drawing of the list, wherever it stands then. */
export function refocusKey({ kind, key }: EditTarget): string {
  if (kind === 'channel') return `ch:${channelStore.indexOfKey(key)}`;
  return `g:${kind === 'group' ? shownGroupId(key) : key}`;
}
