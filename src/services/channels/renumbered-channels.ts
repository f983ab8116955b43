/**
 * Providers give their streams other numbers, and playlists other addresses. What the viewer filed under a channel's
 * former address is found by its name: in the list before, and in the one that comes.
 */

import { type Channel, providerGroup } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';

type Names = ReadonlyMap<string, string>;

/** As the provider gives it. */
export function providerName({ sourceName, name }: Channel): string {
  return sourceName ?? name;
}

/** Tells namesakes in different groups apart: they may be different countries'. */
export function nameInGroup(channel: Channel): string {
  return `${providerGroup(channel)}\n${providerName(channel)}`;
}

/**
 * @param filed the stream keys that the viewer's records are filed under
 * @returns from what such a key was to what it is now
 */
export function* findRenumbered(
  former: readonly Channel[],
  channels: readonly Channel[],
  filed: ReadonlySet<string>,
): Generator<void, Map<string, string>> {
  const found = new Map<string, string>();
  const names = yield* namesOf(channels, filed);
  const sources = new Set<string>();
  yield* eachInTurns(former, (channel) => {
    const key = streamKey(channel);
    if (filed.has(key) && names.get(key) !== providerName(channel))
      for (const id of channel.playlistIds) sources.add(id);
  });
  for (const id of sources) {
    const isOwn = ({ playlistIds }: Channel) => playlistIds.includes(id);
    const own = [yield* select(former, isOwn), yield* select(channels, isOwn)] as const;
    for (const [key, next] of yield* findOthers(...own, filed)) if (!found.has(key)) found.set(key, next);
  }
  return found;
}

/** By stream key, of all or only of some. */
export function* namesOf(
  channels: readonly Channel[],
  wanted?: ReadonlySet<string>,
): Generator<void, Map<string, string>> {
  const names = new Map<string, string>();
  yield* eachInTurns(channels, (channel) => {
    const key = streamKey(channel);
    if (!wanted || wanted.has(key)) names.set(key, providerName(channel));
  });
  return names;
}

/** Those of one source that have another key now. */
function* findOthers(
  former: readonly Channel[],
  channels: readonly Channel[],
  filed: ReadonlySet<string>,
): Generator<void, Map<string, string>> {
  const before = yield* namesOf(former);
  const now = yield* namesOf(channels);
  const wanted = new Set((yield* namesOf(former, filed)).values());
  const isWanted = (channel: Channel) => wanted.has(providerName(channel));
  const isAbsent = (names: Names) => (channel: Channel) =>
    isWanted(channel) && !names.has(streamKey(channel));
  let gone = yield* select(former, isAbsent(now));
  let come = yield* select(channels, isAbsent(before));
  const isOther = (names: Names) => (channel: Channel) =>
    (names.get(streamKey(channel)) ?? providerName(channel)) !== providerName(channel);
  const renamed = [yield* select(former, isOther(now)), yield* select(channels, isOther(before))] as const;
  const kept = yield* select(former, (channel) => now.get(streamKey(channel)) === providerName(channel));
  // Otherwise a namesake in another group may be another country's, and events move up when one is over.
  const isAnew = kept.length * 2 < Math.min(former.length, channels.length);
  if (isAnew && (yield* haveSwapped(renamed[0], channels))) {
    gone = [...gone, ...(yield* select(renamed[0], isWanted))];
    come = [...come, ...(yield* select(renamed[1], isWanted))];
  }

  const found = new Map<string, string>();
  // Where only the viewer's few are known, their groups may just be missing for a while.
  const isWhole = former.some(({ url }) => url !== '');
  for (const nameOf of isAnew && isWhole ? [nameInGroup, providerName] : [nameInGroup]) {
    const taken = new Set<Channel>();
    const candidates = yield* byName(come, nameOf);
    yield* eachInTurns([...(yield* byName(gone, nameOf))], ([name, same]) => {
      const next = candidates.get(name);
      // Nobody knows which is which. Of a former list that holds only some channels, copies may be missing.
      if (!next || next.length < same.length || (next.length > same.length && nameOf !== nameInGroup)) return;
      for (const [i, channel] of same.entries()) {
        if (filed.has(streamKey(channel))) found.set(streamKey(channel), streamKey(next[i]!));
        taken.add(channel).add(next[i]!);
      }
    });
    gone = gone.filter((channel) => !taken.has(channel));
    come = come.filter((channel) => !taken.has(channel));
  }
  return found;
}

/**
 * Whether addresses now belong to one another's channels. Otherwise channels were renamed where they are, as those are
 * that carry the event of the day: its name may turn up anywhere.
 */
function* haveSwapped(former: readonly Channel[], channels: readonly Channel[]): Generator<void, boolean> {
  for (const nameOf of [nameInGroup, providerName]) {
    const now = yield* byName(channels, nameOf);
    const found = [...(yield* byName(former, nameOf))].filter(
      ([name, same]) => same.length === 1 && now.get(name)?.length === 1,
    );
    if (found.length * 2 > former.length) return true;
  }
  return false;
}

function* byName(
  channels: readonly Channel[],
  nameOf: (channel: Channel) => string,
): Generator<void, Map<string, Channel[]>> {
  const groups = new Map<string, Channel[]>();
  yield* eachInTurns(channels, (channel) => {
    const name = nameOf(channel);
    const group = groups.get(name);
    if (group) group.push(channel);
    else groups.set(name, [channel]);
  });
  return groups;
}

function* select(
  channels: readonly Channel[],
  isWanted: (channel: Channel) => boolean,
): Generator<void, Channel[]> {
  const selected: Channel[] = [];
  yield* eachInTurns(channels, (channel) => {
    if (isWanted(channel)) selected.push(channel);
  });
  return selected;
}
