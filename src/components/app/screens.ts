/** The live list, the player with its panels, and what lies over any view; and what each asks of the application. */

import { translate } from '../../i18n/translate';
import { expirePlaylistCache } from '../../services/cache/playlist-cache';
import { channelStore } from '../../services/channels/channel-store';
import { versionIndexes } from '../../services/stations/stations';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { ChannelList } from '../live/channel-list';
import { FirstRunSetup } from '../onboarding/first-run-setup';
import { WelcomeScreen } from '../onboarding/welcome-screen';
import { PlayerMenu } from '../player/menu/player-menu';
import { PlayerController } from '../player/player-controller';
import type { OsdActions } from '../player/player-types';
import { Sidebar } from '../player/sidebar/sidebar';
import { ReminderPrompt } from '../reminders/reminder-prompt';
import { TabBar } from '../tab-bar/tab-bar';
import { pageElement } from '../toolkit/elements';
import type { ColourKey } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';
import type { App } from './app';
import { reloadSources } from './settings-answer';
import { hasXtreamSource } from './xtream-accounts';

const CATALOG_START_SECTIONS: readonly StartupSection[] = ['live', 'movies', 'series'];

export class Screens {
  readonly reminderPrompt = new ReminderPrompt();

  readonly firstRunSetup = new FirstRunSetup({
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
    onStopPreview: () => this.app.playback.stopPreview(),
    onPreviewLayout: () => this.player.applyPresentation(),
    onReload: () => void reloadSources(this.app, expirePlaylistCache),
    onEpgMappingChanged: () => this.app.guide.scheduleEpgReload(),
    onEpgOffsetChanged: () => this.app.guide.refreshEpgDependentViews(),
  });

  readonly player = new PlayerController(
    pageElement('view-player'),
    () => this.app.playback.leavePlayer(),
    (index, catchupStart) => this.channelList.setPlaying(index, catchupStart),
    () =>
      !this.sidebar.visible &&
      !this.menu.visible &&
      !this.player.isMini() &&
      !this.channelList.versionPickerVisible,
    () => {},
    this.osdActions(),
  );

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

  readonly tabBar = new TabBar({
    onSwitch: (section) => this.app.sections.switchSection(section),
    onEnter: (section) => this.app.sections.enterSection(section),
    onReturn: (section) => this.app.sections.returnToSection(section),
    onSearchQuery: (text) => this.app.sections.handleSearchQuery(text),
    onSearchLeave: () => this.app.views.entries.search.view.focusFirstResult(),
    onSearchClose: () => this.app.sections.handleSearchClose(),
    onSelectAccount: (id) => this.app.sections.selectXtreamAccount(id),
  });

  constructor(private readonly app: App) {}

  private setupFinished(): void {
    if (this.welcome.visible) this.app.welcomeFlow.finishWelcome();
    this.app.views.shown.onSetupFinished?.();
    showToast(translate('setup.finished'));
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
}
