/** What the keys of the remote do while the player's view is on top. */

import { channelStore } from '../../services/channels/channel-store';
import { createLogger } from '../../services/log/logger';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { PlayerOsd } from './osd/player-osd';
import type { PlayerController } from './player-controller';
import { isPausedByViewer, type PlayerState } from './player-state';

/**
 * Routes a key of the remote to the part of the player that answers it. The state decides the way:
 * with a film or episode in `state.vod` the key goes to `handleVodAction()`, otherwise the rules
 * for live streams and archive programmes apply. On both ways the overlays are asked first, and
 * the switch sees only what they leave; a key that it doesn't name does nothing. Nothing is
 * remembered here between two presses.
 */
const log = createLogger('Player');

export function handleAction(player: PlayerController, action: KeyAction, detail?: KeyDetail): void {
  const { state, osd, seeking } = player;
  if (action !== 'select') osd.clearPointer(); // only a select right after a move is meant for that place
  if (state.vod) {
    handleVodAction(player, action);
    return;
  }
  if (osd.handleButtons(action)) return;
  switch (action) {
    case 'back':
    case 'stop':
      leaveChannel(player, action);
      break;
    case 'select':
      // The order decides what select means: a retry that was taken up ends it, then a jump to the
      // pointer's place, and only then pause or display.
      if (player.live.retryFailed() || isSeekAtPointer(osd)) break;
      // A picture that the viewer paused must be able to go on even where seeking is impossible;
      // without the second check select would only toggle the display.
      if (seeking.canSeek() || isPausedByViewer(state)) seeking.pauseToggle();
      else osd.toggle();
      break;
    case 'left':
    case 'right': {
      const direction = action === 'left' ? -1 : 1;
      // Without seeking the arrows are the volume: from 0.5 one press to the right gives 0.55, and
      // at 1 it stays at 1.
      if (seeking.canSeek()) {
        seeking.seekPress(direction);
      } else {
        player.media.stepVolume(direction);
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
      player.live.channelUp();
      break;
    case 'channel_down':
      player.live.channelDown();
      break;
    case 'play':
    case 'pause':
      if (!player.live.retryFailed()) playOrPause(player, action);
      break;
    case 'rewind':
      seeking.goToOldest();
      break;
    case 'fast_forward':
      seeking.goToLive();
      break;
    case 'number':
      if (detail) playChannelNumber(player, detail.number);
      break;
  }
}

function handleVodAction(player: PlayerController, action: KeyAction): void {
  const { state, osd, seeking, onDemand, episodePanel, tracks } = player;
  if (episodePanel.visible) {
    // Yellow reaches the open panel as back and then runs on below, where it ends at `osd.show()`
    // if nothing between takes it. Other keys stop at the panel.
    episodePanel.handleAction(action === 'yellow' ? 'back' : action);
    if (action !== 'yellow') return;
  }
  if (onDemand.episodePrompt.visible) {
    if (action === 'stop') onDemand.exitVod();
    else onDemand.episodePrompt.handleAction(action);
    return;
  }
  if (tracks.handleAction(action)) return;
  // While the countdown runs, keys without a meaning here are swallowed, so that left or right
  // can't seek in an item that is over.
  if (onDemand.upNextSeconds > 0) {
    if (osd.handleButtons(action)) return;
    if (action === 'play') onDemand.playNextItem();
    else if (action === 'back' || action === 'stop') onDemand.cancelNextItem();
    return;
  }
  if (osd.handleButtons(action)) return;
  switch (action) {
    case 'back':
      // Back hides the display only while the film runs; when it is paused, the first press
      // already leaves.
      if (osd.isVisible() && !state.videoEl?.paused) osd.hide();
      else onDemand.exitVod();
      break;
    case 'stop':
      onDemand.exitVod();
      break;
    case 'select':
      if (isSeekAtPointer(osd)) break;
      if (seeking.isSeekConfirmable()) seeking.confirmSeek();
      else if (!isOpening(state)) seeking.pauseToggle();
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
      playOrPause(player, action);
      break;
  }
}

/** Back takes one step at a time: the display, then the full screen, where the channel goes on in the preview. */
function leaveChannel(player: PlayerController, action: 'back' | 'stop'): void {
  const { presentation, catchupInfo, currentChannel, playback } = player.state;
  const isFull = presentation === 'full';
  const hasPicture = !playback.message; // else nothing but black would be left
  if (action === 'back' && isFull && player.osd.isVisible() && hasPicture) {
    player.osd.hide();
  } else if (isFull && currentChannel && !catchupInfo) {
    // An archive programme never gets here: it isn't carried on in the preview but stopped below.
    player.live.shrinkToMini();
    player.handlers.onBack();
  } else {
    player.handlers.onBack();
    player.stop();
  }
}

function playOrPause({ state, seeking }: PlayerController, action: 'play' | 'pause'): void {
  // The toggle is used only if it leads to the wanted state: paused and "play" gives true === true
  // and toggles, paused and "pause" gives true === false and does nothing.
  if (state.videoEl && state.videoEl.paused === (action === 'play')) seeking.pauseToggle();
}

/** Who pressed OK twice on Play doesn't want the film to stand still before its first picture. */
function isOpening({ videoEl, playback }: PlayerState): boolean {
  return videoEl?.paused === false && !playback.vodStarted;
}

function isSeekAtPointer(osd: PlayerOsd): boolean {
  const { x, y } = osd.pointerPosition();
  return osd.seekAtPointer(x, y);
}

function playChannelNumber(player: PlayerController, number: number): void {
  // Viewers count from 1, the list from 0. With 50 channels, 50 becomes index 49 and plays, while
  // 0 (index -1) and 51 (index 50) are rejected.
  const index = number - 1;
  if (index < 0 || index >= channelStore.channels.length) {
    log.debug(
      'Channel number out of range',
      'event=key.number.rejected',
      `number=${number}`,
      'reason=out_of_range',
    );
    player.osd.show();
    return;
  }
  log.debug('Channel number jump', 'event=key.number.accepted', `number=${number}`, `index=${index}`);
  player.live.play(index, undefined, null);
}
