/**
 * The channel customisation is stored in parts, so that one edit doesn't rewrite all: the overrides one by one,
 * everything else together.
 */

import { type ChannelCustomizationRecord, newCustomizationRecord } from '../channels/customization-record';
import { asRecord, isRecord } from './settings/stored-values';

const META = 'meta';
const CHANNEL = 'channel:';
const GROUP = 'group:';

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
  const record: ChannelCustomizationRecord = { ...newCustomizationRecord(), ...(meta as Meta) };
  for (const [key, override] of parts) {
    if (key.startsWith(CHANNEL)) record.overrides[key.slice(CHANNEL.length)] = override;
    else if (key.startsWith(GROUP)) record.groupOverrides[key.slice(GROUP.length)] = override;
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
      order: recent.order?.length ? recent.order : (old.order ?? []),
      groupOrder: recent.groupOrder?.length ? recent.groupOrder : (old.groupOrder ?? []),
      customGroups: union(old.customGroups, recent.customGroups),
      arrangedGroups: union(old.arrangedGroups, recent.arrangedGroups),
    });
  }
  return merged;
}

function union(first: readonly string[] = [], second: readonly string[] = []): string[] {
  return [...new Set([...first, ...second])];
}

function overridesOf(stored: unknown, prefix: string): [string, object][] {
  return Object.entries(asRecord(stored))
    .filter((entry): entry is [string, object] => isRecord(entry[1]))
    .map(([key, override]) => [prefix + key, override]);
}
