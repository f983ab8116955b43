/** Shows the channel number being typed, and how long it still waits for a digit. */

import { CONFIG } from '../../config/config';
import { html } from './html';
import { morph } from './morph';

/** The entry ends by itself; this only clears the screen when another key handler took the number. */
const HIDE_AFTER_MS = CONFIG.PLAYER.CHANNEL_NUMBER_TIMEOUT + 500;

let element: HTMLElement | null = null;
let hiding: ReturnType<typeof setTimeout> | undefined;
let shows = 0;

export function showNumberEntry(digits: string): void {
  if (digits === '') return;
  element ??= createNumberEntry();
  clearTimeout(hiding);
  if (!element.classList.contains('visible')) element.replaceChildren(); // what was typed last time
  shows++;
  // The countdown's key is new each time, so that its animation starts again; the digits stay.
  morph(
    element,
    html`<div class="number-entry-digits">${[...digits].map(
      (digit, position) => html`<span class="number-entry-digit" data-key="d${position}">${digit}</span>`,
    )}</div><div class="number-entry-countdown" data-key="c${shows}"><div
      class="number-entry-left" style="animation-duration: ${CONFIG.PLAYER.CHANNEL_NUMBER_TIMEOUT}ms"></div></div>`,
  );
  element.classList.add('visible');
  hiding = setTimeout(hideNumberEntry, HIDE_AFTER_MS);
}

export function hideNumberEntry(): void {
  clearTimeout(hiding);
  element?.classList.remove('visible');
}

function createNumberEntry(): HTMLElement {
  const entry = document.createElement('div');
  entry.className = 'number-entry';
  document.body.append(entry);
  return entry;
}
