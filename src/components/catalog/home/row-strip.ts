/** The rows of the home, one below the other. Each keeps its place and its scrolling while others come and go. */

import type { CatalogRow } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { CardRow } from './card-row';
import { isNearRow, type Place, rowRange, rowsOffset } from './home-places';

export class RowStrip {
  readonly element = document.createElement('div');
  rows: readonly CardRow[] = [];
  /** Those that have an element. */
  private mounted: readonly CardRow[] = [];

  constructor(private readonly isListed: (title: TitleGroup) => boolean) {
    this.element.className = 'gh-rows';
  }

  setRows(rows: readonly CatalogRow[]): void {
    const earlier = new Map(this.rows.map((row) => [row.row.id, row]));
    this.rows = rows.map((row, index) => {
      const same = earlier.get(row.id);
      earlier.delete(row.id);
      return new CardRow(row, index, this.isListed, same);
    });
    const kept = new Set(this.rows.map(({ element }) => element));
    for (const row of this.mounted) if (!kept.has(row.element)) row.drop();
    this.mounted = this.rows.filter(({ element }) => element !== null);
  }

  /**
   * @param place what the screen shows
   * @param focused the row that has the focus; `HERO` for none
   * @param isWhole all that exists is drawn anew
   */
  draw(place: Place, focused: Place, viewHeight: number, isWhole: boolean): void {
    const { start, end } = rowRange(place, this.rows.length, viewHeight);
    const wanted = this.rows.slice(start, end);
    for (const row of this.mounted) if (!wanted.includes(row)) row.drop();
    this.mounted = wanted;
    let next: HTMLElement | null = null;
    for (let i = wanted.length - 1; i >= 0; i--) {
      const index = start + i;
      const element: HTMLElement = wanted[i]!.draw(index === focused, isNearRow(index, place), isWhole);
      if (element.parentNode !== this.element || element.nextElementSibling !== next) {
        this.element.insertBefore(element, next);
      }
      next = element;
    }
    this.element.style.transform = `translateY(${-rowsOffset(place)}px)`;
  }
}
