/** How much of a programme has passed or was seen, or how far some work is. */

import { html, type SafeMarkup } from './html';

/** @param percent 0 to 100 */
export function progressBar(percent: number): SafeMarkup {
  return html`<span class="progress-bar"><span style="width:${percent}%"></span></span>`;
}
