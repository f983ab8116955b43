/** Loads the viewer's sources and guides, and decides what the viewer sees first. */

import { CONFIG } from '../../config/config';
import { colon } from '../../i18n/punctuation';
import { translate, translatePlural } from '../../i18n/translate';
import { warmCatalogIndex } from '../../services/catalog/catalog-index';
import { channelStore } from '../../services/channels/channel-store';
import type { PlaylistLoadProgress } from '../../services/channels/refresh-sources';
import { epgStore } from '../../services/guide/epg-store';
import { channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import { reminderStore } from '../../services/reminders/reminder-store';
import {
  isSourceEnabled,
  type PlaylistSource,
  sourceDisplayName,
} from '../../services/sources/playlist-source';
import { activeXtreamAccount, hasXtreamSource } from '../../services/sources/xtream-accounts';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import { hideElement, pageElement, showElement } from '../toolkit/elements';
import { afterNextFrame } from '../toolkit/frame-drawing';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';
import type { App } from './app';
import { epgSources } from './guide-updates';

const logger = createLogger('App');

const PROGRESS_INTERVAL_MS = 250;

/** What one load starts from. */
interface LoadPlan {
  /** Of the application: the channels of the last evening will do at first. */
  readonly isStart: boolean;
  /** What opens; a viewer who has the channels loaded anew stays in the live list. */
  readonly startSection: StartupSection;
  /** The last channel plays when the live list opens. */
  readonly autoPlays: boolean;
  readonly hasXtream: boolean;
  /** The start section opens before the channels are there. */
  readonly opensEarly: boolean;
  /** The live list comes first. */
  readonly opensList: boolean;
  /** The viewer waits in front of the Welcome screen. */
  readonly fromWelcome: boolean;
  /** Ends with the next load, or when the viewer gives up; this one then changes nothing more. */
  readonly signal: AbortSignal;
}

export class DataLoader {
  private readonly loadingView = pageElement('view-loading');
  private readonly loadingText = pageElement('loading-text');
  /** The load under way. */
  private current: AbortController | null = null;
  /** Keys for the channel that plays before the others are there. They may lead to those. */
  private heldKeys: (() => void)[] | null = null;
  /** The live list can be used while its channels are still being read. */
  private isListOpen = false;
  private catalogWarmTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly app: App) {
    this.loadingText.textContent = translate('common.loading');
  }

  /** The loading view lies over the live list: nothing there can be seen or chosen. */
  get coversList(): boolean {
    return this.current !== null && this.onLiveList && !this.isListOpen;
  }

  /** False when the key can be answered now. */
  holdKey(action: KeyAction, detail?: KeyDetail): boolean {
    this.heldKeys?.push(() => this.app.keys.handleKey(action, detail));
    return this.heldKeys !== null;
  }

  /** Never fails: the viewer is told. Of overlapping loads only the newest counts. */
  async loadData({ boot = false } = {}): Promise<void> {
    const { guide, views } = this.app;
    const plan = this.plan(boot);
    const stopTimer = logger.time('loadData');
    this.showProgress();
    guide.stopEpgRefresh();
    guide.applyDisplayTz();
    for (const { view } of views.all) view.resetDay?.();
    try {
      await this.run(plan);
    } catch (error) {
      logger.error('loadData failed:', error);
      if (!plan.signal.aborted) this.showFailure();
    }
    if (!plan.signal.aborted) this.cancel();
    stopTimer();
  }

  /** Nothing more comes of the load under way. */
  cancel(): void {
    this.current?.abort();
    this.current = null;
    this.showProgress();
    this.releaseKeys();
  }

  /** In other views the viewer goes on while channels are loading. */
  showProgress(onLiveList = this.onLiveList): void {
    if (this.current && onLiveList && !this.isListOpen) showElement(this.loadingView);
    else hideElement(this.loadingView);
  }

  private get onLiveList(): boolean {
    const { views, screens } = this.app;
    return views.shown.view === screens.channelList;
  }

  private plan(boot: boolean): LoadPlan {
    this.current?.abort();
    this.current = new AbortController();
    this.isListOpen = false;
    this.releaseKeys();
    const startSection = boot ? StorageService.getStartupSection() : 'live';
    const hasXtream = hasXtreamSource();
    const opensCatalog = hasXtream && isCatalogSection(startSection);
    return {
      isStart: boot,
      startSection,
      autoPlays: boot && StorageService.getAutoPlay(),
      hasXtream,
      opensEarly: boot && opensCatalog,
      opensList: boot && !opensCatalog && startSection !== 'epg',
      fromWelcome: this.app.screens.welcome.visible,
      signal: this.current.signal,
    };
  }

  private async run(plan: LoadPlan): Promise<void> {
    const { screens, sections, guide } = this.app;
    const sources = StorageService.getPlaylists();
    logger.info('Configured playlists:', sources.length);
    if (sources.length === 0) {
      this.openWithoutSources();
      return;
    }
    if (plan.fromWelcome) screens.welcome.showLoading();
    else sections.showSectionTabs(plan.hasXtream);
    if (plan.opensEarly) sections.switchSection(plan.startSection);
    // A source that doesn't answer may take a minute: the settings, where it can be turned off, are in reach.
    else if (!plan.fromWelcome && this.onLiveList) screens.tabBar.setShown(true);

    const playsLast = plan.opensList && (await this.openLastEvening(plan));
    if (plan.signal.aborted) return;
    const uncover = () => {
      this.isListOpen = false;
      screens.channelList.endSnapshot();
      this.showProgress();
      this.releaseKeys();
    };
    const onRenewed = () => {
      if (nothingAnswered()) showToast(outcome());
      else if (screens.player.isFullscreenLive()) screens.player.live.retryFailed(); // its address may have been too old
    };
    await channelStore.load(this.progressListener(plan), uncover, plan.isStart ? onRenewed : undefined);
    if (plan.signal.aborted) return;
    if (plan.fromWelcome && cameEmpty(plan.hasXtream)) {
      screens.welcome.showFailed(channelStore.gotNoPlaylist ? 'settings.notAPlaylist' : undefined);
      return;
    }
    await channelHealth.initialize();
    if (plan.signal.aborted) return;
    const { channels, groups, epgSources: named } = channelStore;
    logger.info('Channels loaded:', channels.length, '| groups:', groups.length, '| epgSources:', named);
    if (this.onLiveList || playsLast) await screens.channelList.prepare(); // a key would wait for it
    if (playsLast) screens.player.live.retryFailed(); // its other versions are there now

    await this.restoreGuide(plan);
    if (plan.signal.aborted) return;
    this.open(plan, playsLast);
    guide.startEpgRefresh();
    this.startSetup(plan);
    this.scheduleCatalogWarmUp();
  }

  /** The list stands as it was left, before its channels are read. True when the last channel plays already. */
  private async openLastEvening({ autoPlays, signal }: LoadPlan): Promise<boolean> {
    const { screens, views } = this.app;
    if (!(await screens.channelList.showSnapshot(signal)) || signal.aborted) return false;
    this.isListOpen = true;
    views.showView('channels');
    const playsLast = autoPlays && this.playLastChannel();
    if (playsLast) this.heldKeys = [];
    if (!document.hidden) await new Promise<void>(afterNextFrame); // reading a long list would hold it up
    return playsLast;
  }

  private openWithoutSources(): void {
    const { sections, views, welcomeFlow } = this.app;
    logger.info('No playlists configured — opening settings');
    channelStore.reset();
    epgStore.reset();
    sections.showSectionTabs(false);
    if (welcomeFlow.isFirstVisit) {
      welcomeFlow.openWelcome();
      return;
    }
    this.showSettings();
    views.entries.settings.view.focusFirstSource();
    showToast(translate('app.welcome'));
  }

  /** Says on the loading view how far it is, and tells the Welcome screen that the service answers. */
  private progressListener(plan: LoadPlan): (progress: PlaylistLoadProgress) => void {
    const { loadingText } = this;
    const { screens } = this.app;
    loadingText.textContent = translate('app.loadingChannels');
    let changedAt = Number.NEGATIVE_INFINITY;
    return ({ channelsProcessed, channelsKept }) => {
      if (plan.signal.aborted) return;
      if (plan.fromWelcome) screens.welcome.markConnected();
      const now = performance.now();
      if (now - changedAt < PROGRESS_INTERVAL_MS) return;
      changedAt = now;
      const counts = { processed: channelsProcessed, kept: channelsKept };
      loadingText.textContent = translate('app.loadingChannelsProgress', counts);
    };
  }

  /** Only a viewer who starts in the guide waits for it. */
  private async restoreGuide({ startSection }: LoadPlan): Promise<void> {
    const sources = epgSources();
    if (sources.length === 0) {
      logger.warn('No EPG sources configured');
      epgStore.reset();
      return;
    }
    logger.info('Using EPG sources:', sources);
    const restored = epgStore
      .restoreCached(sources, channelStore.getEpgEligibleChannels())
      .catch((error) => logger.warn('EPG cache restore failed:', error));
    if (startSection === 'epg') await restored;
  }

  /** A viewer who has gone elsewhere meanwhile stays there. */
  private open(plan: LoadPlan, playsLast: boolean): void {
    const { startSection, autoPlays, hasXtream, opensEarly, fromWelcome } = plan;
    const { sections, views, reminders } = this.app;
    const { onLiveList } = this;
    if (!opensEarly) sections.showSectionTabs(hasXtream);
    if (onLiveList && !this.isListOpen) views.showView('channels'); // else the viewer is on the way there already
    if (!opensEarly && !fromWelcome) showToast(outcome());
    reminders.scanReminders();
    reminderStore.reschedulePending();

    if (!onLiveList) return;
    if (startSection === 'epg') {
      views.open('epg');
    } else if (isCatalogSection(startSection) && hasXtream && !opensEarly) {
      sections.switchSection(startSection);
    } else if (autoPlays && !opensEarly && !playsLast) {
      this.playLastChannel();
    }
  }

  /** False when it isn't there. */
  private playLastChannel(): boolean {
    const key = StorageService.getLastChannelKey();
    const index = channelStore.resolveLastChannelIndex(key, StorageService.getLastChannel());
    if (!channelStore.getByIndex(index)) return false;
    logger.info('Auto-play resuming last channel index', index);
    this.app.screens.playChannel(index);
    return true;
  }

  private releaseKeys(): void {
    const keys = this.heldKeys;
    this.heldKeys = null;
    for (const press of keys ?? []) press();
  }

  private startSetup({ fromWelcome }: LoadPlan): void {
    const { welcome, firstRunSetup } = this.app.screens;
    if (fromWelcome) welcome.showBackdrop();
    const hasQuestions = firstRunSetup.start();
    if (fromWelcome && !hasQuestions) this.app.welcomeFlow.finishWelcome();
  }

  /** Reads an account's films and series ahead, long after the start, so that their sections open at once. */
  private scheduleCatalogWarmUp(): void {
    clearTimeout(this.catalogWarmTimer);
    this.catalogWarmTimer = setTimeout(() => {
      warmUpCatalog().catch((error) => logger.warn('Catalog warm-up failed', error));
    }, CONFIG.CATALOG_WARM_DELAY_MS);
  }

  private showFailure(): void {
    const { screens } = this.app;
    if (screens.welcome.visible) {
      screens.welcome.showFailed();
      return;
    }
    if (this.onLiveList) this.showSettings();
    showToast(translate('app.loadFailed'));
  }

  /** It takes the focus, also from a viewer who went up to the tabs while the channels were loading. */
  private showSettings(): void {
    const { screens, views } = this.app;
    screens.tabBar.blur();
    views.open('settings');
  }
}

async function warmUpCatalog(): Promise<void> {
  const account = activeXtreamAccount();
  if (!account) return;
  await warmCatalogIndex(account, 'movies');
  await warmCatalogIndex(account, 'series');
}

export function isCatalogSection(section: StartupSection): section is 'movies' | 'series' {
  return section === 'movies' || section === 'series';
}

/** No channels, and no account that could still have films: or nothing answered at all. */
function cameEmpty(hasXtream: boolean): boolean {
  return channelStore.channels.length === 0 && (!hasXtream || nothingAnswered());
}

function nothingAnswered(): boolean {
  const enabled = StorageService.getPlaylists().filter(isSourceEnabled);
  return enabled.length > 0 && enabled.every(({ id }) => channelStore.missingReason(id) === 'failed');
}

/** What the viewer is told; the channels may be those of an earlier day. */
function outcome(): string {
  if (nothingAnswered()) {
    return translate(channelStore.gotNoPlaylist ? 'settings.notAPlaylist' : 'app.loadFailed');
  }
  const missing = missingSource();
  if (!missing) return translatePlural('app.channelsLoaded', channelStore.channels.length);
  const isAwaited = channelStore.missingReason(missing.id) === 'awaited';
  const reason = translate(isAwaited ? 'common.loading' : 'channel.sourceFailed');
  return `${sourceDisplayName(missing)}${colon()}${reason}`;
}

/** One without channels, not even from earlier: a changed password may be wrong, a subscription over. */
function missingSource(): PlaylistSource | undefined {
  return StorageService.getPlaylists().find(
    (source) =>
      isSourceEnabled(source) &&
      channelStore.missingReason(source.id) &&
      !channelStore.allChannels.some(({ playlistIds }) => playlistIds.includes(source.id)),
  );
}
