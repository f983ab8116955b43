/** What follows when the settings page is left. */

import { resolveLocale } from '../../i18n/locales';
import { currentLocale, setLocale, translate } from '../../i18n/translate';
import { clearAllCaches } from '../../services/cache/cache-storage';
import { clearPlaylistCache } from '../../services/cache/playlist-cache';
import {
  clearCatalogIndexCaches,
  clearPopularLogos,
  clearTitleCaches,
} from '../../services/catalog/catalog-index';
import { createLogger } from '../../services/log/logger';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { StorageService } from '../../services/storage/storage-service';
import type { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import type { SettingsResult } from '../settings/settings-result';
import type { TabBar } from '../tab-bar/tab-bar';
import { showToast } from '../toolkit/toast';
import type { DataLoader } from './data-loader';
import type { GuideUpdates } from './guide-updates';
import type { ViewStack } from './view-stack';

const logger = createLogger('App');

export interface SettingsAnswerContext {
  readonly views: Pick<ViewStack, 'showView'>;
  readonly loader: Pick<DataLoader, 'loadData'>;
  readonly guide: Pick<GuideUpdates, 'applyDisplayTz'>;
  readonly screens: {
    readonly tabBar: Pick<TabBar, 'setActive' | 'refresh'>;
    readonly channelList: Pick<ChannelList, 'render' | 'enterEditMode'>;
    readonly epgGrid: Pick<EpgGrid, 'resetDay'>;
  };
  openWelcome(): void;
}

/** Fails only for "reset", where the settings page tells the viewer. */
export async function onSettingsSaved(context: SettingsAnswerContext, result: SettingsResult): Promise<void> {
  switch (result) {
    case 'edit-channels':
      editChannels(context);
      break;
    case 'reset':
      await resetApp();
      break;
    case 'reload':
      // The language changes before the reload, so that the toast of a failed reload is already
      // translated into the new one.
      applyLocale(context.screens.tabBar);
      await reloadSources(context, clearPlaylistCache);
      break;
    case 'apply':
      applyLocale(context.screens.tabBar);
      showLiveList(context, true);
      break;
    case 'cancel':
      showLiveList(context, false);
  }
}

function editChannels({ views, screens }: SettingsAnswerContext): void {
  screens.tabBar.setActive('live');
  views.showView('channels');
  screens.channelList.render();
  screens.channelList.enterEditMode(ALL_CHANNELS);
}

/** Back to the state of a fresh installation. A step that fails ends it, with the page as it was. */
async function resetApp(): Promise<void> {
  // The fetched data goes first and the stored settings last. Each await has to succeed before the
  // next step runs, so a rejected clearing leaves the later stores untouched and passes its error
  // up to the settings page.
  await clearAllCaches();
  clearTitleCaches();
  clearCatalogIndexCaches();
  clearPopularLogos();
  await StorageService.clearUserData();
  StorageService.clearAll();
  logger.info('App reset completed', 'event=persistence.reset.completed', 'operation=clear');
  // Stays last: it discards whatever the running page still holds in memory, and the new page
  // starts from the emptied storage.
  location.reload();
}

/** @param outdate keeps the cached channels from being taken for today's */
export async function reloadSources(
  { views, loader }: Pick<SettingsAnswerContext, 'views' | 'loader'>,
  outdate: () => Promise<void>,
): Promise<void> {
  try {
    // The caller decides how the cache is outdated; "reload" passes clearPlaylistCache. If that
    // rejects, the error ends here: the viewer stays on the current view, sees the toast, and
    // nothing is loaded.
    await outdate();
  } catch (error) {
    logger.error('Reload failed:', error);
    showToast(translate('app.loadFailed'));
    return;
  }
  views.showView('channels');
  await loader.loadData();
}

function showLiveList(context: SettingsAnswerContext, hasNewSettings: boolean): void {
  // Both conditions must hold. With 0 playlists but a finished setup the viewer gets the empty
  // live list, not the Welcome screen.
  if (StorageService.getPlaylists().length === 0 && !StorageService.getFirstRunSetupDone()) {
    context.openWelcome();
    return;
  }
  // True for "apply" only. After "cancel" the time zone and the day shown in the guide stay as
  // they were.
  if (hasNewSettings) {
    context.guide.applyDisplayTz();
    context.screens.epgGrid.resetDay();
  }
  context.screens.channelList.render();
  context.views.showView('channels');
}

function applyLocale(tabBar: Pick<TabBar, 'refresh'>): void {
  const locale = resolveLocale(StorageService.getLocalePreference());
  // With an unchanged language the tab bar isn't redrawn and no reminder is scheduled anew.
  if (locale === currentLocale()) return;
  // Comes before the two calls below, so that whatever they translate comes out in the new
  // language.
  setLocale(locale);
  tabBar.refresh();
  reminderStore.reschedulePending();
}
