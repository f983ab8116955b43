/** The provider's categories down the left, the posters of the chosen one beside them. */

import { translate } from '../../../i18n/translate';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { GRID_ICON, PLAY_OUTLINE_ICON } from '../../toolkit/glyphs';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { quietPage } from '../../toolkit/quiet-page';
import type { BrowsePart, CatalogHost, CatalogItem } from '../catalog-host';

export class CategoryBrowse implements BrowsePart {
  readonly isLoading = false;

  constructor(private readonly host: CatalogHost) {}

  restart(): void {}
  renderLoading(): void {}
  async load(_account: PlaylistSource, _signal: AbortSignal): Promise<void> {
    if (this.host.mode === 'browse') this.renderBrowse();
  }
  renderBrowse(): void {
    this.host.mode = 'browse';
    const { kind, container } = this.host;
    const glyph = kind.catalogKind === 'movies' ? PLAY_OUTLINE_ICON : GRID_ICON;
    morph(container, quietPage(glyph, translate(kind.texts.kicker), translate(kind.texts.empty)));
  }
  handleBrowseAction(_action: KeyAction): boolean {
    return false;
  }
  select(_element: HTMLElement): boolean {
    return false;
  }
  findItem(_categoryId: string, _id: string): CatalogItem | null {
    return null;
  }
  onFocusChanged(): void {}
  onScroll(): void {}
  tile(_item: CatalogItem): SafeMarkup {
    return html``;
  }
  posterCell(_name: string, _poster: string): SafeMarkup {
    return html``;
  }
}
