/** Fits a list from the cache to what is known now. */
import type { Channel, EpgSource, PlaylistParseResult } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { eachInTurns } from '../timing/page-turns';

export interface SourceLists {
  readonly channels: readonly Channel[];
  readonly epgSources: readonly EpgSource[];
}

/** Without what only disabled sources carry. */
export function cutToSources(lists: SourceLists, enabled: ReadonlySet<string>): SourceLists {
  return {
    channels: cutItems(lists.channels, enabled),
    epgSources: cutItems(lists.epgSources, enabled),
  };
}

/** What a source once gave; null when nothing is left of that. */
export function partOfSource(
  lists: SourceLists,
  id: string,
): Pick<PlaylistParseResult, 'channels' | 'epgUrls'> | null {
  const isOfSource = ({ playlistIds }: { playlistIds: string[] }) => playlistIds.includes(id);
  const channels = lists.channels.filter(isOfSource);
  const guides = lists.epgSources.filter((guide) => guide.kind === 'm3u' && isOfSource(guide));
  return channels.length ? { channels, epgUrls: guides.map(({ url }) => url) } : null;
}

function cutItems<Item extends { playlistIds: string[] }>(
  items: readonly Item[],
  enabled: ReadonlySet<string>,
): readonly Item[] {
  if (items.every(({ playlistIds }) => playlistIds.every((id) => enabled.has(id)))) return items;
  return items
    .map((item) => ({ ...item, playlistIds: item.playlistIds.filter((id) => enabled.has(id)) }))
    .filter(({ playlistIds }) => playlistIds.length);
}

/**
 * Puts the channel objects at hand in the place of their copies: players and lists hold on to them. Their provider
 * may have renewed the tokens in their addresses since the copies were made.
 */
export function* reuseChannels(
  copies: readonly Channel[],
  atHand: readonly Channel[],
): Generator<void, readonly Channel[]> {
  if (!atHand.length) return copies;
  const byUrl = new Map<string, Channel>();
  yield* eachInTurns(atHand, (channel) => byUrl.set(channel.url, channel));
  const channels: Channel[] = [];
  yield* eachInTurns(copies, (copy) => {
    channels.push(byUrl.get(copy.url) ?? copy);
    byUrl.delete(copy.url);
  });
  if (!byUrl.size) return channels;

  const renewed = new Map([...byUrl.values()].map((channel) => [streamKey(channel), channel]));
  yield* eachInTurns(channels, (channel, position) => {
    channels[position] = renewed.get(streamKey(channel)) ?? channel;
  });
  return channels;
}
