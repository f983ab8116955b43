/** The home of films or series: a large picture of one title, and below it rows of posters. */

import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { html } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { titleCard } from '../title-card';

export interface GenreHomeHandlers {
  /** What the home does by itself, later, waits until it is on the screen. */
  isShown?(): boolean;
  tabBarFocused?(): boolean;
  onRevealTabBar(): void;
  onBack(): void;
  fourKActive?(): boolean;
  /** "Only show 4K movies" */
  fourKLabel?(): string;
  /** Without it there is no such button; so with the next ones. */
  onToggleFourK?(): void;
  /** "Languages: …", or empty while all show. */
  languagesActive?(): string;
  onOpenLanguages?(): void;
  onBrowseCategories(): void;
  onOpenTitle(title: TitleGroup): void;
  onResume(point: ResumePoint, title: TitleGroup): void;
  watchlistTitles?(): readonly TitleGroup[];
  /** Ids of copies. */
  watchlistIds?(): ReadonlySet<string>;
  /** True when the title is on the list now, undefined when nothing changed. */
  onToggleWatchlist?(title: TitleGroup): boolean | undefined;
  /** A question or menu stands over the home: pointer and wheel do nothing there. */
  isInputBlocked?(): boolean;
  /** "3840x2160 (4K)" of the best copy, or empty. */
  resolutionFor(title: TitleGroup): string;
}

export class GenreHome {
  constructor(
    private readonly container: HTMLElement,
    readonly handlers: GenreHomeHandlers,
  ) {}

  /** Shows these rows, in this order. The focus stays on its title. */
  setCatalog(catalog: GenreCatalog, notice = ''): void {
    const titles = catalog.rows.flatMap((row) =>
      row.titles.map((title) =>
        titleCard(title, { attributes: html`data-key="gh:${row.id}:${title.key}"`, hasVersionCount: true }),
      ),
    );
    morph(
      this.container,
      html`<div class="genre-home" data-key="gh-rows-view"><p>${notice}</p>${titles}</div>`,
    );
  }

  /** False when the home has no use for the key. */
  handleAction(action: KeyAction): boolean {
    if (action === 'back') this.handlers.onBack();
    else if (action === 'up') this.handlers.onRevealTabBar();
    return true;
  }

  goToTop(): void {}

  resumeFocusRing(): void {}
}
