/** The one way to live and archive playback, the way back from it, and what becomes of the channel that plays. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { LiveScope } from '../../services/stations/channel-selection';
import { prewarmChannelVersions } from '../../services/stations/station-versions';
import { stationName, toggleFavoriteStation } from '../../services/stations/stations';
import { showToast } from '../toolkit/toast';
import type { App } from './app';

export class ChannelPlayback {
  constructor(private readonly app: App) {}

  /** A catch-up always plays full screen. */
  playChannel(
    index: number,
    catchup?: CatchupInfo,
    scope: LiveScope | null = null,
    mode: 'full' | 'mini' = 'full',
  ): void {
    const { views, screens } = this.app;
    const { player, channelList } = screens;
    if (mode === 'mini' && !catchup) {
      views.showView('channels');
      player.play(index, catchup, scope, 'mini');
      channelList.setPreviewIndex(index);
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
    const { player } = this.app.screens;
    const index = player.getCurrentIndex();
    if (index < 0) return;
    const message = toggleFavoriteStation(index) ? 'channel.favoriteAdded' : 'channel.favoriteRemoved';
    showToast(translate(message, { name: stationName(index) }));
  }

  /** Out of the full screen, into the live list. */
  leavePlayer(): void {
    const { views, screens, setupReload } = this.app;
    const { player, channelList } = screens;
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

  stopPreview(): void {
    const { screens, setupReload } = this.app;
    screens.channelList.clearPreview();
    screens.player.stop();
    setupReload.flushPendingSetupReload();
  }

  /** Other channels are there: what plays may stand elsewhere, other guides may be wanted, and stations soon. */
  readonly followChannels = (): void => {
    this.app.screens.player.syncCurrentIndex();
    this.checkPreview();
    prewarmChannelVersions('', CONFIG.LIVE_GROUPS_PREWARM_DELAY_MS);
    this.app.guide.scheduleEpgReload();
  };

  /** The preview goes on, unless its own channel is gone. */
  private checkPreview(): void {
    const { player } = this.app.screens;
    if (player.isMini() && player.getCurrentIndex() < 0) this.stopPreview();
  }

  /** The picture is there already and only has to grow. */
  private playsLive(index: number): boolean {
    const { player } = this.app.screens;
    const isPlaying = player.isMini() || player.isFullscreenLive();
    return isPlaying && player.getCurrentIndex() === index && player.getCurrentCatchupStart() === null;
  }
}
