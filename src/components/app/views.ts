/** Every view of the page, each in one entry. The order is that of the tabs. */

import type { CatalogKind } from '../../services/catalog/catalog-index';
import { pageElement } from '../toolkit/elements';
import type { App } from './app';
import type { ViewEntry } from './app-view';
import { PlayerView } from './player-view';
import { watchOpening } from './sections';
import { activeXtreamAccount } from './xtream-accounts';

export type ViewName = keyof ReturnType<typeof viewEntries>;

export function viewEntries(app: App) {
  const { channelList, epgGrid, search, settings, reminderManager } = app.screens;
  const player = new PlayerView(app.screens, {
    onToggleFavorite: () => app.playback.togglePlayingFavorite(),
  });
  let remindersOrigin: ViewName = 'settings';
  return {
    channels: {
      view: channelList,
      container: pageElement('view-channels'),
      tab: { id: 'live', labelKey: 'nav.live' },
      takesNumbers: true,
      allowsReload: true,
      open() {
        app.views.showView('channels');
        channelList.render();
        app.setupReload.flushPendingSetupReload();
      },
      back() {
        if (app.welcomeFlow.isFirstVisit) app.welcomeFlow.openWelcome();
        else if (!channelList.handleBack() && !app.sections.focusTabBar()) app.exit.backToExit();
      },
      onShown() {
        app.loader.showProgress(true);
        if (app.screens.tabBar.focused) channelList.render();
        else channelList.highlightEntryPoint();
      },
      onHidden() {
        app.loader.showProgress(false);
        channelList.deactivate();
      },
      onProgrammes: () => channelList.render(),
    },
    player: {
      view: player,
      container: pageElement('view-player'),
      takesNumbers: true,
      onHidden: () => player.forgetPointer(),
    },
    epg: {
      view: epgGrid,
      container: pageElement('view-epg'),
      tab: { id: 'epg', labelKey: 'nav.epg' },
      colourKey: 'red',
      promptName: 'epg_prompt',
      open: () => app.guide.openEpg(),
      back() {
        app.screens.tabBar.setActive('live');
        channelList.render();
        app.views.showView('channels');
      },
      onProgrammes: () => epgGrid.render(),
    },
    movies: catalogEntry(app, 'movies'),
    series: catalogEntry(app, 'series'),
    search: {
      view: search,
      container: pageElement('view-search'),
      tab: { id: 'search', labelKey: 'nav.search' },
      leadsBack: true,
      open: () => app.sections.openSearch(),
      onAccountChanged: (account) => app.sections.repeatSearch(account),
    },
    settings: {
      view: settings,
      container: pageElement('view-settings'),
      tab: { id: 'settings', labelKey: 'nav.settings' },
      colourKey: 'blue',
      allowsReload: true,
      promptName: 'settings_prompt',
      open() {
        app.sections.rememberSettingsOrigin();
        settings.render();
        app.views.showView('settings');
      },
      back() {
        if (!settings.dismissDropdown()) app.sections.returnFromSettings();
      },
      onShown: () => settings.startPairing(),
      onHidden: () => settings.stopPairing(),
      onSetupFinished() {
        settings.render(); // else saving the page would bring the old answers back
        settings.focusRunSetup();
      },
    },
    reminders: {
      view: reminderManager,
      container: pageElement('view-reminders'),
      promptName: 'reminder_manager_prompt',
      open() {
        remindersOrigin = app.views.top;
        app.views.showView('reminders');
        reminderManager.open();
      },
      back() {
        app.views.showView(remindersOrigin);
        app.views.shown.view.focusReminderEntry?.();
      },
      onRemindersChanged: () => reminderManager.open(),
    },
  } satisfies Record<string, ViewEntry>;
}

function catalogEntry(app: App, kind: CatalogKind): ViewEntry {
  const view = app.screens[kind];
  const name = kind === 'movies' ? 'Movies' : 'Series';
  return {
    view,
    container: pageElement(`view-${kind}`),
    tab: { id: kind, labelKey: `nav.${kind}`, needsAccount: true },
    hasBackdrop: true,
    open() {
      app.views.showView(kind);
      const account = activeXtreamAccount();
      if (account) watchOpening(view.open(account), `${name} open failed`, kind);
    },
    onAccountChanged: (account) =>
      watchOpening(view.open(account), `${name} reopen failed`, `${kind}_reopen`),
  };
}
