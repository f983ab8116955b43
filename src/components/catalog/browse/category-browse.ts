/** The provider's categories down the left, the posters of the chosen one beside them. */

import { translate } from '../../../i18n/translate';
import { platform } from '../../../platform/platform';
import { type CatalogCategory, getCatalogIndex } from '../../../services/catalog/catalog-index';
import { cleanTitleName } from '../../../services/catalog/title-names';
import { lockedTitles, parentalLockAffectsIndex } from '../../../services/catalog/visible-index';
import { createLogger } from '../../../services/log/logger';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import { setTabBarBackdrop } from '../../toolkit/bar-backdrop';
import { EDIT_ICON } from '../../toolkit/glyphs';
import { html, raw, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { LongList } from '../../toolkit/long-list';
import { morph } from '../../toolkit/morph';
import { type BrowsePart, type CatalogHost, type CatalogItem, itemId } from '../catalog-host';
import { poster } from '../poster';
import { ratingBadgeMarkup } from '../rating-badge';
import { type CategoryControl, categoryEditControls, changeCategories, partBeside } from './category-editing';
import { CategoryItems } from './category-items';

/** A row of the list: a category, or one of the viewer's own lists before them. */
interface BrowseEntry {
  key: string;
  name: string;
  category?: CatalogCategory;
  /** Of the viewer's lists, which are drawn by the titles' page. */
  tiles?: readonly SafeMarkup[];
}

const ROW_STRIDE = 64;
const LIST_HEIGHT = 880;
const COLUMNS = 7;
/** A poster of 160 by 240 with its name below, and the gaps. */
const TILE_STRIDE = { across: 194, down: 298 };
const GRID_HEIGHT = 860;
/** Both run out under the bottom edge of the screen. */
const FADE = 48;

const log = createLogger('Catalog');

export class CategoryBrowse implements BrowsePart {
  private readonly items: CategoryItems;
  private readonly list: LongList;
  private readonly grid: LongList;
  private categories: readonly CatalogCategory[] = [];
  private entries: readonly BrowseEntry[] = [];
  private shownKey = '';
  /** What the grid shows; null while it is on its way. */
  private tiles: readonly (SafeMarkup | CatalogItem)[] | null = null;
  /** The tile that had the focus last. */
  private gridPosition = 0;
  /** Titles of the viewer's own lists that the parental lock hides; null until that is known. */
  private lockedIds: ReadonlySet<string> | null = null;
  /** Back from a title's page the focus returns to its tile. */
  private isInGrid = false;
  private isEditing = false;
  /** The part of an edited row that has the focus; empty for its name. */
  private part: CategoryControl | '' = '';

  constructor(private readonly host: CatalogHost) {
    const { container, nav } = host;
    this.items = new CategoryItems(host, {
      onChange: (id) => {
        if (host.mode === 'browse' && !this.isLoading && this.shown?.category?.id === id) this.renderBrowse();
      },
    });
    this.list = new LongList({
      root: () => container,
      key: 'cb-rows',
      position: 'data-browse-index',
      pitch: ROW_STRIDE,
      assumedSize: LIST_HEIGHT,
      overscan: 6,
      fade: FADE,
      count: () => this.entries.length,
      items: () => (position, place) => this.row(position, place),
      positionOfKey: (key) => this.entries.findIndex((entry) => rowKey(entry) === key),
      focus: {
        get focused() {
          return nav.focused?.closest<HTMLElement>('.cb-row') ?? null;
        },
        focus: (row) => nav.focus(row && this.partOf(row)),
      },
    });
    this.grid = new LongList({
      root: () => container,
      key: 'cb-tiles',
      position: 'data-grid-index',
      pitch: TILE_STRIDE.down,
      columns: { count: COLUMNS, pitch: TILE_STRIDE.across },
      assumedSize: GRID_HEIGHT,
      overscan: 2,
      fade: FADE,
      count: () => this.tiles?.length ?? 0,
      items: () => (position, place) => this.cell(position, place),
      positionOfKey: (key) => this.positionOfCell(key),
      focus: {
        get focused() {
          return nav.focused?.closest<HTMLElement>('.cb-cell') ?? null;
        },
        focus: (cell) => nav.focus(cell?.querySelector<HTMLElement>('[data-focusable]') ?? null),
      },
    });
  }

  // Opening

  restart(): void {
    this.categories = [];
    this.items.clear();
    this.lockedIds = null;
    this.shownKey = '';
    this.gridPosition = 0;
    this.isInGrid = false;
    this.list.restart();
    this.grid.restart();
  }

  get isLoading(): boolean {
    return this.host.container.querySelector('.catalog-loading') !== null;
  }

  renderLoading(isFirst = false): void {
    setTabBarBackdrop('');
    const hint = translate(isFirst ? 'catalog.firstLoadHint' : 'common.loading');
    const progress = html`<div class="spinner"></div>
      <h1 class="catalog-loading-title">${translate('catalog.firstLoad')}</h1>`;
    morph(
      this.host.container,
      html`<div class="catalog-view catalog-loading" data-nav-container>${isFirst ? progress : null}
        <p class="catalog-loading-hint">${hint}</p></div>`,
    );
  }

  async load(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    const { kind } = this.host;
    const startedAt = performance.now();
    if (!parentalLockAffectsIndex(account.id, kind.catalogKind)) this.lockedIds = new Set();
    try {
      const categories = await kind.loadCategories(account, signal);
      if (signal.aborted) return;
      this.categories = categories;
    } catch (error) {
      if (signal.aborted) return;
      log.error('Catalog browse load failed', 'event=xtream.view.load.failed', 'operation=browse', error);
    }
    if (this.host.mode === 'browse') this.renderBrowse();
    await Promise.all([this.items.preload(this.categories), this.findLocked(account, signal)]);
    if (signal.aborted) return;
    log.info(
      'Category rails ready',
      'event=catalog.open.categories',
      ...[`kind=${kind.catalogKind}`, `elapsedMs=${Math.round(performance.now() - startedAt)}`],
      `categories=${this.categories.length}`,
    );
  }

  /** Only the index tells in which categories the titles of the viewer's lists are. */
  private async findLocked(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    if (this.lockedIds) return;
    const { catalogKind, watchlistKind } = this.host.kind;
    const saved = [
      ...StorageService.getResumeList(account.id).flatMap(({ itemId, watchlistOwner }) => [
        itemId,
        watchlistOwner?.itemId ?? '',
      ]),
      ...StorageService.getWatchlist(account.id, watchlistKind).map(({ itemId }) => itemId),
    ];
    if (!saved.length) {
      this.lockedIds = new Set();
      return;
    }
    try {
      const index = await getCatalogIndex(account, catalogKind, { signal });
      this.lockedIds = lockedTitles(index, account.id, saved);
    } catch (error) {
      this.host.requestFailed('Locked titles', error, signal);
      return; // they stay out of sight
    }
    if (this.host.mode === 'browse' && !this.isLoading) this.renderBrowse();
  }

  // What there is

  private get shown(): BrowseEntry | undefined {
    return this.entries[this.shownIndex];
  }

  private get shownIndex(): number {
    return this.entries.findIndex(({ key }) => key === this.shownKey);
  }

  private collectEntries(): BrowseEntry[] {
    const { page } = this.host;
    const own: BrowseEntry[] = [
      { key: 'continue', name: translate('catalog.continueWatching'), tiles: page.continueTiles() },
      { key: 'watchlist', name: translate('common.watchlist'), tiles: page.watchlistTiles() },
    ];
    return [
      ...own.filter(({ tiles }) => tiles?.length),
      ...this.categories.map((category) => ({ key: `c:${category.id}`, name: category.name, category })),
    ];
  }

  findItem(id: string): CatalogItem | null {
    const { account, kind } = this.host;
    return this.items.find(id) ?? (account && kind.fallbackItem(account.id, id));
  }

  isLocked(id: string): boolean {
    return this.lockedIds?.has(id) !== false;
  }

  // Drawing

  renderBrowse(): void {
    this.draw();
  }

  /** @param focusShown the focus goes to the row of what shows, instead of staying where it is */
  private draw(focusShown = false): void {
    const { container, home, nav, handlers } = this.host;
    home.parkHome();
    this.host.mode = 'browse';
    setTabBarBackdrop('');
    const row = this.list.focused;
    const { part } = this;
    this.entries = this.collectEntries();
    this.shownKey = (this.shown ?? this.entries[Math.max(0, row)] ?? this.entries.at(-1))?.key ?? '';
    const { shown } = this;
    const category = shown?.category;
    if (category) void this.items.load(category);
    this.tiles = shown?.tiles ?? (category ? this.items.of(category.id) : null);

    this.list.beforeDrawing();
    this.grid.beforeDrawing();
    morph(container, this.markup());
    const isKept = [this.list.afterDrawing(), this.grid.afterDrawing()].includes(true);
    const hasFocus = nav.focused !== null && container.contains(nav.focused);
    const isLost = !isKept && !hasFocus;
    if (focusShown || (isLost && !(this.isInGrid && this.enterGrid()))) {
      this.part = part; // the row before has lost its controls
      this.focusList();
    }
    if (handlers.tabBarFocused()) nav.clearHighlight();
  }

  private markup(): SafeMarkup {
    const { kind } = this.host;
    if (!this.entries.length) {
      return html`<div class="catalog-view catalog-browse" data-nav-container>
        <p class="catalog-empty">${translate(kind.texts.empty)}</p></div>`;
    }
    const { tiles, shown } = this;
    return html`<div class="catalog-view catalog-browse ${this.isEditing ? 'is-editing' : ''}"
      style="--column-fade:${FADE}px" data-nav-container>
      <div class="cb-side" data-key="cb-side">
        <h1 class="cb-kicker">${translate(kind.texts.kicker)}</h1>
        ${this.categories.length ? this.editButton() : null}
        <div class="cb-list ${this.isEditing ? 'editing' : ''}" data-key="cb-list">${this.list.markup()}</div>
      </div>
      <div class="cb-main" data-key="cb-main">
        <h2 class="cb-heading"><span class="cb-heading-name">${shown?.name}</span>
          ${tiles ? html`<span class="cb-heading-count">${tiles.length}</span>` : null}</h2>
        ${
          tiles?.length
            ? html`<div class="cb-grid" data-key="cb-grid">${this.grid.markup()}</div>`
            : html`<p class="cb-message" data-key="cb-message">${this.message()}</p>`
        }
      </div>
    </div>`;
  }

  private editButton(): SafeMarkup {
    const { isEditing } = this;
    return html`<button type="button" class="cb-edit ${isEditing ? 'is-on' : ''}" data-key="cb-edit" data-focusable
      data-browse-edit tabindex="-1">${raw(EDIT_ICON)}
      <span>${translate(isEditing ? 'channel.editDone' : 'catalog.editCategories')}</span>
      ${platform.pointer ? null : html`<span class="cb-key" title="${translate('live.greenButton')}"></span>`}
    </button>`;
  }

  /** In place of the posters. */
  private message(): string {
    const failure = this.items.failureOf(this.shown?.category?.id ?? '');
    if (failure?.refusedStatus !== undefined) {
      return translate('catalog.categoryRefused', { code: failure.refusedStatus });
    }
    if (failure) return translate('catalog.categoryFailed');
    return translate(this.tiles ? this.host.kind.texts.emptyCategory : 'common.loading');
  }

  private row(position: number, place: SafeMarkup): SafeMarkup | null {
    const entry = this.entries[position];
    if (!entry) return null;
    const { category, name } = entry;
    const isShown = entry.key === this.shownKey;
    const before = this.entries.length - this.categories.length;
    const controls =
      isShown && this.isEditing && category
        ? categoryEditControls(category.id, position - before, this.categories.length)
        : null;
    return html`<div class="cb-row ${isShown ? 'is-selected' : ''}" data-key="${rowKey(entry)}" ${place}>
      <div class="cb-row-name" data-key="cbn:${entry.key}" data-focusable data-category-id="${category?.id}"
        dir="auto">${name}</div>${controls}</div>`;
  }

  private cell(position: number, place: SafeMarkup): SafeMarkup | null {
    const tile = this.tiles?.[position];
    if (!tile) return null;
    return html`<div class="cb-cell" data-key="${this.shownKey}:${position}" ${place}>${
      'value' in tile ? tile : this.tile(tile)
    }</div>`;
  }

  private positionOfCell(key: string): number {
    const start = `${this.shownKey}:`;
    const position = key.startsWith(start) ? Number(key.slice(start.length)) : -1;
    return position < (this.tiles?.length ?? 0) ? position : -1;
  }

  tile(item: CatalogItem): SafeMarkup {
    const { categoryId, name, poster: address } = item;
    const id = itemId(item);
    const title = this.host.home.groupForVersion(id);
    return html`<div class="catalog-tile focus-ring-only" data-focusable data-key="i:${categoryId}:${id}"
      data-item-id="${id}" data-category-id="${categoryId}">
      ${this.posterCell(name, address)}${title && ratingBadgeMarkup(title)}
      <div class="catalog-tile-name" dir="auto">${cleanTitleName(name)}</div></div>`;
  }

  posterCell(name: string, address: string): SafeMarkup {
    return html`<div class="title-card-art">${poster(address, name)}</div>`;
  }

  // Keys

  handleBrowseAction(action: KeyAction): boolean {
    if (this.isLoading || !this.entries.length) return false;
    if (action === 'green') {
      this.toggleEditing();
      return true;
    }
    if (this.grid.focused >= 0) return this.handleInGrid(action);
    return this.isAtEditButton ? this.handleAtEditButton(action) : this.handleInList(action);
  }

  private handleInGrid(action: KeyAction): boolean {
    const { grid } = this;
    switch (action) {
      case 'back':
        return this.focusList();
      case 'left':
        return grid.focused % COLUMNS === 0 ? this.focusList() : grid.move('left') || true;
      case 'up':
        if (grid.focused < COLUMNS) this.leaveUpwards();
        else grid.move('up');
        return true;
      case 'right':
      case 'down':
        grid.move(action);
        return true;
      default:
        return false;
    }
  }

  private handleAtEditButton(action: KeyAction): boolean {
    switch (action) {
      case 'up':
        this.leaveUpwards();
        return true;
      case 'down':
        return this.list.focus(0);
      case 'select':
        this.toggleEditing();
        return true;
      case 'back':
        return this.endEditing();
      default:
        return true;
    }
  }

  private handleInList(action: KeyAction): boolean {
    switch (action) {
      case 'up':
      case 'down':
        this.moveInList(action === 'up' ? -1 : 1);
        return true;
      case 'left':
      case 'right':
        this.moveSideways(action);
        return true;
      case 'back':
        return this.endEditing();
      default:
        return false;
    }
  }

  private moveInList(step: -1 | 1): void {
    const { focused } = this.list;
    const next = this.entries[focused + step];
    if (focused < 0) this.focusList();
    else if (next && this.isEditing) this.show(next);
    else if (next) this.list.focus(focused + step);
    else if (step < 0 && !this.focusEditButton()) this.leaveUpwards();
  }

  private moveSideways(direction: 'left' | 'right'): void {
    const entry = this.entries[this.list.focused];
    if (!entry) {
      this.focusList();
    } else if (this.isEditing && entry.category && entry.key === this.shownKey) {
      this.part = partBeside(this.part, direction === 'left' ? -1 : 1);
      this.list.focus(this.list.focused);
    } else if (direction === 'right') {
      if (entry.key === this.shownKey) this.enterGrid();
      else this.show(entry);
    }
  }

  private leaveUpwards(): void {
    this.host.nav.clearHighlight();
    this.host.handlers.onRevealTabBar();
  }

  private show({ key }: BrowseEntry): void {
    this.shownKey = key;
    this.gridPosition = 0;
    this.grid.restart();
    this.draw(true);
  }

  // The focus

  /** At the entry that shows. */
  private focusList(): boolean {
    return this.list.focus(Math.max(0, this.shownIndex));
  }

  private enterGrid(): boolean {
    const last = (this.tiles?.length ?? 0) - 1;
    return last >= 0 && this.grid.focus(Math.min(this.gridPosition, last));
  }

  private get isAtEditButton(): boolean {
    return this.host.nav.focused?.hasAttribute('data-browse-edit') === true;
  }

  private focusEditButton(): boolean {
    if (!this.categories.length) return false;
    this.host.nav.focusBySelector('[data-browse-edit]');
    return true;
  }

  private partOf(row: HTMLElement): HTMLElement | null {
    const control = this.part && row.querySelector<HTMLElement>(`[data-category-control="${this.part}"]`);
    return control || row.querySelector<HTMLElement>('.cb-row-name');
  }

  onFocusChanged(element: HTMLElement | null): void {
    if (!element) return;
    const { focused } = this.grid;
    this.isInGrid = focused >= 0;
    if (focused >= 0) this.gridPosition = focused;
    else if (element.closest('.cb-row')) {
      this.part = (element.dataset.categoryControl as CategoryControl | undefined) ?? '';
    }
  }

  onScroll(element: Element): void {
    this.list.onScroll(element);
    this.grid.onScroll(element);
  }

  // Choosing and editing

  select(element: HTMLElement): boolean {
    if (element.hasAttribute('data-browse-edit')) {
      this.toggleEditing();
      return true;
    }
    const entry = this.entries[this.list.focused];
    if (!element.closest('.cb-row') || !entry) return false;
    const control = element.dataset.categoryControl as CategoryControl | undefined;
    if (control && entry.category) this.change(entry.category, control);
    else if (entry.key !== this.shownKey) this.show(entry);
    else if (!this.enterGrid()) this.retry();
    return true;
  }

  private retry(): void {
    const id = this.shown?.category?.id;
    if (id === undefined) return;
    this.items.forget(id);
    this.draw();
  }

  private change(category: CatalogCategory, control: CategoryControl): void {
    const { account, kind } = this.host;
    if (!account) return;
    const { shownIndex } = this;
    this.categories = changeCategories(this.categories, category, control, account.id, kind.catalogKind);
    if (control !== 'hide') {
      this.draw(true);
      return;
    }
    this.entries = this.collectEntries();
    const next = this.entries[Math.min(shownIndex, this.entries.length - 1)];
    if (next) this.show(next);
    else this.draw();
  }

  private toggleEditing(): void {
    if (!this.categories.length) return;
    this.isEditing = !this.isEditing;
    const isInGrid = this.grid.focused >= 0;
    const highlighted = this.entries[this.list.focused];
    // The controls stand in the row of what shows.
    if (this.isEditing && highlighted && highlighted.key !== this.shownKey) this.show(highlighted);
    else this.draw(isInGrid);
  }

  private endEditing(): boolean {
    if (!this.isEditing) return false;
    this.toggleEditing();
    return true;
  }
}

function rowKey({ key }: BrowseEntry): string {
  return `cb:${key}`;
}
