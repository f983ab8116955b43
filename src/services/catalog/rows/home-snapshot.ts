/** The home as it was last shown, so that it stands there at once when the viewer comes back. */

import type { ResolutionFilter } from '../../storage/settings/catalog-settings';
import type { ResumePoint } from '../../storage/user-data-records';
import type { CatalogKind } from '../catalog-index';
import type { CatalogRow, GenreCatalog } from './catalog-row';

export interface ShownHome {
  /** Its rows are narrowed to what the filter keeps, as the personal ones. */
  catalog: GenreCatalog;
  personalRows: readonly CatalogRow[];
  /** Their titles are kept too, whether they stand in a row or not. */
  resumePoints: readonly ResumePoint[];
  /** More is still being found out about its titles. */
  building: boolean;
  filter: ResolutionFilter;
}

/** Never fails. */
export async function saveHomeSnapshot(_accountId: string, _home: ShownHome): Promise<void> {}

/** Null when there is none for what the viewer may see now. Never fails. */
export async function loadHomeSnapshot(_accountId: string, _kind: CatalogKind): Promise<GenreCatalog | null> {
  return null;
}
