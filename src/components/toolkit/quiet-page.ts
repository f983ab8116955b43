/** A whole view that has one thing to say, such as that there is nothing in it yet. */

import { html, raw, type SafeMarkup } from './html';

/**
 * @param glyph one of the interface's glyphs
 * @param button what can be done there
 */
export function quietPage(glyph: string, title: string, text: string, button?: SafeMarkup): SafeMarkup {
  return html`<div class="quiet-page" data-nav-container>
    <div class="quiet-page-glyph">${raw(glyph)}</div>
    <h1 class="quiet-page-title">${title}</h1>
    <p class="quiet-page-text">${text}</p>
    ${button}
  </div>`;
}
