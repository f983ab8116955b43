/** The viewer's correction of subtitle timing, in seconds. */

import { CONFIG } from '../../config/config';
import { decimal, inSeconds } from '../../i18n/punctuation';
import { clamp } from '../clamp';

const { SUBTITLE_OFFSET_MAX: MAX, SUBTITLE_OFFSET_STEP: STEP } = CONFIG.PLAYER;

const originalTimes = new WeakMap<TextTrackCue, { start: number; end: number }>();

/** Limits an offset and brings it to a whole number of steps. */
export function clampSubtitleOffset(seconds: number): number {
  if (!Number.isFinite(seconds)) return 0;
  const limited = clamp(seconds, -MAX, MAX);
  const stepped = Math.round(limited / STEP) * STEP;
  return Math.round(stepped * 1000) / 1000 || 0; // "|| 0" turns minus zero into zero
}

/** Such as "+1.25 s". */
export function formatSubtitleOffset(seconds: number): string {
  const offset = clampSubtitleOffset(seconds);
  const sign = offset > 0 ? '+' : offset < 0 ? '-' : '';
  return inSeconds(sign + decimal(Math.abs(offset), 2));
}

/** Moves every cue to its original time plus the offset. */
export function shiftTextTrackCues(track: TextTrack, offset: number): void {
  for (const cue of Array.from(track.cues ?? [])) {
    const original = originalTimes.get(cue) ?? { start: cue.startTime, end: cue.endTime };
    originalTimes.set(cue, original);
    try {
      cue.startTime = original.start + offset;
      cue.endTime = original.end + offset;
    } catch {
      // some engines' cues have fixed times
    }
  }
}
