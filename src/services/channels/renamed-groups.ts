/** Providers rename their groups: what the viewer hid, locked, named or arranged goes over to the new name. */

import { type Channel, groupSizes, providerGroup } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';
import { providerName } from './renumbered-channels';

/**
 * A group has another name when it is gone, and most of its channels are most of a new one. They are known by their
 * addresses and names, or by one of these when the other is new as well.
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

  const names = new Set<string>();
  yield* eachInTurns(channels, (channel) => names.add(providerName(channel)));
  const others = former.filter((channel) => !names.has(providerName(channel)));
  // An address alone tells nothing where others have it now: only of channels whose names are gone.
  for (const [known, identityOf] of [
    [former, keyAndName],
    [former, nameInSource],
    [others, streamKey],
  ] as const) {
    const formerGroups = new Map<string, string>();
    const namesakes = new Set<string>();
    yield* eachInTurns(gone.size ? known : [], (channel) => {
      const group = providerGroup(channel);
      if (!gone.has(group)) return;
      const id = identityOf(channel);
      if ((formerGroups.get(id) ?? group) !== group) namesakes.add(id);
      formerGroups.set(id, group);
    });
    const moves = new Map<string, { from: string; to: string; count: number }>();
    yield* eachInTurns(formerGroups.size ? channels : [], (channel) => {
      const id = identityOf(channel);
      const from = formerGroups.get(id);
      const to = providerGroup(channel);
      if (from === undefined || namesakes.has(id) || formerSizes.has(to)) return;
      const key = JSON.stringify([from, to]);
      moves.set(key, { from, to, count: (moves.get(key)?.count ?? 0) + 1 });
    });
    for (const { from, to, count } of moves.values()) {
      if (count * 2 > formerSizes.get(from)! && count * 2 > sizes.get(to)!) renamed.set(from, to);
    }
    for (const group of renamed.keys()) gone.delete(group);
  }
  return renamed;
}

/** Another source may have channels of the same names, while this one is away. */
function nameInSource(channel: Channel): string {
  return `${channel.playlistIds.join()} ${providerName(channel)}`;
}

function keyAndName(channel: Channel): string {
  return `${streamKey(channel)} ${providerName(channel)}`;
}
