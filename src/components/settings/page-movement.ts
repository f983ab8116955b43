/** How the arrows move the focus on the settings page: down a column, along a row, and from one part to the next. */

import { query } from '../toolkit/elements';
import type { Dropdowns } from '../toolkit/form-controls';
import { isKeyHeld } from '../toolkit/key-input';
import { findBest, type NavDirection, type NavRect } from '../toolkit/nav-geometry';
import type { SpatialNavigator } from '../toolkit/spatial-navigator';
import type { CategoryRail } from './category-rail';

const ROWS =
  '.toggle-group, .theme-grid, .source-head, .source-foot, .offset-controls, .settings-row, #service-add, .settings-actions';
/** What overlaps or differs by less isn't beside. */
const SLACK_PX = 5;

/** They can be longer than the column, so they take the focus: the arrows read to their end before they leave. */
const TEXTS = '.settings-output, .settings-about';
const PAGE_SHARE = 0.8;

export class PageMovement {
  /** Where the focus was before it went to the page's own buttons. */
  private lastInColumn: HTMLElement | null = null;

  constructor(
    private readonly nav: SpatialNavigator,
    private readonly rail: CategoryRail,
    private readonly dropdowns: Dropdowns,
  ) {}

  /** False only when Up found nothing above. */
  move(direction: NavDirection): boolean {
    if (direction === 'up') return this.moveWithin('up');
    if (direction === 'left') this.moveLeft();
    else if (direction === 'right') this.moveRight();
    else this.moveWithin('down');
    return true;
  }

  /** Marks the category of whatever has the focus now. */
  follow(focused: HTMLElement | null): void {
    const block = focused?.closest<HTMLElement>('[data-settings-category]');
    if (!block) return;
    this.lastInColumn = focused;
    this.rail.stayWith(block.dataset.settingsCategory!);
  }

  /** The page was drawn anew. A control of the old one would keep all of it in memory. */
  forget(): void {
    this.lastInColumn = null;
  }

  /** Up and Down stay in an open menu, in the rail, in the column or among the page's own buttons. */
  private moveWithin(direction: 'up' | 'down'): boolean {
    const { openMenu } = this.dropdowns;
    const { focused } = this.nav;
    if (focused?.matches(TEXTS) && readOn(focused, direction)) return true;
    const part = focused?.closest('.settings-rail, .settings-column, .settings-actions');
    this.nav.setRestrict(openMenu ?? part ?? null);
    const moved = this.moveToNextRow(direction);
    this.nav.setRestrict(null);
    return moved || openMenu !== null;
  }

  /** The next row it is, however far to the side its buttons stand: a wide field below them isn't nearer. */
  private moveToNextRow(direction: 'up' | 'down'): boolean {
    const candidates = this.nav.getCandidates(undefined, false);
    const from = candidates.find(({ element }) => element === this.nav.focused);
    if (!from) return this.nav.focusFirst();
    const distance = ({ top, bottom }: NavRect) =>
      direction === 'down' ? top - from.rect.bottom : from.rect.top - bottom;
    const ahead = candidates.filter(({ rect }) => distance(rect) > -SLACK_PX);
    const nearest = Math.min(...ahead.map(({ rect }) => distance(rect) + rect.height));
    const row = ahead.filter(({ rect }) => distance(rect) < nearest - SLACK_PX);
    const { target } = findBest(row, from, direction);
    this.nav.focus(target ? heldChoice(target.element, from.element) : from.element);
    return target !== null;
  }

  private moveLeft(): void {
    this.dropdowns.close(); // its trigger has the focus then
    const { focused } = this.nav;
    if (!focused || focused.closest('.settings-rail')) return;
    const isAction = focused.closest('.settings-actions') !== null;
    const before = this.lastInColumn?.isConnected ? this.lastInColumn : null;
    this.nav.focus((isAction ? before : rowPeer(focused, 'left')) ?? this.rail.activeItem);
  }

  private moveRight(): void {
    const { focused } = this.nav;
    if (this.dropdowns.openMenu || !focused || focused.closest('.settings-actions')) return;
    const category = focused.dataset.settingsTarget;
    if (category) this.enterCategory(category);
    else this.nav.focus(rowPeer(focused, 'right') ?? query('#save-settings', this.nav.container));
  }

  private enterCategory(id: string): void {
    const block = this.rail.block(id);
    this.rail.scrollTo(id, 'instant');
    this.nav.setRestrict(block);
    const first = this.nav.getCandidates(undefined, false)[0]?.element;
    this.nav.setRestrict(null);
    if (first) this.nav.focus(heldChoice(first));
  }
}

/** False when the text's end, or its beginning, already shows, and when the wheel has left all of it behind. */
function readOn(text: HTMLElement, direction: 'up' | 'down'): boolean {
  const column = text.closest('.settings-column')!;
  const shown = column.getBoundingClientRect();
  const { top, bottom } = text.getBoundingClientRect();
  const rest = direction === 'down' ? bottom - shown.bottom : shown.top - top;
  if (rest <= SLACK_PX || top > shown.bottom || bottom < shown.top) return false;
  const margin = Number.parseFloat(getComputedStyle(text).scrollMarginBottom);
  const step = Math.min(rest + margin, shown.height * PAGE_SHARE);
  column.scrollBy({ top: direction === 'down' ? step : -step, behavior: isKeyHeld() ? 'instant' : 'smooth' });
  return true;
}

/**
 * Whoever comes to choices comes to the one that holds: passing over a theme changes the whole screen, and an OK pressed
 * too much nothing.
 */
function heldChoice(element: HTMLElement, from?: HTMLElement): HTMLElement {
  const choices = element.closest<HTMLElement>('.toggle-group, .theme-grid');
  return (choices && !choices.contains(from ?? null) && query('.active', choices)) || element;
}

/** The neighbour beside an element in its own row. */
function rowPeer(element: HTMLElement, direction: 'left' | 'right'): HTMLElement | null {
  const row = element.parentElement?.closest(ROWS);
  const from = element.getBoundingClientRect();
  const sign = direction === 'left' ? 1 : -1;
  let best: HTMLElement | null = null;
  let bestScore = Number.POSITIVE_INFINITY;
  for (const candidate of row?.querySelectorAll<HTMLElement>('[data-focusable]') ?? []) {
    const rect = candidate.getBoundingClientRect();
    const overlap = Math.min(from.bottom, rect.bottom) - Math.max(from.top, rect.top);
    if (candidate === element || sign * (from.left - rect.left) <= SLACK_PX || overlap <= SLACK_PX) continue;
    const gap = direction === 'left' ? from.left - rect.right : rect.left - from.right;
    const score = gap + Math.abs(from.top + from.bottom - rect.top - rect.bottom);
    if (score >= bestScore) continue;
    best = candidate;
    bestScore = score;
  }
  return best;
}
