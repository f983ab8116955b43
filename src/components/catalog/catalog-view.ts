/** The films or the series of an account. They aren't read yet, and the page says that there are none. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import type { CatalogKind } from '../../services/catalog/catalog-index';
import type { TitleGroup } from '../../services/catalog/title-group';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { AppView } from '../app/app-view';
import { GRID_ICON, PLAY_OUTLINE_ICON } from '../toolkit/glyphs';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { isMove, quietPage } from '../toolkit/quiet-page';

/** What a films or series view asks of the application. */
export interface CatalogViewHandlers {
  onRevealTabBar(): void;
  tabBarFocused(): boolean;
  onBack(): void;
  onPlayVod(request: VodPlayback): void;
  /** @param onBack where Back on the title's page goes */
  onOpenCatalogTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup, onBack: () => void): void;
}

const PAGES: Record<CatalogKind, { glyph: string; title: MessageKey; text: MessageKey }> = {
  movies: { glyph: PLAY_OUTLINE_ICON, title: 'nav.movies', text: 'catalog.noMovies' },
  series: { glyph: GRID_ICON, title: 'nav.series', text: 'catalog.noSeries' },
};

export class CatalogView implements AppView {
  constructor(
    private readonly container: HTMLElement,
    private readonly kind: CatalogKind,
    private readonly handlers: CatalogViewHandlers,
  ) {}

  async open(_account: PlaylistSource): Promise<void> {
    const { glyph, title, text } = PAGES[this.kind];
    morph(this.container, quietPage(glyph, translate(title), translate(text)));
  }

  async openGroupItem(account: PlaylistSource, _group: TitleGroup, _onBack: () => void): Promise<void> {
    await this.open(account);
  }

  handleAction(action: KeyAction): void {
    if (action === 'back') this.handlers.onBack();
    else if (isMove(action)) this.handlers.onRevealTabBar();
  }
}
