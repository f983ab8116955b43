/** Moves between the sections of the tab bar, and remembers where the viewer came from. */

import type { CatalogKind } from '../../services/catalog/catalog-index';
import type { TitleGroup } from '../../services/catalog/title-group';
import { createLogger } from '../../services/log/logger';
import { usageEvents } from '../../services/reporting/usage-events';
import { type PlaylistSource, sourceDisplayName } from '../../services/sources/playlist-source';
import { activeXtreamAccount, xtreamAccounts } from '../../services/sources/xtream-accounts';
import { StorageService } from '../../services/storage/storage-service';
import type { SearchView } from '../search/search-view';
import type { App } from './app';
import type { ViewName } from './views';

const logger = createLogger('App');

export class Sections {
  private viewBeforeSearch: ViewName | null = null;
  private viewBeforeSettings: ViewName | null = null;
  private lastSearchQuery = '';
  /** The search ended the live list's preview, which goes on when the box closes. */
  private owesPreview = false;

  constructor(private readonly app: Pick<App, 'views' | 'screens' | 'welcomeFlow'>) {}

  showSectionTabs(hasXtream: boolean): void {
    const { tabBar } = this.app.screens;
    tabBar.setSections(this.app.views.tabs.filter(({ needsAccount }) => hasXtream || !needsAccount));
    tabBar.setAccounts(xtreamAccounts(), activeXtreamAccount()?.id ?? '');
  }

  // Opening a section

  switchSection(section: string): void {
    const { views } = this.app;
    const next = views.withTab(section);
    usageEvents.track('section_open', section);
    for (const entry of next.leadsBack ? [] : views.all) {
      if (entry !== next) entry.view.deactivate?.();
    }
    if (next === views.entries.search) this.owesPreview ||= this.app.screens.player.isMini();
    this.app.screens.stopPreview();
    next.open?.();
  }

  /** Chosen in the tab bar. A section that shows already starts at its top or takes the focus again. */
  enterSection(section: string): void {
    const { views, screens } = this.app;
    const { view } = views.shown;
    screens.tabBar.setActive(section);
    if (section === 'search' && this.isOverResults) view.restoreFocusRing?.();
    else if (views.withTab(section) !== views.shown) this.switchSection(section);
    else if (view.goToTop) view.goToTop();
    else view.restoreFocusRing?.();
  }

  /** Back from the tab bar. */
  returnToSection(section: string): void {
    const { views, screens } = this.app;
    if (views.withTab(section) !== views.shown) {
      this.enterSection(section);
      return;
    }
    screens.tabBar.setActive(section);
    views.shown.view.restoreFocusRing?.();
  }

  /** From the view up into the tab bar. False where there is none. */
  focusTabBar(): boolean {
    const { views, screens } = this.app;
    if (!screens.tabBar.shown) return false;
    views.shown.view.clearFocusRing?.();
    screens.tabBar.focus();
    return true;
  }

  /** Back out of the search results. */
  goLive(): void {
    const { views, screens } = this.app;
    this.owesPreview = false;
    for (const { view } of views.all) view.deactivate?.();
    screens.stopPreview();
    screens.tabBar.setActive('live');
    views.entries.channels.open?.();
  }

  // The account

  selectXtreamAccount(id: string): void {
    StorageService.setSelectedXtreamAccountId(id);
    const account = activeXtreamAccount();
    if (!account) return;
    logger.info('Xtream account switched to', sourceDisplayName(account));
    this.app.screens.tabBar.setAccounts(xtreamAccounts(), account.id);
    this.app.views.shown.onAccountChanged?.(account);
  }

  // Titles of the catalogue

  /** @param onBack where Back on the title's page goes */
  openCatalogTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup, onBack: () => void): void {
    const opening = this.showTitle(account, kind, group, onBack);
    watchOpening(opening, 'Open related title failed', `${kind}_detail`);
  }

  /** From the search results, and back to them. */
  openFoundTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup): void {
    const opening = this.showTitle(account, kind, group, () => this.app.views.showView('search'));
    const name = kind === 'movies' ? 'movie' : 'series';
    watchOpening(opening, `Open ${name} failed`, `${name}_detail`);
  }

  // The search box

  /** The results themselves show once something is typed. */
  openSearch(): void {
    const { views, screens } = this.app;
    screens.channelList.deactivate();
    views.shown.view.clearFocusRing?.(); // a click on the search icon leaves the view's last row marked
    if (views.shown !== views.entries.search) this.viewBeforeSearch = views.top;
    watchOpening(this.search.open(activeXtreamAccount()), 'Search open failed', 'search');
  }

  handleSearchQuery(text: string): void {
    const { views } = this.app;
    const hasText = text.trim() !== '';
    this.lastSearchQuery = text;
    if (hasText && !this.search.isActive) this.switchSection('search');
    this.search.scheduleQuery(text);
    const showsResults = views.shown === views.entries.search;
    if (hasText && !showsResults) views.showView('search');
    else if (!hasText && showsResults) this.returnFromSearch();
  }

  /** The results come on the screen: with the first letter, or back from one of them, the player or the settings. */
  returnToSearch(): void {
    this.app.screens.tabBar.showSearch(this.lastSearchQuery);
    this.search.onShown(activeXtreamAccount(), this.lastSearchQuery);
  }

  /** Down from the search box. */
  leaveSearchBox(): void {
    if (this.isOverResults) this.app.views.shown.view.restoreFocusRing?.();
    else this.search.focusFirstResult();
  }

  /** What shows is the page of a title that was opened from the results: the tab bar gives the focus back to it. */
  private get isOverResults(): boolean {
    const { views, screens } = this.app;
    return screens.tabBar.searchText.trim() !== '' && views.shown !== views.entries.search;
  }

  handleSearchClose(): void {
    const { views, screens } = this.app;
    if (views.shown !== views.entries.search) this.viewBeforeSearch = views.top; // it stays
    this.search.deactivate();
    void this.search.setQuery('');
    this.returnFromSearch();
    if (screens.tabBar.focused) views.shown.view.clearFocusRing?.(); // the pointer may have marked something there
    this.viewBeforeSearch = null;
    if (this.owesPreview) setTimeout(() => this.resumePreview()); // another tab may be what closes the box
    this.owesPreview = false;
  }

  private resumePreview(): void {
    const { views, screens } = this.app;
    if (views.shown === views.entries.channels && !screens.player.isMini()) {
      screens.channelList.resumePreview(screens.player.getCurrentIndex());
    }
  }

  private returnFromSearch(): void {
    const { views } = this.app;
    views.showView(this.viewBeforeSearch ?? 'channels');
    views.shown.view.resumeSession?.(); // a channel may have played meanwhile
  }

  /** Asks for the same text in another account. */
  repeatSearch(account: PlaylistSource): void {
    const repeated = this.search.open(account).then(() => this.search.setQuery(this.lastSearchQuery));
    watchOpening(repeated, 'Search reopen failed', 'search_reopen');
  }

  // The settings

  rememberSettingsOrigin(): void {
    const { home, shown, entries } = this.app.views;
    if (shown !== entries.settings) this.viewBeforeSettings = home;
  }

  returnFromSettings(): void {
    const { views, welcomeFlow } = this.app;
    if (welcomeFlow.isFirstVisit) {
      welcomeFlow.openWelcome();
      return;
    }
    const origin = this.viewBeforeSettings ?? 'channels';
    this.viewBeforeSettings = null;
    const isGone = views.entries[origin].tab?.needsAccount && !activeXtreamAccount();
    views.showView(isGone ? 'channels' : origin);
    const { view } = views.shown;
    view.render?.();
    view.resumeSession?.();
    view.restoreFocusRing?.(); // the tab bar had it
  }

  private get search(): SearchView {
    return this.app.views.entries.search.view;
  }

  private showTitle(
    account: PlaylistSource,
    kind: CatalogKind,
    group: TitleGroup,
    onBack: () => void,
  ): Promise<void> {
    const { views, screens } = this.app;
    screens.tabBar.blur();
    views.showView(kind);
    return views.entries[kind].view.openGroupItem(account, group, onBack);
  }
}

/** A view that can't open stays as far as it got. */
export function watchOpening(opening: Promise<unknown>, failure: string, operation: string): void {
  opening.catch((error: unknown) => {
    logger.error(failure, 'event=xtream.view.open.failed', `operation=${operation}`, error);
  });
}
