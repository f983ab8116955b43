/** Which rows of a long list to draw, and where. Arithmetic only: the element tree is the views' business. */

import { clamp } from '../../services/clamp';
import { lowestIndex } from '../../services/lowest-index';

export interface ListVirtualizerOptions {
  /** Size of every row in pixels; left out for a list whose rows differ. */
  itemSize?: number;
  /** Rows drawn beyond each edge of the window. */
  overscan: number;
  /** Window size used while none has been measured. */
  fallbackViewportSize: number;
}

/** Rows to draw; `end` is exclusive. */
export interface ListRange {
  start: number;
  end: number;
}

export class ListVirtualizer {
  private readonly itemSize: number | null;
  private readonly overscan: number;
  private readonly fallbackViewportSize: number;
  private offset = 0;
  private leading = 0;
  private sizes = new Float64Array(0);
  /** Where each row starts, and last the end of them all. */
  private offsets = new Float64Array(1);

  constructor({ itemSize, overscan, fallbackViewportSize }: ListVirtualizerOptions) {
    if (itemSize !== undefined && !(itemSize > 0)) throw new RangeError('itemSize must be greater than zero');
    if (overscan < 0) throw new RangeError('overscan must not be negative');
    if (!(fallbackViewportSize > 0)) throw new RangeError('fallbackViewportSize must be greater than zero');
    this.itemSize = itemSize ?? null;
    this.overscan = overscan;
    this.fallbackViewportSize = fallbackViewportSize;
  }

  get scrollOffset(): number {
    return this.offset;
  }

  setScrollOffset(offset: number): void {
    this.offset = Math.max(0, offset);
  }

  /** Size of what stands above the first row inside the same scrolling element. */
  setLeadingSize(size: number): void {
    this.leading = Math.max(0, size);
  }

  setItemSizes(sizes: ArrayLike<number>): void {
    if (this.itemSize !== null) throw new Error('setItemSizes is only available for variable-size lists');
    const next = Float64Array.from(sizes);
    if (!next.every((size) => size > 0)) throw new RangeError('item sizes must be greater than zero');
    this.sizes = next;
    this.offsets = new Float64Array(next.length + 1);
    this.rebuildOffsets(0);
  }

  /** Takes over measured row sizes; true when one differs from what was known. */
  updateItemSizes(changes: Iterable<{ index: number; size: number }>): boolean {
    if (this.itemSize !== null) throw new Error('updateItemSizes is only available for variable-size lists');
    const accepted = [...changes].filter(({ index }) => index >= 0 && index < this.sizes.length);
    if (!accepted.every(({ size }) => size > 0)) {
      throw new RangeError('item sizes must be greater than zero');
    }
    let lowest = this.sizes.length;
    for (const { index, size } of accepted) {
      if (Math.abs(this.sizes[index]! - size) <= 0.1) continue;
      this.sizes[index] = size;
      lowest = Math.min(lowest, index);
    }
    if (lowest === this.sizes.length) return false;
    this.rebuildOffsets(lowest);
    return true;
  }

  getTotalSize(count: number): number {
    if (this.itemSize !== null) return Math.max(0, count) * this.itemSize;
    return this.offsets[clamp(count, 0, this.sizes.length)]!;
  }

  getItemOffset(index: number): number {
    return this.getTotalSize(index);
  }

  /** The row that stands at a distance from the first one's start; the last one when it lies behind them all. */
  getIndexAt(distance: number): number {
    if (this.itemSize !== null) return Math.max(0, Math.floor(distance / this.itemSize));
    const last = Math.max(0, this.sizes.length - 1);
    return lowestIndex(last, (i) => this.offsets[i + 1]! > distance);
  }

  getRange(count: number, viewportSize = this.fallbackViewportSize): ListRange {
    return this.itemSize !== null
      ? this.fixedRange(Math.max(0, count), this.itemSize, viewportSize)
      : this.variableRange(clamp(count, 0, this.sizes.length), viewportSize);
  }

  /** Scrolls by the least that shows the whole row; true when the offset changed. */
  ensureVisible(index: number, viewportSize = this.fallbackViewportSize): boolean {
    const span = this.itemSpan(index);
    if (!span) return false;
    const before = this.offset;
    if (span.top < this.offset) this.offset = span.top;
    else if (span.bottom > this.offset + viewportSize) this.offset = Math.max(0, span.bottom - viewportSize);
    return this.offset !== before;
  }

  centerOn(index: number, viewportSize = this.fallbackViewportSize): void {
    const span = this.itemSpan(index);
    if (span) this.offset = Math.max(0, span.top - (viewportSize - (span.bottom - span.top)) / 2);
  }

  /** The window's start in row coordinates; negative while the leading block shows. */
  private get viewStart(): number {
    return this.offset - this.leading;
  }

  private itemSpan(index: number): { top: number; bottom: number } | null {
    if (index < 0) return null;
    const top = this.getItemOffset(index);
    const bottom = this.itemSize !== null ? top + this.itemSize : this.getItemOffset(index + 1);
    return bottom > top ? { top: top + this.leading, bottom: bottom + this.leading } : null;
  }

  private fixedRange(count: number, itemSize: number, viewportSize: number): ListRange {
    const visible = Math.max(1, Math.ceil(viewportSize / itemSize));
    const first = Math.max(0, Math.floor(this.viewStart / itemSize) - this.overscan);
    const start = Math.min(first, Math.max(0, count - visible)); // near the end a full window stays drawn
    return { start, end: Math.min(count, start + visible + 2 * this.overscan) };
  }

  private variableRange(count: number, viewportSize: number): ListRange {
    if (count === 0) return { start: 0, end: 0 };
    const position = clamp(this.viewStart, 0, this.offsets[count]!);
    const windowEnd = this.viewStart + viewportSize;
    const first = Math.min(count - 1, this.getIndexAt(position));
    const last = lowestIndex(count, (i) => this.offsets[i]! >= windowEnd);
    return {
      start: Math.max(0, first - this.overscan),
      end: Math.min(count, Math.max(first + 1, last) + this.overscan),
    };
  }

  private rebuildOffsets(from: number): void {
    for (let i = from; i < this.sizes.length; i++) this.offsets[i + 1] = this.offsets[i]! + this.sizes[i]!;
  }
}
