/** All titles of a row, a genre, a collection or the watchlist, over the whole screen. */

import { translate } from '../../../i18n/translate';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { clamp } from '../../../services/clamp';
import { GridVirtualizer } from '../../toolkit/grid-virtualizer';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { ratingValue } from '../rating-badge';
import { CARD_GRID, CARD_PITCH, titleCard } from '../title-card';

/** Where the titles come from: they are looked up there again when the catalogue changes. */
export type GridOrigin =
  { kind: 'row' | 'genre'; id: number } | { kind: 'collection'; key: string } | { kind: 'watchlist' };

export interface GridSource {
  heading: string;
  titles: readonly TitleGroup[];
  origin: GridOrigin;
}

interface GridHandlers {
  onSelect(title: TitleGroup): void;
  onBack(): void;
  onRevealTabBar(): void;
  isListed(title: TitleGroup): boolean;
  /** False while another part of the application has the focus. */
  hasFocus(): boolean;
}

const COLUMNS = CARD_GRID.columns.count;
const ROW_PITCH = CARD_GRID.pitch;
const HEIGHT = 820;
/** Rows in sight as a whole. */
const PAGE_ROWS = Math.floor(HEIGHT / ROW_PITCH);

/** The best first; of equally good ones that with more votes. */
export function sortByRating(titles: readonly TitleGroup[]): TitleGroup[] {
  return [...titles].sort(
    (a, b) =>
      ratingValue(b) - ratingValue(a) ||
      (b.voteCount || 0) - (a.voteCount || 0) ||
      a.key.localeCompare(b.key),
  );
}

export class TitleGrid {
  readonly element = document.createElement('section');
  source: GridSource | null = null;
  private sorted: readonly TitleGroup[] = [];
  private isSorted = false;
  private isSortFocused = false;
  private index = 0;
  private drawn = '';
  private readonly cells = new GridVirtualizer({
    columnStride: CARD_PITCH,
    rowStride: ROW_PITCH,
    overscanRows: 2,
    fallbackViewportWidth: COLUMNS * CARD_PITCH,
    fallbackViewportHeight: HEIGHT,
  });

  constructor(private readonly handlers: GridHandlers) {
    this.element.className = 'gh-grid-view';
  }

  open(source: GridSource): void {
    this.setSource(source);
    this.isSorted = false;
    this.toTop();
  }

  /** The same titles after the catalogue has changed; place and order stay. */
  renew(titles: readonly TitleGroup[]): void {
    if (!this.source || titles.length === 0 || titles === this.source.titles) return;
    this.setSource({ ...this.source, titles });
  }

  close(): void {
    this.source = null;
    this.drawn = '';
    this.element.replaceChildren();
  }

  // Drawing

  /** @param isWhole also the cards that are there already */
  draw(isWhole = true): void {
    const { source, titles, cells } = this;
    if (!source) return;
    this.index = clamp(this.index, 0, titles.length - 1);
    this.revealFocused();
    const range = cells.getRange(titles.length);
    const drawn = `${range.start}-${range.end}`;
    if (isWhole || drawn !== this.drawn) {
      this.drawn = drawn;
      const cards = titles.slice(range.start, range.end).map((title, i) => this.card(title, range.start + i));
      morph(this.element, this.markup(source.heading, cards));
    }
    this.update();
  }

  private markup(heading: string, cards: readonly SafeMarkup[]): SafeMarkup {
    const total = this.cells.getTotalSize(this.titles.length);
    return html`<header class="gh-grid-head">
        <h1 class="card-grid-title">${heading}</h1>
        <button type="button" class="control-button" data-rating-sort data-focusable tabindex="-1">
          ${translate(this.isSorted ? 'catalog.sortDefault' : 'catalog.sortRating')}
        </button>
      </header>
      <div class="gh-grid">
        <div class="gh-grid-cards" style="height:${total}px;transform:translateY(${-this.cells.scrollOffset}px)">${cards}</div>
      </div>
      ${total > HEIGHT ? html`<div class="gh-grid-bar"><span></span></div>` : null}`;
  }

  private card(title: TitleGroup, index: number): SafeMarkup {
    const { left, top } = this.cells.getItemPosition(index, COLUMNS);
    return titleCard(title, {
      attributes: html`data-key="gg:${title.key}" data-title-key="${title.key}" data-grid-index="${index}"
        style="left:${left}px;top:${top}px"`,
      hasVersionCount: true,
      isNear: true,
      isListed: this.handlers.isListed(title),
    });
  }

  /** What a step changes: the focus, and how far the cards are moved up. */
  private update(): void {
    const { element, cells } = this;
    const offset = cells.scrollOffset;
    const cards = element.querySelector<HTMLElement>('.gh-grid-cards');
    if (cards) cards.style.transform = `translateY(${-offset}px)`;
    for (const one of element.querySelectorAll('.focused')) one.classList.remove('focused');
    const focused = this.isSortFocused ? '[data-rating-sort]' : `[data-grid-index="${this.index}"]`;
    if (this.handlers.hasFocus()) element.querySelector(focused)?.classList.add('focused');
    const thumb = element.querySelector<HTMLElement>('.gh-grid-bar > span');
    if (!thumb) return;
    const total = cells.getTotalSize(this.titles.length);
    const share = Math.max(0.12, HEIGHT / total);
    thumb.style.height = `${Math.round(100 * share)}%`;
    thumb.style.top = `${Math.round((100 * offset * (1 - share)) / (total - HEIGHT))}%`;
  }

  private revealFocused(): void {
    const row = Math.floor(this.index / COLUMNS);
    let top = this.topRow;
    if (row < top) top = row;
    else if (row >= top + PAGE_ROWS) top = row - PAGE_ROWS + 1;
    this.cells.setScrollOffset(top * ROW_PITCH);
  }

  // Keys, pointer and wheel

  handleAction(action: KeyAction): void {
    if (action === 'yellow') this.toggleSort();
    else if (action === 'back') this.handlers.onBack();
    else if (this.isSortFocused) this.handleSortAction(action);
    else if (action === 'select') this.select();
    else if (action === 'up' || action === 'down' || action === 'left' || action === 'right')
      this.move(action);
  }

  /** A card was clicked. */
  choose(index: number): void {
    this.isSortFocused = false;
    if (index >= 0) this.index = index;
    this.draw(false);
    this.select();
  }

  toggleSort(): void {
    this.isSorted = !this.isSorted;
    this.toTop();
    this.draw();
  }

  /** One notch: a row further, in the same column. */
  turnWheel(step: -1 | 1): void {
    const top = clamp(this.topRow + step, 0, this.cells.getRowCount(this.titles.length) - PAGE_ROWS);
    if (top === this.topRow) return;
    const row = step > 0 ? top + PAGE_ROWS - 1 : top;
    this.index = Math.min(this.titles.length - 1, row * COLUMNS + (this.index % COLUMNS));
    this.isSortFocused = false;
    this.draw(false);
  }

  private handleSortAction(action: KeyAction): void {
    if (action === 'select') this.toggleSort();
    if (action !== 'up' && action !== 'down') return;
    this.isSortFocused = false;
    this.draw(false);
    if (action === 'up') this.handlers.onRevealTabBar();
  }

  private move(direction: 'up' | 'down' | 'left' | 'right'): void {
    const next = this.cells.getAdjacentIndex(this.index, direction, this.titles.length);
    if (direction === 'up' && next === this.index) this.isSortFocused = true;
    this.index = next;
    this.draw(false);
  }

  private select(): void {
    const title = this.titles[this.index];
    if (title) this.handlers.onSelect(title);
  }

  private get titles(): readonly TitleGroup[] {
    return this.isSorted ? this.sorted : (this.source?.titles ?? []);
  }

  private get topRow(): number {
    return Math.round(this.cells.scrollOffset / ROW_PITCH);
  }

  private setSource(source: GridSource): void {
    this.source = source;
    this.sorted = sortByRating(source.titles);
  }

  private toTop(): void {
    this.isSortFocused = false;
    this.index = 0;
    this.cells.setScrollOffset(0);
  }
}
