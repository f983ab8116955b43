/** All titles of a row, a genre, a collection or the watchlist, over the whole screen. */

import { translate } from '../../../i18n/translate';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { LongList } from '../../toolkit/long-list';
import { morph } from '../../toolkit/morph';
import type { NavDirection } from '../../toolkit/nav-geometry';
import { ratingValue } from '../rating-badge';
import { CARD_GRID, titleCard } from '../title-card';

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
  /** What is in force, beside the heading. */
  chips(): SafeMarkup;
  /** False while another part of the application has the focus. */
  hasFocus(): boolean;
}

/** What the bar beside the cards stands for. */
const GRID_VIEWPORT_HEIGHT = 820;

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
  /** The button above the cards has the focus; it goes back to the same card. */
  private isSortFocused = false;
  private readonly card = {
    focused: null as HTMLElement | null,
    focus(card: HTMLElement | null) {
      this.focused = card;
    },
  };
  private readonly list = new LongList({
    ...CARD_GRID,
    root: () => this.element,
    key: 'gh-grid-cards',
    position: 'data-grid-index',
    count: () => this.titles.length,
    items: () => (position, place) => this.cardOf(this.titles[position]!, place),
    positionOfKey: () => -1, // the focus keeps its place when the catalogue changes
    focus: this.card,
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
    this.element.replaceChildren();
  }

  // Drawing

  draw(): void {
    const { source, list } = this;
    if (!source) return;
    list.beforeDrawing();
    morph(this.element, this.markup(source.heading));
    if (!list.afterDrawing()) list.focus(0);
    this.drawFocus();
  }

  private markup(heading: string): SafeMarkup {
    return html`<header class="card-grid-head">
        <h1 class="card-grid-title">${heading}</h1>
        <div class="gh-chips">${this.handlers.chips()}</div>
        <button type="button" class="control-button" data-rating-sort data-focusable tabindex="-1">
          ${translate(this.isSorted ? 'catalog.sortDefault' : 'catalog.sortRating')}
        </button>
      </header>
      <div class="card-grid">${this.list.markup()}</div>
      ${this.length > GRID_VIEWPORT_HEIGHT ? html`<div class="gh-grid-bar"><span></span></div>` : null}`;
  }

  private cardOf(title: TitleGroup, place: SafeMarkup): SafeMarkup {
    return titleCard(title, {
      attributes: html`data-key="gg:${title.key}" data-title-key="${title.key}" ${place}`,
      hasVersionCount: true,
      isNear: true,
      isListed: this.handlers.isListed(title),
    });
  }

  /** Marks what has the focus, and how far down it is. */
  drawFocus(): void {
    const { element, list, card, length } = this;
    for (const one of element.querySelectorAll('.focused')) one.classList.remove('focused');
    const focused = this.isSortFocused ? element.querySelector('[data-rating-sort]') : card.focused;
    if (this.handlers.hasFocus()) focused?.classList.add('focused');
    const thumb = element.querySelector<HTMLElement>('.gh-grid-bar > span');
    if (!thumb) return;
    const share = Math.max(0.12, GRID_VIEWPORT_HEIGHT / length);
    thumb.style.height = `${Math.round(100 * share)}%`;
    thumb.style.top = `${Math.round((100 * list.offset * (1 - share)) / (length - GRID_VIEWPORT_HEIGHT))}%`;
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
    this.list.focus(index);
    this.drawFocus();
    this.select();
  }

  toggleSort(): void {
    this.isSorted = !this.isSorted;
    this.toTop();
    this.draw();
  }

  /** One notch: a row further, in the same column. */
  turnWheel(step: -1 | 1): void {
    if (!this.list.glide(step)) return;
    this.isSortFocused = false;
    this.drawFocus();
  }

  private handleSortAction(action: KeyAction): void {
    if (action === 'select') this.toggleSort();
    if (action !== 'up' && action !== 'down') return;
    this.isSortFocused = false;
    this.drawFocus();
    if (action === 'up') this.handlers.onRevealTabBar();
  }

  private move(direction: NavDirection): void {
    const hasMoved = this.list.move(direction);
    this.isSortFocused = direction === 'up' && !hasMoved;
    this.drawFocus();
  }

  private select(): void {
    const title = this.titles[this.list.focused];
    if (title) this.handlers.onSelect(title);
  }

  private get titles(): readonly TitleGroup[] {
    return this.isSorted ? this.sorted : (this.source?.titles ?? []);
  }

  /** Of all rows. */
  private get length(): number {
    return Math.ceil(this.titles.length / CARD_GRID.columns.count) * CARD_GRID.pitch;
  }

  private setSource(source: GridSource): void {
    this.source = source;
    this.sorted = sortByRating(source.titles);
  }

  private toTop(): void {
    this.isSortFocused = false;
    this.card.focused = null;
    this.list.restart();
  }
}
