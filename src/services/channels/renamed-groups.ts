/** Providers rename their groups: what the viewer hid, locked, named or arranged goes over to the new name. */

import { type Channel, providerGroup } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';

/**
 * A group has another name when it is gone, and most of its channels are most of a new one.
 * @param wanted the groups that the viewer edited
 */
export function* findRenamedGroups(
  former: readonly Channel[],
  channels: readonly Channel[],
  wanted: ReadonlySet<string>,
): Generator<void, Map<string, string>> {
  const renamed = new Map<string, string>();
  if (!former.length || !wanted.size) return renamed;
  const sizes = yield* groupSizes(channels);
  const formerSizes = yield* groupSizes(former);
  const gone = new Set([...wanted].filter((group) => formerSizes.has(group) && !sizes.has(group)));
  if (!gone.size) return renamed;

  const formerGroups = new Map<string, string>();
  yield* eachInTurns(former, (channel) => {
    const group = providerGroup(channel);
    if (gone.has(group)) formerGroups.set(streamKey(channel), group);
  });
  const moves = new Map<string, { from: string; to: string; count: number }>();
  yield* eachInTurns(channels, (channel) => {
    const from = formerGroups.get(streamKey(channel));
    const to = providerGroup(channel);
    if (from === undefined || formerSizes.has(to)) return;
    const key = JSON.stringify([from, to]);
    moves.set(key, { from, to, count: (moves.get(key)?.count ?? 0) + 1 });
  });
  for (const { from, to, count } of moves.values()) {
    if (count * 2 > formerSizes.get(from)! && count * 2 > sizes.get(to)!) renamed.set(from, to);
  }
  return renamed;
}

function* groupSizes(channels: readonly Channel[]): Generator<void, Map<string, number>> {
  const sizes = new Map<string, number>();
  yield* eachInTurns(channels, (channel) => {
    const group = providerGroup(channel);
    sizes.set(group, (sizes.get(group) ?? 0) + 1);
  });
  return sizes;
}
