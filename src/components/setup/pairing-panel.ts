/** The panel that leads a phone here: a QR code, the same by hand, or why there is none. Its owner draws it. */

import qrcode from 'qrcode-generator';
import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import type { PairingState } from '../../services/pairing/pairing-session';
import { controlButtonMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';

/** Pixels of one module in the picture; the sheet scales it without smoothing. */
const MODULE_SIZE = 6;
/** Readers need a quiet border of four modules. */
const QUIET_MODULES = 4;
const MAX_PICTURES = 8;

const pictures = new Map<string, string>();

/** The button for another code is marked `data-pair-new`. */
export function pairingPanelMarkup(state: PairingState): SafeMarkup {
  if (state.state === 'ready') {
    const { code, link } = state;
    return scanPanelMarkup(link, translate('pairing.scan'), pairingCodeMarkup(code));
  }
  const { state: why } = state;
  const texts = {
    starting: ['pairing.starting', null],
    expired: ['pairing.expired', 'pairing.newCode'],
    unavailable: ['pairing.unavailable', 'welcome.tryAgain'],
  } as const;
  const [status, button] = texts[why];
  return html`<div class="pair-panel" data-key="pair-${why}">
      <div class="pair-qr is-empty" aria-hidden="true"></div>
      <div class="pair-text"><p class="pair-status" role="status">${translate(status)}</p>${
        button && controlButtonMarkup(html`data-key="pair-new" data-pair-new`, translate(button))
      }</div>
    </div>`;
}

/** An address as a code to scan, and beside it the way there by hand. */
export function scanPanelMarkup(link: string, hint: string, byHand: SafeMarkup): SafeMarkup {
  return html`<div class="pair-panel" data-key="pair-ready">
    <img class="pair-qr" src="${qrDataUrl(link)}" alt="${translate('settings.qrAlt', { url: link })}">
    <div class="pair-text"><p class="pair-scan">${hint}</p>${byHand}</div>
  </div>`;
}

/** "Or go to {site} and enter {code}", with an element for each, wherever the language puts them. */
export function pairingCodeMarkup(code: string): SafeMarkup {
  const site = CONFIG.PAIRING.SITE_URL.replace(/^https?:\/\//i, '');
  const parts = translate('pairing.manual').split(/(\{site\}|\{code\})/);
  const markup = parts.map((part) => {
    if (part === '{site}') return html`<span class="pair-site">${site}</span>`;
    if (part === '{code}') return html`<span class="pair-code">${formatPairingCode(code)}</span>`;
    return part;
  });
  return html`<p class="pair-manual">${markup}</p>`;
}

export function formatPairingCode(code: string): string {
  return `${code.slice(0, 3)} ${code.slice(3)}`.trim();
}

export function qrDataUrl(text: string): string {
  const known = pictures.get(text);
  if (known) return known;
  if (pictures.size > MAX_PICTURES) pictures.clear();
  const qr = qrcode(0, 'M');
  qr.addData(text);
  qr.make();
  const picture = qr.createDataURL(MODULE_SIZE, MODULE_SIZE * QUIET_MODULES);
  pictures.set(text, picture);
  return picture;
}
