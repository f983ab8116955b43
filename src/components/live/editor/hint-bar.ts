/** The bar under the live list that says what the keys do while it is edited. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import { BACK_ICON, EDIT_ICON, UP_DOWN_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { ColourKey } from '../../toolkit/key-action';
import type { ChannelEditor } from './channel-editor';

/** A key and what it does. */
export function keyHint(keys: SafeMarkup, label: string): SafeMarkup {
  return html`<span class="key-hint">${keys}<span>${label}</span></span>`;
}

/** The same as something to click, and to reach with the arrows. */
export function keyButton(keys: SafeMarkup | null, label: string, attributes: SafeMarkup): SafeMarkup {
  return html`<button type="button" class="key-hint" data-focusable ${attributes} tabindex="-1">${keys}<span>${label}</span></button>`;
}

export const OK_KEY = html`<kbd class="hint-key">OK</kbd>`;
const UP_DOWN_KEYS = html`<kbd class="hint-key">${raw(UP_DOWN_ICON)}</kbd>`;
const BACK_KEY = html`<kbd class="hint-key">${raw(BACK_ICON)}</kbd>`;

/** Only a remote has colour keys. */
export function colourKey(key: ColourKey): SafeMarkup | null {
  return platform.pointer ? null : html`<span class="edit-key key-${key}"></span>`;
}

export function doneKeys(): SafeMarkup {
  return platform.pointer ? BACK_KEY : html`${colourKey('yellow')} / ${BACK_KEY}`;
}

export function backHint(): SafeMarkup {
  return html`<div class="box-hints">${keyHint(BACK_KEY, translate('common.back'))}</div>`;
}

/** @param title what is being done */
export function hintBar(icon: string, title: string, hints: readonly (SafeMarkup | null)[]): SafeMarkup {
  return html`<div class="hint-bar" data-key="hint-bar" data-nav-container>
    <span class="hint-bar-title">${raw(icon)}<span>${title}</span></span>
    ${hints}
  </div>`;
}

export function editHints({ grabbed, renaming }: ChannelEditor): SafeMarkup {
  const hints = grabbed
    ? [keyHint(UP_DOWN_KEYS, translate('channel.editGrab')), keyHint(OK_KEY, translate('channel.editDrop'))]
    : [keyHint(OK_KEY, translate(renaming ? 'channel.editRename' : 'channel.editOptions'))];
  const done = html`data-key="edit:yellow" data-edit-action="yellow"`;
  return hintBar(EDIT_ICON, translate('live.actionEdit'), [
    ...hints,
    keyButton(grabbed || renaming ? null : doneKeys(), translate('channel.editDone'), done),
  ]);
}

/** Under the favourites, at rest. */
export function manageFavoritesButton(): SafeMarkup {
  const manage = html`data-key="favorite:manage" data-favorite-manage`;
  return html`<div class="list-footer" data-key="list-footer">${keyButton(null, translate('channel.favoriteManage'), manage)}</div>`;
}
