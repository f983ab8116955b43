/** The box that holds a tick once something is chosen. */

import { CHECK_ICON } from './glyphs';
import { html, raw, type SafeMarkup } from './html';

/** @param name one more class */
export function tickBox(isOn: boolean, name = ''): SafeMarkup {
  return html`<span class="tick-box ${isOn ? 'is-on' : ''} ${name}">${raw(CHECK_ICON)}</span>`;
}
