/** The rows of the panels over the picture: which one is meant by the pointer, and how the focused one comes into sight. */

import { query } from '../toolkit/elements';

/** How much of the neighbouring row stays in sight; at the bottom the list fades out there. */
const PEEK = 48;

/** The place that a row's attribute names; -1 beside the rows. */
export function rowAt(target: EventTarget | null, attribute: string): number {
  const row = (target as Element).closest(`[${attribute}]`);
  return row ? Number(row.getAttribute(attribute)) : -1;
}

/** Scrolls by the shortest way; `scrollIntoView` would also pull at the page around a sliding panel. */
export function revealFocusedRow(panel: HTMLElement): void {
  const list = query('.panel-rows', panel);
  const row = query('.focused', panel);
  if (!list || !row) return;
  const view = list.getBoundingClientRect();
  const box = row.getBoundingClientRect();
  if (box.top - PEEK < view.top) list.scrollTop += box.top - PEEK - view.top;
  else if (box.bottom + PEEK > view.bottom) list.scrollTop += box.bottom + PEEK - view.bottom;
}
