/** Hiding the provider's categories and putting them in another order. */

import type { MessageKey } from '../../../i18n/messages/en';
import { translate } from '../../../i18n/translate';
import type { CatalogCategory, CatalogKind } from '../../../services/catalog/catalog-index';
import { moveCategory, setCategoryHidden } from '../../../services/catalog/category-prefs';
import { ARROW_DOWN_ICON, ARROW_UP_ICON, EYE_ICON, EYE_OFF_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { showToast } from '../../toolkit/toast';

/** "hide" shows a hidden category again. */
export type CategoryControl = 'hide' | 'up' | 'down';
/** What stands side by side in an edited row: its name (''), then the controls. */
export type RowPart = CategoryControl | '';

const PARTS: readonly RowPart[] = ['', 'hide', 'up', 'down'];
const HIDDEN_PARTS = PARTS.slice(0, 2);

/** @param shown the categories that can be moved, this one among them */
export function categoryEditControls({ id }: CatalogCategory, shown: readonly CatalogCategory[]): SafeMarkup {
  const control = (name: CategoryControl, icon: string, label: MessageKey, hasEnded = false) => html`<button
    type="button" class="cb-control ${hasEnded ? 'disabled' : ''}" data-key="${name}:${id}" data-focusable
    data-category-control="${name}" title="${translate(label)}" aria-label="${translate(label)}"
    tabindex="-1">${raw(icon)}</button>`;
  const place = shown.findIndex((category) => category.id === id);
  if (place < 0) return control('hide', EYE_ICON, 'channel.editShow');
  return html`${control('hide', EYE_OFF_ICON, 'catalog.categoryHide')}
    ${control('up', ARROW_UP_ICON, 'catalog.categoryMoveUp', place === 0)}
    ${control('down', ARROW_DOWN_ICON, 'catalog.categoryMoveDown', place === shown.length - 1)}`;
}

/** The neighbour of a part, or the part itself at either end. */
export function partBeside(part: RowPart, step: -1 | 1, isHidden: boolean): RowPart {
  const parts = isHidden ? HIDDEN_PARTS : PARTS;
  return parts[parts.indexOf(part) + step] ?? part;
}

export function changeCategory(
  { id, name }: CatalogCategory,
  control: CategoryControl,
  shown: readonly CatalogCategory[],
  accountId: string,
  kind: CatalogKind,
): void {
  if (control !== 'hide') {
    moveCategory(accountId, kind, shown, id, control === 'up' ? -1 : 1);
    return;
  }
  const isShown = shown.some((category) => category.id === id);
  setCategoryHidden(accountId, kind, id, isShown);
  const message = isShown
    ? translate('catalog.categoryHidden', { name })
    : translate('settings.versionShownAgain', { tag: name });
  showToast(message);
}
