/** Which element an arrow key reaches, judged by rectangles on the screen. */

export type NavDirection = 'up' | 'down' | 'left' | 'right';

export interface NavRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

/** Something that can take the focus: where it is, and the group that it belongs to. */
export interface NavBox {
  rect: NavRect;
  container: unknown;
}

/** What it costs to leave the own group; within it every sensible neighbour scores less. */
export const CONTAINER_PENALTY = 5000;

/** A neighbour in the same row isn't above or below, however its centre is off by a few pixels. */
const DEAD_ZONE = 5;

/** The best target from a candidate, with its score; the lower the better. */
export function findBest<T extends NavBox>(
  candidates: readonly T[],
  from: T,
  direction: NavDirection,
): { target: T | null; score: number } {
  let target: T | null = null;
  let score = Number.POSITIVE_INFINITY;
  for (const candidate of candidates) {
    if (candidate === from) continue;
    const distance = distanceTo(from.rect, candidate.rect, direction);
    const total = distance + (candidate.container === from.container ? 0 : CONTAINER_PENALTY);
    if (total < score) {
      target = candidate;
      score = total;
    }
  }
  return { target, score };
}

/** The way along the direction plus three times the gap across it; infinite for what doesn't lie there. */
function distanceTo(from: NavRect, to: NavRect, direction: NavDirection): number {
  const sign = direction === 'up' || direction === 'left' ? -1 : 1;
  if (direction === 'up' || direction === 'down') {
    const along = sign * (to.top + to.height / 2 - (from.top + from.height / 2));
    const gap = Math.max(to.left - from.right, from.left - to.right, 0);
    return along > DEAD_ZONE ? along + 3 * gap : Number.POSITIVE_INFINITY;
  }
  const along = sign * (to.left + to.width / 2 - (from.left + from.width / 2));
  let gap = Math.max(to.top - from.bottom, from.top - to.bottom, 0);
  const overlap = Math.min(from.bottom, to.bottom) - Math.max(from.top, to.top);
  if (overlap <= 0) gap += Math.max(from.height, to.height, 1); // another row is no neighbour sideways
  return along > DEAD_ZONE ? along + 3 * gap : Number.POSITIVE_INFINITY;
}
