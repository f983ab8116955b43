/**
 * The home of films or series: one title in large, below it rows of posters, and beside them a column of actions. A list
 * of genres and a grid of all titles open over it. It draws what it is given; where that comes from, its owner knows.
 */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import type { GenreCatalog } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { setTabBarBackdrop } from '../../toolkit/bar-backdrop';
import { BOOKMARK_PLUS_ICON, UHD_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { showToast } from '../../toolkit/toast';
import { type ColumnHandlers, columnActions } from './column-actions';
import { HomePicker, type PickerKind, pickerOptions, titlesForGenre } from './home-picker';
import { HERO_HEIGHT_PX, ROW_PITCH } from './home-places';
import { HomeWheel } from './home-wheel';
import { RowsView } from './rows-view';
import { type GridOrigin, type GridSource, TitleGrid } from './title-grid';

export interface GenreHomeHandlers extends ColumnHandlers {
  /** What the home does by itself, later, waits until it is on the screen. */
  isShown?(): boolean;
  tabBarFocused?(): boolean;
  onRevealTabBar(): void;
  onBack(): void;
  onOpenTitle(title: TitleGroup): void;
  onResume(point: ResumePoint, title: TitleGroup): void;
  /** Ids of copies. */
  watchlistIds?(): ReadonlySet<string>;
  /** A question or menu stands over the home: pointer and wheel do nothing there. */
  isInputBlocked?(): boolean;
  /** "3840x2160 (4K)" of the best copy, or empty. */
  resolutionFor(title: TitleGroup): string;
}

/** A click on a row's arrow keeps one card of the page before in sight. */
const ARROW_CARDS = 7;
const CLICKABLE =
  '[data-rating-sort], [data-row-page], [data-title-key], [data-view-all], [data-genre-option], [data-hero-action]';
const COLOUR_KEYS: ReadonlySet<KeyAction> = new Set(['red', 'green', 'yellow', 'blue']);

export class GenreHome {
  private readonly element = document.createElement('div');
  private catalog: GenreCatalog | null = null;
  /** OK adds titles to the watchlist, or removes them, instead of opening them. */
  private isWatchlistMode = false;
  /** The focus was handed to another part of the application; the next key brings it back. */
  private isAway = false;
  private isClosed = false;
  private listedIds: ReadonlySet<string> = new Set();
  private readonly isListed = ({ versions }: TitleGroup) => versions.some(({ id }) => this.listedIds.has(id));
  private readonly rows: RowsView;
  private readonly picker: HomePicker;
  private readonly grid: TitleGrid;

  constructor(
    private readonly container: HTMLElement,
    private readonly handlers: GenreHomeHandlers,
  ) {
    const { isListed } = this;
    const hasFocus = () => this.hasFocus;
    const onRevealTabBar = () => this.leave(handlers.onRevealTabBar);
    this.rows = new RowsView({
      ...{ isListed, onRevealTabBar },
      hasFocus: () => this.hasFocus && !this.picker.isOpen && !this.grid.source,
      isShown: () => this.isShown,
      isBlocked: () => this.isBlocked,
      resolutionFor: (title) => handlers.resolutionFor(title),
      columnActions: () =>
        columnActions(handlers, this.catalog, this.isWatchlistMode, {
          openWatchlist: (titles) => this.openWatchlist(titles),
          toggleWatchlistMode: () => this.setWatchlistMode(!this.isWatchlistMode),
          toTop: () => this.rows.toTop(),
          openPicker: (kind) => this.openPicker(kind),
        }),
      onPicture: () => this.updateTabBar(),
      onPlay: (title, resume) => this.open(title, resume),
      onChoose: (title, resume) =>
        this.isWatchlistMode ? this.toggleListed(title) : this.open(title, resume),
      onViewAll: ({ id, name, titles }) =>
        this.openGrid({ heading: name, titles, origin: { kind: 'row', id } }),
    });
    this.picker = new HomePicker({
      onChoose: (source) => this.openGrid(source),
      onBack: () => {
        this.picker.close();
        this.render();
      },
    });
    this.grid = new TitleGrid({
      ...{ isListed, hasFocus, onRevealTabBar },
      chips: () => this.chipsMarkup(),
      onSelect: (title) => (this.isWatchlistMode ? this.toggleListed(title) : handlers.onOpenTitle(title)),
      onBack: () => {
        this.grid.close();
        this.render();
      },
    });
    this.element.className = 'genre-home';
    this.element.dataset.key = 'genre-home';
    this.element.style.cssText = `--hero-height:${HERO_HEIGHT_PX}px;--row-pitch:${ROW_PITCH}px`;
    this.element.setAttribute('data-nav-container', '');
    this.element.setAttribute('data-self-activate', '');
    this.element.append(this.rows.element, this.grid.element, this.picker.element);
    this.listen();
  }

  /** Another home takes its place. */
  close(): void {
    this.isClosed = true;
    this.rows.close();
  }

  /** Shows these rows, in this order. The focus stays on its title. */
  setCatalog(catalog: GenreCatalog, notice = ''): void {
    this.catalog = catalog;
    this.rows.setCatalog(catalog, notice);
    const { source } = this.grid;
    if (source) this.grid.renew(this.titlesFrom(source.origin));
    this.render();
  }

  /** False when the home has no use for the key. */
  handleAction(action: KeyAction): boolean {
    if (this.isAway) {
      this.isAway = false;
      this.drawFocus();
    }
    if (action === 'back' && this.isWatchlistMode && (this.grid.source || !this.picker.isOpen)) {
      this.setWatchlistMode(false);
    } else if (this.grid.source) {
      if (action === 'green') this.rows.side.runKey(action);
      else this.grid.handleAction(action);
    } else if (this.picker.isOpen) {
      this.picker.handleAction(action);
    } else if (COLOUR_KEYS.has(action)) {
      this.rows.side.runKey(action);
    } else if (action === 'back') {
      this.leave(this.handlers.onBack);
    } else {
      return this.rows.handleAction(action);
    }
    return true;
  }

  /** Back to how it was when it was opened. The focus is here, unless the tab bar has it. */
  goToTop(): void {
    this.isAway = false;
    this.grid.close();
    this.picker.close();
    this.rows.restart();
    this.render();
  }

  /** Another part of the application has the focus now. */
  clearFocusRing(): void {
    this.isAway = true;
    this.drawFocus();
  }

  /** The bar over the page is lit by its picture. */
  updateTabBar(): void {
    // Another section may be in front while something still arrives here.
    if (!this.isShown || !this.element.checkVisibility()) return;
    const isCovered = this.grid.source || this.rows.side.isOpen || this.picker.isOpen;
    const picture = isCovered ? '' : this.rows.picture;
    setTabBarBackdrop(picture, picture !== '');
  }

  /** The home has the focus again. */
  resumeFocusRing(): void {
    this.isAway = false;
    this.drawFocus();
    this.updateTabBar();
  }

  // Drawing

  private render(): void {
    const { container, element, handlers, grid, picker, catalog } = this;
    const isAlone = element.parentNode === container && container.childElementCount === 1;
    if (!isAlone) container.replaceChildren(element);
    this.listedIds = handlers.watchlistIds?.() ?? new Set();
    this.rows.element.hidden = grid.source !== null;
    this.grid.element.hidden = grid.source === null;
    this.element.classList.toggle('gh-watchlist-mode', this.isWatchlistMode);
    if (grid.source) {
      grid.draw();
    } else {
      morph(this.rows.chips, this.chipsMarkup());
      this.rows.draw();
    }
    if (catalog) picker.draw(catalog, grid.source === null);
    this.updateTabBar();
  }

  private drawFocus(): void {
    if (this.grid.source) this.grid.drawFocus();
    else this.rows.drawFocus();
  }

  private chipsMarkup(): SafeMarkup {
    const chip = (icon: string, text: string) => html`<span class="gh-chip">${raw(icon)}${text}</span>`;
    return html`${this.handlers.fourKActive?.() ? chip(UHD_ICON, translate('genre.fourKOnlyChip')) : null}
      ${this.isWatchlistMode ? chip(BOOKMARK_PLUS_ICON, translate('genre.watchlistModeChip')) : null}`;
  }

  private get isShown(): boolean {
    return !this.isClosed && (this.handlers.isShown?.() ?? true);
  }

  private get isBlocked(): boolean {
    return this.handlers.isInputBlocked?.() ?? false;
  }

  private get hasFocus(): boolean {
    return !this.isAway && !this.handlers.tabBarFocused?.();
  }

  /** Hands the focus to another part of the application. */
  private leave(next: () => void): void {
    this.clearFocusRing();
    next();
  }

  // Grids and titles

  private openGrid(source: GridSource): void {
    if (source.titles.length === 0) return;
    this.grid.open(source);
    this.render();
  }

  private openPicker(kind: PickerKind): void {
    if (this.catalog) this.picker.open(kind, this.catalog);
    this.render();
  }

  private titlesFrom(origin: GridOrigin): readonly TitleGroup[] {
    const { catalog, handlers } = this;
    if (!catalog) return [];
    switch (origin.kind) {
      case 'row':
        return catalog.rows.find(({ id }) => id === origin.id)?.titles ?? [];
      case 'genre':
        return titlesForGenre(catalog, origin.id);
      case 'collection':
        return (
          pickerOptions('collections', catalog)
            .find(({ key }) => key === origin.key)
            ?.source().titles ?? []
        );
      case 'watchlist':
        return handlers.watchlistTitles?.() ?? [];
    }
  }

  private open(title: TitleGroup, resume: ResumePoint | undefined): void {
    if (resume) this.handlers.onResume(resume, title);
    else this.handlers.onOpenTitle(title);
  }

  // The watchlist

  private toggleListed(title: TitleGroup): void {
    const isListed = this.handlers.onToggleWatchlist?.(title);
    if (isListed === undefined) return;
    showToast(translate(isListed ? 'catalog.watchlistAdded' : 'catalog.watchlistRemoved'));
    this.render();
  }

  private setWatchlistMode(isWatchlistMode: boolean): void {
    this.isWatchlistMode = isWatchlistMode;
    if (isWatchlistMode) {
      showToast(translate('genre.watchlistModeOn'));
      if (!this.grid.source) this.rows.focusTitles(); // OK now adds what it stands on
    }
    this.render();
  }

  private openWatchlist(titles: readonly TitleGroup[]): void {
    if (this.isWatchlistMode) this.setWatchlistMode(false);
    if (titles.length === 0) showToast(translate('genre.watchlistEmpty'));
    this.openGrid({ heading: translate('common.watchlist'), titles, origin: { kind: 'watchlist' } });
  }

  // Pointer and wheel

  private listen(): void {
    const { element, rows, grid } = this;
    // The pointer acts by clicks; the focus stays where the keys left it.
    for (const name of ['nav:hover', 'nav:unhover'] as const) {
      element.addEventListener(name, (event) => event.stopPropagation(), true);
    }
    rows.side.element.addEventListener('pointerleave', () => rows.leaveColumn());
    element.addEventListener('click', ({ target }) => {
      if (target instanceof Element && !this.isBlocked) this.onClick(target);
    });
    new HomeWheel(element, {
      isBlocked: () => this.isBlocked,
      takesWheel: () => (grid.source ? platform.pointer : !this.picker.isOpen),
      onStep: (step) => {
        this.takeFocus();
        if (grid.source) grid.turnWheel(step);
        else rows.turnWheel(step);
      },
      onSideStep: (row, step) => rows.pageRow(row, step),
      onRemoteStep: (step) => {
        this.takeFocus();
        if (step > 0) this.handleAction('down');
        else if (rows.isInRows) this.handleAction('up');
      },
    });
  }

  /** From the tab bar, which gives it up for any other place where the pointer acts. */
  private takeFocus(): void {
    this.isAway = false;
    this.container.dispatchEvent(new CustomEvent('nav:hover', { bubbles: true }));
  }

  private onClick(target: Element): void {
    const { rows, grid, picker } = this;
    const clicked = target.closest<HTMLElement>(CLICKABLE);
    if (!clicked) return;
    this.takeFocus();
    const { ratingSort, rowPage, rowIndex, colIndex, gridIndex, genreOption, heroAction } = clicked.dataset;
    if (ratingSort !== undefined) grid.toggleSort();
    else if (rowPage) rows.pageRow(Number(rowIndex), ARROW_CARDS * Number(rowPage));
    else if (genreOption) picker.choose(Number(genreOption));
    else if (gridIndex) grid.choose(Number(gridIndex));
    else {
      if (heroAction) rows.focusControl(heroAction);
      else rows.focusCard(Number(rowIndex), Number(colIndex));
      rows.activate();
    }
  }
}
