/** The posters of a category, or of one of the viewer's own lists: seven in a row, however many there are. */

import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { LongList } from '../../toolkit/long-list';
import type { CatalogHost, CatalogItem } from '../catalog-host';
import { tile as tileOf } from '../tiles';

/** The viewer's own lists come as they are drawn. */
export type PosterTile = CatalogItem | SafeMarkup;

export interface PosterGridHandlers {
  onLeaveToList(): void;
  onLeaveUpwards(): void;
}

const BROWSE_GRID_COLUMNS = 7;
/** A poster of 160 by 240 with its name below, and the gaps. */
const BROWSE_TILE_STRIDE = 194;
const BROWSE_ROW_STRIDE = 298;
const BROWSE_OVERSCAN_ROWS = 2;
const BROWSE_GRID_FALLBACK_HEIGHT = 860;

export class PosterGrid {
  readonly list: LongList;
  private tiles: readonly PosterTile[] = [];
  private key = '';
  /** The tile that had the focus last. */
  private position = 0;

  constructor(
    private readonly host: CatalogHost,
    fade: number,
    private readonly handlers: PosterGridHandlers,
  ) {
    const { container, nav } = host;
    this.list = new LongList({
      root: () => container,
      key: 'cb-tiles',
      position: 'data-grid-index',
      pitch: BROWSE_ROW_STRIDE,
      columns: { count: BROWSE_GRID_COLUMNS, pitch: BROWSE_TILE_STRIDE },
      assumedSize: BROWSE_GRID_FALLBACK_HEIGHT,
      overscan: BROWSE_OVERSCAN_ROWS,
      fade,
      count: () => this.tiles.length,
      items: () => (position, place) => this.cell(position, place),
      positionOfKey: (key) => this.positionOfCell(key),
      focus: {
        get focused() {
          return nav.focused?.closest<HTMLElement>('.cb-cell') ?? null;
        },
        focus: (cell) => nav.focus(cell?.querySelector<HTMLElement>('[data-focusable]') ?? null),
      },
    });
  }

  get hasFocus(): boolean {
    return this.list.focused >= 0;
  }

  /** @param key of what they belong to: another one starts with its first poster */
  show(key: string, tiles: readonly PosterTile[]): void {
    this.tiles = tiles;
    if (key === this.key) return;
    this.key = key;
    this.position = 0;
    this.list.restart();
  }

  /** Where the viewer was last; false without posters. */
  enter(): boolean {
    return this.tiles.length > 0 && this.list.focus(Math.min(this.position, this.tiles.length - 1));
  }

  noteFocus(): void {
    this.position = this.list.focused;
  }

  markup(): SafeMarkup {
    return html`<div class="cb-grid" data-key="cb-grid">${this.list.markup()}</div>`;
  }

  /** While a poster has the focus. */
  handleAction(action: KeyAction): boolean {
    const { list, handlers } = this;
    switch (action) {
      case 'back':
        handlers.onLeaveToList();
        return true;
      case 'left':
        if (list.focused % BROWSE_GRID_COLUMNS === 0) handlers.onLeaveToList();
        else list.move('left');
        return true;
      case 'up':
        if (list.focused < BROWSE_GRID_COLUMNS) handlers.onLeaveUpwards();
        else list.move('up');
        return true;
      case 'right':
      case 'down':
        list.move(action);
        return true;
      default:
        return false;
    }
  }

  private cell(position: number, place: SafeMarkup): SafeMarkup | null {
    const tile = this.tiles[position];
    return (
      (tile &&
        html`<div class="cb-cell" data-key="${this.key}:${position}" ${place}>${
          'value' in tile ? tile : tileOf(this.host, tile)
        }</div>`) ??
      null
    );
  }

  private positionOfCell(key: string): number {
    const start = `${this.key}:`;
    const position = key.startsWith(start) ? Number(key.slice(start.length)) : -1;
    return position < this.tiles.length ? position : -1;
  }
}
