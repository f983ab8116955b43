/** When a film or an episode counts as watched to its end. */

import { CONFIG } from '../../config/config';

/** Position and duration in seconds. The credits don't count: 300 s of a film, 120 s of an episode, at most a tenth. */
export function isPlaybackFinished(position: number, duration: number, kind: string): boolean {
  return duration > 0 && position >= finishPosition(duration, kind);
}

/** The first position that counts as the end. */
export function finishPosition(duration: number, kind: string): number {
  const pad = kind === 'vod' ? CONFIG.XTREAM.MOVIE_FINISH_PAD : CONFIG.XTREAM.RESUME_FINISH_PAD;
  return duration - Math.min(pad, duration / 10);
}
