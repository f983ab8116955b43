/**
 * The channel customisation is stored in parts, so that one edit doesn't rewrite all: the overrides one by one,
 * everything else together.
 */

import {
  type ChannelCustomizationRecord,
  type ChannelOverride,
  type GroupOverride,
  newCustomizationRecord,
} from '../channels/customization-record';
import { asRecord, isRecord, textsOf } from '../json-values';

const META = 'meta';
const CHANNEL = 'channel:';
const GROUP = 'group:';

type OverrideFields = Required<ChannelOverride & GroupOverride>;
const OVERRIDE_TYPES: Readonly<Record<keyof OverrideFields, 'boolean' | 'string' | 'number'>> = {
  hidden: 'boolean',
  locked: 'boolean',
  name: 'string',
  group: 'string',
  epgChannelId: 'string',
  epgOffsetDeltaMinutes: 'number',
};

type Meta = Omit<ChannelCustomizationRecord, 'overrides' | 'groupOverrides'>;

export function splitCustomization(stored: unknown): Map<string, object> {
  if (!isRecord(stored)) return new Map();
  const { overrides, groupOverrides, ...meta } = stored;
  return new Map<string, object>([
    [META, meta],
    ...overridesOf(overrides, CHANNEL),
    ...overridesOf(groupOverrides, GROUP),
  ]);
}

/** Null without the part that holds everything but the overrides. */
export function joinCustomization(parts: ReadonlyMap<string, object>): ChannelCustomizationRecord | null {
  const meta = parts.get(META);
  if (!meta) return null;
  const { order, groupOrder, customGroups, arrangedGroups } = meta as Partial<Meta>;
  const record: ChannelCustomizationRecord = {
    ...newCustomizationRecord(),
    ...meta,
    order: textsOf(order),
    groupOrder: textsOf(groupOrder),
    customGroups: textsOf(customGroups),
    ...(arrangedGroups && { arrangedGroups: textsOf(arrangedGroups) }),
  };
  for (const [key, override] of parts) {
    if (key.startsWith(CHANNEL)) record.overrides[key.slice(CHANNEL.length)] = sound(override);
    else if (key.startsWith(GROUP)) record.groupOverrides[key.slice(GROUP.length)] = sound(override);
  }
  return record;
}

/**
 * Edits made while the database was out of reach began with an empty record: they add to what was arranged
 * before, but don't undo it.
 */
export function mergeCustomization(
  before: ReadonlyMap<string, object>,
  edits: ReadonlyMap<string, object>,
): Map<string, object> {
  const merged = new Map([...before, ...edits]);
  const [old, recent] = [before.get(META), edits.get(META)] as (Meta | undefined)[];
  if (old && recent) {
    merged.set(META, {
      ...recent,
      order: recent.order?.length ? recent.order : textsOf(old.order),
      groupOrder: recent.groupOrder?.length ? recent.groupOrder : textsOf(old.groupOrder),
      customGroups: union(old.customGroups, recent.customGroups),
      arrangedGroups: union(old.arrangedGroups, recent.arrangedGroups),
    });
  }
  return merged;
}

function union(first: unknown, second: unknown): string[] {
  return [...new Set([...textsOf(first), ...textsOf(second)])];
}

/** Without the fields that are of another type than they should be. */
function sound(override: object): ChannelOverride & GroupOverride {
  const entries = Object.entries(override);
  const isSound = ([name, value]: [string, unknown]): boolean =>
    !Object.hasOwn(OVERRIDE_TYPES, name) || typeof value === OVERRIDE_TYPES[name as keyof OverrideFields];
  return entries.every(isSound) ? override : Object.fromEntries(entries.filter(isSound));
}

function overridesOf(stored: unknown, prefix: string): [string, object][] {
  return Object.entries(asRecord(stored))
    .filter((entry): entry is [string, object] => isRecord(entry[1]))
    .map(([key, override]) => [prefix + key, override]);
}
