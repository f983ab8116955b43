/** Fits a list from the cache to what is known now. */
import type { Channel, EpgSource } from '../playlist/channel';

interface SourceLists {
  channels: readonly Channel[];
  epgSources: readonly EpgSource[];
}

/** Without what only disabled sources carry. */
export function cutToSources(lists: SourceLists, enabled: ReadonlySet<string>): SourceLists {
  return {
    channels: cutItems(lists.channels, enabled),
    epgSources: cutItems(lists.epgSources, enabled),
  };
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

/** Puts the channel objects at hand in the place of their copies: players and lists hold on to them. */
export function reuseChannels(channels: readonly Channel[], atHand: readonly Channel[]): readonly Channel[] {
  const byUrl = new Map(atHand.map((channel) => [channel.url, channel]));
  return channels.map((channel) => byUrl.get(channel.url) ?? channel);
}
