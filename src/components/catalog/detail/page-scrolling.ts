/** How the focus and the scrolling of a title's page go together; its people and similar titles stand in rows. */

import type { KeyAction } from '../../toolkit/key-action';
import type { NavDirection } from '../../toolkit/nav-geometry';
import type { SpatialNavigator } from '../../toolkit/spatial-navigator';

const ROWS = '.detail-people, .detail-title-row';
/** The copies stand in a grid, with a button above its last column. */
const GRID = '.detail-versions';
/** Play and what stands beside it, which may take two lines. */
const ACTIONS = '.detail-actions';
const SUBTITLES_BUTTON = '.detail-subtitles [data-focusable]';
/** Up scrolls by this, or by the larger part of what is in sight. */
const MIN_SCROLL_PX = 180;
const SCROLL_SHARE = 0.65;

export function pageScroller(container: HTMLElement): HTMLElement | null {
  return container.querySelector('.detail-scroll');
}

/**
 * Left and right never leave what stands side by side: what is below may lie further left, and far out of sight. Buttons
 * that take two lines follow each other as in one. False without a focus.
 */
export function moveAlongDetailRow(nav: SpatialNavigator, action: KeyAction): boolean {
  const { focused } = nav;
  if ((action !== 'left' && action !== 'right') || !focused) return false;
  const grid = focused.closest(GRID);
  const hasMoved = grid ? moveWithin(nav, grid, action) : moveToSibling(nav, focused, action);
  if (!hasMoved) nav.restoreHighlight();
  return true;
}

function moveToSibling(nav: SpatialNavigator, focused: Element, action: 'left' | 'right'): boolean {
  let next: Element | null = focused;
  do next = action === 'right' ? next.nextElementSibling : next.previousElementSibling;
  while (next && !next.hasAttribute('data-focusable'));
  if (next) nav.focus(next as HTMLElement);
  return next !== null;
}

/** Down from the buttons misses none: the one for subtitles stands behind a text, and the copies below may be nearer. */
export function moveBelowActions(nav: SpatialNavigator, action: KeyAction): boolean {
  const actions = action === 'down' ? nav.focused?.closest(ACTIONS) : null;
  const button = actions && nav.container.querySelector<HTMLElement>(SUBTITLES_BUTTON);
  if (!button) return false;
  if (!moveWithin(nav, actions, 'down')) nav.focus(button);
  return true;
}

function moveWithin(nav: SpatialNavigator, part: Element, direction: NavDirection): boolean {
  nav.setRestrict(part);
  const hasMoved = nav.move(direction);
  nav.setRestrict(null);
  return hasMoved;
}

/** The row that the focus has come to is seen as a whole, and stays where it is when the focus moves along it. */
export function showWholeRow(focused: HTMLElement | null): void {
  const row = focused?.closest(ROWS);
  const behavior = row?.closest('[data-smooth-scroll]') ? 'smooth' : 'instant';
  row?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior });
}

/** False when the page shows its top. */
export function scrollPageUp(container: HTMLElement): boolean {
  const scroller = pageScroller(container);
  if (!scroller || scroller.scrollTop <= 0) return false;
  scrollBy(scroller, -Math.max(MIN_SCROLL_PX, Math.round(scroller.clientHeight * SCROLL_SHARE)));
  return true;
}

function scrollBy(scroller: Element, top: number): void {
  scroller.scrollBy({ top, behavior: scroller.hasAttribute('data-smooth-scroll') ? 'smooth' : 'instant' });
}
