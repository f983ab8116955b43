import { CONFIG } from '../../config/config';
import { clamp } from '../clamp';
import { createLogger } from '../log/logger';
import { parentalLock } from '../parental/parental-lock';
import { type Channel, sourceGroupId } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { applyCustomization, displayGroupKey, movedOrder } from './apply-customization';
import {
  type ChannelCustomizationRecord,
  type ChannelOverride,
  type GroupOverride,
  newCustomizationRecord,
} from './customization-record';

export type { ChannelCustomizationRecord, ChannelOverride, GroupOverride } from './customization-record';
export { displayGroupKey };

/** Twice the largest offset of a source: from one end of its range to the other. */
const MAX_OFFSET_DELTA_MINUTES = 2 * CONFIG.EPG.OFFSET_MAX_MINUTES;

const logger = createLogger('ChannelCustom');

/**
 * The viewer's edits of the channel list. They are kept apart from the provider's lists and so outlive every
 * reload. Each edit is stored at once; whoever edits asks the channel store afterwards to apply them.
 */
export class ChannelCustomization {
  private loaded: ChannelCustomizationRecord | null = null;
  private groupPositions: Map<string, number> | null = null;

  get record(): ChannelCustomizationRecord {
    this.loaded ??= this.readStored();
    return this.loaded;
  }

  persist(): void {
    StorageService.setChannelCustomization(this.record);
  }

  /** After the stored edits were changed elsewhere. */
  reread(): void {
    this.loaded = null;
    this.groupPositions = null;
  }

  /** Drops every edit but the parental locks. */
  reset(): void {
    const locked = this.lockedGroupKeys();
    this.loaded = newCustomizationRecord();
    this.groupPositions = null;
    StorageService.clearChannelCustomization();
    if (locked.length) this.setGroupsLocked(locked, true);
    logger.info('Customization reset');
  }

  // Channels, by stream key

  overrideFor(key: string): ChannelOverride | null {
    return this.record.overrides[key] ?? null;
  }

  isHidden(key: string): boolean {
    return this.overrideFor(key)?.hidden === true;
  }

  /** Hidden itself or with its group. */
  isChannelHidden(channel: Channel): boolean {
    return this.isHidden(streamKey(channel)) || this.isGroupHidden(displayGroupKey(channel));
  }

  /** Returns the new state. */
  toggleHidden(key: string): boolean {
    const hidden = !this.isHidden(key);
    this.editChannel(key, { hidden });
    return hidden;
  }

  /** An empty name brings the provider's back. */
  rename(key: string, name: string): void {
    this.editChannel(key, { name: name.trim() || undefined });
  }

  /** An empty group brings the channel back to the provider's. */
  setGroup(key: string, group: string): void {
    const groupKey = group.trim();
    if (key && groupKey) this.includeCustomGroup(groupKey);
    this.editChannel(key, { group: groupKey || undefined });
  }

  setEpgChannel(key: string, guideChannelId: string): void {
    const id = guideChannelId.trim() || undefined;
    const changed = key !== '' && this.overrideFor(key)?.epgChannelId !== id;
    this.editChannel(key, { epgChannelId: id });
    if (changed)
      logger.info(`EPG mapping ${id ? 'set' : 'cleared'}`, `event=epg.mapping.${id ? 'set' : 'cleared'}`);
  }

  setEpgOffsetDelta(key: string, minutes: number | null): void {
    const whole = Number.isFinite(minutes) ? Math.round(minutes ?? 0) : 0;
    const delta = clamp(whole, -MAX_OFFSET_DELTA_MINUTES, MAX_OFFSET_DELTA_MINUTES);
    this.editChannel(key, { epgOffsetDeltaMinutes: delta || undefined });
  }

  /**
   * @param groupId the group inside which the viewer moved the channel, which from then on keeps this order
   * @param all also the channels that the parental lock keeps out of `keys`, in the provider's order
   */
  moveChannel(
    keys: readonly string[],
    key: string,
    target: string,
    after: boolean,
    groupId = '',
    all: readonly string[] = [],
  ): void {
    if (!key) return;
    const { record } = this;
    record.order = movedOrder(record.order, all, keys, key, target, after);
    if (groupId && keys.includes(target) && !this.isArranged(groupId)) {
      record.arrangedGroups = [...(record.arrangedGroups ?? []), groupId];
    }
    this.persist();
  }

  /** The keys of the channels the viewer moved to another group, or null when there are none. */
  regroupedKeys(): Set<string> | null {
    const keys = Object.entries(this.record.overrides).filter(([, override]) => override.group);
    return keys.length ? new Set(keys.map(([key]) => key)) : null;
  }

  /** Every guide channel that the viewer mapped a channel to. */
  epgChannelIds(): string[] {
    return Object.values(this.record.overrides).flatMap(({ epgChannelId }) => epgChannelId || []);
  }

  // Groups, by group key

  isGroupHidden(key: string): boolean {
    return this.record.groupOverrides[key]?.hidden === true;
  }

  isGroupLocked(key: string): boolean {
    return this.record.groupOverrides[key]?.locked === true;
  }

  lockedGroupKeys(): string[] {
    return Object.keys(this.record.groupOverrides).filter((key) => this.isGroupLocked(key));
  }

  groupLabel(key: string): string {
    return this.record.groupOverrides[key]?.name || key;
  }

  get customGroups(): string[] {
    return [...this.record.customGroups];
  }

  /** Returns the new state. */
  toggleGroupHidden(key: string): boolean {
    const hidden = !this.isGroupHidden(key);
    this.editGroups([key], { hidden });
    return hidden;
  }

  setGroupsHidden(keys: readonly string[], hidden: boolean): void {
    this.editGroups(keys, { hidden });
  }

  setGroupsLocked(keys: readonly string[], locked: boolean): void {
    this.editGroups(keys, { locked });
  }

  renameGroup(key: string, name: string): void {
    const label = name.trim();
    // What was moved by hand inside the group stays where it is.
    const arranged = this.record.arrangedGroups ?? [];
    const position = arranged.indexOf(sourceGroupId(this.groupLabel(key)));
    if (position >= 0) arranged[position] = sourceGroupId(label || key);
    this.editGroups([key], { name: label && label !== key ? label : undefined });
  }

  addCustomGroup(name: string): void {
    if (this.includeCustomGroup(name.trim())) this.persist();
  }

  /** @param all also the groups that are locked, in the provider's order */
  moveGroup(
    keys: readonly string[],
    key: string,
    target: string,
    after: boolean,
    all: readonly string[] = [],
  ): void {
    const { record } = this;
    record.groupOrder = movedOrder(record.groupOrder, all, keys, key, target, after);
    this.groupPositions = null;
    this.persist();
  }

  /** Every group that an edit names, by the provider's name. */
  editedGroups(): Set<string> {
    const { overrides, groupOverrides, groupOrder } = this.record;
    const chosen = Object.values(overrides).flatMap(({ group }) => group ?? []);
    return new Set([...Object.keys(groupOverrides), ...groupOrder, ...chosen]);
  }

  /** The provider gave groups other names. */
  followRenamedGroups(renamed: ReadonlyMap<string, string>): void {
    const { record } = this;
    const nameOf = (group: string) => renamed.get(group) ?? group;
    const ids = new Map(Array.from(renamed, ([from, to]) => [sourceGroupId(from), sourceGroupId(to)]));
    const groupOverrides = Object.entries(record.groupOverrides);
    for (const group of renamed.keys()) delete record.groupOverrides[group];
    for (const [group, override] of groupOverrides) {
      const name = nameOf(group);
      record.groupOverrides[name] = { ...record.groupOverrides[name], ...override };
    }
    for (const override of Object.values(record.overrides)) {
      if (override.group) override.group = nameOf(override.group);
    }
    record.groupOrder = record.groupOrder.map(nameOf);
    record.customGroups = record.customGroups.map(nameOf);
    record.arrangedGroups &&= record.arrangedGroups.map((id) => ids.get(id) ?? id);
    this.groupPositions = null;
    this.persist();
  }

  /** Where a group stands: groups the viewer ordered come first, the others by their given position. */
  groupRank(key: string, position: number): number {
    this.groupPositions ??= new Map(this.record.groupOrder.map((group, rank) => [group, rank]));
    return this.groupPositions.get(key) ?? this.record.groupOrder.length + position;
  }

  sortGroupKeys(keys: readonly string[]): string[] {
    return keys
      .map((key, position) => ({ key, rank: this.groupRank(key, position) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ key }) => key);
  }

  /** The viewer moved channels by hand inside this group. */
  isArranged(groupId: string): boolean {
    return this.record.arrangedGroups?.includes(groupId) ?? false;
  }

  get hasArranged(): boolean {
    return (this.record.arrangedGroups?.length ?? 0) > 0;
  }

  // The list

  /** Something would come to light if hidden channels were shown. */
  get hasHidden(): boolean {
    const { overrides, groupOverrides } = this.record;
    return (
      Object.values(overrides).some(({ hidden }) => hidden) ||
      Object.values(groupOverrides).some(({ hidden }) => hidden) ||
      (parentalLock.active && this.lockedGroupKeys().length > 0)
    );
  }

  /**
   * The channels to show, with the viewer's names, groups and order. Made in turns, as lists are long; after an edit
   * meanwhile it has to be made again.
   */
  applyTo(channels: readonly Channel[], includeHidden = false): Generator<void, Channel[]> {
    const { active, hidesAdult } = parentalLock;
    return applyCustomization(channels, this.record, { active, hidesAdult }, includeHidden);
  }

  private readStored(): ChannelCustomizationRecord {
    const stored = StorageService.getChannelCustomization();
    const fresh = newCustomizationRecord();
    if (!stored) return fresh;
    return {
      ...fresh,
      ...stored,
      overrides: Object.assign(fresh.overrides, stored.overrides),
      groupOverrides: Object.assign(fresh.groupOverrides, stored.groupOverrides),
    };
  }

  private editChannel(key: string, edit: ChannelOverride): void {
    if (!key) return;
    applyEdit(this.record.overrides, key, edit);
    this.persist();
  }

  private editGroups(keys: readonly string[], edit: GroupOverride): void {
    for (const key of keys) if (key) applyEdit(this.record.groupOverrides, key, edit);
    this.persist();
  }

  /** Returns whether the group is new. */
  private includeCustomGroup(key: string): boolean {
    const { customGroups } = this.record;
    if (!key || customGroups.includes(key)) return false;
    customGroups.push(key);
    return true;
  }
}

/** Keeps only fields that say something, and only overrides that have any. */
function applyEdit<T extends ChannelOverride | GroupOverride>(
  overrides: Record<string, T>,
  key: string,
  edit: T,
): void {
  const override = { ...overrides[key], ...edit };
  for (const field of Object.keys(override) as (keyof T)[]) if (!override[field]) delete override[field];
  if (Object.keys(override).length) overrides[key] = override;
  else delete overrides[key];
}

export const channelCustomization = new ChannelCustomization();
