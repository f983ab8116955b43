/** The stretch of time that the timeline shows, and where programmes stand in it. Times in milliseconds. */

import { DAY, MINUTE } from '../../config/durations';
import { startOfGuideDay } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { lowestIndex } from '../../services/lowest-index';

/** In minutes. */
export const TIMELINE = {
  WINDOW_MIN: 165,
  /** A step of the window, and from one tick of the ruler to the next. */
  STEP_MIN: 30,
  /** Drawn beyond each edge, so that a gliding window finds its programmes there. */
  MARGIN_MIN: 120,
  /** Of a shorter rest of a programme no text can be read. */
  NARROW_MIN: 7,
} as const;

/** Whole pixels keep the edges of all cells sharp. */
const MINUTE_WIDTH = 9;
/** Between neighbours. */
const CELL_GAP = 4;

const STEP = TIMELINE.STEP_MIN * MINUTE;
const WINDOW = TIMELINE.WINDOW_MIN * MINUTE;
const MARGIN = TIMELINE.MARGIN_MIN * MINUTE;
const FARTHEST = 365 * DAY;

type Span = Pick<Programme, 'start' | 'stop'>;

/** To the half hours that clocks show: in some countries these are a quarter of an hour from everybody else's. */
export function alignToStep(time: number): number {
  const day = startOfGuideDay(time);
  return day + Math.floor((time - day) / STEP) * STEP;
}

/** A moment is shown with the half hour before its own. */
export function defaultWindowStart(time: number): number {
  return alignToStep(time) - STEP;
}

export function windowEnd(start: number): number {
  return start + WINDOW;
}

/** What is drawn for a window. */
export function renderRange(start: number): { from: number; to: number } {
  return { from: start - MARGIN, to: windowEnd(start) + MARGIN };
}

/** How far a time lies behind another on the screen, in pixels. */
export function distanceOf(time: number, origin: number): number {
  return Math.round(((time - origin) / MINUTE) * MINUTE_WIDTH);
}

/** What is drawn of a programme: one that lasts for decades is wider than browsers can lay out. */
export function drawnPart({ start, stop }: Span, around: number): Span {
  return { start: Math.max(start, around - FARTHEST), stop: Math.min(stop, around + FARTHEST) };
}

export function cellBox({ start, stop }: Span, origin: number): { left: number; width: number } {
  const left = distanceOf(start, origin);
  return { left, width: Math.max(1, distanceOf(stop, origin) - left - CELL_GAP) };
}

/** The part of a programme before the window. */
export function leadBeforeWindow({ start, stop }: Span, windowStart: number): number {
  return Math.max(0, Math.min(windowStart, stop) - start);
}

export function isNarrowCell({ start, stop }: Span, windowStart: number): boolean {
  return stop - Math.max(start, windowStart) < TIMELINE.NARROW_MIN * MINUTE;
}

/** Of programmes in order: the one on at a time, else the next one, else the last. */
export function focusIndexAt(programmes: readonly Span[], time: number): number {
  const next = lowestIndex(programmes.length, (index) => programmes[index]!.start > time);
  const isOn = next > 0 && programmes[next - 1]!.stop > time;
  return isOn ? next - 1 : Math.min(next, programmes.length - 1);
}

/** Where the window has to start so that a neighbouring programme is in it. */
export function windowStartFor({ start, stop }: Span, windowStart: number): number {
  if (start >= windowEnd(windowStart) - STEP) return alignToStep(start) - STEP;
  if (start >= windowStart) return windowStart;
  return Math.min(alignToStep(start), alignToStep(stop - WINDOW + 2 * STEP - 1));
}
