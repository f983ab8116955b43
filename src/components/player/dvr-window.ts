/** The seekable stretch of a live stream. Times in seconds. */

import { clamp } from '../../services/clamp';

export interface DvrWindow {
  start: number;
  end: number;
  length: number;
}

/** The playhead inside a window. */
export interface DvrState extends DvrWindow {
  position: number;
  /** 0 at the window's start, 1 at its end. */
  fraction: number;
  behindLive: number;
  atLiveEdge: boolean;
}

/**
 * None for a stream of known length, or when no more than `minimum` seconds can be reached.
 * @param oldest where the provider's own window begins; what the element still holds from before ends in a gap
 */
export function dvrWindow(
  ranges: TimeRanges,
  duration: number,
  minimum: number,
  oldest = 0,
): DvrWindow | null {
  if (duration !== Number.POSITIVE_INFINITY || ranges.length === 0) return null;
  const start = Math.max(oldest, ranges.start(ranges.length - 1));
  const end = ranges.end(ranges.length - 1);
  const length = end - start;
  return Number.isFinite(length) && length > minimum ? { start, end, length } : null;
}

/** @param lag by how much the window's end is behind what is on */
export function dvrState(window: DvrWindow, position: number, tolerance: number, lag = 0): DvrState {
  const { start, end, length } = window;
  const inside = clamp(position, start, end);
  const behindLive = end - inside + lag;
  return {
    start,
    end,
    length,
    position: inside,
    fraction: length > 0 ? (inside - start) / length : 0,
    behindLive,
    atLiveEdge: behindLive <= tolerance,
  };
}
