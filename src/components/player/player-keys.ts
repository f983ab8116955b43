/** What the keys of the remote do while the player's view is on top. */

import { channelStore } from '../../services/channels/channel-store';
import { createLogger } from '../../services/log/logger';
import type { TrackController } from '../../services/subtitles/track-controller';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { LivePlayback } from './live-playback';
import type { EpisodePanel } from './menu/episode-panel';
import type { OnDemand } from './on-demand';
import type { PlayerOsd } from './osd/player-osd';
import type { PlayerMedia } from './player-media';
import { isPausedByViewer, type PlayerState } from './player-state';
import type { Seeking } from './seeking';

const log = createLogger('Player');

export interface PlayerKeysContext {
  readonly state: PlayerState;
  readonly osd: PlayerOsd;
  readonly media: Pick<PlayerMedia, 'stepVolume'>;
  readonly seeking: Seeking;
  readonly onDemand: OnDemand;
  readonly episodePanel: Pick<EpisodePanel, 'visible' | 'handleAction'>;
  readonly tracks: Pick<TrackController, 'handleAction'>;
  readonly live: Pick<LivePlayback, 'play' | 'retryFailed' | 'channelUp' | 'channelDown' | 'shrinkToMini'>;
  stop(): void;
  /** The application leaves the player's view. */
  onBack(): void;
}

export function handleAction(context: PlayerKeysContext, action: KeyAction, detail?: KeyDetail): void {
  const { state, osd, seeking } = context;
  if (action !== 'select') osd.clearPointer(); // only a select right after a move is meant for that place
  if (state.vod) {
    handleVodAction(context, action);
    return;
  }
  if (osd.handleButtons(action)) return;
  switch (action) {
    case 'back':
    case 'stop':
      leaveChannel(context, action);
      break;
    case 'select':
      if (context.live.retryFailed() || isSeekAtPointer(osd)) break;
      if (seeking.canSeek() || isPausedByViewer(state)) seeking.pauseToggle();
      else osd.toggle();
      break;
    case 'left':
    case 'right': {
      const direction = action === 'left' ? -1 : 1;
      if (seeking.canSeek()) {
        seeking.seekPress(direction);
      } else {
        context.media.stepVolume(direction);
        osd.show();
      }
      break;
    }
    case 'up':
    case 'down':
    case 'yellow':
      osd.show();
      break;
    case 'channel_up':
      context.live.channelUp();
      break;
    case 'channel_down':
      context.live.channelDown();
      break;
    case 'play':
    case 'pause':
      if (!context.live.retryFailed()) playOrPause(context, action);
      break;
    case 'rewind':
      seeking.goToOldest();
      break;
    case 'fast_forward':
      seeking.goToLive();
      break;
    case 'number':
      if (detail) playChannelNumber(context, detail.number);
      break;
  }
}

function handleVodAction(context: PlayerKeysContext, action: KeyAction): void {
  const { state, osd, seeking, onDemand, episodePanel, tracks } = context;
  if (episodePanel.visible) {
    episodePanel.handleAction(action === 'yellow' ? 'back' : action);
    if (action !== 'yellow') return;
  }
  if (onDemand.episodePrompt.visible) {
    if (action === 'stop') onDemand.exitVod();
    else onDemand.episodePrompt.handleAction(action);
    return;
  }
  if (tracks.handleAction(action)) return;
  if (onDemand.upNextSeconds > 0) {
    if (osd.handleButtons(action)) return;
    if (action === 'play') onDemand.playNextItem();
    else if (action === 'back' || action === 'stop') onDemand.cancelNextItem();
    return;
  }
  if (osd.handleButtons(action)) return;
  switch (action) {
    case 'back':
      if (osd.isVisible() && !state.videoEl?.paused) osd.hide();
      else onDemand.exitVod();
      break;
    case 'stop':
      onDemand.exitVod();
      break;
    case 'select':
      if (isSeekAtPointer(osd)) break;
      if (seeking.isSeekConfirmable()) seeking.confirmSeek();
      else seeking.pauseToggle();
      break;
    case 'left':
    case 'rewind':
      seeking.seekPress(-1);
      break;
    case 'right':
    case 'fast_forward':
      seeking.seekPress(1);
      break;
    case 'up':
    case 'yellow':
      osd.show();
      break;
    case 'play':
    case 'pause':
      playOrPause(context, action);
      break;
  }
}

/** Back takes one step at a time: the display, then the full screen, where the channel goes on in the preview. */
function leaveChannel(context: PlayerKeysContext, action: 'back' | 'stop'): void {
  const { presentation, catchupInfo, currentChannel } = context.state;
  const isFull = presentation === 'full';
  if (action === 'back' && isFull && context.osd.isVisible()) {
    context.osd.hide();
  } else if (isFull && currentChannel && !catchupInfo) {
    context.live.shrinkToMini();
    context.onBack();
  } else {
    context.onBack();
    context.stop();
  }
}

function playOrPause({ state, seeking }: PlayerKeysContext, action: 'play' | 'pause'): void {
  if (state.videoEl && state.videoEl.paused === (action === 'play')) seeking.pauseToggle();
}

function isSeekAtPointer(osd: PlayerOsd): boolean {
  const { x, y } = osd.pointerPosition();
  return osd.seekAtPointer(x, y);
}

function playChannelNumber(context: PlayerKeysContext, number: number): void {
  const index = number - 1;
  if (index < 0 || index >= channelStore.channels.length) {
    log.debug(
      'Channel number out of range',
      'event=key.number.rejected',
      `number=${number}`,
      'reason=out_of_range',
    );
    context.osd.show();
    return;
  }
  log.debug('Channel number jump', 'event=key.number.accepted', `number=${number}`, `index=${index}`);
  context.live.play(index, undefined, null);
}
