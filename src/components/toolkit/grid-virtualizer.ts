/** Which cells of a long grid to draw, and where. */

import { clamp } from '../../services/clamp';
import { ListVirtualizer } from './list-virtualizer';
import type { NavDirection } from './nav-geometry';

export interface GridVirtualizerOptions {
  /** Width of a cell with its gap. */
  columnStride: number;
  /** Height of a cell with its gap; left out for a grid whose rows differ. */
  rowStride?: number;
  /**
   * Handed on as the row list's `overscan`, so it counts whole rows, whatever the number of
   * columns.
   */
  overscanRows: number;
  /**
   * Stands in for the width wherever a call leaves it out, so it must be greater than zero like
   * the stride.
   */
  fallbackViewportWidth: number;
  fallbackViewportHeight: number;
}

/** Items and rows to draw; both ends are exclusive. */
export interface GridRange {
  /**
   * Item indexes, while `startRow` and `endRow` count rows: with 4 columns, rows 2 to 5 are items
   * 8 to 20, or fewer where the items run out.
   */
  start: number;
  end: number;
  startRow: number;
  endRow: number;
  columns: number;
}

/**
 * Splits a grid into columns, which are worked out here, and rows, which a `ListVirtualizer`
 * handles as if each were one list item. Calls about the same layout need the same width, because
 * the column count follows from it and is not stored.
 */
export class GridVirtualizer {
  private readonly columnStride: number;
  private readonly fallbackViewportWidth: number;
  readonly rows: ListVirtualizer;

  constructor(options: GridVirtualizerOptions) {
    // Written as a negated comparison so that NaN is refused too; `columnStride <= 0` would let it
    // through.
    if (!(options.columnStride > 0)) throw new RangeError('columnStride must be greater than zero');
    if (!(options.fallbackViewportWidth > 0)) {
      throw new RangeError('fallbackViewportWidth must be greater than zero');
    }
    this.columnStride = options.columnStride;
    this.fallbackViewportWidth = options.fallbackViewportWidth;
    this.rows = new ListVirtualizer({
      itemSize: options.rowStride,
      overscan: options.overscanRows,
      fallbackViewportSize: options.fallbackViewportHeight,
    });
  }

  get scrollOffset(): number {
    return this.rows.scrollOffset;
  }

  setScrollOffset(offset: number): void {
    this.rows.setScrollOffset(offset);
  }

  getColumnCount(width = this.fallbackViewportWidth): number {
    // At least one column, even when the width is smaller than a cell, so the divisions by this
    // count stay finite. A width of 1000 with a stride of 300 gives 3.
    return Math.max(1, Math.floor(width / this.columnStride));
  }

  getRowCount(count: number, width?: number): number {
    // Rounds up so that a last, partly filled row counts: 10 items in 4 columns are 3 rows.
    return Math.ceil(Math.max(0, count) / this.getColumnCount(width));
  }

  getTotalSize(count: number, width?: number): number {
    return this.rows.getTotalSize(this.getRowCount(count, width));
  }

  getRange(count: number, width?: number, height?: number): GridRange {
    const columns = this.getColumnCount(width);
    const { start: startRow, end: endRow } = this.rows.getRange(this.getRowCount(count, width), height);
    // The last row may be partly filled, so both ends are cut to the count: 10 items in 4 columns
    // with rows 1 to 3 give items 4 to 10, not 12.
    return {
      start: Math.min(count, startRow * columns),
      end: Math.min(count, endRow * columns),
      startRow,
      endRow,
      columns,
    };
  }

  /**
   * Takes the column count instead of a width; pass the `columns` of the range being drawn, or
   * cells land in the wrong places. With 4 columns, item 6 is in column 2 of row 1.
   */
  getItemPosition(index: number, columns: number): { left: number; top: number } {
    const item = Math.max(0, index);
    return {
      left: (item % columns) * this.columnStride,
      top: this.rows.getItemOffset(Math.floor(item / columns)),
    };
  }

  ensureVisible(index: number, width?: number, height?: number): boolean {
    return this.rows.ensureVisible(Math.floor(index / this.getColumnCount(width)), height);
  }

  centerOn(index: number, width?: number, height?: number): void {
    this.rows.centerOn(Math.floor(index / this.getColumnCount(width)), height);
  }

  /** The item that an arrow reaches; the edges hold, nothing wraps. -1 in an empty grid. */
  getAdjacentIndex(index: number, direction: NavDirection, count: number, width?: number): number {
    if (count <= 0) return -1;
    const columns = this.getColumnCount(width);
    // Must follow the check for an empty grid, since `count - 1` would be -1 there.
    const item = clamp(index, 0, count - 1);
    const column = item % columns;
    switch (direction) {
      case 'left':
        return column === 0 ? item : item - 1;
      case 'right':
        // The last item may sit before the last column, so it needs its own check.
        return column === columns - 1 || item === count - 1 ? item : item + 1;
      case 'up':
        return item < columns ? item : item - columns;
      case 'down':
        // Stays put when nothing lies directly below, even if a shorter last row exists: of 10
        // items in 4 columns, item 5 moves to 9 but item 7 stays.
        return item + columns >= count ? item : item + columns;
    }
  }
}
