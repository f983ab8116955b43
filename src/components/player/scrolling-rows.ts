/** A scrolling list of equally high rows of which only those in sight are drawn. */

import { type ListRange, ListVirtualizer } from '../toolkit/list-virtualizer';
import { ScrollGuard } from '../toolkit/scroll-guard';

const OVERSCAN_ROWS = 12;
/** At the bottom the list fades out; the focus keeps above. */
const FADE_HEIGHT = 48;
/** While the list can't be measured. */
const FALLBACK_HEIGHT = 800;

export class ScrollingRows {
  private readonly rows: ListVirtualizer;
  private readonly guard = new ScrollGuard();
  private height = FALLBACK_HEIGHT;
  private frame = 0;

  /**
   * @param find the scrolling element, if it is drawn
   * @param onScroll the viewer scrolled; at most once for each frame
   */
  constructor(
    readonly rowHeight: number,
    private readonly find: () => HTMLElement | null,
    private readonly onScroll: () => void,
  ) {
    this.rows = new ListVirtualizer({
      itemSize: rowHeight,
      overscan: OVERSCAN_ROWS,
      fallbackViewportSize: FALLBACK_HEIGHT,
    });
  }

  /** After a drawing: true when the list is not as high as it was drawn for. */
  measure(): boolean {
    const known = this.height;
    const height = this.find()?.clientHeight ?? 0;
    this.height = height > FADE_HEIGHT ? height - FADE_HEIGHT : FALLBACK_HEIGHT;
    return this.height !== known;
  }

  /** The rows to draw, a few beyond either edge among them. */
  range(count: number): ListRange {
    return this.rows.getRange(count, this.height);
  }

  /** Whether a row is at least partly in sight. */
  isInView(position: number): boolean {
    const top = this.rows.getItemOffset(position);
    const start = this.rows.scrollOffset;
    return top + this.rowHeight > start && top < start + this.height;
  }

  /** Scrolls by the least that shows the row; true when that moved the list. */
  reveal(position: number): boolean {
    return this.rows.ensureVisible(position, this.height);
  }

  center(position: number, count: number): void {
    this.rows.centerOn(Math.max(0, position), this.height);
    const furthest = Math.max(0, this.rows.getTotalSize(count) - this.height);
    if (this.rows.scrollOffset > furthest) this.rows.setScrollOffset(furthest);
  }

  toTop(): void {
    this.rows.setScrollOffset(0);
  }

  /** After a drawing: the element stands where the rows were drawn for. */
  writeOffset(): void {
    const element = this.find();
    if (element) this.guard.syncOffset(element, 'vertical', this.rows.scrollOffset);
  }

  /** Called with every scroll event of the element. */
  noteScroll(element: Element): void {
    const offset = this.guard.readUserOffset(element, 'vertical');
    if (offset === null || offset === this.rows.scrollOffset) return;
    this.rows.setScrollOffset(offset);
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0;
      this.onScroll();
    });
  }
}
