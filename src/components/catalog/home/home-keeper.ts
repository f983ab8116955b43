/** Where the home of films or series comes from, and what keeps it current. */

import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import type { CatalogHost, HomePart, Overlay } from '../catalog-host';

export class HomeKeeper implements HomePart {
  readonly overlay: Overlay = { visible: false, handleAction: () => false };
  readonly genreCatalog: GenreCatalog | null = null;
  readonly categories = [];
  readonly titleRecommendations = new Map<string, readonly string[]>();

  constructor(readonly host: CatalogHost) {}

  getIndexEntries() {
    return [];
  }
  groupForVersion(_id: string): TitleGroup | null {
    return null;
  }
  async openGenreHome(_account: PlaylistSource, _signal: AbortSignal): Promise<boolean> {
    return false;
  }
  showGenreHome(): void {}
  async refreshHome(_account: PlaylistSource, _signal: AbortSignal): Promise<void> {}
  returnToGenres(): boolean {
    return false;
  }
  parkHome(): void {}
  keepOnlyFor(_accountId: string): void {}
  forgetPersonalRows(): void {}
  updateHomeVersions(_groupKey: string, _versions: TitleGroup['versions']): void {}
  handleAction(): boolean {
    return false;
  }
  goToTop(): void {}
  resumeFocusRing(): void {}
}
