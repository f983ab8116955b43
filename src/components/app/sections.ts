/** Moves between the sections of the tab bar, and remembers where the viewer came from. */

import type { CatalogKind } from '../../services/catalog/catalog-index';
import type { TitleGroup } from '../../services/catalog/title-group';
import { createLogger } from '../../services/log/logger';
import { usageEvents } from '../../services/reporting/usage-events';
import { type PlaylistSource, sourceDisplayName } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { CatalogView } from '../catalog/catalog-view';
import type { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import type { PlayerController } from '../player/player-controller';
import type { SearchView } from '../search/search-view';
import type { SettingsView } from '../settings/settings-view';
import type { TabBar } from '../tab-bar/tab-bar';
import { type SectionId, TAB_SECTIONS } from '../tab-bar/tab-sections';
import type { ViewName } from './app-view';
import type { ViewStack } from './view-stack';
import { activeXtreamAccount, xtreamAccounts } from './xtream-accounts';

const logger = createLogger('App');

type CatalogScreen = Pick<
  CatalogView,
  'open' | 'openGroupItem' | 'deactivate' | 'goToTop' | 'resumeFocusRing' | 'resumeSession'
>;

export interface SectionsContext {
  readonly views: Pick<ViewStack, 'top' | 'underPlayer' | 'showView'>;
  readonly screens: {
    readonly tabBar: Pick<TabBar, 'blur' | 'setActive' | 'setSections' | 'setAccounts'>;
    readonly channelList: Pick<
      ChannelList,
      'isEditing' | 'exitEditMode' | 'clearPreview' | 'render' | 'clearFocusRing' | 'restoreFocusRing'
    >;
    readonly player: Pick<PlayerController, 'stop'>;
    readonly epgGrid: Pick<EpgGrid, 'restoreFocusRing'>;
    readonly settings: Pick<SettingsView, 'render' | 'clearFocusRing' | 'restoreFocusRing'>;
    readonly movies: CatalogScreen;
    readonly series: CatalogScreen;
    readonly search: Pick<
      SearchView,
      'isActive' | 'open' | 'deactivate' | 'scheduleQuery' | 'setQuery' | 'restoreFocusRing'
    >;
  };
  openEpg(): void;
  /** The viewer is back in the live list. */
  onLive(): void;
}

export class Sections {
  private viewBeforeSearch: ViewName | null = null;
  private viewBeforeSettings: ViewName | null = null;
  private lastSearchQuery = '';

  constructor(private readonly context: SectionsContext) {}

  showSectionTabs(hasXtream: boolean): void {
    const { tabBar } = this.context.screens;
    tabBar.setSections(hasXtream);
    tabBar.setAccounts(xtreamAccounts(), activeXtreamAccount()?.id ?? '');
  }

  // Opening a section

  switchSection(section: SectionId): void {
    const { views, screens } = this.context;
    usageEvents.track('section_open', section);
    if (section === 'settings') this.rememberSettingsOrigin();
    this.leaveSections(section);
    this.stopPreview();
    switch (section) {
      case 'live':
        views.showView('channels');
        screens.channelList.render();
        this.context.onLive();
        break;
      case 'epg':
        this.context.openEpg();
        break;
      case 'movies':
      case 'series':
        views.showView(section);
        this.openCatalog(section);
        break;
      case 'settings':
        screens.settings.render();
        views.showView('settings');
        break;
      case 'search':
        this.openSearch();
    }
  }

  /** Chosen in the tab bar. A section that shows already starts at its top or takes the focus again. */
  enterSection(section: SectionId): void {
    const { views, screens } = this.context;
    screens.tabBar.setActive(section);
    if (viewOf(section) !== views.top) this.switchSection(section);
    else if (section === 'movies' || section === 'series') screens[section].goToTop();
    else this.resumeSectionFocus();
  }

  /** Back from the tab bar. */
  returnToSection(section: SectionId): void {
    if (viewOf(section) !== this.context.views.top) {
      this.enterSection(section);
      return;
    }
    this.context.screens.tabBar.setActive(section);
    this.resumeSectionFocus();
  }

  /** Back out of the search results. */
  goLive(): void {
    const { views, screens } = this.context;
    for (const view of [screens.movies, screens.series, screens.search]) view.deactivate();
    this.stopPreview();
    screens.tabBar.setActive('live');
    views.showView('channels');
    screens.channelList.render();
    this.context.onLive();
  }

  // The account

  selectXtreamAccount(id: string): void {
    const { views, screens } = this.context;
    StorageService.setSelectedXtreamAccountId(id);
    const account = activeXtreamAccount();
    if (!account) return;
    logger.info('Xtream account switched to', sourceDisplayName(account));
    screens.tabBar.setAccounts(xtreamAccounts(), account.id);
    if (views.top === 'movies') {
      this.watchOpening(screens.movies.open(account), 'Movies reopen failed', 'movies_reopen');
    } else if (views.top === 'series') {
      this.watchOpening(screens.series.open(account), 'Series reopen failed', 'series_reopen');
    } else if (views.top === 'search') {
      const reopened = screens.search.open(account).then(() => screens.search.setQuery(this.lastSearchQuery));
      this.watchOpening(reopened, 'Search reopen failed', 'search_reopen');
    }
  }

  // Titles of the catalogue

  /** @param onBack where Back on the title's page goes */
  openCatalogTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup, onBack: () => void): void {
    const opening = this.showTitle(account, kind, group, onBack);
    this.watchOpening(opening, 'Open related title failed', `${kind}_detail`);
  }

  /** From the search results, and back to them. */
  openFoundTitle(account: PlaylistSource, kind: CatalogKind, group: TitleGroup): void {
    const opening = this.showTitle(account, kind, group, () => this.context.views.showView('search'));
    const name = kind === 'movies' ? 'movie' : 'series';
    this.watchOpening(opening, `Open ${name} failed`, `${name}_detail`);
  }

  // The search box

  handleSearchQuery(text: string): void {
    const { views, screens } = this.context;
    const hasText = text.trim() !== '';
    this.lastSearchQuery = text;
    if (hasText && !screens.search.isActive) this.switchSection('search');
    screens.search.scheduleQuery(text);
    if (hasText && views.top !== 'search') views.showView('search');
    else if (!hasText && views.top === 'search') views.showView(this.viewBeforeSearch ?? 'channels');
  }

  handleSearchClose(): void {
    const { views, screens } = this.context;
    screens.search.deactivate();
    void screens.search.setQuery('');
    views.showView(this.viewBeforeSearch ?? 'channels');
    this.viewBeforeSearch = null;
  }

  // The settings

  rememberSettingsOrigin(): void {
    const { top, underPlayer } = this.context.views;
    if (top !== 'settings') this.viewBeforeSettings = top === 'player' ? (underPlayer ?? 'channels') : top;
  }

  returnFromSettings(): void {
    const { views, screens } = this.context;
    const origin = this.viewBeforeSettings;
    this.viewBeforeSettings = null;
    const isGone = (origin === 'movies' || origin === 'series') && !activeXtreamAccount();
    const view = !origin || isGone || origin === 'settings' || origin === 'player' ? 'channels' : origin;
    views.showView(view);
    if (view === 'channels') screens.channelList.render();
    else if (view === 'movies' || view === 'series') screens[view].resumeSession();
  }

  private showTitle(
    account: PlaylistSource,
    kind: CatalogKind,
    group: TitleGroup,
    onBack: () => void,
  ): Promise<void> {
    const { views, screens } = this.context;
    screens.tabBar.blur();
    views.showView(kind);
    return screens[kind].openGroupItem(account, group, onBack);
  }

  private leaveSections(next: SectionId): void {
    const { channelList, movies, series, search } = this.context.screens;
    if (next !== 'live' && channelList.isEditing) channelList.exitEditMode();
    if (next !== 'movies' && next !== 'search') movies.deactivate();
    if (next !== 'series' && next !== 'search') series.deactivate();
    if (next !== 'search') search.deactivate();
  }

  private stopPreview(): void {
    const { channelList, player } = this.context.screens;
    channelList.clearPreview();
    player.stop();
  }

  private openCatalog(kind: CatalogKind): void {
    const account = activeXtreamAccount();
    if (!account) return;
    const name = kind === 'movies' ? 'Movies' : 'Series';
    this.watchOpening(this.context.screens[kind].open(account), `${name} open failed`, kind);
  }

  /** The results themselves show once something is typed. */
  private openSearch(): void {
    const { views, screens } = this.context;
    // A click on the search icon leaves the view's last row marked.
    screens.channelList.clearFocusRing();
    screens.settings.clearFocusRing();
    if (views.top !== 'search') this.viewBeforeSearch = views.top;
    this.watchOpening(screens.search.open(activeXtreamAccount()), 'Search open failed', 'search');
  }

  private resumeSectionFocus(): void {
    const { views, screens } = this.context;
    switch (views.top) {
      case 'channels':
        screens.channelList.restoreFocusRing();
        break;
      case 'epg':
        screens.epgGrid.restoreFocusRing();
        break;
      case 'search':
      case 'settings':
        screens[views.top].restoreFocusRing();
        break;
      case 'movies':
      case 'series':
        screens[views.top].resumeFocusRing();
    }
  }

  /** A view that can't open stays as far as it got. */
  private watchOpening(opening: Promise<unknown>, failure: string, operation: string): void {
    opening.catch((error: unknown) => {
      logger.error(failure, 'event=xtream.view.open.failed', `operation=${operation}`, error);
    });
  }
}

function viewOf(section: SectionId): ViewName {
  return TAB_SECTIONS.find(({ id }) => id === section)!.view;
}
