/** Keeps a panel's focused row in view without moving anything but its list. */

/** So much of the neighbouring row shows, too; at the bottom the list fades out there. */
const PEEK = 48;

/** Scrolls the list by the shortest way; `scrollIntoView` would also pull at the page around a sliding panel. */
export function revealRow(list: HTMLElement | null, row: HTMLElement | null): void {
  if (!list || !row) return;
  const view = list.getBoundingClientRect();
  const box = row.getBoundingClientRect();
  if (box.top - PEEK < view.top) list.scrollTop += box.top - PEEK - view.top;
  else if (box.bottom + PEEK > view.bottom) list.scrollTop += box.bottom + PEEK - view.bottom;
}
