/** The live list, the player with its panels, and what lies over any view; and what each asks of the application. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { hasXtreamSource } from '../../services/sources/xtream-accounts';
import type { LiveScope } from '../../services/stations/channel-selection';
import { prewarmChannelVersions } from '../../services/stations/station-versions';
import { stationName, toggleFavoriteStation } from '../../services/stations/stations';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import { ChannelList } from '../live/channel-list';
import { ChannelEditor } from '../live/editor/channel-editor';
import { PlayerMenu } from '../player/menu/player-menu';
import { PlayerController } from '../player/player-controller';
import { Sidebar } from '../player/sidebar/sidebar';
import { ReminderPrompt } from '../reminders/reminder-prompt';
import { FirstRunSetup } from '../setup/first-run-setup';
import { TabBar } from '../tab-bar/tab-bar';
import { pageElement } from '../toolkit/elements';
import type { ColourKey } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';
import { TrailerPlayer } from '../trailer/trailer-player';
import { WelcomeScreen } from '../welcome/welcome-screen';
import type { App } from './app';
import { reloadSources } from './settings-result';

const CATALOG_START_SECTIONS: readonly StartupSection[] = ['live', 'movies', 'series'];

export class Screens {
  readonly reminderPrompt = new ReminderPrompt();
  readonly trailer = new TrailerPlayer();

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
    onChannelSelect: (index, catchup, scope, mode) => this.playChannel(index, catchup, scope, mode),
    onStopPreview: () => this.endPreview(),
    onPreviewLayout: () => this.player.applyPresentation(),
    onReload: () => {
      epgStore.expire();
      void reloadSources(this.app);
    },
    onEpgMappingChanged: () => this.app.guide.scheduleEpgReload(),
    createEditor: (container, navigator, hooks) => new ChannelEditor(container, navigator, hooks),
  });

  readonly player = new PlayerController(pageElement('view-player'), {
    onBack: () => this.leavePlayer(),
    canAutoRevealOsd: () =>
      !this.sidebar.visible &&
      !this.menu.visible &&
      !this.player.isMini() &&
      !this.channelList.versionPickerVisible,
    onOpenChannels: () => this.sidebar.show(),
    onOpenGuide: () => this.app.keys.handleKey('red'),
    onOpenVersions: (index) => this.channelList.openPlayerVersionPicker(index),
    onOpenAudio: () => this.menu.showAudio(),
    onOpenSubtitles: () => this.menu.showSubtitles(),
    onToggleFavorite: () => this.togglePlayingFavorite(),
  });

  readonly sidebar = new Sidebar(pageElement('view-player'), this.player, {
    onSelectChannel: (index, catchup, scope) => this.playChannel(index, catchup, scope),
  });

  readonly menu = new PlayerMenu(pageElement('view-player'), this.player, {
    onAction: (colour) => this.onMenuAction(colour),
  });

  readonly tabBar = new TabBar({
    onSwitch: (section) => this.app.sections.switchSection(section),
    onEnter: (section) => this.app.sections.enterSection(section),
    onReturn: (section) => this.app.sections.returnToSection(section),
    onSearchQuery: (text) => this.app.sections.handleSearchQuery(text),
    onSearchLeave: () => this.app.sections.leaveSearchBox(),
    onSearchClose: () => this.app.sections.handleSearchClose(),
    onSelectAccount: (id) => this.app.sections.selectXtreamAccount(id),
    onPointerMenu: (isOpen) => {
      const { view } = this.app.views.shown;
      if (isOpen) view.clearFocusRing?.();
      else view.restoreFocusRing?.();
    },
  });

  constructor(private readonly app: App) {
    const { player, channelList } = this;
    player.onChange(() => {
      if (!player.isMini() && !player.isFullscreenLive()) return; // what was stopped keeps its mark
      channelList.setPlaying(player.getCurrentIndex(), player.getCurrentCatchupStart(), player.getMessage());
    });
  }

  /** A catch-up always plays full screen. */
  playChannel(
    index: number,
    catchup?: CatchupInfo,
    scope: LiveScope | null = null,
    mode: 'full' | 'mini' = 'full',
  ): void {
    const { player, channelList } = this;
    const { views } = this.app;
    // A film's page may be reading its file, which counts as a stream with the provider.
    for (const { view } of [views.entries.movies, views.entries.series]) view.deactivate();
    if (mode === 'mini' && !catchup) {
      player.play(index, catchup, scope, 'mini'); // in the live list, which asked for it
    } else if (!catchup && this.playsLive(index)) {
      player.setLiveScope(scope);
      player.enterFullscreen();
      views.showView('player');
    } else {
      channelList.setPreviewIndex(index);
      views.showView('player');
      player.play(index, catchup, scope, 'full');
    }
  }

  togglePlayingFavorite(): void {
    const { player } = this;
    const index = player.getCurrentIndex();
    if (index < 0) return;
    const message = toggleFavoriteStation(index) ? 'channel.favoriteAdded' : 'channel.favoriteRemoved';
    showToast(translate(message, { name: stationName(index) }));
  }

  /** Out of the full screen, into the live list, where the channel goes on; or back to what was found. */
  private leavePlayer(): void {
    const { player, channelList } = this;
    const { views, setupReload } = this.app;
    if (views.home === 'search') {
      this.stopPreview();
      views.showView('search');
      return;
    }
    channelList.prepareReturnFromPlayer(player.getCurrentIndex());
    views.showView('channels');
    player.applyPresentation();
    // Only once the player has come back from here is it known whether the channel goes on in the preview, and is
    // everything stored that was watched.
    setTimeout(() => {
      if (views.shown.view !== channelList) return;
      this.checkPreview();
      if (!player.isMini()) channelList.clearPreview();
      channelList.render();
      if (!player.isMini()) setupReload.flushPendingSetupReload();
    });
  }

  /** Nothing plays any more, and the live list shows no preview. */
  stopPreview(): void {
    this.channelList.clearPreview();
    this.player.stop();
  }

  /** Other channels are there: what plays may stand elsewhere, other guides may be wanted, and stations soon. */
  readonly followChannels = (): void => {
    this.player.syncCurrentIndex();
    this.checkPreview();
    prewarmChannelVersions('', CONFIG.LIVE_GROUPS_PREWARM_DELAY_MS);
    this.app.guide.scheduleEpgReload();
  };

  /** The preview goes on, unless its own channel is gone. */
  private checkPreview(): void {
    const { player } = this;
    if (player.isMini() && player.getCurrentIndex() < 0) this.endPreview();
  }

  /** The viewer stays in the live list, where nothing plays now. */
  private endPreview(): void {
    this.stopPreview();
    this.app.setupReload.flushPendingSetupReload();
  }

  /** The picture is there already and only has to grow. */
  private playsLive(index: number): boolean {
    const { player } = this;
    const isPlaying = player.isMini() || player.isFullscreenLive();
    return isPlaying && player.getCurrentIndex() === index && player.getCurrentCatchupStart() === null;
  }

  private setupFinished(): void {
    if (this.welcome.visible) this.app.welcomeFlow.finishWelcome();
    this.app.views.shown.onSetupFinished?.();
    // Answered before the first service, it comes again with the channels: it still has to ask for their countries.
    if (StorageService.getPlaylists().length === 0) StorageService.setFirstRunSetupDone(false);
    showToast(translate('setup.finished'));
  }

  private onMenuAction(colour: ColourKey): void {
    if (colour === 'green') this.togglePlayingFavorite();
    else if (colour === 'yellow') this.player.showOSD();
    else this.app.keys.handleKey(colour);
  }
}
