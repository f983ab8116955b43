/** The application: its parts, what connects them, and the start. */

import { applyLocalePreference, translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { applyAppearance } from '../../services/appearance/theme-service';
import { channelStore } from '../../services/channels/channel-store';
import { setGuideLookup } from '../../services/channels/guide-lookup';
import { epgStore } from '../../services/guide/epg-store';
import { createLogger } from '../../services/log/logger';
import { parentalLock } from '../../services/parental/parental-lock';
import { reminderStore } from '../../services/reminders/reminder-store';
import { usageEvents } from '../../services/reporting/usage-events';
import { StorageService } from '../../services/storage/storage-service';
import { sleepTimer } from '../player/sleep-timer';
import { installBoxClosing } from '../toolkit/close-box';
import { watchDoubleClicks } from '../toolkit/double-click';
import { pageElement } from '../toolkit/elements';
import { KeyInput } from '../toolkit/key-input';
import { ignoreTrembling } from '../toolkit/resting-pointer';
import { renewStuckPictures } from '../toolkit/stuck-pictures';
import { showToast } from '../toolkit/toast';
import { DataLoader } from './data-loader';
import { DueReminders } from './due-reminders';
import { GuideUpdates } from './guide-updates';
import { KeyDispatch } from './key-dispatch';
import { AppExit, flushUserData } from './leave-app';
import type { LocalService } from './local-service';
import { mountPointerBack } from './pointer-back';
import { Screens } from './screens';
import { Sections } from './sections';
import { SetupReload } from './setup-reload';
import { ViewStack } from './view-stack';
import { viewEntries } from './views';
import { WelcomeFlow } from './welcome-flow';

const logger = createLogger('App');

/**
 * The fields are set from top to bottom, and several are handed the half-built App. Their
 * constructors may read just what stands above them: views needs screens.tabBar, so screens comes
 * first. What is declared further down can be used only later, from a method or a callback.
 */
export class App {
  readonly sleepTimer = sleepTimer;
  /**
   * Leaving is wrapped in a function because localService is not set yet; it is looked up when the
   * viewer leaves.
   */
  readonly exit = new AppExit({ flush: flushUserData, leave: () => this.leave() });
  /** Null where no service of the application's own runs beside it. */
  localService: LocalService | null = null;
  readonly screens: Screens = new Screens(this);
  readonly views: ViewStack = new ViewStack(viewEntries(this), this.screens.tabBar);
  readonly sections = new Sections(this);
  readonly guide = new GuideUpdates();
  readonly reminders = new DueReminders(this);
  readonly loader = new DataLoader(this);
  readonly setupReload = new SetupReload(this);
  readonly welcomeFlow = new WelcomeFlow(this);
  readonly keys = new KeyDispatch(this);

  /** The start. The page stays as far as it got when it fails. */
  static async init(): Promise<void> {
    platform.init();
    usageEvents.track('app_start');
    const stopTimer = logger.time('init');
    logger.info('Initializing app');
    // Started without waiting, so that texts and storage are read side by side; the promise is
    // awaited below.
    const readingTexts = applyLocalePreference(StorageService.getLocalePreference()); // while the database opens
    await StorageService.init();
    StorageService.setWriteFailureHandler(() => showToast(translate('app.saveFailed')));
    await readingTexts;
    // The first reading came before storage was initialised, so the preference may differ now.
    // That first call has to be over by then, or it could finish last and bring its language back.
    await applyLocalePreference(StorageService.getLocalePreference());
    applyAppearance();
    setGuideLookup(epgStore);
    // Not before the texts are there: the DataLoader made here writes its translated loading text
    // into the page at once.
    const app = new App();
    // Comes before loadData, so that keys and pointer are answered while channels are still being
    // read.
    app.listen();
    if (platform.remindersWhileClosed) {
      const { ClosedAppReminders } = await import('../../services/reminders/closed-app-reminders');
      reminderStore.closedApp = new ClosedAppReminders(reminderStore);
    }
    if (platform.hasLocalService) await app.bindLocalService();
    stopTimer();
    // The loader does this too, but only once a load has got as far as opening a view. A start
    // without sources or with a failed load would leave it out.
    reminderStore.reschedulePending();
    // A load that fails is caught inside loadData, so the launch parameters and the local service
    // have their turn then too.
    await app.loader.loadData({ boot: true });
    app.reminders.handleLaunchParams(platform.launchParams());
    await app.localService?.run();
  }

  /**
   * The code of the service is loaded only when init asks for it; the import at the top is for the
   * type alone. One LocalSetup joins both sides: the settings view holds it, and the service calls
   * it to refresh what is shown.
   */
  private async bindLocalService(): Promise<void> {
    const { LocalService } = await import('./local-service');
    const { LocalSetup } = await import('../settings/local-setup');
    const { view } = this.views.entries.settings;
    const setup = new LocalSetup(view);
    view.localSetup = setup;
    this.localService = new LocalService({
      flushUserData,
      queueDeviceSetupSync: (makeChanges) => this.setupReload.queueDeviceSetupSync(makeChanges),
      refreshSetupInfo: () => setup.refreshSetupInfo(),
      refreshUploads: () => setup.refreshUploads(),
      // Without boot, such a load keeps to the live list and plays nothing by itself, whatever
      // start section and auto-play are set.
      loadData: () => this.loader.loadData(),
    });
    this.localService.bindBundledServiceLifecycle();
  }

  private leave(): void {
    // Stopped first, since nothing after platform.exit can be counted on to run.
    this.localService?.stopBundledService();
    platform.exit();
  }

  /** Starts whatever reacts: to keys, to the pointer, to the clock, to other parts. */
  private listen(): void {
    const { player, tabBar } = this.screens;
    sleepTimer.setHandler(() => player.stopForSleep());
    parentalLock.onChange(() => channelStore.applyCustomization());
    // Handed over without its object, as handleKey is below, so both have to work without being
    // given a this.
    channelStore.onChange(this.screens.followChannels);
    player.init(pageElement('video-player') as HTMLVideoElement);
    this.sections.showSectionTabs(false);
    tabBar.init();

    const keyInput = new KeyInput();
    keyInput.init();
    keyInput.setHandler(this.keys.handleKey);
    // A function instead of a number: the list changes with a load, and the count has to be that
    // of the moment.
    keyInput.setChannelCount(() => channelStore.channels.length);
    if (platform.pointer) this.listenToPointer();
    this.reminders.listen();
    renewStuckPictures();
  }

  private listenToPointer(): void {
    document.documentElement.classList.add('pointer', 'keys-active'); // until the pointer moves
    ignoreTrembling(); // before all that follow the pointer
    const back = () => this.keys.handleKey('back');
    // A view without pointerBack gives undefined, which counts like false: the click then acts as
    // the back key.
    mountPointerBack(() => {
      if (!this.views.shown.view.pointerBack?.()) back();
    });
    watchDoubleClicks(); // before the boxes: a second click beside one must not close it
    installBoxClosing(back);
    // The view is looked up at each move, so the one on the screen at that moment gets it.
    document.addEventListener('pointermove', (event) => this.views.shown.view.movePointer?.(event));
    document.body.addEventListener('nav:hover', () => {
      const { tabBar } = this.screens;
      tabBar.blur(); // only one thing has the focus
      if (tabBar.focused) this.views.shown.view.clearFocusRing?.(); // the account menu keeps it while it is open
    });
  }
}
