/** One row of the home: its name, and its cards side by side, of which only those near the window exist. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import type { CatalogRow } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { clamp } from '../../../services/clamp';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { queryAll } from '../../toolkit/elements';
import { CHEVRON_LEFT_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { ListRange } from '../../toolkit/list-virtualizer';
import { morph } from '../../toolkit/morph';
import { markPostersNear } from '../poster';
import { HOME_CARD_STRIDE, titleCard, viewAllCard } from '../title-card';
import {
  cardRange,
  columnCount,
  offsetShowing,
  PAGE_CARDS,
  pagedColumn,
  ROW_PITCH,
  shownTitles,
} from './home-places';

export class CardRow {
  /** The card that has the focus whenever the row has it. */
  column = 0;
  /** How far it is scrolled, in pixels. */
  offset = 0;
  /** Null while the row is far away. */
  element: HTMLElement | null = null;
  readonly count: number;
  private readonly titles: readonly TitleGroup[];
  private drawn: ListRange = { start: 0, end: 0 };
  /** What the element shows, as one text. */
  private state = '';

  constructor(
    readonly row: CatalogRow,
    private readonly index: number,
    private readonly isListed: (title: TitleGroup) => boolean,
    earlier?: CardRow,
  ) {
    this.titles = shownTitles(row);
    this.count = columnCount(row);
    if (!earlier) return;
    this.element = earlier.element;
    this.column = clamp(earlier.column, 0, this.count - 1);
    this.offset = Math.min(earlier.offset, pagedColumn(earlier.offset, 0, this.count) * HOME_CARD_STRIDE);
  }

  /** Null on the card that leads to all titles. */
  get title(): TitleGroup | null {
    return this.titles[this.column] ?? null;
  }

  /** The titles on either side of the focused one. */
  get neighbours(): readonly TitleGroup[] {
    const { titles, column } = this;
    return [titles[column + 1], titles[column - 1]].filter((title) => title !== undefined);
  }

  resumeOf(title: TitleGroup): ResumePoint | undefined {
    return this.row.resumeEntries?.get(title.key)?.[0];
  }

  focusColumn(column: number): void {
    this.column = clamp(column, 0, this.count - 1);
    this.reveal();
  }

  /** Scrolls by the least that shows the focused card. */
  reveal(): void {
    this.offset = offsetShowing(this.offset, this.column);
  }

  restart(): void {
    this.column = 0;
    this.offset = 0;
  }

  /** Scrolls by so many cards; false at the row's end. */
  page(steps: number): boolean {
    const first = pagedColumn(this.offset, steps, this.count);
    if (first === Math.round(this.offset / HOME_CARD_STRIDE)) return false;
    this.offset = first * HOME_CARD_STRIDE;
    if (this.column < first || this.column >= first + PAGE_CARDS) this.column = first;
    return true;
  }

  /**
   * Brings the element up to date.
   * @param isNear in sight or next to it: its pictures come first
   * @param isWhole all cards are drawn anew, not only when others come into the window
   */
  draw(hasFocus: boolean, isNear: boolean, isWhole: boolean): HTMLElement {
    const isNew = this.element === null;
    this.element ??= document.createElement('section');
    const { start, end } = cardRange(this.offset, this.count);
    const state = `${this.offset} ${hasFocus ? this.column : ''} ${isNear}`;
    const isSame = state === this.state;
    this.state = state;
    if (isNew || isWhole || start !== this.drawn.start || end !== this.drawn.end) {
      this.drawn = { start, end };
      this.drawCards(this.element, hasFocus, isNear);
    } else if (!isSame) {
      this.update(this.element, hasFocus, isNear);
    }
    return this.element;
  }

  /** The row is far away now. */
  drop(): void {
    this.element?.remove();
    this.element = null;
  }

  private drawCards(element: HTMLElement, hasFocus: boolean, isNear: boolean): void {
    const { row, index, offset, drawn } = this;
    element.className = 'gh-row';
    element.dataset.key = `genre:${row.id}`;
    element.dataset.genreRow = `${index}`;
    element.dataset.near = `${isNear}`;
    element.style.top = `${index * ROW_PITCH}px`;
    const cards: SafeMarkup[] = [];
    for (let column = drawn.start; column < drawn.end; column++) {
      cards.push(this.card(column, hasFocus && column === this.column, isNear));
    }
    morph(
      element,
      html`<h2 class="card-row-title">${row.name}</h2>
        <div class="gh-track" style="width:${this.count * HOME_CARD_STRIDE}px;transform:translateX(${-offset}px)">${cards}</div>
        ${platform.pointer ? this.arrows() : null}`,
    );
  }

  private card(column: number, isFocused: boolean, isNear: boolean): SafeMarkup {
    const { row, index } = this;
    const title = this.titles[column];
    const place = html`data-row-index="${index}" data-col-index="${column}" style="left:${column * HOME_CARD_STRIDE}px"`;
    if (!title) {
      const attributes = html`data-key="gh-more:${row.id}" data-view-all="${row.id}" ${place}`;
      return viewAllCard(row.titleCount ?? row.titles.length, { attributes, isFocused, name: row.name });
    }
    return titleCard(title, {
      attributes: html`data-key="gh:${title.key}" data-title-key="${title.key}" ${place}`,
      hasVersionCount: true,
      isFocused,
      isNear,
      isListed: this.isListed(title),
      rank: row.prefixes?.[column],
      resume: this.resumeOf(title),
    });
  }

  private arrows(): SafeMarkup {
    const arrow = (direction: -1 | 1) => html`<button type="button" class="gh-arrow" tabindex="-1"
      data-row-page="${direction}" data-row-index="${this.index}" ${this.canPage(direction) ? null : raw('hidden')}
      aria-label="${translate(direction < 0 ? 'common.previous' : 'common.next')}">${raw(CHEVRON_LEFT_ICON)}</button>`;
    return html`${arrow(-1)}${arrow(1)}`;
  }

  private canPage(direction: -1 | 1): boolean {
    const first = Math.round(this.offset / HOME_CARD_STRIDE);
    return direction < 0 ? first > 0 : first + PAGE_CARDS < this.count;
  }

  /** The same cards: only focus, scrolling and the order of loading can differ. */
  private update(element: HTMLElement, hasFocus: boolean, isNear: boolean): void {
    const track = element.querySelector<HTMLElement>('.gh-track');
    if (track) track.style.transform = `translateX(${-this.offset}px)`;
    for (const card of queryAll('.focused', element)) card.classList.remove('focused');
    if (hasFocus) element.querySelector(`[data-col-index="${this.column}"]`)?.classList.add('focused');
    for (const arrow of queryAll<HTMLButtonElement>('.gh-arrow', element)) {
      arrow.hidden = !this.canPage(arrow.dataset.rowPage === '-1' ? -1 : 1);
    }
    if (element.dataset.near === `${isNear}`) return;
    element.dataset.near = `${isNear}`;
    markPostersNear(element, isNear);
  }
}
