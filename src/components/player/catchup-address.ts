/** Where a programme of a channel's archive is found. */

import { platform } from '../../platform/platform';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import {
  formatCatchupStart,
  type TimeshiftCandidate,
  timeshiftUrlCandidates,
} from '../../services/streams/catchup-urls';
import { parseXtreamStreamUrl, type XtreamCredentials } from '../../services/streams/xtream-urls';

/**
 * The address forms under which the provider's archive may answer. HLS comes first where the other form is played by
 * an engine to which a recording has no length: nobody could seek in it, or go on where they were.
 */
export function xtreamCatchupSources(
  channel: Channel,
  sources: readonly PlaylistSource[],
): TimeshiftCandidate[] {
  const parsed = parseXtreamStreamUrl(channel.url);
  const credentials = accountOf(channel, sources) ?? parsed?.credentials;
  const streamId = channel.catchupStreamId || parsed?.streamId;
  if (!credentials || !streamId) return [{ kind: 'path-ts', url: channel.catchupSource }];
  const isHls = !platform.media.nativeHlsAndTs || /\.m3u8(?:[?#]|$)/.test(channel.catchupSource);
  const output = isHls ? 'm3u8' : 'ts';
  return timeshiftUrlCandidates(credentials, streamId, output);
}

/** The live address where the channel has no archive. @param candidate counts through `xtreamCatchupSources` */
export function resolveStreamUrl(
  channel: Channel,
  { start, end }: CatchupInfo,
  sources: readonly PlaylistSource[],
  candidate = 0,
): string {
  if (!channel.catchupSource) return channel.url;
  const places: Record<string, string> = {
    'channel-id': encodeURIComponent(channel.id || channel.name),
    utc: String(start),
    utcend: String(end),
  };
  if (channel.catchup !== 'xtream') return fill(channel.catchupSource, places);

  places.duration = String(Math.max(1, Math.ceil((end - start) / 60)));
  places.start = formatCatchupStart(start, channel.catchupTimeZone, channel.catchupTimeOffsetMinutes);
  const template = xtreamCatchupSources(channel, sources)[candidate]?.url || channel.catchupSource;
  return fill(template, places);
}

function accountOf(channel: Channel, sources: readonly PlaylistSource[]): XtreamCredentials | null {
  if (!channel.catchupAccountId) return null;
  const source = sources.find(({ id }) => id === channel.catchupAccountId);
  if (source?.source !== 'xtream' || !source.xtream) return null;
  const { username, password } = source.xtream;
  return { baseUrl: source.url, username, password };
}

/** Fills every known "{place}" and leaves the others as they are. */
function fill(template: string, places: Record<string, string>): string {
  return template.replace(/\{([\w-]+)\}/g, (place, name: string) =>
    Object.hasOwn(places, name) ? places[name]! : place,
  );
}
