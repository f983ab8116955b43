/** What follows when the settings page is left. */

import { resolveLocale } from '../../i18n/locales';
import { currentLocale, setLocale, translate } from '../../i18n/translate';
import { expirePlaylistCache } from '../../services/cache/playlist-cache';
import { createLogger } from '../../services/log/logger';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { StorageService } from '../../services/storage/storage-service';
import { forgetFetched } from '../settings/data-tools';
import type { SettingsResult } from '../settings/settings-view';
import { showToast } from '../toolkit/toast';
import type { App } from './app';
import { namePointerBack } from './pointer-back';

const logger = createLogger('App');

/** Fails only for "reset", where the settings page tells the viewer. */
export async function onSettingsSaved(app: App, result: SettingsResult): Promise<void> {
  switch (result) {
    case 'edit-channels':
      editChannels(app);
      break;
    case 'reset':
      await resetApp();
      break;
    case 'reload':
      await applyLocale(app);
      app.localService?.publishState();
      await reloadSources(app);
      break;
    case 'apply':
      await applyLocale(app);
      app.localService?.publishState();
      showLiveList(app, true);
      break;
    case 'cancel':
      showLiveList(app, false);
  }
}

function editChannels({ views, screens }: App): void {
  screens.tabBar.setActive('live');
  views.showView('channels');
  screens.channelList.enterEditMode(ALL_CHANNELS);
}

/** Back to the state of a fresh installation. A step that fails ends it, with the page as it was. */
async function resetApp(): Promise<void> {
  await forgetFetched();
  await StorageService.clearUserData();
  StorageService.clearAll();
  logger.info('App reset completed', 'event=persistence.reset.completed', 'operation=clear');
  location.reload();
}

/** The cached channels are no longer taken for today's, but stay for the case that no source answers. */
export async function reloadSources({ views, loader }: App): Promise<void> {
  try {
    await expirePlaylistCache();
  } catch (error) {
    logger.error('Reload failed:', error);
    showToast(translate('app.loadFailed'));
    return;
  }
  views.showView('channels');
  await loader.loadData();
}

function showLiveList(app: App, hasNewSettings: boolean): void {
  if (app.welcomeFlow.isFirstVisit) {
    app.welcomeFlow.openWelcome();
    return;
  }
  if (hasNewSettings) {
    app.guide.applyDisplayTz();
    for (const { view } of app.views.all) view.resetDay?.();
  }
  app.views.showView('channels');
}

async function applyLocale({ screens }: App): Promise<void> {
  const locale = resolveLocale(StorageService.getLocalePreference());
  if (locale === currentLocale()) return;
  await setLocale(locale);
  screens.tabBar.refresh();
  namePointerBack();
  reminderStore.reschedulePending();
}
