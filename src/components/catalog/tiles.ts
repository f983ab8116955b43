/** Films and series among the categories: smaller than the cards of the home, each a poster with its name. */

import { cleanTitleName } from '../../services/catalog/title-names';
import { hiddenVersionTest } from '../../services/catalog/visible-index';
import { html, type SafeMarkup } from '../toolkit/html';
import { type CatalogHost, type CatalogItem, itemId } from './catalog-host';
import { poster } from './poster';
import { ratingBadgeMarkup } from './rating-badge';

/** Of a copy: choosing it opens its page. */
export function tile(host: CatalogHost, item: CatalogItem): SafeMarkup {
  const id = itemId(item);
  const attributes = html`data-key="i:${item.categoryId}:${id}" data-item-id="${id}" data-category-id="${item.categoryId}"`;
  return savedTile(host, id, item, attributes);
}

/**
 * Of what is on one of the viewer's lists.
 * @param copyId tells which title it belongs to
 * @param attributes its key, and what it opens
 */
export function savedTile(
  { home }: CatalogHost,
  copyId: string,
  { name, poster: address }: { name: string; poster: string },
  attributes: SafeMarkup,
): SafeMarkup {
  const title = home.groupForVersion(copyId);
  const shownName = cleanTitleName(name);
  return html`<div class="catalog-tile focus-on-picture" data-focusable ${attributes}>
    <div class="title-card-art">${poster(address, shownName)}${title && ratingBadgeMarkup(title)}</div>
    <div class="catalog-tile-name" dir="auto">${shownName}</div>
  </div>`;
}

/**
 * Whether a title of the viewer's own lists may be seen. One that the catalogue lacks may be locked, or of a kind that
 * the viewer hides.
 */
export function maySavedShow({ account, home, browse }: CatalogHost, copyId: string, name: string): boolean {
  if (!account) return false;
  if (home.groupForVersion(copyId)) return true;
  return !hiddenVersionTest(account.id)({ name }) && !browse.isLocked(copyId);
}
