/** Every view and overlay of the page, built once, and what each asks of the application. */

import { translate } from '../../i18n/translate';
import { expirePlaylistCache } from '../../services/cache/playlist-cache';
import type { CatalogKind } from '../../services/catalog/catalog-index';
import { channelStore } from '../../services/channels/channel-store';
import { streamKey } from '../../services/sources/stream-keys';
import { prewarmChannelVersions } from '../../services/stations/station-versions';
import { versionIndexes } from '../../services/stations/stations';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import type { CatalogViewHandlers } from '../catalog/catalog-view';
import { EpgGrid } from '../guide/epg-grid';
import { ChannelList } from '../live/channel-list';
import { MoviesView } from '../movies/movies-view';
import { FirstRunSetup } from '../onboarding/first-run-setup';
import { WelcomeScreen } from '../onboarding/welcome-screen';
import { PlayerMenu } from '../player/menu/player-menu';
import { PlayerController } from '../player/player-controller';
import type { OsdActions } from '../player/player-types';
import { Sidebar } from '../player/sidebar/sidebar';
import { ReminderManager } from '../reminders/reminder-manager';
import { ReminderPrompt } from '../reminders/reminder-prompt';
import { SearchView } from '../search/search-view';
import { SeriesView } from '../series/series-view';
import { SettingsView } from '../settings/settings-view';
import { TabBar } from '../tab-bar/tab-bar';
import { pageElement } from '../toolkit/elements';
import type { ColourKey } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';
import type { App } from './app';
import { onSettingsSaved, reloadSources } from './settings-answer';
import { hasXtreamSource } from './xtream-accounts';

const CATALOG_START_SECTIONS: readonly StartupSection[] = ['live', 'movies', 'series'];

export class Screens {
  readonly reminderPrompt = new ReminderPrompt();

  readonly firstRunSetup = new FirstRunSetup({
    onChannelsChanged: () => this.channelsChanged(),
    onFinished: () => this.setupFinished(),
    startupSections: () =>
      hasXtreamSource() && channelStore.channels.length > 0 ? CATALOG_START_SECTIONS : [],
  });

  readonly welcome = new WelcomeScreen({
    onSourceAdded: (source) => this.app.welcomeFlow.addSource(source),
    onOpenSettings: () => this.app.welcomeFlow.openSettings(),
    onExit: () => this.app.welcomeFlow.leave(),
    onRetry: () => this.app.welcomeFlow.retry(),
    onChangeDetails: () => this.app.welcomeFlow.changeDetails(),
  });

  readonly channelList = new ChannelList(pageElement('view-channels'), {
    onChannelSelect: (index, catchup, scope, mode) =>
      this.app.playback.playChannel(index, catchup, scope, mode),
    onStopPreview: () => this.stopPreview(),
    onPreviewLayout: () => this.player.applyPresentation(),
    onReload: () => void reloadSources(this.app, expirePlaylistCache),
    onChannelsChanged: () => this.channelsChanged(),
    onEpgMappingChanged: () => this.app.guide.scheduleEpgReload(),
    onEpgOffsetChanged: () => this.app.guide.refreshEpgDependentViews(),
  });

  readonly player = new PlayerController(
    pageElement('view-player'),
    () => this.leavePlayer(),
    (index, catchupStart) => this.channelList.setPlaying(index, catchupStart),
    () =>
      !this.sidebar.visible &&
      !this.menu.visible &&
      !this.player.isMini() &&
      !this.channelList.versionPickerVisible,
    () => {},
    this.osdActions(),
  );

  readonly epgGrid = new EpgGrid(pageElement('view-epg'), { onRevealTabBar: () => this.tabBar.focus() });
  readonly reminderManager = new ReminderManager(pageElement('view-reminders'));

  readonly settings = new SettingsView(pageElement('view-settings'), {
    onSave: (result) => onSettingsSaved(this.app, result),
    onChannelsChanged: () => this.channelsChanged(),
    onManageReminders: () => this.app.views.open('reminders'),
    onRunSetup: () => void this.firstRunSetup.start(true),
    onPhoneSource: (payload) => this.app.setupReload.addPhoneSource(payload),
  });

  readonly sidebar = new Sidebar(pageElement('view-player'), {
    getCurrentIndex: () => this.player.getCurrentIndex(),
    getCurrentCatchupStart: () => this.player.getCurrentCatchupStart(),
    onSelectChannel: (index, catchup, scope) => this.app.playback.playChannel(index, catchup, scope),
    onPlayingChange: this.player.onChange,
  });

  readonly menu = new PlayerMenu(pageElement('view-player'), {
    getCurrentChannel: () => this.player.getCurrentChannel(),
    onAction: (colour) => this.onMenuAction(colour),
    getAudioTracks: () => this.player.getAudioTracks(),
    selectAudioTrack: (index) => this.player.selectAudioTrack(index),
    getSubtitleTracks: () => this.player.getSubtitleTracks(),
    selectSubtitleTrack: (index) => this.player.selectSubtitleTrack(index),
    getSubtitleOffsetState: () => this.player.subtitleOffsetState(),
    openSubtitleOffset: () => this.player.openSubtitleOffset(),
    getSubtitleAppearance: () => this.player.subtitleAppearanceState(),
    cycleSubtitleSize: () => this.player.cycleSubtitleSize(),
    cycleSubtitleStyle: () => this.player.cycleSubtitleStyle(),
    volume: { get: () => this.player.getVolume(), set: (level) => this.player.setVolume(level) },
    aspect: { getLabel: () => this.player.aspectModeLabel(), cycle: () => this.player.cycleAspectMode() },
    loadOnlineSubtitles: () => this.player.loadOnlineSubtitleChoices(),
    onPlayingChange: this.player.onChange,
  });

  readonly movies = new MoviesView(pageElement('view-movies'), this.catalogHandlers('movies'));
  readonly series = new SeriesView(pageElement('view-series'), this.catalogHandlers('series'));

  readonly search = new SearchView(pageElement('view-search'), {
    onRevealTabBar: () => this.tabBar.focus(),
    tabBarFocused: () => this.tabBar.focused,
    onBack: () => this.app.sections.goLive(),
    onPlayChannel: (index, catchup) => {
      this.tabBar.blur();
      this.app.playback.playChannel(index, catchup);
    },
    onOpenMovie: (account, group) => this.app.sections.openFoundTitle(account, 'movies', group),
    onOpenSeries: (account, group) => this.app.sections.openFoundTitle(account, 'series', group),
  });

  readonly tabBar = new TabBar({
    onSwitch: (section) => this.app.sections.switchSection(section),
    onEnter: (section) => this.app.sections.enterSection(section),
    onReturn: (section) => this.app.sections.returnToSection(section),
    onSearchQuery: (text) => this.app.sections.handleSearchQuery(text),
    onSearchLeave: () => this.search.focusFirstResult(),
    onSearchClose: () => this.app.sections.handleSearchClose(),
    onSelectAccount: (id) => this.app.sections.selectXtreamAccount(id),
  });

  constructor(private readonly app: App) {}

  /** When the channels are other ones the preview goes on, unless its own is no longer where it was. */
  checkPreview(): void {
    const playing = this.player.getCurrentChannel();
    const inPlace = channelStore.getByIndex(this.player.getCurrentIndex());
    if (!playing || !this.player.isMini()) return;
    if (!inPlace || streamKey(inPlace) !== streamKey(playing)) this.stopPreview();
  }

  stopPreview(): void {
    this.channelList.clearPreview();
    this.player.stop();
    this.app.setupReload.flushPendingSetupReload();
  }

  /**
   * The channel list was made anew: what plays may stand elsewhere, other guides may be wanted, and whoever needs
   * the stations next shall find them ready.
   */
  channelsChanged(): void {
    this.player.syncCurrentIndex();
    this.checkPreview();
    prewarmChannelVersions();
    this.app.guide.scheduleEpgReload();
  }

  private setupFinished(): void {
    if (this.welcome.visible) this.app.welcomeFlow.finishWelcome();
    this.app.views.shown.onSetupFinished?.();
    showToast(translate('setup.finished'));
  }

  private leavePlayer(): void {
    const { player, channelList, app } = this;
    channelList.prepareReturnFromPlayer(player.getCurrentIndex());
    app.views.showView('channels');
    player.applyPresentation();
    // Only once the player has come back from here is it known whether the channel goes on in the preview, and is
    // everything stored that was watched.
    setTimeout(() => {
      if (app.views.shown.view !== channelList) return;
      this.checkPreview();
      if (!player.isMini()) channelList.clearPreview();
      channelList.render();
      if (!player.isMini()) app.setupReload.flushPendingSetupReload();
    });
  }

  private onMenuAction(colour: ColourKey): void {
    if (colour === 'green') this.app.playback.togglePlayingFavorite();
    else if (colour === 'yellow') this.player.showOSD();
    else this.app.keys.handleKey(colour);
  }

  private osdActions(): OsdActions {
    return {
      onOpenAudio: () => this.menu.showAudio(),
      onOpenSubtitles: () => this.menu.showSubtitles(),
      onOpenChannels: () => this.sidebar.show(),
      liveVersionIndexes: versionIndexes,
      onOpenVersions: (index) => this.channelList.openPlayerVersionPicker(index),
      onOpenGuide: () => this.app.keys.handleKey('red'),
      onToggleFavorite: () => this.app.playback.togglePlayingFavorite(),
    };
  }

  private catalogHandlers(kind: CatalogKind): CatalogViewHandlers {
    return {
      onRevealTabBar: () => this.tabBar.focus(),
      tabBarFocused: () => this.tabBar.focused,
      onBack: () => this.tabBar.focus(true),
      onPlayVod: (request) => {
        this.app.views.showView('player');
        this.player.playVod({ ...request, onBack: () => this.app.views.showView(kind) });
      },
      onOpenCatalogTitle: (account, titleKind, group, onBack) =>
        this.app.sections.openCatalogTitle(account, titleKind, group, onBack),
    };
  }
}
