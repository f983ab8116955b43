/**
 * Where things stand on the home, and where the focus goes: arithmetic only. The large picture and row 0 share the first
 * screen; from row 2 on, the row with the focus is the second one in sight.
 */

import { CONFIG } from '../../../config/config';
import type { CatalogRow } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { clamp } from '../../../services/clamp';
import { type ListRange, ListVirtualizer } from '../../toolkit/list-virtualizer';
import { HOME_CARD_STRIDE } from '../title-card';

/** Of the large picture, below which the rows begin. */
export const HERO_HEIGHT_PX = 460;
export const ROW_PITCH = CONFIG.TMDB.ROW_STRIDE_PX;
/** What is in sight of a row. */
const ROW_WIDTH = 1760;
/** Cards that are in sight as a whole. */
export const PAGE_CARDS = Math.floor(ROW_WIDTH / HOME_CARD_STRIDE);

/** Which row has the focus; `HERO` while the large picture has it. */
export type Place = number;
export const HERO = -1;

// A row and its cards

/** The titles of a row that have a card. */
export function shownTitles({
  titles,
  titleLimit = CONFIG.TMDB.ROW_TITLE_CAP,
}: CatalogRow): readonly TitleGroup[] {
  return titles.length > titleLimit ? titles.slice(0, titleLimit) : titles;
}

/** A last card leads to all titles when there are more than the row shows. */
export function columnCount(row: CatalogRow): number {
  const shown = shownTitles(row).length;
  return row.titles.length > shown ? shown + 1 : shown;
}

/** How far a row has to be scrolled for a card to be in sight; always by whole cards. */
export function offsetShowing(offset: number, column: number): number {
  const start = column * HOME_CARD_STRIDE;
  const nearest = clamp(offset, start + HOME_CARD_STRIDE - ROW_WIDTH, start);
  return Math.ceil(nearest / HOME_CARD_STRIDE) * HOME_CARD_STRIDE;
}

/** The card of the next row that stands where this one does on the screen. */
export function columnBelow(column: number, offset: number, nextOffset: number, nextCount: number): number {
  const next = Math.round((column * HOME_CARD_STRIDE - offset + nextOffset) / HOME_CARD_STRIDE);
  return clamp(next, 0, nextCount - 1);
}

/** The first card in sight after paging a row by so many cards. */
export function pagedColumn(offset: number, steps: number, count: number): number {
  return clamp(Math.round(offset / HOME_CARD_STRIDE) + steps, 0, count - PAGE_CARDS);
}

// The rows

/** The picture is out of sight. */
export function isHeroAway(place: Place): boolean {
  return place >= 1;
}

/** How far picture and rows are moved up together. */
export function stageOffset(place: Place): number {
  return isHeroAway(place) ? HERO_HEIGHT_PX + ROW_PITCH : 0;
}

/** Where something stands that comes below all rows. */
export function rowsEnd(count: number): number {
  return HERO_HEIGHT_PX + count * ROW_PITCH;
}

/** How far the rows are moved up beyond that. */
export function rowsOffset(place: Place): number {
  return Math.max(0, place - 2) * ROW_PITCH;
}

/** The screenful that shows: rows 1 and 2 share one, as the picture and row 0 do. */
export function viewPosition(place: Place): number {
  return rowsOffset(place) + (isHeroAway(place) ? ROW_PITCH : 0);
}

/** Rows in sight or next to it, whose pictures come first. */
export function isNearRow(row: number, place: Place): boolean {
  return Math.abs(row - Math.max(0, place)) <= 1;
}

/** Where one step of the wheel leads: to the next screenful. Null when there is none; never to the picture. */
export function placeAfterWheel(place: Place, step: -1 | 1, rowCount: number): Place | null {
  for (let row = place + step; row >= 0 && row < rowCount; row += step) {
    if (viewPosition(row) !== viewPosition(place)) return row;
  }
  return null;
}

// What exists

const cards = new ListVirtualizer({
  itemSize: HOME_CARD_STRIDE,
  overscan: 3,
  fallbackViewportSize: ROW_WIDTH,
});
const rows = new ListVirtualizer({
  itemSize: ROW_PITCH,
  overscan: 'fetchPriority' in HTMLImageElement.prototype ? 3 : 2, // else distant pictures hold up the near ones
  fallbackViewportSize: 3 * ROW_PITCH,
});

/** The cards to draw of a row. */
export function cardRange(offset: number, count: number): ListRange {
  cards.setScrollOffset(offset);
  return cards.getRange(count);
}

/** The rows to draw. */
export function rowRange(place: Place, count: number, height: number): ListRange {
  rows.setScrollOffset(viewPosition(place));
  return rows.getRange(count, height || undefined);
}
