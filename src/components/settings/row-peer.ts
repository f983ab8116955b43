/** The neighbour beside an element in its own row. */

const ROWS =
  '.toggle-group, .theme-grid, .source-head, .source-foot, .offset-controls, .settings-row, #service-add, .settings-actions';
/** What overlaps or differs by less isn't beside. */
const SLACK_PX = 5;

export function rowPeer(element: HTMLElement, direction: 'left' | 'right'): HTMLElement | null {
  const row = element.parentElement?.closest(ROWS);
  const from = element.getBoundingClientRect();
  // One test serves both directions: with this sign a candidate counts when its left edge lies
  // more than 5 px further towards the side asked for.
  const sign = direction === 'left' ? 1 : -1;
  let best: HTMLElement | null = null;
  let bestScore = Number.POSITIVE_INFINITY;
  for (const candidate of row?.querySelectorAll<HTMLElement>('[data-focusable]') ?? []) {
    const rect = candidate.getBoundingClientRect();
    const overlap = Math.min(from.bottom, rect.bottom) - Math.max(from.top, rect.top);
    if (candidate === element || sign * (from.left - rect.left) <= SLACK_PX || overlap <= SLACK_PX) continue;
    const gap = direction === 'left' ? from.left - rect.right : rect.left - from.right;
    // The gap plus twice the distance between the vertical centres, so that of two equally near
    // candidates the more level one wins. A gap of 10 with centres 4 px apart scores 18.
    const score = gap + Math.abs(from.top + from.bottom - rect.top - rect.bottom);
    if (score >= bestScore) continue;
    best = candidate;
    bestScore = score;
  }
  return best;
}
