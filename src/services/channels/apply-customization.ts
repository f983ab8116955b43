/** Puts the viewer's edits and the parental lock onto a channel list. */
import { isAdultName } from '../parental/parental-lock';
import { type Channel, providerGroup } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';
import type { ChannelCustomizationRecord, ChannelOverride } from './customization-record';

/** What the parental lock hides at the moment. */
export interface LockState {
  /** Locked groups are out of sight. */
  active: boolean;
  /** So are groups with adult names. */
  hidesAdult: boolean;
}

/** The key under which the edits of a channel's group are filed. */
export function displayGroupKey(channel: Pick<Channel, 'group' | 'groupKey'>): string {
  return channel.groupKey ?? channel.group;
}

/** The list with a key taken out and put right before or after the target; unchanged without the target. */
export function moveKey(keys: readonly string[], key: string, target: string, after: boolean): string[] {
  const rest = keys.filter((other) => other !== key);
  const at = rest.indexOf(target);
  if (at < 0) return [...keys];
  rest.splice(after ? at + 1 : at, 0, key);
  return rest;
}

/**
 * The order to store after such a move. What isn't listed at the moment, such as the channels of a source that is off,
 * keeps its place behind the neighbour that it had.
 * @param former as stored
 * @param all what there is, in the provider's order, with what the parental lock hides
 */
export function movedOrder(
  former: readonly string[],
  all: readonly string[],
  keys: readonly string[],
  key: string,
  target: string,
  after: boolean,
): string[] {
  const listed = new Set(keys);
  const unlisted = new Map<string, string[]>();
  let neighbour = '';
  for (const other of new Set([...former, ...all])) {
    if (listed.has(other)) {
      if (other !== key) neighbour = other;
    } else {
      const followers = unlisted.get(neighbour);
      if (followers) followers.push(other);
      else unlisted.set(neighbour, [other]);
    }
  }
  const order = moveKey(keys, key, target, after);
  if (!unlisted.size) return order;
  return [...(unlisted.get('') ?? []), ...order.flatMap((other) => [other, ...(unlisted.get(other) ?? [])])];
}

/**
 * The channels to show, in the viewer's order. Writes shown name and group into the given channels, starting
 * from what the provider gave, so that it may run any number of times over the same ones.
 */
export function* applyCustomization(
  channels: readonly Channel[],
  record: ChannelCustomizationRecord,
  lock: LockState,
  includeHidden: boolean,
): Generator<void, Channel[]> {
  const groups = new GroupRules(record, lock, includeHidden);
  const overrides = new Map(Object.entries(record.overrides));
  const ranks = new Map(record.order.map((key, rank) => [key, rank]));
  const ordered: { channel: Channel; rank: number }[] = [];
  const others: Channel[] = [];
  yield* eachInTurns(channels, (channel) => {
    const key = streamKey(channel);
    const override = overrides.get(key);
    const provided = providerGroup(channel);
    const groupKey = override?.group || provided;
    showAs(channel, override, provided, groupKey, groups.label(groupKey));
    if (groups.hides(groupKey) || groups.hidesProvider(provided)) return;
    if (override?.hidden && !includeHidden) return;
    const rank = ranks.get(key);
    if (rank === undefined) others.push(channel);
    else ordered.push({ channel, rank });
  });
  if (!ordered.length) return others;
  ordered.sort((a, b) => a.rank - b.rank);
  return [...ordered.map(({ channel }) => channel), ...others];
}

/** Answers for each group once; a list has many channels but few groups. */
class GroupRules {
  private readonly hidden = new Map<string, boolean>();

  constructor(
    private readonly record: ChannelCustomizationRecord,
    private readonly lock: LockState,
    private readonly includeHidden: boolean,
  ) {}

  label(key: string): string {
    return this.record.groupOverrides[key]?.name || key;
  }

  hides(key: string): boolean {
    let hidden = this.hidden.get(key);
    if (hidden === undefined) {
      const override = this.record.groupOverrides[key];
      hidden =
        (this.lock.active && override?.locked === true) ||
        this.hidesProvider(key) ||
        (!this.includeHidden && override?.hidden === true);
      this.hidden.set(key, hidden);
    }
    return hidden;
  }

  /** A channel moved out of an adult group stays adult. */
  hidesProvider(group: string): boolean {
    return this.lock.hidesAdult && isAdultName(group);
  }
}

function showAs(
  channel: Channel,
  override: ChannelOverride | undefined,
  provided: string,
  groupKey: string,
  label: string,
): void {
  const providerName = channel.sourceName ?? channel.name;
  channel.name = override?.name || providerName;
  channel.group = label;
  setOrRemove(channel, 'sourceName', providerName, channel.name);
  setOrRemove(channel, 'sourceGroup', provided, label);
  setOrRemove(channel, 'groupKey', groupKey, label);
}

/** Absent means "as shown". Deletes only what is there: a needless delete slows the record down for good. */
function setOrRemove(
  channel: Channel,
  field: 'sourceName' | 'sourceGroup' | 'groupKey',
  value: string,
  shown: string,
): void {
  if (value !== shown) channel[field] = value;
  else if (channel[field] !== undefined) delete channel[field];
}
