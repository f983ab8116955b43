/** A text field for an address, whose password shows only while the viewer writes there. */

import { fullAddress } from '../../services/sources/playlist-source';
import { type TextFieldOptions, textFieldMarkup } from '../toolkit/form-controls';
import { html, type SafeMarkup } from '../toolkit/html';

const HIDDEN_PASSWORD = '••••••';

/** As `textFieldMarkup`. The page that it stands on calls `followAddressFields` once. */
export function addressFieldMarkup(
  attributes: SafeMarkup,
  { value: url = '', ...options }: TextFieldOptions,
): SafeMarkup {
  const masked = maskUrlPassword(url);
  return textFieldMarkup(html`${attributes} data-url="${url}" data-masked="${masked}"`, {
    ...options,
    value: masked,
  });
}

export function followAddressFields(page: HTMLElement): void {
  page.addEventListener('focusin', ({ target }) => showAddress(target, true));
  page.addEventListener('focusout', ({ target }) => showAddress(target, false));
}

/** The address that the field means: bullets stand for the one that was there. */
export function fieldAddress({ value, dataset }: HTMLInputElement): string {
  const typed = value.trim();
  return fullAddress(typed === dataset.masked?.trim() ? (dataset.url ?? '') : typed);
}

function showAddress(field: EventTarget | null, isReal: boolean): void {
  if (!(field instanceof HTMLInputElement) || field.dataset.masked === undefined) return;
  const url = fieldAddress(field);
  const masked = maskUrlPassword(url);
  field.dataset.url = url;
  field.dataset.masked = masked;
  field.value = isReal ? url : masked;
}

function maskUrlPassword(url: string): string {
  return url.replace(/([?&](?:password|pass|pwd)=)[^&#]*/gi, `$1${HIDDEN_PASSWORD}`);
}
