/** What the viewer's own lists show among the categories. */

import { cleanTitleName, versionTag } from '../../services/catalog/title-names';
import { StorageService } from '../../services/storage/storage-service';
import { html, type SafeMarkup } from '../toolkit/html';
import type { CatalogHost } from './catalog-host';

/** A title that the catalogue lacks may be locked, or of a kind that the viewer hides: it stays out of sight then. */
export function maySavedShow({ account, home, browse }: CatalogHost, copyId: string, name: string): boolean {
  if (!account) return false;
  if (home.groupForVersion(copyId)) return true;
  const isHidden = StorageService.getHiddenVersionTags(account.id).includes(versionTag(name));
  return !isHidden && !browse.isLocked(copyId);
}

/** @param attributes its key, and what it opens */
export function savedTile(
  { browse }: CatalogHost,
  { name, poster }: { name: string; poster: string },
  attributes: SafeMarkup,
): SafeMarkup {
  return html`<div class="catalog-tile focus-ring-only" data-focusable ${attributes}>
    ${browse.posterCell(name, poster)}
    <div class="catalog-tile-name" dir="auto">${cleanTitleName(name)}</div>
  </div>`;
}
