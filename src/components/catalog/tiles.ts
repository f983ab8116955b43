/** Films and series among the categories: smaller than the cards of the home, each a poster with its name. */

import { cleanTitleName } from '../../services/catalog/title-names';
import { hiddenVersionTest } from '../../services/catalog/visible-index';
import { html, type SafeMarkup } from '../toolkit/html';
import { type CatalogHost, type CatalogItem, itemId } from './catalog-host';
import { poster } from './poster';
import { ratingBadgeMarkup } from './rating-badge';

/** Of a copy: choosing it opens its page. */
export function tile({ home }: CatalogHost, item: CatalogItem): SafeMarkup {
  const id = itemId(item);
  const title = home.groupForVersion(id);
  const attributes = html`data-key="i:${item.categoryId}:${id}" data-item-id="${id}" data-category-id="${item.categoryId}"`;
  return savedTile(item, attributes, title && ratingBadgeMarkup(title));
}

/** @param attributes its key, and what it opens */
export function savedTile(
  { name, poster: address }: { name: string; poster: string },
  attributes: SafeMarkup,
  badge: SafeMarkup | null = null,
): SafeMarkup {
  const title = cleanTitleName(name);
  return html`<div class="catalog-tile focus-on-picture" data-focusable ${attributes}>
    <div class="title-card-art">${poster(address, title)}${badge}</div>
    <div class="catalog-tile-name" dir="auto">${title}</div>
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
