/** A column that scrolls over thousands of rows and draws only those near its window. */

import { type ListRange, ListVirtualizer } from '../toolkit/list-virtualizer';
import type { ScrollGuard } from '../toolkit/scroll-guard';

/** Rows drawn beyond each edge of the window. */
const LIST_OVERSCAN = 12;

/** Assumed while the column has no height, as its view is hidden. */
const FALLBACK_VIEWPORT_HEIGHT = 900;

/** At the bottom of a column rows run out under its edge: what comes next shows, but never holds the focus. */
export const COLUMN_FADE = 80;

export interface VirtualColumnOptions {
  /** Finds the scrolling element of the last drawing. */
  element: () => HTMLElement | null;
  /** Pitch of the rows. */
  rowHeight: number;
  guard: ScrollGuard;
  /** Draws the rows near the window. */
  draw: () => void;
}

export class VirtualColumn {
  private readonly rows: ListVirtualizer;
  private frame = 0;

  constructor(private readonly options: VirtualColumnOptions) {
    this.rows = new ListVirtualizer({
      itemSize: options.rowHeight,
      overscan: LIST_OVERSCAN,
      fallbackViewportSize: FALLBACK_VIEWPORT_HEIGHT,
    });
  }

  get offset(): number {
    return this.rows.scrollOffset;
  }

  set offset(offset: number) {
    this.rows.setScrollOffset(offset);
  }

  /** A drawing of this window is on its way. */
  get isPending(): boolean {
    return this.frame !== 0;
  }

  draw(): void {
    this.options.draw();
  }

  rangeOf(count: number): ListRange {
    return this.rows.getRange(count, this.viewport);
  }

  topOf(position: number): number {
    return this.rows.getItemOffset(position);
  }

  /** The row that stands so many pixels below the window's top. */
  positionAt(distance: number): number {
    return Math.floor((this.offset + distance) / this.options.rowHeight);
  }

  /** Scrolls by the least that shows the row; true when the offset changed. */
  reveal(position: number): boolean {
    return this.rows.ensureVisible(position, this.viewport);
  }

  center(position: number): void {
    this.rows.centerOn(position, this.viewport);
  }

  /** Takes over where the element really stands; a hidden one doesn't say. */
  readOffset(): void {
    const element = this.options.element();
    if (element?.clientHeight) this.rows.setScrollOffset(element.scrollTop);
  }

  writeOffset(): void {
    const element = this.options.element();
    if (element) this.options.guard.syncOffset(element, 'vertical', this.offset);
  }

  /** For the element's scroll events: follows the viewer, one drawing for each frame. */
  onScroll(): void {
    const element = this.options.element();
    const offset = element && this.options.guard.readUserOffset(element, 'vertical');
    if (offset === null) return;
    this.rows.setScrollOffset(offset);
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.options.draw();
    });
  }

  private get viewport(): number {
    const height = this.options.element()?.clientHeight ?? 0;
    return height > COLUMN_FADE ? height - COLUMN_FADE : FALLBACK_VIEWPORT_HEIGHT;
  }
}
