/** The application: its parts, what connects them, and the start. */

import { CONFIG } from '../../config/config';
import { applyLocalePreference, translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import type { LaunchParams } from '../../platform/profiles';
import { applyAppearance } from '../../services/appearance/theme-service';
import { expirePlaylistCache } from '../../services/cache/playlist-cache';
import { channelStore } from '../../services/channels/channel-store';
import { setGuideLookup } from '../../services/channels/guide-lookup';
import { epgStore } from '../../services/guide/epg-store';
import { createLogger } from '../../services/log/logger';
import { parentalLock } from '../../services/parental/parental-lock';
import { reminderStore } from '../../services/reminders/reminder-store';
import { usageEvents } from '../../services/reporting/usage-events';
import { StorageService } from '../../services/storage/storage-service';
import { sleepTimer } from '../player/sleep-timer';
import type { SettingsResult } from '../settings/settings-result';
import { installBoxClosing } from '../toolkit/close-box';
import { KeyInput } from '../toolkit/key-input';
import { showToast } from '../toolkit/toast';
import type { AppParts } from './app-parts';
import { DataLoader } from './data-loader';
import { DueReminders } from './due-reminders';
import { GuideUpdates } from './guide-updates';
import { KeyDispatch } from './key-dispatch';
import { AppExit } from './leave-app';
import { pageElement } from './page-elements';
import { ChannelPlayback } from './play-channel';
import { togglePlayingFavorite } from './playing-favorite';
import { mountPointerBack, pointerBack } from './pointer-back';
import { PointerEdges } from './pointer-edges';
import { Screens } from './screens';
import { Sections } from './sections';
import { onSettingsSaved, reloadSources } from './settings-answer';
import { SetupReload } from './setup-reload';
import { ViewStack } from './view-stack';
import { WelcomeFlow } from './welcome-flow';

const logger = createLogger('App');

export class App implements AppParts {
  readonly exit = new AppExit();
  readonly exitGuard = this.exit.guard;
  readonly sleepTimer = sleepTimer;
  readonly screens = new Screens(this);

  readonly views = new ViewStack(
    {
      channels: pageElement('view-channels'),
      player: pageElement('view-player'),
      epg: pageElement('view-epg'),
      settings: pageElement('view-settings'),
      reminders: pageElement('view-reminders'),
      movies: pageElement('view-movies'),
      series: pageElement('view-series'),
      search: pageElement('view-search'),
    },
    this.screens,
  );
  readonly guide = new GuideUpdates(() => this.drawProgrammes());
  readonly playback = new ChannelPlayback(this);
  readonly sections = new Sections(this);
  readonly welcomeFlow = new WelcomeFlow(this);
  readonly reminders = new DueReminders({
    prompt: this.screens.reminderPrompt,
    playChannel: (index) => this.playback.playChannel(index),
    onDismissed: () => {
      if (this.views.top === 'reminders') this.screens.reminderManager.open();
    },
  });
  readonly loadingView = pageElement('view-loading');
  readonly loadingText = pageElement('loading-text');
  readonly loader = new DataLoader(this);
  readonly setupReload = new SetupReload(
    () => ({
      top: this.views.top,
      watching: this.screens.player.isMini() || this.screens.player.isFullscreenLive(),
      searching: this.screens.search.isActive || this.screens.tabBar.searchOpen,
    }),
    () => this.reloadSources(),
  );
  readonly keys = new KeyDispatch(this);

  /** The start. The page stays as far as it got when it fails. */
  static async init(): Promise<void> {
    platform.init();
    usageEvents.track('app_start');
    const stopTimer = logger.time('init');
    logger.info('Initializing app');
    await StorageService.init();
    StorageService.setWriteFailureHandler(() => showToast(translate('app.saveFailed')));
    applyLocalePreference(StorageService.getLocalePreference());
    applyAppearance();
    setGuideLookup(epgStore);
    const app = new App();
    app.listen();
    stopTimer();
    await app.open();
  }

  // What the parts ask of the whole

  readonly openEpg = (): void => this.playback.openEpg();
  readonly onLive = (): void => this.setupReload.flushPendingSetupReload();
  readonly openWelcome = (): void => this.welcomeFlow.openWelcome();
  readonly onChannelsLoaded = (): void => this.screens.checkPreview();
  readonly loadSources = (): Promise<void> => this.loader.loadData();
  readonly backToExit = (): void => this.exit.backToExit();
  readonly back = (): void => this.keys.handleKey('back');
  readonly togglePlayingFavorite = (): void => togglePlayingFavorite(this.screens);
  readonly refreshChannels = (): Promise<void> => reloadSources(this, expirePlaylistCache);
  readonly onSettingsSaved = (result: SettingsResult): Promise<void> => onSettingsSaved(this, result);

  private async reloadSources(): Promise<void> {
    this.views.showView('channels');
    await this.loader.loadData();
  }

  private drawProgrammes(): void {
    const { channelList, search } = this.screens;
    if (['channels', 'epg', 'player'].includes(this.views.top)) channelList.render();
    void search.refreshPrograms();
  }

  /** Starts whatever reacts: to keys, to the pointer, to the clock, to other parts. */
  private listen(): void {
    const { player, tabBar } = this.screens;
    pageElement('loading-text').textContent = translate('common.loading');
    sleepTimer.setHandler(() => player.stopForSleep());
    parentalLock.onChange(() => {
      channelStore.applyCustomization();
      this.screens.channelsChanged();
    });
    player.init(pageElement('video-player') as HTMLVideoElement);
    tabBar.init();

    const keyInput = new KeyInput();
    keyInput.init();
    keyInput.setHandler(this.keys.handleKey);
    keyInput.setChannelCount(() => channelStore.channels.length);
    if (platform.pointer) this.listenToPointer();
    this.bindReminderLifecycle();
  }

  private listenToPointer(): void {
    document.documentElement.classList.add('pointer', 'keys-active'); // until the pointer moves
    mountPointerBack(() => pointerBack(this));
    installBoxClosing(() => this.back());
    new PointerEdges(this).initSidebarTrigger();
    document.body.addEventListener('nav:hover', () => this.screens.tabBar.blur()); // only one thing has the focus
  }

  private bindReminderLifecycle(): void {
    const { scanReminders } = this.reminders;
    setInterval(scanReminders, CONFIG.REMINDER_SCAN_INTERVAL);
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) scanReminders();
    });
    platform.onRelaunch((params) => this.handleLaunchParams(params));
  }

  private async open(): Promise<void> {
    reminderStore.reschedulePending();
    await this.loader.loadData({ boot: true });
    this.handleLaunchParams(platform.launchParams());
  }

  /** A reminder can start the application; then its channel plays. */
  private handleLaunchParams(params: LaunchParams | undefined): void {
    const index = reminderStore.resolveLaunchChannel(params);
    if (index < 0) return;
    logger.info('Reminder launch — tuning channel index', index);
    this.playback.playChannel(index);
  }
}
