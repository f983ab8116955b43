/** Which way a stream is played, from its address and from what its server says. */

import { DASH, FLV, MPEG_TS, mimeFromUrl } from '../../../services/streams/stream-type';

/** "direct" is the media element by itself; the others are playback engines. */
export type PlaybackPath = 'flv' | 'mpegts' | 'dash' | 'direct' | 'hls';

/** The address wins for FLV, MPEG-TS and DASH: servers often call them plain text. */
export function choosePath(url: string, probedType: string): PlaybackPath {
  const urlType = mimeFromUrl(url);
  if (urlType === FLV || probedType.includes('flv')) return 'flv';
  if (urlType === MPEG_TS || probedType.includes('mp2t')) return 'mpegts';
  if (urlType === DASH || /dash\+xml|dash\.mpd/.test(probedType)) return 'dash';
  return /^(?:video|audio)\//.test(probedType) ? 'direct' : 'hls';
}
