/**
 * The films or the series of an account: a home of rows, the provider's categories, and a page for each title. This is
 * the frame around them: whose titles they are, what shows, where keys and Back lead.
 */

import { CONFIG } from '../../config/config';
import { catalogIndexRefreshNeed } from '../../services/catalog/catalog-index';
import type { TitleGroup } from '../../services/catalog/title-group';
import { visibilityKey } from '../../services/catalog/visible-index';
import { createLogger, elapsedSince } from '../../services/log/logger';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { answerWithin } from '../../services/timing/waiting';
import type { AppView } from '../app/app-view';
import { setTabBarBackdrop } from '../toolkit/bar-backdrop';
import type { KeyAction } from '../toolkit/key-action';
import { areKeysInUse } from '../toolkit/key-input';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { CategoryBrowse } from './browse/category-browse';
import {
  type BrowsePart,
  type CatalogHost,
  type CatalogMode,
  type CatalogViewHandlers,
  type ExtrasPart,
  type HomePart,
  itemId,
  type Overlay,
  type SavedPart,
  type TitleKind,
  type TitleLists,
  type TitlePage,
  type VersionsPart,
} from './catalog-host';
import { DetailExtras } from './detail/detail-extras';
import { moveAlongDetailRow, moveBelowActions, scrollPageUp, showWholeRow } from './detail/page-scrolling';
import { SavedTitles } from './detail/saved-titles';
import { VersionChoice } from './detail/version-choice';
import { HomeKeeper } from './home/home-keeper';

const log = createLogger('Catalog');

/**
 * The view is the host of its parts and hands itself to each of them. `account` says whose titles
 * show, `requestController` whether anything may be asked. An account without a controller means
 * that the view was left and can be resumed.
 */
export class CatalogView implements AppView, CatalogHost {
  readonly nav: SpatialNavigator;
  readonly home: HomePart;
  readonly browse: BrowsePart;
  readonly extras: ExtrasPart;
  readonly versions: VersionsPart;
  readonly saved: SavedPart;
  readonly page: TitlePage;
  account: PlaylistSource | null = null;
  currentGroup: TitleGroup | null = null;
  /**
   * Written through the `mode` setter alone, which keeps `modeBehindPage` in step.
   */
  private shownMode: CatalogMode = 'browse';
  /** What showed before the title's page. */
  private modeBehindPage: CatalogMode = 'browse';
  /** Where Back on a page leads that was opened from elsewhere. */
  private deepLinkBack: (() => void) | null = null;
  /**
   * One controller covers all that is asked between `beginRequests` and `endRequests`; null after
   * the view was left.
   */
  private requestController: AbortController | null = null;
  /** The account whose home or categories were opened; a title's page can be another's. */
  private landedFor = '';
  /** What the viewer could see when the view left the screen; null while it is there. */
  private leftVisibility: string | null = null;

  constructor(
    readonly container: HTMLElement,
    readonly kind: TitleKind,
    readonly lists: TitleLists,
    createPage: (host: CatalogHost) => TitlePage,
    readonly handlers: CatalogViewHandlers,
  ) {
    // The parts get a host that is still being built: while `HomeKeeper` is constructed, `browse`,
    // `extras` and the rest are undefined. So no part may reach for a later one in its
    // constructor. The page comes last and finds them all.
    this.nav = new SpatialNavigator(container, (element) => this.onFocusChanged(element));
    this.home = new HomeKeeper(this);
    this.browse = new CategoryBrowse(this);
    this.extras = new DetailExtras(this);
    this.versions = new VersionChoice(this);
    this.saved = new SavedTitles(this);
    this.page = createPage(this);
    container.addEventListener('pointerleave', () => {
      if (!areKeysInUse()) this.nav.clearHighlight();
    });
    // Scroll events of inner elements don't bubble, so the listener captures them on their way
    // down.
    container.addEventListener('scroll', ({ target }) => this.onScroll(target as Element), true);
  }

  get requestSignal(): AbortSignal | null {
    // Read anew each time, because every opening brings another controller.
    return this.requestController?.signal ?? null;
  }

  get isPromptVisible(): boolean {
    return this.overlays.some(({ visible }) => visible);
  }

  get ownsColourKeys(): boolean {
    return this.mode === 'genres';
  }

  get mode(): CatalogMode {
    return this.shownMode;
  }

  set mode(mode: CatalogMode) {
    // From 'genres' to 'detail' this stores 'genres'. From one page to the next the mode is
    // already 'detail', and the stored value stays, so Back still finds the home.
    if (this.shownMode !== 'detail') this.modeBehindPage = this.shownMode;
    this.shownMode = mode;
  }

  // Opening and leaving

  async open(account: PlaylistSource): Promise<void> {
    const startedAt = performance.now();
    // Ends the requests of an earlier opening before anything else, so two openings never run side
    // by side.
    const signal = this.beginRequests(account);
    this.deepLinkBack = null;
    this.landedFor = account.id;
    // Has to come before the mode changes, which is what tells that a page was showing.
    if (this.mode === 'detail') this.forgetPage();
    this.mode = 'browse';
    this.home.restart(account.id);
    this.browse.restart();
    this.browse.renderLoading();
    void this.announceFirstLoad(account, signal);
    // Called without a wait before it, so a home that is already known can be drawn in the same
    // turn.
    const opening = this.home.openGenreHome(account, signal);
    // Running out of patience gives false but ends nothing: the signal stands, and the home may
    // still become ready behind the categories.
    const showsHome = await answerWithin(CONFIG.TMDB.HOME_PATIENCE_MS, opening, false);
    log.info(
      'Catalog landing ready',
      'event=catalog.open.landing',
      `kind=${this.kind.catalogKind}`,
      elapsedSince(startedAt),
      `home=${showsHome ? 'genres' : 'categories'}`,
    );
    // The categories are read even when the home shows. After the wait the view may have been left
    // or hold another account, and then this reading is no longer wanted.
    if (!signal.aborted) await this.browse.load(account, signal);
  }

  /** Opens a title's page straight away, from the search or from the other kind's view. */
  async openGroupItem(account: PlaylistSource, group: TitleGroup, onBack: () => void): Promise<void> {
    this.beginRequests(account);
    // An empty `landedFor` matches no account, so Back without a way of its own, or the section's
    // tab, opens this account properly.
    if (!this.home.keepOnlyFor(account.id)) this.landedFor = '';
    this.deepLinkBack = onBack;
    // Not awaited yet: `currentGroup` is looked at right after the call and tells whether a page
    // was opened.
    const opening = this.versions.openGroup(group);
    if (this.currentGroup?.key === group.key) this.restoreFocusRing();
    else onBack(); // none of its copies may be seen
    await opening;
  }

  deactivate(): void {
    // What is drawn, the mode and the account stay, for `resumeSession` to go on from.
    this.endRequests();
  }

  /** All is as it was left, but for the tab bar, which another view had. */
  onShown(): void {
    this.updateTabBar();
  }

  /** The bar lies over a picture, or over plain ground. */
  updateTabBar(): void {
    if (!this.container.checkVisibility()) return; // the search is in front, while something still arrives here
    if (this.mode === 'genres') this.home.updateTabBar();
    else setTabBarBackdrop('', this.mode === 'detail');
  }

  /** Another view takes its place. */
  onHidden(): void {
    // Kept for comparison on return: if a lock or a setting changed what may be seen, the old
    // drawing can't stay.
    this.leftVisibility = this.visibility;
    this.page.onHidden();
  }

  /** Also when only the search box was open over it. */
  resumeSession(): void {
    if (!this.account) return;
    // Null when `onHidden` was never called, as under a search box; then there is nothing to
    // compare.
    const hasChanged = this.leftVisibility !== null && this.leftVisibility !== this.visibility;
    this.leftVisibility = null;
    // A first load that was cut off has left nothing to go on from, so it starts over.
    if (hasChanged || (this.browse.isLoading && !this.requestController)) {
      void this.open(this.account);
      return;
    }
    // `leavePage` forgets the page but leaves the mode at 'detail' when Back led out of this view.
    // The way back then brings up what was behind the page.
    if (this.mode === 'detail' && !this.page.isOpen) this.wayBack()(); // it was left towards the search
    // The requests were never ended, or the way back has just opened the account.
    if (this.requestController) return;
    // In place before the parts resume, since they read `requestSignal` from their host.
    this.requestController = new AbortController();
    const { signal } = this.requestController;
    if (this.mode === 'detail') this.page.resume();
    this.home.resume(signal);
    void this.browse.load(this.account, signal);
  }

  private get visibility(): string {
    return this.account ? visibilityKey(this.account.id, this.kind.catalogKind) : '';
  }

  /** Back from the player: what was watched has another place to go on. */
  refreshPlaybackState(): void {
    // Forgotten here, so that something hidden after the player closed doesn't make the next
    // `resumeSession` open everything anew.
    this.leftVisibility = null;
    // A controller that is still running is kept; another one would leave its requests without
    // anyone to end them.
    this.requestController ??= new AbortController();
    if (this.browse.isLoading) return;
    if (this.mode === 'detail') this.page.resume();
    else if (this.mode === 'genres') this.home.showGenreHome();
    else this.browse.renderBrowse();
    this.restoreFocusRing();
  }

  private beginRequests(account: PlaylistSource): AbortSignal {
    // The old controller has to be aborted before its place is taken, or nothing could reach it
    // any more.
    this.endRequests();
    this.leftVisibility = null;
    this.account = account;
    this.requestController = new AbortController();
    return this.requestController.signal;
  }

  private endRequests(): void {
    this.saved.overlay.hide();
    this.extras.endRequests();
    this.requestController?.abort();
    // Null before the page is told, so from then on it finds no signal to ask with.
    this.requestController = null;
    this.page.endRequests();
  }

  /** Categories alone are there at once: only the home waits for an index. */
  private async announceFirstLoad(account: PlaylistSource, signal: AbortSignal): Promise<void> {
    if (StorageService.getCatalogHomeMode() === 'categories') return;
    // A failed check counts as 'due', so only an index known to be missing announces a first load.
    const need = await catalogIndexRefreshNeed(account, this.kind.catalogKind).catch(() => 'due');
    // The check takes time: meanwhile the view may have been left or the posters may have come,
    // and then a loading screen would cover them.
    if (need !== 'missing' || signal.aborted || !this.browse.isLoading) return;
    this.browse.renderLoading(true);
    this.browse.askAhead(account, signal);
  }

  requestFailed(label: string, error: unknown, signal: AbortSignal): boolean {
    // An aborted request was given up on purpose and isn't logged. Otherwise a label such as "Load
    // items" becomes the operation "load_items".
    if (signal.aborted) return false;
    const operation = label.toLowerCase().replace(/\s+/g, '_');
    log.error(`${label} failed`, 'event=xtream.view.load.failed', `operation=${operation}`, error);
    return true;
  }

  // Keys

  handleAction(action: KeyAction): void {
    // The first overlay that takes the key ends the search, so nothing under a question reacts to
    // it.
    if (this.overlays.some((overlay) => overlay.handleAction(action))) return;
    if (this.mode === 'genres') {
      this.home.handleAction(action);
      return;
    }
    // A key that is answered with true here is used up and moves nothing.
    if (this.nav.showHighlight(action)) return;
    if (this.mode === 'browse' && this.browse.handleBrowseAction(action)) return;
    // The page's own controls come first, then the row, then what lies below the buttons. The
    // plain moves further down get what none of them wanted.
    if (
      this.mode === 'detail' &&
      (this.page.moveExtraFocus?.(action) ||
        moveAlongDetailRow(this.nav, action) ||
        moveBelowActions(this.nav, action))
    ) {
      return;
    }
    switch (action) {
      case 'up':
        // The tab bar is the last resort: first the focus tries to move up, then the page to
        // scroll.
        if (!this.nav.move('up') && !scrollPageUp(this.container)) this.revealTabBar();
        break;
      case 'down':
      case 'left':
      case 'right':
        this.nav.move(action);
        break;
      case 'select':
        this.onSelect();
        break;
      case 'back':
        this.onBack();
    }
  }

  onBack(): void {
    if (this.mode === 'detail') {
      this.leavePage();
      return;
    }
    // From the categories Back leads to the home if there is one, and out of the section
    // otherwise.
    if (this.home.returnToGenres()) return;
    this.nav.clearHighlight();
    this.handlers.onBack();
  }

  private leavePage(): void {
    // Back closes one layer at a time: with a person's panel open, the page itself stays.
    if (this.extras.closePerson()) {
      this.restoreFocusRing();
      return;
    }
    // Taken before the next two lines, which clear what it is made from.
    const goBack = this.wayBack();
    this.deepLinkBack = null;
    this.forgetPage();
    goBack();
  }

  wayBack(): () => void {
    // Copied now, so the way still holds after `deepLinkBack` was cleared or another page was
    // opened.
    const { account, deepLinkBack, modeBehindPage } = this;
    return (
      deepLinkBack ??
      (() => {
        // With a page of account 'b' while `landedFor` is empty or 'a', 'b' is opened from the
        // start. Otherwise the mode behind the page decides, and the categories step in when there
        // is no home to return to.
        if (account && this.landedFor !== account.id) void this.open(account);
        else if (modeBehindPage === 'browse' || !this.home.returnToGenres()) this.browse.renderBrowse();
      })
    );
  }

  private forgetPage(): void {
    // The mode is left alone, so the caller has to lead to another one or draw it.
    this.page.clearDetail();
    this.currentGroup = null;
  }

  private onSelect(): void {
    const element = this.nav.focused;
    // The parts are asked in turn and the first that knows the element ends it. What remains are
    // tiles, recognised by their item id.
    if (!element || !this.account || this.browse.select(element)) return;
    if (this.extras.select(element) || this.versions.select(element) || this.page.selectExtra(element))
      return;
    const { itemId: id } = element.dataset;
    const item = id && this.browse.findItem(id);
    if (!item) return;
    // Set before the page opens, as the title whose page shows. Null when the home knows no title
    // with this copy.
    this.currentGroup = this.home.groupForVersion(itemId(item));
    void this.page.openDetail(item);
  }

  // The focus

  /** The section's tab was chosen while it shows. */
  goToTop(): void {
    if (!this.account || this.browse.isLoading) return;
    // After a page of another account there is no home or category list of this one to go to the
    // top of.
    if (this.landedFor !== this.account.id) {
      void this.open(this.account);
      return;
    }
    if (this.mode === 'detail') {
      this.extras.closePerson();
      // The tab leads to the section itself and not to where the page was opened from.
      this.deepLinkBack = null;
      this.forgetPage();
      if (!this.home.returnToGenres()) {
        this.browse.renderBrowse();
        return;
      }
    } else if (this.mode === 'browse' && !this.home.returnToGenres()) {
      this.restoreFocusRing();
      return;
    }
    this.home.goToTop();
    this.home.resumeFocusRing();
  }

  /** A pointer that rested on a page takes the ring with it when another view covers that. */
  restoreFocusRing(): void {
    const { focused } = this.nav;
    if (this.mode === 'genres') this.home.resumeFocusRing();
    else if (focused && this.container.contains(focused)) this.nav.restoreHighlight();
    else if (!this.nav.focusFirst() && this.browse.isEmpty) this.focusTabs();
  }

  /** There is nothing else to choose. */
  private focusTabs(): void {
    // Left out while the view is hidden or the bar already has the focus, so the focus isn't taken
    // from where the viewer is.
    if (this.container.checkVisibility() && !this.handlers.tabBarFocused()) this.handlers.onBack();
  }

  clearFocusRing(): void {
    this.nav.clearHighlight();
    // The home has a ring of its own besides the navigator's.
    if (this.mode === 'genres') this.home.clearFocusRing();
  }

  dismissPrompt(): void {
    for (const overlay of this.overlays) overlay.hide();
  }

  private get overlays(): Overlay[] {
    const { page, home, versions, saved } = this;
    // The order decides who gets a key first. The list is built at each call, because the page's
    // prompt can be null at one time and set at another.
    return [page.prompt, home.overlay, versions.overlay, saved.overlay].filter((overlay) => overlay !== null);
  }

  private revealTabBar(): void {
    this.nav.clearHighlight();
    this.handlers.onRevealTabBar();
  }

  private onFocusChanged(element: HTMLElement | null): void {
    if (this.mode === 'browse') this.browse.onFocusChanged(element);
    else showWholeRow(element);
  }

  private onScroll(element: Element): void {
    // The page may follow an element itself; only what it declines goes to the categories.
    if (this.page.handleExtraScroll?.(element)) return;
    if (this.mode === 'browse') this.browse.onScroll(element);
  }
}
