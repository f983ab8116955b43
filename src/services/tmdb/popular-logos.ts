/** The logos of popular titles, which stand in large over the home. */

import type { CatalogKind } from '../catalog/catalog-index';
import type { TitleGroup } from '../catalog/title-group';

/** Looks the missing ones up, once for each kind. `onUpdate` is called whenever more of them are known. */
export async function loadPopularLogos(
  _kind: CatalogKind,
  _titles: readonly TitleGroup[],
  _signal: AbortSignal,
  _onUpdate: () => void,
): Promise<void> {}

/** For `logoImageUrl`; empty when the title has none, or none is known. */
export function popularLogoPath(_kind: CatalogKind, _tmdbId: string): string {
  return '';
}

/** The cache was cleared. */
export function clearPopularLogos(): void {}
