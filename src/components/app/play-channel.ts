/** The one way to live and archive playback, and the star of what plays. */

import { translate } from '../../i18n/translate';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { LiveScope } from '../../services/stations/channel-selection';
import { stationName, toggleFavoriteStation } from '../../services/stations/stations';
import { showToast } from '../toolkit/toast';
import type { App } from './app';

export class ChannelPlayback {
  constructor(private readonly app: Pick<App, 'views' | 'screens'>) {}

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

  /** The picture is there already and only has to grow. */
  private playsLive(index: number): boolean {
    const { player } = this.app.screens;
    const isPlaying = player.isMini() || player.isFullscreenLive();
    return isPlaying && player.getCurrentIndex() === index && player.getCurrentCatchupStart() === null;
  }
}
