/** Fits a list from the cache to what is known now. */
import type { CatchupDescriptor, Channel, EpgSource, PlaylistParseResult } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { parseXtreamStreamUrl } from '../streams/xtream-urls';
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

const ARCHIVE_FIELDS = [
  'catchup',
  'catchupSource',
  'catchupDays',
  'catchupStreamId',
  'catchupAccountId',
  'catchupTimeZone',
  'catchupTimeOffsetMinutes',
] as const satisfies (keyof CatchupDescriptor)[];

/** Takes over what was known of the archive that an account has of its channels. */
export function* keepArchive(
  channels: readonly Channel[],
  known: readonly Channel[],
  accountId: string,
): Generator<void, void> {
  // The format of the streams, which their addresses end in, may have changed since.
  const streamOf = ({ url }: Channel) => parseXtreamStreamUrl(url)?.streamId ?? url;
  const archived = new Map<string, Channel>();
  yield* eachInTurns(known, (channel) => {
    if (channel.catchupAccountId === accountId) archived.set(streamOf(channel), channel);
  });
  yield* eachInTurns(archived.size ? channels : [], (channel) => {
    const former = archived.get(streamOf(channel));
    for (const field of ARCHIVE_FIELDS) {
      if (former?.[field] !== undefined) Object.assign(channel, { [field]: former[field] });
    }
  });
}

function cutItems<Item extends { playlistIds: string[] }>(
  items: readonly Item[],
  enabled: ReadonlySet<string>,
): readonly Item[] {
  if (items.every(({ playlistIds }) => playlistIds.every((id) => enabled.has(id)))) return items;
  return items
    .filter(({ playlistIds }) => playlistIds.some((id) => enabled.has(id)))
    .map((item) => ({ ...item, playlistIds: item.playlistIds.filter((id) => enabled.has(id)) }));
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
