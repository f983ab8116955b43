/** Which channels of a guide are wanted: those that the viewer's channels can show. Whatever else is in it stays out. */

import type { Channel, EpgSource } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';
import { splitGuideChannelId } from './guide-channel-id';
import type { GuideData } from './guide-types';

/** The names are in lower case. */
export interface GuideChannelFilter {
  readonly ids: Set<string>;
  readonly names: Set<string>;
  /** Of these channels, with an archive, older programmes are wanted, too. */
  readonly archiveIds: Set<string>;
  readonly archiveNames: Set<string>;
}

/** The viewer's own guide serves every channel, another one those of the sources that name it. */
export function servesChannel({ kind, playlistIds }: EpgSource, channel: Channel): boolean {
  return kind === 'manual' || channel.playlistIds.some((id) => playlistIds.includes(id));
}

/**
 * The filter of each guide, by its address.
 * @param mappedIdOf the guide channel that the viewer chose for a channel
 */
export function* buildGuideFilters(
  sources: readonly EpgSource[],
  channels: readonly Channel[],
  mappedIdOf: (streamKey: string) => string | undefined,
): Generator<void, Map<string, GuideChannelFilter>> {
  const filters = new Map(sources.map(({ url }) => [url, newFilter()]));
  yield* eachInTurns(channels, (channel) => {
    const hasArchive = channel.catchupSource !== '';
    const add = ({ ids, names, archiveIds, archiveNames }: GuideChannelFilter, id: string, name?: string) => {
      if (id) ids.add(id);
      if (name) names.add(name);
      if (id && hasArchive) archiveIds.add(id);
      if (name && hasArchive) archiveNames.add(name);
    };
    const mapped = splitGuideChannelId(mappedIdOf(streamKey(channel)) ?? '');
    const mappedFilter = mapped && filters.get(mapped.url);
    if (mappedFilter) add(mappedFilter, mapped.channelId);
    const names = namesOf(channel);
    for (const source of sources) {
      if (!servesChannel(source, channel)) continue;
      const filter = filters.get(source.url)!;
      add(filter, channel.id);
      for (const name of names) add(filter, '', name);
    }
  });
  return filters;
}

/** In lower case: the shown one first, then the provider's where the viewer changed it. */
export function namesOf({ name, sourceName }: Channel): string[] {
  const names = [name, sourceName ?? ''].map((text) => text.toLowerCase());
  return names.filter((text, position) => text !== '' && names.indexOf(text) === position);
}

/** What a guide loaded with the first filter lacks nothing of the second. Null stands for the whole guide. */
export function covers(loaded: GuideChannelFilter | null, wanted: GuideChannelFilter | null): boolean {
  if (!loaded) return true;
  return wanted !== null && holds(loaded.ids, wanted.ids) && holds(loaded.names, wanted.names);
}

export function isSameFilter(a: GuideChannelFilter | null, b: GuideChannelFilter | null): boolean {
  return a === b || (a !== null && b !== null && covers(a, b) && covers(b, a));
}

/** What is left of a guide that was loaded with one filter and then cut to the other. */
export function inBoth(
  a: GuideChannelFilter | null,
  b: GuideChannelFilter | null,
): GuideChannelFilter | null {
  if (!a || !b) return a ?? b;
  const common = (one: ReadonlySet<string>, other: ReadonlySet<string>) =>
    new Set([...one].filter((text) => other.has(text)));
  return { ...newFilter(), ids: common(a.ids, b.ids), names: common(a.names, b.names) };
}

function holds(all: ReadonlySet<string>, wanted: ReadonlySet<string>): boolean {
  if (all.size < wanted.size) return false;
  for (const text of wanted) if (!all.has(text)) return false;
  return true;
}

/** The guide without the programmes of channels that aren't wanted; the same one when there are none. */
export function pruneGuideToFilter(data: GuideData, filter: GuideChannelFilter | null): GuideData {
  if (!filter) return data;
  const isWanted = (id: string) => {
    if (filter.ids.has(id)) return true;
    const { name = '', aliases = [] } = data.channels[id] ?? {};
    return (
      filter.names.has(name.toLowerCase()) || aliases.some((alias) => filter.names.has(alias.toLowerCase()))
    );
  };
  const ids = Object.keys(data.programmes);
  const wanted = ids.filter(isWanted);
  if (wanted.length === ids.length) return data;
  const programmes: GuideData['programmes'] = Object.create(null);
  for (const id of wanted) programmes[id] = data.programmes[id]!;
  return { ...data, programmes };
}

/** As the cache keeps it. */
export function packFilter(filter: GuideChannelFilter | null): unknown {
  return filter && { ids: [...filter.ids], names: [...filter.names] };
}

/** Anything unreadable is a filter that let nothing through: the guide is then loaded anew. */
export function unpackFilter(stored: unknown): GuideChannelFilter | null {
  if (stored === null) return null;
  const { ids, names } = (stored ?? {}) as { ids?: unknown; names?: unknown };
  const texts = (list: unknown) => new Set<string>(Array.isArray(list) ? list : []);
  return { ...newFilter(), ids: texts(ids), names: texts(names) };
}

function newFilter(): GuideChannelFilter {
  return { ids: new Set(), names: new Set(), archiveIds: new Set(), archiveNames: new Set() };
}
