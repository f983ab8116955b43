/** A column that scrolls over thousands of rows and draws only those near its window. */

import { type ListRange, ListVirtualizer } from './list-virtualizer';
import { ScrollGuard } from './scroll-guard';

/** Rows drawn beyond each edge of the window. */
const OVERSCAN = 12;

export interface VirtualColumnOptions {
  /** Finds the scrolling element of the last drawing. */
  element: () => HTMLElement | null;
  /** Pitch of the rows. */
  rowHeight: number;
  /** So far above the bottom, rows run out under the edge: what comes next shows, but never holds the focus. */
  fade: number;
  /** Height of the element until it has been drawn. */
  assumedHeight: number;
  /** Draws the rows near the window. */
  draw: () => void;
}

export class VirtualColumn {
  private readonly rows: ListVirtualizer;
  private readonly guard = new ScrollGuard();
  /** As it was at the last drawing: asking earlier would lay out the page once more. */
  private height: number;
  private frame = 0;

  constructor(private readonly options: VirtualColumnOptions) {
    this.height = options.assumedHeight;
    this.rows = new ListVirtualizer({
      itemSize: options.rowHeight,
      overscan: OVERSCAN,
      fallbackViewportSize: options.assumedHeight,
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
    return this.rows.getRange(count, this.height);
  }

  topOf(position: number): number {
    return this.rows.getItemOffset(position);
  }

  /** The row that stands so many pixels below the window's top. */
  positionAt(distance: number): number {
    return Math.floor((this.offset + distance) / this.options.rowHeight);
  }

  /** At least a part of the row shows. */
  isInSight(position: number): boolean {
    const top = this.topOf(position) - this.offset;
    return top + this.options.rowHeight > 0 && top < this.height;
  }

  /** Scrolls by the least that shows the row; true when the offset changed. */
  reveal(position: number): boolean {
    return this.rows.ensureVisible(position, this.focusHeight);
  }

  center(position: number): void {
    this.rows.centerOn(position, this.focusHeight);
  }

  /** Takes over where the element really stands; a hidden one doesn't say. */
  readOffset(): void {
    const element = this.options.element();
    if (!element?.clientHeight) return;
    this.height = element.clientHeight;
    this.offset = element.scrollTop;
  }

  /** After a drawing: scrolls the element to where its rows were drawn for, as far as it goes. */
  writeOffset(): void {
    const element = this.options.element();
    if (!element) return;
    this.guard.syncOffset(element, 'vertical', this.offset);
    this.readOffset();
  }

  /** For the element's scroll events: follows the viewer, one drawing for each frame. */
  onScroll(): void {
    const element = this.options.element();
    const offset = element && this.guard.readUserOffset(element, 'vertical');
    if (offset === null || offset === this.offset) return;
    this.offset = offset;
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.draw();
    });
  }

  /** The part of the window that may hold the focus. */
  private get focusHeight(): number {
    return this.height - this.options.fade;
  }
}
