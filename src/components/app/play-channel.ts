/** The one way to live and archive playback, and the way from the player into the guide. */

import { epgStore } from '../../services/guide/epg-store';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import type { EpgGrid } from '../guide/epg-grid';
import type { ChannelList } from '../live/channel-list';
import type { LiveScope } from '../live/live-scope';
import type { PlayerController } from '../player/player-controller';
import type { GuideUpdates } from './guide-updates';
import type { ViewStack } from './view-stack';

const logger = createLogger('App');

export interface ChannelPlaybackContext {
  readonly views: Pick<ViewStack, 'showView'>;
  readonly guide: Pick<GuideUpdates, 'applyDisplayTz' | 'refreshEpgDependentViews'>;
  readonly screens: {
    readonly player: Pick<
      PlayerController,
      | 'play'
      | 'getCurrentIndex'
      | 'getCurrentCatchupStart'
      | 'isMini'
      | 'isFullscreenLive'
      | 'setLiveScope'
      | 'enterFullscreen'
      | 'applyPresentation'
    >;
    readonly channelList: Pick<ChannelList, 'setPreviewIndex' | 'render'>;
    readonly epgGrid: Pick<EpgGrid, 'focusChannel' | 'scrollToLive' | 'render'>;
  };
}

export class ChannelPlayback {
  constructor(private readonly context: ChannelPlaybackContext) {}

  /** A catch-up always plays full screen. */
  playChannel(
    index: number,
    catchup?: CatchupInfo,
    scope: LiveScope | null = null,
    mode: 'full' | 'mini' = 'full',
  ): void {
    const { views, screens } = this.context;
    const { player, channelList } = screens;
    if (mode === 'mini' && !catchup) {
      views.showView('channels');
      player.play(index, catchup, scope, 'mini');
      channelList.setPreviewIndex(index);
      channelList.render(false);
      player.applyPresentation();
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

  openEpg(): void {
    const { views, guide, screens } = this.context;
    const { epgGrid, player } = screens;
    epgGrid.focusChannel(player.getCurrentIndex());
    views.showView('epg');
    guide.applyDisplayTz();
    epgGrid.scrollToLive();
    let hasNewData = false;
    const onPublish = () => {
      hasNewData = true;
      guide.refreshEpgDependentViews();
      epgGrid.render();
    };
    epgStore.refresh(onPublish).then(
      () => hasNewData && epgGrid.scrollToLive(),
      (error: unknown) => logger.error('EPG refresh failed:', error),
    );
  }

  /** The picture is there already and only has to grow. */
  private playsLive(index: number): boolean {
    const { player } = this.context.screens;
    const isPlaying = player.isMini() || player.isFullscreenLive();
    return isPlaying && player.getCurrentIndex() === index && player.getCurrentCatchupStart() === null;
  }
}
