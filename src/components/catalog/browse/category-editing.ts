/** Hiding the provider's categories and putting them in another order. */

import type { MessageKey } from '../../../i18n/messages/en';
import { translate } from '../../../i18n/translate';
import type { CatalogCategory, CatalogKind } from '../../../services/catalog/catalog-index';
import { applySavedOrder, moveCategory, setCategoryHidden } from '../../../services/catalog/category-prefs';
import { ARROW_DOWN_ICON, ARROW_UP_ICON, EYE_OFF_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import { showToast } from '../../toolkit/toast';

export type CategoryControl = 'hide' | 'up' | 'down';

const CONTROLS: readonly (readonly [CategoryControl, icon: string, label: MessageKey])[] = [
  ['hide', EYE_OFF_ICON, 'catalog.categoryHide'],
  ['up', ARROW_UP_ICON, 'catalog.categoryMoveUp'],
  ['down', ARROW_DOWN_ICON, 'catalog.categoryMoveDown'],
];

/** What stands side by side in an edited row: its name (''), then the controls. */
const PARTS: readonly (CategoryControl | '')[] = ['', ...CONTROLS.map(([name]) => name)];

export function categoryEditControls(id: string, position: number, count: number): SafeMarkup {
  const hasEnded = { hide: false, up: position === 0, down: position === count - 1 };
  return html`${CONTROLS.map(
    ([name, icon, label]) => html`<button type="button" class="cb-control ${hasEnded[name] ? 'disabled' : ''}"
      data-key="${name}:${id}" data-focusable data-category-control="${name}" title="${translate(label)}"
      aria-label="${translate(label)}" tabindex="-1">${raw(icon)}</button>`,
  )}`;
}

/** The neighbour of a part, or the part itself at either end. */
export function partBeside(part: CategoryControl | '', step: -1 | 1): CategoryControl | '' {
  return PARTS[PARTS.indexOf(part) + step] ?? part;
}

/** The categories as they are afterwards. */
export function changeCategories(
  categories: readonly CatalogCategory[],
  category: CatalogCategory,
  control: CategoryControl,
  accountId: string,
  kind: CatalogKind,
): CatalogCategory[] {
  if (control === 'hide') {
    setCategoryHidden(accountId, kind, category.id, true);
    showToast(translate('catalog.categoryHidden', { name: category.name }));
    return categories.filter(({ id }) => id !== category.id);
  }
  const { order } = moveCategory(accountId, kind, categories, category.id, control === 'up' ? -1 : 1);
  return applySavedOrder(categories, order);
}
