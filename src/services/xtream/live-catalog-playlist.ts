/** Makes a playlist of an account's live catalogue, for when the provider's own playlist fails. */
import { type Channel, newChannel, type PlaylistParseResult, UNCATEGORIZED_GROUP } from '../playlist/channel';
import {
  httpUrlOrEmpty,
  type LiveOutput,
  type XtreamCredentials,
  xtreamLiveUrl,
} from '../streams/xtream-urls';
import type { XtreamCategory, XtreamLiveStream } from './xtream-records';

/**
 * Turns each stream into one channel, in the order given, and derives the groups from the
 * channels, so a category without streams gives no group.
 */
export function playlistFromLiveCatalog(
  credentials: XtreamCredentials,
  output: LiveOutput,
  categories: readonly XtreamCategory[],
  streams: readonly XtreamLiveStream[],
): PlaylistParseResult {
  const categoryNames = new Map(categories.map(({ id, name }) => [id, name]));
  const channels = streams.map((stream): Channel => {
    // The provider's direct address wins if it is http or https; for anything else, such as an
    // rtmp address, one is built from the login, stream id and output.
    const url = httpUrlOrEmpty(stream.directSource) || xtreamLiveUrl(credentials, stream.streamId, output);
    return {
      ...newChannel(stream.name || stream.streamId, url),
      id: stream.epgChannelId || stream.streamId,
      logo: stream.icon,
      group: categoryNames.get(stream.categoryId) || UNCATEGORIZED_GROUP,
      catchupStreamId: stream.streamId,
    };
  });
  // The set keeps the first appearance of each group, so groups follow channel order.
  return {
    channels,
    groups: [...new Set(channels.map((channel) => channel.group))],
    epgUrl: '',
    epgUrls: [],
    headerAttributes: {},
    format: 'unknown',
    issues: [],
  };
}
