/** What plays now, and under which key the viewer's choices for it are stored. */

import type { VodPlayback } from '../catalog/vod-playback';
import type { Channel } from '../playlist/channel';
import { streamKey, urlKey } from '../sources/stream-keys';

export interface PlayedItem {
  getVideoElement(): HTMLVideoElement | null;
  getChannel(): Channel | null;
  getVod(): VodPlayback | null;
}

/** One title or one channel, whose archive shares it; empty when nothing plays. */
export function preferenceKey(played: PlayedItem): string {
  const item = played.getVod();
  if (item) return `vod:${item.accountId}:${item.kind}:${item.itemId}`;
  const channel = played.getChannel();
  return channel ? streamKey(channel) : '';
}

/** Where earlier versions stored the choices for a channel; only read. */
export function legacyPreferenceKey(played: PlayedItem): string {
  const channel = played.getVod() ? null : played.getChannel();
  return channel ? urlKey(channel) : '';
}

/** Where a choice of tracks is stored: an episode's holds for the others of its series, too. */
export function trackChoiceKeys(played: PlayedItem): string[] {
  return [preferenceKey(played), seriesKey(played)].filter((key) => key !== '');
}

/** Where a choice is looked for that wasn't made for this title or channel itself. */
export function widerChoiceKey(played: PlayedItem): string {
  return seriesKey(played) || legacyPreferenceKey(played);
}

function seriesKey(played: PlayedItem): string {
  const item = played.getVod();
  const series = item?.watchlistOwner;
  return item && series ? `vod:${item.accountId}:${series.kind}:${series.itemId}` : '';
}
