/** Ids of guide channels among all guides. They hold the guide's address with the viewer's account: never log one. */

import type { GuideChannelId } from './guide-types';

const SEPARATOR = '::';

export function guideChannelId(url: string, channelId: string): GuideChannelId {
  return guideIdPrefix(url) + channelId;
}

/** What the ids of one guide begin with. */
export function guideIdPrefix(url: string): string {
  return encodeURIComponent(url) + SEPARATOR;
}

/** Null for what isn't such an id. */
export function splitGuideChannelId(id: GuideChannelId): { url: string; channelId: string } | null {
  const at = id.indexOf(SEPARATOR);
  if (at < 0) return null;
  try {
    return { url: decodeURIComponent(id.slice(0, at)), channelId: id.slice(at + SEPARATOR.length) };
  } catch {
    return null;
  }
}
