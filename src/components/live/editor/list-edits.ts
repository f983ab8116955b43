/** The viewer's edits of channels and groups. Each is stored at once; all but hiding show everywhere at once, too. */

import { channelCustomization, displayGroupKey } from '../../../services/channels/channel-customization';
import { channelStore } from '../../../services/channels/channel-store';
import { groupDisplayName } from '../../../services/channels/group-label';
import { streamKey } from '../../../services/sources/stream-keys';
import type { LiveScope } from '../../../services/stations/channel-selection';
import type { EditTarget } from './edit-target';

/** Every group that a channel can be in, in display order. */
export function editGroupKeys(): string[] {
  return channelStore.groups.map((name) => channelStore.getGroupKeyForDisplay(name));
}

export function groupTitle(key: string): string {
  return groupDisplayName(channelCustomization.groupLabel(key));
}

/** @param except the key of a group that may have the name */
export function groupNameExists(name: string, except?: string): boolean {
  const wanted = comparable(name);
  return (
    wanted !== '' && editGroupKeys().some((key) => key !== except && comparable(groupTitle(key)) === wanted)
  );
}

/** What a step up or down in the shown list leads to; nothing at its ends. */
export function neighbourOf({ kind, key }: EditTarget, step: 1 | -1, scope: LiveScope): string | undefined {
  const keys =
    kind === 'channel'
      ? channelStore.getByGroup(scope.group, scope.playlist).map(streamKey)
      : channelStore
          .getGroupsForPlaylist(scope.playlist)
          .map((name) => channelStore.getGroupKeyForDisplay(name));
  const position = keys.indexOf(key);
  return position < 0 ? undefined : keys[position + step];
}

/** Puts a channel or a group right before or after another one. */
export function moveBeside(
  { kind, key }: EditTarget,
  other: string,
  after: boolean,
  { group }: LiveScope,
): void {
  if (kind === 'channel') {
    channelStore.moveChannel(key, other, after, group);
    return;
  }
  const all = new Set(channelStore.allChannels.map(displayGroupKey));
  channelCustomization.moveGroup(editGroupKeys(), key, other, after, [...all]);
  channelStore.applyCustomization();
}

/** An empty name brings the provider's back. */
export function rename({ kind, key }: EditTarget, name: string): void {
  if (kind === 'channel') channelCustomization.rename(key, name);
  else channelCustomization.renameGroup(key, name);
  channelStore.applyCustomization();
}

/** @param group a group key, a new name, or '' for the provider's group */
export function moveToGroup(channelKey: string, group: string): void {
  channelCustomization.setGroup(channelKey, group);
  channelStore.applyCustomization();
}

/** A category is hidden when all its groups are. */
export function isHidden({ kind, key }: EditTarget, source: string): boolean {
  if (kind === 'channel') return channelCustomization.isHidden(key);
  if (kind === 'group') return channelCustomization.isGroupHidden(key);
  const groups = memberKeys(key, source);
  return groups.length > 0 && groups.every((group) => channelCustomization.isGroupHidden(group));
}

/** What is hidden stays in the list until the editing ends. */
export function toggleHidden(target: EditTarget, source: string): void {
  const { kind, key } = target;
  if (kind === 'channel') channelCustomization.toggleHidden(key);
  else if (kind === 'group') channelCustomization.toggleGroupHidden(key);
  else channelCustomization.setGroupsHidden(memberKeys(key, source), !isHidden(target, source));
}

function memberKeys(categoryId: string, source: string): string[] {
  const names = channelStore.simpleCategoryMembers(categoryId, source);
  return names.map((name) => channelStore.getGroupKeyForDisplay(name));
}

function comparable(name: string): string {
  return name.trim().toLowerCase();
}
