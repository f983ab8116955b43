/** The provider's categories down the left, the posters of the chosen one beside them. */

import { translate } from '../../../i18n/translate';
import { type CatalogCategory, getCatalogIndex } from '../../../services/catalog/catalog-index';
import { categoryPrefs, hiddenCategories, visibleCategories } from '../../../services/catalog/category-prefs';
import { lockedTitles, parentalLockAffectsIndex } from '../../../services/catalog/visible-index';
import { createLogger, elapsedSince } from '../../../services/log/logger';
import type { PlaylistSource } from '../../../services/sources/playlist-source';
import { StorageService } from '../../../services/storage/storage-service';
import { RetryPause } from '../../../services/timing/retry-pause';
import { controlButtonMarkup } from '../../toolkit/form-controls';
import { PLAY_OUTLINE_ICON } from '../../toolkit/glyphs';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { morph } from '../../toolkit/morph';
import { quietPage } from '../../toolkit/quiet-page';
import type { BrowsePart, CatalogHost, CatalogItem } from '../catalog-host';
import { type CategoryControl, changeCategory } from './category-editing';
import { CategoryItems, failureMessage, type LoadFailure, loadFailure } from './category-items';
import { type BrowseEntry, CategoryList } from './category-list';
import { PosterGrid } from './poster-grid';

/** Both columns run out under the bottom edge of the screen. */
const FADE = 48;

/** Stands in the place of the categories, beside the viewer's own lists, and says why there are none. */
const UNREAD = 'unread';

const log = createLogger('Catalog');

/**
 * Three parts work together here: the items hold the titles of each category, the list decides
 * which entry shows, and the grid draws its tiles. Callbacks from all three come back to this
 * class, which answers most of them with a new drawing. A drawing hands the entries to the list,
 * reads back what shows, and passes its tiles to the grid.
 */
export class CategoryBrowse implements BrowsePart {
  private readonly items: CategoryItems;
  private readonly list: CategoryList;
  private readonly grid: PosterGrid;
  /** All that the provider has; of these, what the viewer may see, and what they hid. */
  private provided: readonly CatalogCategory[] = [];
  /**
   * Worked out from the provided ones and the stored preferences by sortCategories(), so a change
   * of preferences needs no new request.
   */
  private categories: readonly CatalogCategory[] = [];
  private hidden: readonly CatalogCategory[] = [];
  /**
   * Turns true with the first load that succeeds and stays so when a later one fails; only
   * restart() takes it back.
   */
  private isRead = false;
  /** Asked for while the home is still being built. */
  private ahead: Promise<readonly CatalogCategory[]> | null = null;
  /** Why there are no categories. */
  private failure: LoadFailure | null = null;
  /** Of the requests that wait for the provider to be back. They end when the viewer leaves. */
  private waiting: AbortSignal | null = null;
  /** Titles of the viewer's own lists that the parental lock hides; null until that is known. */
  private lockedIds: ReadonlySet<string> | null = null;
  /** Back from a title's page the focus returns to its tile. */
  private isInGrid = false;

  constructor(private readonly host: CatalogHost) {
    const onLeaveUpwards = (): void => {
      host.nav.clearHighlight();
      host.handlers.onRevealTabBar();
    };
    this.items = new CategoryItems(host, {
      // The list is assigned after the items, which works because this runs only once a request
      // has ended. A category that was read ahead, without being the shown one, causes no drawing.
      onChange: (id) => {
        if (this.list.shown?.category?.id === id) this.drawIfShown();
      },
    });
    this.list = new CategoryList(host, FADE, {
      onShow: () => this.draw(true),
      onEnter: () => this.grid.enter(),
      onRetry: () => this.retry(),
      onChange: (category, control) => this.change(category, control),
      onLeaveUpwards,
    });
    this.grid = new PosterGrid(host, FADE, {
      onLeaveToList: () => this.list.focus(),
      onLeaveUpwards,
    });
  }

  // Opening

  restart(): void {
    // The waiting signal is left alone: load() compares it with its own signal, so an old one
    // doesn't keep a load with another signal from starting its wait.
    this.provided = [];
    this.categories = [];
    this.hidden = [];
    this.isRead = false;
    this.ahead = null;
    this.failure = null;
    this.lockedIds = null;
    this.isInGrid = false;
    this.items.clear();
    this.list.restart();
    this.grid.show('', []);
  }

  /**
   * The page itself is the flag: renderLoading() puts the class there and the next drawing morphs
   * it away, so there is no field to keep in step.
   */
  get isLoading(): boolean {
    return this.host.container.querySelector('.catalog-loading') !== null;
  }

  /**
   * Needs a load that succeeded. With every category hidden it is still false, because the list
   * can be edited to bring them back.
   */
  get isEmpty(): boolean {
    return this.isRead && !this.list.shown && !this.list.canEdit;
  }

  renderLoading(isFirst = false): void {
    this.host.updateTabBar();
    const hint = translate(isFirst ? 'catalog.firstLoadHint' : 'common.loading');
    const progress = html`<div class="spinner"></div>
      <h1 class="quiet-page-title">${translate('catalog.firstLoad')}</h1>`;
    morph(
      this.host.container,
      html`<div class="quiet-page catalog-loading" data-nav-container>${isFirst ? progress : null}
        <p class="quiet-page-text">${hint}</p></div>`,
    );
  }

  /**
   * Only starts the request; load() takes the promise once, and a second load asks anew. The empty
   * catch keeps a rejection from counting as unhandled, while load() awaits the original promise
   * and still gets the error.
   */
  askAhead(account: PlaylistSource, signal: AbortSignal): void {
    this.ahead = this.host.kind.loadCategories(account, signal);
    this.ahead.catch(() => {}); // told of once it is waited for
  }

  async load(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    const { kind } = this.host;
    const startedAt = performance.now();
    // Without an effect of the lock the empty set is the final answer: isLocked() says false from
    // the start, and findLocked() returns at once.
    if (!parentalLockAffectsIndex(account.id, kind.catalogKind)) this.lockedIds = new Set();
    try {
      const ahead = this.host.mode === 'browse' && this.ahead;
      this.ahead = null;
      const categories = await (ahead || kind.loadCategories(account, signal));
      // After each wait the signal is checked before any field is written, so a request that was
      // given up can't overwrite the state of a later one.
      if (signal.aborted) return;
      this.provided = categories;
      this.sortCategories(account);
      this.isRead = true;
      this.failure = null;
    } catch (error) {
      if (signal.aborted) return;
      log.error('Catalog browse load failed', 'event=xtream.view.load.failed', 'operation=browse', error);
      // One wait for each signal: a load that fails again under the same signal doesn't start a
      // second loop beside the first.
      if (this.waiting !== signal) void this.awaitProvider(account, signal);
      // The categories of an earlier load are kept, so a failed reload leaves them on the screen.
      this.failure = loadFailure(error);
    }
    // Stands after the try block so that a failure is drawn too. In another mode it has to be left
    // out, since draw() would switch the mode to browse.
    if (this.host.mode === 'browse') this.draw();
    await Promise.all([this.items.preload(this.categories), this.findLocked(account, signal)]);
    if (signal.aborted) return;
    log.info(
      'Category rails ready',
      'event=catalog.open.categories',
      ...[`kind=${kind.catalogKind}`, elapsedSince(startedAt)],
      `categories=${this.categories.length}`,
    );
  }

  /** Once the provider is back its titles show by themselves; until then nothing moves on the screen. */
  private async awaitProvider(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    const { host } = this;
    this.waiting = signal;
    // An empty list of categories counts as an answer as well, since an array is truthy; only a
    // rejection means that the provider is still away.
    const isBack = () => host.kind.loadCategories(account, signal).then(Boolean, () => false);
    const pause = new RetryPause();
    // The pause comes before each attempt. Outside browse mode the loop only goes on pausing,
    // without a request.
    do await pause.wait(signal);
    while (!signal.aborted && !(host.mode === 'browse' && (await isBack())));
    // No failure any more means that another load has succeeded in the meantime.
    if (signal.aborted || !this.failure) return;
    // Must be cleared before load(), which would otherwise take this ended wait for a running one
    // and start no new wait if it fails again.
    this.waiting = null;
    if (this.list.shown) await this.load(account, signal);
    else this.openAgain();
  }

  private sortCategories({ id }: PlaylistSource): void {
    const { catalogKind } = this.host.kind;
    const prefs = categoryPrefs(id, catalogKind);
    this.categories = visibleCategories(this.provided, catalogKind, prefs);
    this.hidden = hiddenCategories(this.provided, prefs);
  }

  /** Only the index tells in which categories the titles of the viewer's lists are. */
  private async findLocked(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    if (this.lockedIds) return;
    const { catalogKind, watchlistKind } = this.host.kind;
    const saved = [
      ...StorageService.getResumeList(account.id).flatMap(({ itemId: id, watchlistOwner }) => [
        id,
        watchlistOwner?.itemId ?? '',
      ]),
      ...StorageService.getWatchlist(account.id, watchlistKind).map(({ itemId: id }) => id),
    ];
    // With nothing saved there is nothing to look up, which spares reading the index.
    if (!saved.length) {
      this.lockedIds = new Set();
      return;
    }
    try {
      const index = await getCatalogIndex(account, catalogKind, { signal });
      this.lockedIds = lockedTitles(index, account.id, saved);
      this.drawIfShown();
    } catch (error) {
      this.host.requestFailed('Locked titles', error, signal); // they stay out of sight
    }
  }

  // What there is

  private collectEntries(): BrowseEntry[] {
    const { host } = this;
    const own: BrowseEntry[] = [
      { key: 'continue', name: translate('catalog.continueWatching'), tiles: host.lists.continueTiles(host) },
      { key: 'watchlist', name: translate('common.watchlist'), tiles: host.lists.watchlistTiles(host) },
    ];
    // Lists without tiles get no row, so an account with nothing saved starts with its categories.
    const filled = own.filter(({ tiles }) => tiles?.length);
    const { failure, provided } = this;
    // The prefixes keep the provider's ids apart from the fixed keys: a category with the id
    // "unread" becomes "c:unread". Hiding category 7 turns "c:7" into "hidden:7", so the list no
    // longer finds the shown key and moves on to a neighbour. The unread row needs a filled list
    // beside it; without one there are no entries and emptyPage() tells of the failure.
    return [
      ...(failure && !provided.length && filled.length
        ? [{ key: UNREAD, name: translate('catalog.allCategories') }]
        : []),
      ...filled,
      ...this.categories.map((category) => ({ key: `c:${category.id}`, name: category.name, category })),
      ...this.hidden.map((category) => ({
        ...{ key: `hidden:${category.id}`, name: category.name, category, isHidden: true },
      })),
    ];
  }

  findItem(id: string): CatalogItem | null {
    const { account, kind } = this.host;
    return this.items.find(id) ?? (account && kind.fallbackItem(account.id, id));
  }

  isLocked(id: string): boolean {
    // Undecided counts as locked: while the set is null the left side is undefined, which isn't
    // false, so the answer is true. Once the set is there, only an id it lacks gives false.
    return this.lockedIds?.has(id) !== false;
  }

  // Drawing

  renderBrowse(): void {
    this.draw();
  }

  private drawIfShown(): void {
    // For results that arrive late: draw() sets the mode and replaces the page, so it would pull
    // the viewer out of another mode.
    if (this.host.mode === 'browse' && !this.isLoading) this.draw();
  }

  /** @param focusShown the focus goes to the row of what shows, instead of staying where it is */
  private draw(focusShown = false): void {
    const { container, home, nav, handlers } = this.host;
    home.parkHome();
    this.host.mode = 'browse';
    this.host.updateTabBar();
    // Has to come before reading what shows, because the list may pick a neighbour for an entry
    // that is gone.
    this.list.setEntries(this.collectEntries());
    const { shown } = this.list;
    // Can be called at every drawing, as a category that is read, running or failed isn't asked
    // for again. A failure while reading ahead isn't recorded, so the drawing that follows it asks
    // once more for the shown category.
    if (shown?.category) void this.items.load(shown.category);
    // Null and an empty list differ here: the first gives the loading text, the second the one for
    // an empty category. The grid gets an empty list in both cases.
    const tiles = shown?.tiles ?? this.items.of(shown?.category?.id ?? '');
    this.grid.show(shown?.key ?? '', tiles ?? []);

    const lists = [this.list.list, this.grid.list];
    let isKept = false;
    this.list.keepingPart(() => {
      for (const list of lists) list.beforeDrawing();
      morph(container, shown || this.list.canEdit ? this.markup(shown, tiles) : this.emptyPage());
      // Uses map and not some, which would stop at the first true and leave the other list without
      // its afterDrawing().
      isKept = lists.map((list) => list.afterDrawing()).includes(true);
    });
    const isLost = !isKept && !(nav.focused && container.contains(nav.focused));
    if (!shown && !this.list.canEdit) this.host.restoreFocusRing();
    else if (focusShown || (isLost && !(this.isInGrid && this.grid.enter()))) this.list.focus();
    if (handlers.tabBarFocused()) nav.clearHighlight();
  }

  /** @param tiles null while they are on their way */
  private markup(shown: BrowseEntry | undefined, tiles: readonly unknown[] | null): SafeMarkup {
    const { texts } = this.host.kind;
    return html`<div class="catalog-browse runs-out" style="--rows-fade:${FADE}px" data-nav-container>
      <div class="cb-side" data-key="cb-side">
        <h1 class="page-title cb-title">${translate(texts.kicker)}</h1>
        ${this.list.markup()}
      </div>
      <div class="cb-main" data-key="cb-main">
        <h2 class="page-title cb-heading"><span class="cb-heading-name">${shown?.name}</span>
          ${tiles ? html`<span class="cb-heading-count">${tiles.length}</span>` : null}</h2>
        ${
          tiles?.length
            ? this.grid.markup()
            : html`<p class="cb-message" data-key="cb-message">${shown ? this.message(shown, tiles !== null) : translate(texts.empty)}</p>`
        }
      </div>
    </div>`;
  }

  private emptyPage(): SafeMarkup {
    const { failure, isRead } = this;
    const { texts } = this.host.kind;
    const text = failure
      ? failureMessage(failure, 'catalog.libraryFailed')
      : translate(isRead ? texts.empty : 'common.loading');
    // The button comes only with a failure; handleBrowseAction() accepts select on this page under
    // the same condition.
    const button = failure && controlButtonMarkup(html`data-key="try-again"`, translate('welcome.tryAgain'));
    return quietPage(PLAY_OUTLINE_ICON, translate(texts.kicker), text, button ?? undefined);
  }

  /** In place of the posters. */
  private message({ key, category }: BrowseEntry, isRead: boolean): string {
    if (key === UNREAD && this.failure) return failureMessage(this.failure, 'catalog.libraryFailed');
    const failure = this.items.failureOf(category?.id ?? '');
    if (failure) return failureMessage(failure, 'catalog.categoryFailed');
    return translate(isRead ? this.host.kind.texts.emptyCategory : 'common.loading');
  }

  // Keys and pointer

  handleBrowseAction(action: KeyAction): boolean {
    if (this.isLoading) return false;
    if (this.list.shown || this.list.canEdit) {
      // The green key toggles editing in the list, so it goes there even while a poster has the
      // focus.
      const isInGrid = this.grid.hasFocus && action !== 'green';
      return isInGrid ? this.grid.handleAction(action) : this.list.handleAction(action);
    }
    if (action !== 'select' || !this.failure) return false;
    this.openAgain();
    return true;
  }

  select(element: HTMLElement): boolean {
    return this.list.select(element);
  }

  onFocusChanged(element: HTMLElement | null): void {
    // Losing the focus leaves the flag as it was, which lets the next drawing return to the grid.
    if (!element) return;
    this.isInGrid = this.grid.hasFocus;
    if (this.isInGrid) this.grid.noteFocus();
    else this.list.noteFocus(element);
  }

  onScroll(element: Element): void {
    this.list.list.onScroll(element);
    this.grid.list.onScroll(element);
  }

  private openAgain(): void {
    const { account } = this.host;
    if (account) void this.host.open(account);
  }

  private retry(): void {
    const { shown } = this.list;
    // The unread row has no category, so after opening again the method ends at the check below.
    if (shown?.key === UNREAD) this.openAgain();
    const id = shown?.category?.id;
    if (id === undefined) return;
    // Drops the recorded failure first; with it in place the load started by draw() would return
    // at once.
    this.items.forget(id);
    this.draw();
  }

  private change(category: CatalogCategory, control: CategoryControl): void {
    const { account, kind } = this.host;
    if (!account) return;
    // Gets the visible categories in their present order: whether this one is among them decides
    // between hiding and showing again. The preferences must be written before they are sorted by,
    // and sorted before drawing.
    changeCategory(category, control, this.categories, account.id, kind.catalogKind);
    this.sortCategories(account);
    this.draw(true);
  }
}
