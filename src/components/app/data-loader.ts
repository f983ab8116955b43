/** Loads the viewer's sources and guides, and decides what the viewer sees first. */

import { CONFIG } from '../../config/config';
import { translate, translatePlural } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import type { PlaylistLoadProgress } from '../../services/channels/refresh-sources';
import { epgStore } from '../../services/guide/epg-store';
import { channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import { reminderStore } from '../../services/reminders/reminder-store';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { prewarmChannelVersions } from '../../services/stations/station-versions';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import type { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import type { FirstRunSetup } from '../onboarding/first-run-setup';
import type { WelcomeScreen } from '../onboarding/welcome-screen';
import type { SettingsView } from '../settings/settings-view';
import type { TabBar } from '../tab-bar/tab-bar';
import { hideElement, showElement } from '../toolkit/elements';
import { showToast } from '../toolkit/toast';
import { scheduleCatalogWarmUp } from './catalog-warm-up';
import type { DueReminders } from './due-reminders';
import { epgSources } from './guide-sources';
import type { GuideUpdates } from './guide-updates';
import type { ChannelPlayback } from './play-channel';
import type { Sections } from './sections';
import type { ViewStack } from './view-stack';
import type { WelcomeFlow } from './welcome-flow';
import { hasXtreamSource } from './xtream-accounts';

const logger = createLogger('App');

const PROGRESS_INTERVAL_MS = 250;

export interface DataLoaderContext {
  readonly loadingView: HTMLElement;
  readonly loadingText: HTMLElement;
  readonly views: Pick<ViewStack, 'top' | 'showView'>;
  readonly sections: Pick<Sections, 'showSectionTabs' | 'switchSection'>;
  readonly playback: Pick<ChannelPlayback, 'playChannel' | 'openEpg'>;
  readonly guide: Pick<
    GuideUpdates,
    'startEpgRefresh' | 'stopEpgRefresh' | 'applyDisplayTz' | 'refreshEpgDependentViews'
  >;
  readonly reminders: Pick<DueReminders, 'scanReminders'>;
  readonly welcomeFlow: Pick<WelcomeFlow, 'openWelcome' | 'finishWelcome'>;
  /** The channels are other ones now. */
  onChannelsLoaded(): void;
  readonly screens: {
    readonly welcome: Pick<
      WelcomeScreen,
      'visible' | 'showLoading' | 'markConnected' | 'showFailed' | 'showBackdrop'
    >;
    readonly firstRunSetup: Pick<FirstRunSetup, 'start'>;
    readonly channelList: Pick<ChannelList, 'prepare' | 'render'>;
    readonly epgGrid: Pick<EpgGrid, 'resetDay'>;
    readonly settings: Pick<SettingsView, 'render' | 'focusFirstSource'>;
    readonly tabBar: Pick<TabBar, 'blur'>;
  };
}

/** What one load starts from. */
interface LoadPlan {
  readonly startSection: StartupSection;
  readonly hasXtream: boolean;
  /** The start section opens before the channels are there. */
  readonly opensEarly: boolean;
  /** The viewer waits in front of the Welcome screen. */
  readonly fromWelcome: boolean;
  /** False once a later load has begun; this one then changes nothing more. */
  isNewest(): boolean;
}

export class DataLoader {
  private loads = 0;

  constructor(private readonly context: DataLoaderContext) {}

  /** Never fails: the viewer is told. Of overlapping loads only the newest counts. */
  async loadData({ boot = false } = {}): Promise<void> {
    const { loadingView, guide, screens } = this.context;
    const plan = this.plan(boot);
    const stopTimer = logger.time('loadData');
    if (!plan.opensEarly) showElement(loadingView);
    guide.stopEpgRefresh();
    guide.applyDisplayTz();
    screens.epgGrid.resetDay();
    try {
      await this.run(plan);
    } catch (error) {
      logger.error('loadData failed:', error);
      if (plan.isNewest()) this.showFailure(plan);
    }
    if (plan.isNewest()) hideElement(loadingView);
    stopTimer();
  }

  private plan(boot: boolean): LoadPlan {
    this.loads++;
    const number = this.loads;
    const startSection = StorageService.getStartupSection();
    const hasXtream = hasXtreamSource();
    return {
      startSection,
      hasXtream,
      opensEarly: boot && hasXtream && isCatalogSection(startSection),
      fromWelcome: this.context.screens.welcome.visible,
      isNewest: () => number === this.loads,
    };
  }

  private async run(plan: LoadPlan): Promise<void> {
    const { screens, sections, guide } = this.context;
    const sources = StorageService.getPlaylists();
    logger.info('Configured playlists:', sources.length);
    if (sources.length === 0) {
      this.openWithoutSources();
      return;
    }
    if (plan.fromWelcome) screens.welcome.showLoading();
    if (plan.opensEarly) {
      hideElement(this.context.loadingView);
      sections.showSectionTabs(plan.hasXtream);
      sections.switchSection(plan.startSection);
    }

    await channelStore.load(this.progressListener(plan));
    if (!plan.isNewest()) return;
    this.context.onChannelsLoaded();
    if (plan.fromWelcome && cameEmpty(plan.hasXtream)) {
      screens.welcome.showFailed();
      return;
    }
    await channelHealth.initialize();
    if (!plan.isNewest()) return;
    const { channels, groups, epgSources: named } = channelStore;
    logger.info('Channels loaded:', channels.length, '| groups:', groups.length, '| epgSources:', named);
    prewarmChannelVersions('', CONFIG.LIVE_GROUPS_PREWARM_DELAY_MS);
    if (!plan.opensEarly) await screens.channelList.prepare(); // while the loading view shows

    const hasGuide = await this.restoreGuide(plan);
    if (!plan.isNewest()) return;
    this.open(plan);
    if (hasGuide) guide.startEpgRefresh();
    this.startSetup(plan);
    scheduleCatalogWarmUp();
  }

  private openWithoutSources(): void {
    const { sections, screens, welcomeFlow } = this.context;
    logger.info('No playlists configured — opening settings');
    channelStore.reset();
    epgStore.reset();
    sections.showSectionTabs(false);
    screens.channelList.render();
    if (!StorageService.getFirstRunSetupDone()) {
      welcomeFlow.openWelcome();
      return;
    }
    this.showSettings();
    screens.settings.focusFirstSource();
    showToast(translate('app.welcome'));
  }

  /** Says on the loading view how far it is, and tells the Welcome screen that the service answers. */
  private progressListener(plan: LoadPlan): (progress: PlaylistLoadProgress) => void {
    const { loadingText, screens } = this.context;
    if (!plan.opensEarly) loadingText.textContent = translate('app.loadingChannels');
    let changedAt = Number.NEGATIVE_INFINITY;
    return ({ channelsProcessed, channelsKept }) => {
      if (!plan.isNewest()) return;
      if (plan.fromWelcome) screens.welcome.markConnected();
      const now = performance.now();
      if (plan.opensEarly || now - changedAt < PROGRESS_INTERVAL_MS) return;
      changedAt = now;
      const counts = { processed: channelsProcessed, kept: channelsKept };
      loadingText.textContent = translate('app.loadingChannelsProgress', counts);
    };
  }

  /** Only a viewer who starts in the guide waits for it. False when there is no guide to load. */
  private async restoreGuide({ startSection }: LoadPlan): Promise<boolean> {
    const sources = epgSources();
    if (sources.length === 0) {
      logger.warn('No EPG sources configured');
      epgStore.reset();
      return false;
    }
    logger.info('Using EPG sources:', sources);
    const restored = epgStore
      .restoreCached(sources, channelStore.getEpgEligibleChannels())
      .then(this.context.guide.refreshEpgDependentViews)
      .catch((error) => logger.warn('EPG cache restore failed:', error));
    if (startSection === 'epg') await restored;
    return true;
  }

  private open(plan: LoadPlan): void {
    const { sections, views, playback, reminders, screens } = this.context;
    const { startSection, hasXtream, opensEarly, fromWelcome } = plan;
    if (!opensEarly) {
      sections.showSectionTabs(hasXtream);
      views.showView('channels');
      if (!fromWelcome) showToast(outcome());
    }
    reminders.scanReminders();
    reminderStore.reschedulePending();

    if (opensEarly) {
      if (views.top === 'channels') screens.channelList.render(); // the viewer went there meanwhile
    } else if (startSection === 'epg') {
      playback.openEpg();
    } else if (isCatalogSection(startSection) && hasXtream) {
      sections.switchSection(startSection);
    } else {
      screens.channelList.render();
      if (StorageService.getAutoPlay()) this.playLastChannel();
    }
  }

  private playLastChannel(): void {
    const key = StorageService.getLastChannelKey();
    const index = channelStore.resolveLastChannelIndex(key, StorageService.getLastChannel());
    if (!channelStore.getByIndex(index)) return;
    logger.info('Auto-play resuming last channel index', index);
    this.context.playback.playChannel(index);
  }

  private startSetup({ fromWelcome }: LoadPlan): void {
    const { welcome, firstRunSetup } = this.context.screens;
    if (fromWelcome) welcome.showBackdrop();
    const hasQuestions = firstRunSetup.start();
    if (fromWelcome && !hasQuestions) this.context.welcomeFlow.finishWelcome();
  }

  private showFailure({ opensEarly }: LoadPlan): void {
    const { screens, views } = this.context;
    if (screens.welcome.visible) {
      screens.welcome.showFailed();
      return;
    }
    if (!opensEarly || views.top === 'channels') this.showSettings();
    showToast(translate('app.loadFailed'));
  }

  /** It takes the focus, also from a viewer who went up to the tabs while the channels were loading. */
  private showSettings(): void {
    const { screens, views } = this.context;
    screens.tabBar.blur();
    views.showView('settings');
    screens.settings.render();
  }
}

function isCatalogSection(section: StartupSection): section is 'movies' | 'series' {
  return section === 'movies' || section === 'series';
}

/** No channels, and no account that could still have films: or nothing answered at all. */
function cameEmpty(hasXtream: boolean): boolean {
  return channelStore.channels.length === 0 && (!hasXtream || nothingAnswered());
}

function nothingAnswered(): boolean {
  const failures = StorageService.getPlaylistFailStreaks();
  const enabled = StorageService.getPlaylists().filter(isSourceEnabled);
  return enabled.length > 0 && enabled.every(({ id }) => (failures[id] ?? 0) > 0);
}

/** What the viewer is told; the channels may be those of an earlier day. */
function outcome(): string {
  return nothingAnswered()
    ? translate('app.loadFailed')
    : translatePlural('app.channelsLoaded', channelStore.channels.length);
}
