/** The viewer's own lists among the films or series: the watchlist, and what goes on. */

import type { TitleGroup } from '../../../services/catalog/title-group';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import type { CatalogHost, Overlay, SavedPart } from '../catalog-host';

export class SavedTitles implements SavedPart {
  readonly overlay: Overlay = { visible: false, handleAction: () => false };

  constructor(readonly host: CatalogHost) {}

  toggleGroupWatchlist(_group: TitleGroup): boolean | undefined {
    return undefined;
  }
  watchlistTitles(): TitleGroup[] {
    return [];
  }
  watchlistIds(): ReadonlySet<string> {
    return new Set();
  }
  async playSavedEntry(_point: ResumePoint): Promise<void> {}
  confirmResumeChoice(_point: ResumePoint, _group: TitleGroup): void {}
  hideMenu(): void {}
}
