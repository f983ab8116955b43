/**
 * A list that scrolls over thousands of items and draws only those near its window: rows of one height, rows of
 * different heights, grids, and rows whose cards stand side by side. The focus goes to positions, drawn or not.
 */

import { FrameDrawing } from './frame-drawing';
import { GridVirtualizer } from './grid-virtualizer';
import { html, raw, type SafeMarkup } from './html';
import type { ListRange } from './list-virtualizer';
import type { NavDirection } from './nav-geometry';
import { type ScrollAxis, ScrollGuard } from './scroll-guard';
import { WheelNotches, wheelDeltaPixels } from './wheel-notches';

/** Who knows what has the focus: a view's `SpatialNavigator`, or what a panel has in its place. */
export interface FocusHolder {
  readonly focused: HTMLElement | null;
  focus(element: HTMLElement | null): void;
  /** In a page: the list has moved it, which stops it on its way to a focus elsewhere. */
  arrive?(): void;
}

/** Draws an item, whose element bears the attributes in `place`. */
export type DrawItem = (position: number, place: SafeMarkup) => SafeMarkup | null;

export interface LongListOptions {
  /** What the list is drawn into; null while that isn't on the page. */
  root: () => Element | null;
  /** The `data-key` of the list's spacer, whose parent scrolls. */
  key: string;
  /** The attribute that holds an item's position. */
  position: `data-${string}`;
  /** Size of an item with the gap behind it. Where items differ: an estimate, until one is drawn and measured. */
  pitch: number | ((position: number) => number);
  /** Only where items differ: the gap, which measuring an item doesn't tell. */
  gap?: number;
  /** Only for a grid. */
  columns?: { count: number; pitch: number };
  /** The items stand side by side. */
  sideways?: boolean;
  /** More stands above and below the list in the element that scrolls. */
  inPage?: boolean;
  /** Whole rows glide through the window, which the viewer can't scroll: the wheel moves the focus along. */
  glides?: boolean;
  /** This close to the window's end, items run out under its edge: they show there, but never hold the focus. */
  fade?: number;
  /** Something lies over the window's start: the item before the focused one has to show, too. */
  showsItemBefore?: boolean;
  /** Size of the window until it has been drawn. */
  assumedSize: number;
  /** Items or rows of a grid drawn beyond each edge of the window. */
  overscan?: number;
  count: () => number;
  /** Asked once for each drawing, so that items can share what they need. */
  items: () => DrawItem;
  /** Where the item with that `data-key` stands now; -1 when it is gone. */
  positionOfKey: (key: string) => number;
  focus: FocusHolder;
  /** The list has drawn other items by itself, as the viewer moved in it. */
  onDrawn?: () => void;
}

export class LongList {
  /** A list is a grid of one column; one that runs sideways is the same, turned. */
  private readonly grid: GridVirtualizer;
  private readonly guard = new ScrollGuard();
  private readonly wheel = new WheelNotches();
  private readonly drawing = new FrameDrawing(() => this.draw());
  /** Of the window, at the last drawing: asking earlier would lay out the page once more. */
  private size: number;
  /** Where the list begins in the element that scrolls: 0 unless it stands in a page. */
  private lead = 0;
  /** The offset was chosen while no element could take it. */
  private isUnwritten: boolean;
  /** How many items have an estimated or a measured size. */
  private sized = 0;
  /** The item to focus once the view is drawn; -1 while the focus is elsewhere. */
  private held = -1;
  private isRestarted = false;

  constructor(private readonly options: LongListOptions) {
    const { pitch, columns = { count: 1, pitch: 1 }, overscan = 12, assumedSize } = options;
    this.size = assumedSize;
    this.isUnwritten = !options.inPage; // a page knows itself where it stands
    this.grid = new GridVirtualizer({
      columnStride: columns.pitch,
      fallbackViewportWidth: columns.pitch * columns.count,
      rowStride: typeof pitch === 'number' ? pitch : undefined,
      fallbackViewportHeight: assumedSize,
      overscanRows: overscan,
    });
  }

  // Drawing

  /** For the view's markup: the items near the window, in a spacer as long as all of them. */
  markup(): SafeMarkup {
    const { key, sideways, glides } = this.options;
    const { start, end } = this.range();
    const length = this.grid.getTotalSize(this.count());
    const shift = glides ? `;transform:${this.shift}` : '';
    return html`<div class="list-spacer" data-key="${key}" style="${sideways ? 'width' : 'height'}:${length}px${shift}">${this.itemsMarkup(start, end)}</div>`;
  }

  /** Draws the items that have come near the window. Those that were there stay as they are, which is what makes it quick. */
  draw(): void {
    this.drawing.cancel();
    const { spacer } = this;
    if (!spacer) return;
    const { focus, onDrawn } = this.options;
    const { start, end } = this.range();
    for (const item of [...spacer.children]) {
      const position = this.positionOf(item);
      if (position < start || position >= end) item.remove();
    }
    const { firstElementChild: first, lastElementChild: last } = spacer;
    const kept = first
      ? { start: this.positionOf(first), end: this.positionOf(last) + 1 }
      : { start: end, end };
    spacer.insertAdjacentHTML('afterbegin', this.itemsMarkup(start, kept.start).value);
    spacer.insertAdjacentHTML('beforeend', this.itemsMarkup(kept.end, end).value);
    if (focus.focused && !focus.focused.isConnected) focus.focus(null);
    this.measure();
    onDrawn?.();
  }

  /**
   * Before the whole view is drawn anew. The item with the focus keeps it wherever it stands then; when it is gone,
   * the one that takes its place has it. What is in sight stays there when items come or go before it.
   * @param key of the item that shall have the focus, when it is another one
   */
  beforeDrawing(key?: string | null): void {
    this.readOffset();
    const { focused, offset } = this;
    const ownKey = keyOf(this.options.focus.focused);
    // A row that the viewer has scrolled out of sight doesn't pull the list back.
    const isSought = this.isInSight(focused) || (key ?? ownKey) !== ownKey;
    const first = this.positionAt(0);
    const firstKey = offset > 0 && first !== focused ? keyOf(this.itemAt(first)) : null;
    const hidden = offset - this.startOf(first);

    const last = this.count() - 1;
    const moved = this.find(firstKey);
    if (moved >= 0 && moved !== first) this.scrollTo(this.startOf(moved) + hidden);
    const found = this.find(key ?? ownKey);
    this.held = found >= 0 ? found : Math.min(focused, this.isRestarted ? 0 : last, last);
    this.isRestarted = false;
    if (this.held >= 0 && isSought) this.reveal(this.held);
  }

  /** After the view was drawn: true when an item of this list has the focus. */
  afterDrawing(): boolean {
    if (this.options.inPage) this.followPage();
    else this.writeOffset();
    this.measure();
    const item = this.itemAt(this.held);
    if (item) this.options.focus.focus(item);
    return item !== null;
  }

  // The focus

  /** The position of the item that has the focus; -1 while that is elsewhere. */
  get focused(): number {
    return this.positionOf(this.options.focus.focused);
  }

  positionOf(item: Element | null): number {
    return Number(item?.getAttribute(this.options.position) ?? -1);
  }

  /**
   * Gives an item the focus, and scrolls to it when it isn't in sight.
   * @param centred it then comes to the middle instead of the nearest edge
   */
  focus(position: number, centred = false): boolean {
    const hasMoved = this.reveal(position);
    if (hasMoved && centred) this.center(position);
    if (this.isUnwritten) this.writeOffset();
    if (hasMoved || this.drawing.isPending || !this.itemAt(position)) {
      this.draw();
      if (this.reveal(position)) this.writeOffset(); // other heights were estimated
    }
    const item = this.itemAt(position);
    if (item) this.options.focus.focus(item);
    return item !== null;
  }

  /** Moves the focus as an arrow does; false at an edge, and while the focus is elsewhere. */
  move(direction: NavDirection): boolean {
    const { focused } = this;
    const next = this.adjacent(focused, direction);
    return focused >= 0 && next !== focused && this.focus(next);
  }

  /** The position that an arrow leads to; the same one at an edge. */
  adjacent(position: number, direction: NavDirection): number {
    const turned = this.options.sideways ? TURNED[direction] : direction;
    return this.grid.getAdjacentIndex(position, turned, this.options.count());
  }

  /** Moves the focus by the notches of a wheel, where lists don't scroll by it; true when it moved. */
  onWheel({ deltaX, deltaY, deltaMode }: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>): boolean {
    const { sideways } = this.options;
    const delta = wheelDeltaPixels(sideways ? deltaX || deltaY : deltaY, deltaMode, this.size);
    const step = this.wheel.step(delta, performance.now());
    if (step === 0) return false;
    if (this.options.glides) return this.glide(step);
    return this.move(sideways ? (step < 0 ? 'left' : 'right') : step < 0 ? 'up' : 'down');
  }

  /** Where items glide: a row further, and the focus with it in its column. False at the end. */
  glide(step: -1 | 1): boolean {
    const last = this.options.count() - 1;
    const row = this.positionAt(step > 0 ? this.focusSize : -1);
    if (row > last || row === this.positionAt(0)) return false;
    return this.focus(Math.min(last, row + (Math.max(0, this.focused) % this.columns)));
  }

  // Scrolling

  /** Other items from now on: the next drawing starts with the first. */
  restart(): void {
    this.sized = 0;
    this.isRestarted = true;
    this.scrollTo(Math.min(this.offset, this.lead));
  }

  /** Scrolls by the least that shows an item; true when the offset changed. To be drawn afterwards. */
  reveal(position: number): boolean {
    this.count();
    const before = this.options.showsItemBefore && position > 0 && this.scrollFor(position - 1);
    return this.scrollFor(position) || before === true;
  }

  center(position: number): void {
    this.count();
    this.grid.centerOn(position, undefined, this.focusSize);
    this.isUnwritten = true;
  }

  /** The item at a distance from the window's start. */
  positionAt(distance: number): number {
    return this.grid.rows.getIndexAt(this.offset + distance - this.lead) * this.columns;
  }

  /** For every scroll event of the view: follows the viewer, one drawing for each frame. */
  onScroll(element: EventTarget | null): void {
    const scroller = this.spacer?.parentElement;
    if (!scroller || element !== scroller) return;
    const offset = this.guard.readUserOffset(scroller, this.axis);
    if (offset === null || offset === this.offset) return;
    this.grid.setScrollOffset(offset);
    this.drawing.request();
  }

  /** Scrolls the element to where its items were drawn for, as far as it goes. A hidden one can't. */
  writeOffset(): void {
    const { spacer } = this;
    const scroller = spacer?.parentElement;
    if (!scroller) return;
    const { glides, inPage } = this.options;
    if (glides) spacer.style.transform = this.shift;
    else if (inPage)
      scroller.scrollTop = this.offset; // once, since the focus may be elsewhere by the next frame
    else this.guard.syncOffset(scroller, this.axis, this.offset);
    this.isUnwritten = false;
    this.readOffset();
  }

  /** What stands above the list may have another height now: the items in sight stay where they are. */
  private followPage(): void {
    const { lead, offset, spacer } = this;
    const scroller = spacer?.parentElement;
    if (!scroller) return;
    this.lead =
      spacer.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
    this.grid.rows.setLeadingSize(this.lead);
    // Elsewhere the browser sees to it, without stopping a page that is scrolling to its focus.
    const isHeld = this.focused >= 0 && lead > 0 && offset > lead;
    if (isHeld && lead !== this.lead) this.scrollTo(offset + this.lead - lead);
    if (this.isUnwritten) this.writeOffset();
    else this.readOffset();
    if (lead !== this.lead || offset !== this.offset) this.draw();
  }

  /** Takes over where the element really stands. */
  private readOffset(): void {
    const scroller = this.spacer?.parentElement;
    const { sideways, glides } = this.options;
    const size = scroller && (sideways ? scroller.clientWidth : scroller.clientHeight);
    if (!size) {
      this.isUnwritten ||= !this.options.inPage;
      return;
    }
    this.size = size;
    if (!this.isUnwritten && !glides)
      this.grid.setScrollOffset(sideways ? scroller.scrollLeft : scroller.scrollTop);
  }

  private scrollFor(position: number): boolean {
    const hasMoved = this.grid.ensureVisible(position, undefined, this.focusSize);
    this.isUnwritten ||= hasMoved;
    return hasMoved;
  }

  private scrollTo(offset: number): void {
    this.grid.setScrollOffset(offset);
    this.isUnwritten = true;
  }

  // What the list consists of

  /** How far down the window is. */
  get offset(): number {
    return this.grid.scrollOffset;
  }

  private get columns(): number {
    return this.options.columns?.count ?? 1;
  }

  private get axis(): ScrollAxis {
    return this.options.sideways ? 'horizontal' : 'vertical';
  }

  /** The part of the window that may hold the focus. */
  private get focusSize(): number {
    const { size, options } = this;
    const { fade = 0, glides, pitch } = options;
    return glides && typeof pitch === 'number' ? Math.max(pitch, size - (size % pitch)) : size - fade;
  }

  /** How far items that glide are moved. */
  private get shift(): string {
    return `translateY(${-this.offset}px)`;
  }

  private get spacer(): HTMLElement | null {
    return this.options.root()?.querySelector<HTMLElement>(`[data-key="${this.options.key}"]`) ?? null;
  }

  private itemAt(position: number): HTMLElement | null {
    return position < 0
      ? null
      : (this.spacer?.querySelector<HTMLElement>(`[${this.options.position}="${position}"]`) ?? null);
  }

  /** The number of items. Where they differ, each has a size from here on. */
  private count(): number {
    const { count, pitch } = this.options;
    const items = count();
    if (typeof pitch === 'function' && items !== this.sized) {
      this.grid.rows.setItemSizes(Array.from({ length: items }, (_, position) => pitch(position)));
      this.sized = items;
    }
    return items;
  }

  private find(key: string | null): number {
    return key === null ? -1 : this.options.positionOfKey(key);
  }

  private startOf(position: number): number {
    return this.lead + this.grid.getItemPosition(position, this.columns).top;
  }

  private isInSight(position: number): boolean {
    const start = this.startOf(position) - this.offset;
    return position >= 0 && start < this.size && this.startOf(position + this.columns) > this.offset;
  }

  /** The items to draw; the end is exclusive. */
  private range(): ListRange {
    return this.grid.getRange(this.count(), undefined, this.size);
  }

  private itemsMarkup(start: number, end: number): SafeMarkup {
    const { position: attribute } = this.options;
    const drawItem = this.options.items();
    const items: (SafeMarkup | null)[] = [];
    for (let position = start; position < end; position++) {
      items.push(drawItem(position, html`${raw(attribute)}="${position}" style="${this.placeOf(position)}"`));
    }
    return html`${items}`;
  }

  private placeOf(position: number): string {
    const { top, left } = this.grid.getItemPosition(position, this.columns);
    if (this.options.sideways) return `left:${top}px`;
    return this.columns > 1 ? `top:${top}px;left:${left}px` : `top:${top}px`;
  }

  /** Where items differ, takes over how large the drawn ones are, and moves them to where they belong now. */
  private measure(): void {
    const { spacer, axis } = this;
    const { pitch, gap = 0 } = this.options;
    if (typeof pitch === 'number' || !spacer) return;
    this.readOffset(); // an older one, written back, would stop a page on its way
    const { offset } = this;
    const items = [...spacer.children] as HTMLElement[];
    const sizes = items.map((item) => {
      const size = axis === 'vertical' ? item.offsetHeight : item.offsetWidth;
      return { index: this.positionOf(item), size: size + gap };
    });
    // What the viewer looks at stays where it is.
    const anchor = this.isInSight(this.focused) ? this.focused : this.positionAt(0);
    const distance = this.startOf(anchor) - offset;
    if (!this.grid.rows.updateItemSizes(sizes.filter(({ size }) => size > gap))) return;
    spacer.style[axis === 'vertical' ? 'height' : 'width'] = `${this.grid.getTotalSize(this.sized)}px`;
    for (const item of items) item.style.cssText = this.placeOf(this.positionOf(item));
    this.scrollTo(this.startOf(anchor) - distance);
    this.writeOffset();
    if (this.focused < 0) this.options.focus.arrive?.();
  }
}

/** The way an arrow goes in a list that was turned. */
const TURNED = { left: 'up', right: 'down', up: 'left', down: 'right' } as const;

function keyOf(element: HTMLElement | null): string | null {
  return element?.getAttribute('data-key') ?? null;
}
