/**
 * Every view of the page, each in one entry that builds it and says what the application must know of it. A new view
 * needs its element in the page, its entry here and a place in the table.
 */

import type { CatalogKind } from '../../services/catalog/catalog-index';
import { activeXtreamAccount } from '../../services/sources/xtream-accounts';
import type { CatalogView } from '../catalog/catalog-view';
import { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import { MoviesView } from '../movies/movies-view';
import { ReminderManager } from '../reminders/reminder-manager';
import { SearchView } from '../search/search-view';
import { SeriesView } from '../series/series-view';
import { SettingsView } from '../settings/settings-view';
import { pageElement } from '../toolkit/elements';
import type { App } from './app';
import type { ViewEntry } from './app-view';
import { PlayerView } from './player-view';
import { watchOpening } from './sections';
import { onSettingsSaved } from './settings-result';

/**
 * Derived from the table, so a new entry becomes a valid view name by itself. The return type of
 * viewEntries is left to inference on purpose of use: each entry keeps the type of its own view,
 * and callers can reach methods such as focusFirstSource without a cast.
 */
export type ViewEntries = ReturnType<typeof viewEntries>;
export type ViewName = keyof ViewEntries;

/** Their tabs stand in this order. */
export function viewEntries(app: App) {
  // Building the table reads app.screens at once, so the screens must exist by then. app.views
  // can't: the ViewStack is constructed from this table. The entries may therefore touch app.views
  // inside callbacks only, not while they are being built.
  return {
    channels: liveList(app),
    player: fullScreen(app),
    epg: guide(app),
    movies: catalog(app, 'movies'),
    series: catalog(app, 'series'),
    search: searchResults(app),
    settings: settings(app),
    reminders: reminders(app),
  };
}

function liveList(app: App): ViewEntry<ChannelList> {
  const { channelList, tabBar } = app.screens;
  return {
    view: channelList,
    container: pageElement('view-channels'),
    tab: { id: 'live', labelKey: 'nav.live' },
    takesNumbers: true,
    allowsReload: true,
    open() {
      app.views.showView('channels');
      // Comes after showView, because the reload asks again whether it would disturb, and that
      // looks at the view on top. Flushed while the guide was still on top, it would be deferred
      // once more.
      app.setupReload.flushPendingSetupReload();
    },
    back() {
      // The order counts: the list closes what it has open, a first visit returns to the Welcome
      // screen, then the tab bar takes the focus, and only if it can't does Back leave the
      // application.
      if (channelList.handleBack()) return;
      if (app.welcomeFlow.isFirstVisit) app.welcomeFlow.openWelcome();
      else if (!app.sections.focusTabBar()) app.exit.backToExit();
    },
    onShown() {
      app.loader.showProgress(true);
      channelList.onShown();
      // A viewer who is on the tab bar keeps the focus there: the list is drawn without
      // highlighting an entry.
      if (tabBar.focused) channelList.render();
      else channelList.highlightEntryPoint();
    },
    onHidden() {
      app.loader.showProgress(false);
      channelList.deactivate();
    },
  };
}

/**
 * Has no tab, so showView tells the tab bar to hide while the player is on top.
 */
function fullScreen(app: App): ViewEntry<PlayerView> {
  const view = new PlayerView(app.screens, {
    onToggleFavorite: () => app.screens.togglePlayingFavorite(),
  });
  return {
    view,
    container: pageElement('view-player'),
    takesNumbers: true,
    onShown: () => view.hidePointerAtRest(),
    onHidden: () => view.forgetPointer(),
  };
}

function guide(app: App): ViewEntry<EpgGrid> {
  const { player, tabBar } = app.screens;
  const container = pageElement('view-epg');
  const view = new EpgGrid(container, {
    onChannelSelect: (index, catchup, scope) => app.screens.playChannel(index, catchup, scope),
    onRevealTabBar: () => tabBar.focus(),
    onTakeFocus: () => tabBar.blur(),
    onManageReminders: () => app.views.open('reminders'),
  });
  return {
    view,
    container,
    tab: { id: 'epg', labelKey: 'nav.epg' },
    colourKey: 'red',
    promptName: 'epg_prompt',
    open() {
      view.focusChannel(player.getCurrentIndex());
      if (tabBar.focused) view.clearFocusRing(); // the viewer went there during the start
      app.views.showView('epg');
      app.guide.applyDisplayTz();
      view.scrollToLive();
      app.guide.refresh();
    },
    back() {
      if (view.isFilterOpen) {
        view.handleAction('back');
        return;
      }
      // Goes through open, not showView, so that a reload deferred while the guide was on top gets
      // its chance now.
      tabBar.setActive('live');
      app.views.open('channels');
    },
    // Runs on whichever way showView replaces the guide, so no caller has to close the filters
    // itself.
    onHidden: () => view.deactivateFilters(),
  };
}

/**
 * Serves both catalogues. The kind is at once the view name, the tab id and a part of other names:
 * "movies" gives the element view-movies, the label nav.movies and the tag movies_reopen.
 */
function catalog(app: App, kind: CatalogKind): ViewEntry<CatalogView> {
  const { tabBar, player } = app.screens;
  const container = pageElement(`view-${kind}`);
  const name = kind === 'movies' ? 'Movies' : 'Series';
  const View = kind === 'movies' ? MoviesView : SeriesView;
  const view = new View(container, {
    onRevealTabBar: () => tabBar.focus(),
    tabBarFocused: () => tabBar.focused,
    onBack: () => tabBar.focus(true),
    onPlayVod(request) {
      // The player is laid over the catalogue, so the stack reads movies, player. Showing the kind
      // again in onBack makes it the only open view, and the playback state is refreshed after
      // that.
      app.views.showView('player');
      const onBack = () => {
        app.views.showView(kind);
        view.refreshPlaybackState();
      };
      // onBack stands after the spread, so it wins over one that the request might bring along.
      player.playVod({ ...request, onBack });
    },
    onPlayTrailer: (videoKey) => app.screens.trailer.show(videoKey),
    onOpenCatalogTitle: (account, titleKind, group, onBack) =>
      app.sections.openCatalogTitle(account, titleKind, group, onBack),
  });
  return {
    view,
    container,
    tab: { id: kind, labelKey: `nav.${kind}`, needsAccount: true },
    hasBackdrop: true,
    open() {
      app.views.showView(kind);
      const account = activeXtreamAccount();
      // Without an active account the view is still shown, but no catalogue is opened in it.
      if (account) watchOpening(view.open(account), `${name} open failed`, kind);
    },
    onShown: () => view.onShown(),
    onHidden: () => view.onHidden(),
    // Opens the catalogue for the new account without showing the view, so the viewer isn't moved.
    onAccountChanged: (account) =>
      watchOpening(view.open(account), `${name} reopen failed`, `${kind}_reopen`),
  };
}

function searchResults(app: App): ViewEntry<SearchView> {
  const { tabBar } = app.screens;
  const container = pageElement('view-search');
  const view = new SearchView(container, {
    onRevealTabBar: () => tabBar.focus(),
    tabBarFocused: () => tabBar.focused,
    onBack: () => app.sections.goLive(),
    onPlayChannel(index, catchup) {
      tabBar.blur();
      app.screens.playChannel(index, catchup);
    },
    onOpenMovie: (account, group) => app.sections.openFoundTitle(account, 'movies', group),
    onOpenSeries: (account, group) => app.sections.openFoundTitle(account, 'series', group),
  });
  return {
    view,
    container,
    tab: { id: 'search', labelKey: 'nav.search' },
    leadsBack: true,
    promptName: 'search_prompt',
    open: () => app.sections.openSearch(),
    // showView calls this on each showing, also when the player closes over the results, whereas
    // open runs only when the search is asked for through it.
    onShown: () => app.sections.returnToSearch(),
    onAccountChanged: (account) => app.sections.repeatSearch(account),
  };
}

function settings(app: App): ViewEntry<SettingsView> {
  const container = pageElement('view-settings');
  const view = new SettingsView(container, {
    // The promise is handed back, so that the settings page learns of a failed reset and can tell
    // the viewer.
    onSave: (result) => onSettingsSaved(app, result),
    onManageReminders: () => app.views.open('reminders'),
    onRunSetup: () => void app.screens.firstRunSetup.start(true),
    onPhoneSource: (payload) => app.setupReload.addPhoneSource(payload),
    isIdle: () => app.screens.player.isIdle(),
    onPlayback: (listener) => app.screens.player.onChange(listener),
  });
  return {
    view,
    container,
    tab: { id: 'settings', labelKey: 'nav.settings' },
    colourKey: 'blue',
    allowsReload: true,
    promptName: 'settings_prompt',
    open() {
      // Must precede showView, which replaces the view that Back should return to.
      app.sections.rememberSettingsOrigin();
      view.render();
      app.views.showView('settings');
    },
    back() {
      if (!view.dismissDropdown()) app.sections.returnFromSettings();
    },
    // Pairing starts with the settings view and stops when another view replaces it. Showing the
    // settings while they are already on top calls this again with no stop in between.
    onShown: () => view.startPairing(),
    onHidden: () => view.stopPairing(),
    onSetupFinished: () => view.onSetupFinished(),
  };
}

function reminders(app: App): ViewEntry<ReminderManager> {
  const container = pageElement('view-reminders');
  // Belongs to this one entry and is overwritten on each opening; the settings are merely the
  // value before the first.
  let origin: ViewName = 'settings';
  const view = new ReminderManager(container, {
    onBack() {
      // Uses showView, not open: opening the guide would move it to the current channel and time,
      // while the viewer should find it as it was left. A view without a reminder entry skips the
      // focus call.
      app.views.showView(origin);
      app.views.shown.view.focusReminderEntry?.();
    },
  });
  return {
    view,
    container,
    promptName: 'reminder_manager_prompt',
    open() {
      // Read before showView, which puts the reminders themselves on top. Opened from the guide,
      // origin becomes "epg", and Back leads there.
      origin = app.views.top;
      app.views.showView('reminders');
      view.open();
    },
  };
}
