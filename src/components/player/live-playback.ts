/** Channels, live or from their archive: tuning them, moving them into the preview and back, and pausing with the window. */

import { platform } from '../../platform/platform';
import { channelStore } from '../../services/channels/channel-store';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import type { Channel } from '../../services/playlist/channel';
import { usageEvents } from '../../services/reporting/usage-events';
import { streamKey } from '../../services/sources/stream-keys';
import type { LiveScope } from '../../services/stations/channel-selection';
import { StorageService } from '../../services/storage/storage-service';
import type { TimeshiftCandidate } from '../../services/streams/catchup-urls';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { restoreAvplay, suspendAvplay } from '../avplay-video/avplay-video';
import { resolveStreamUrl, xtreamCatchupSources } from './catchup-address';
import { steppedChannel } from './channel-step';
import type { PlayerController } from './player-controller';
import { isPausedByViewer, type PlayerState, type Presentation } from './player-state';

const log = createLogger('Player');

export type ShownPresentation = Exclude<Presentation, 'idle'>;

export class LivePlayback {
  /** The window was hidden while a channel played, which was taken down or paused for that time. */
  private wasPlayingBeforeHide = false;

  constructor(private readonly player: PlayerController) {}

  play(
    index: number,
    catchup?: CatchupInfo,
    scope?: LiveScope | null,
    presentation: ShownPresentation = 'full',
  ): void {
    const channel = channelStore.getByIndex(index);
    if (!channel || !this.state.videoEl) {
      log.warn('play() ignored — no channel or video element', index, channel !== null);
      return;
    }
    if (presentation === 'full') usageEvents.track('play_start', catchup ? 'catchup' : 'live');
    this.playResolved(channel, index, catchup, scope, presentation);
  }

  playResolved(
    channel: Channel,
    index: number,
    catchup?: CatchupInfo | null,
    scope?: LiveScope | null,
    presentation: ShownPresentation = 'full',
  ): void {
    const { state } = this;
    if (!state.videoEl) return;
    const playback = this.player.beginPlayback();
    log.info('play index', index, '|', channel.name, catchup ? '(catchup)' : '', presentation);
    state.currentChannel = channel;
    state.currentIndex = index;
    if (scope !== undefined) state.currentScope = scope;
    state.catchupInfo = catchup ?? null;
    state.vod = null;
    state.presentation = catchup ? 'full' : presentation;
    playback.pendingResumeSecs = catchup?.resumeSecs ?? 0;
    if (index >= 0) {
      state.currentIndexAnchor = index;
      StorageService.setLastChannel(index);
    }
    StorageService.setLastChannelKey(streamKey(channel));
    this.player.noteChange();

    this.loadChannel();
    this.player.layout.activate();
    if (state.presentation === 'full') this.player.showView();
    else this.player.hideView();
  }

  /** Loads the current channel or archive programme. */
  loadChannel(): void {
    const { currentChannel, catchupInfo } = this.state;
    if (!currentChannel) return;
    const url = catchupInfo ? this.archiveUrl(currentChannel, catchupInfo) : currentChannel.url;
    this.player.media.loadStream(url, currentChannel.extras);
  }

  private archiveUrl(channel: Channel, programme: CatchupInfo): string {
    const { catchupSourceIndex } = this.state.playback;
    const url = resolveStreamUrl(channel, programme, StorageService.getPlaylists(), catchupSourceIndex);
    log.debug('catchup URL:', redactStreamUrl(url));
    return url;
  }

  catchupSources(): TimeshiftCandidate[] {
    const { currentChannel } = this.state;
    return currentChannel ? xtreamCatchupSources(currentChannel, StorageService.getPlaylists()) : [];
  }

  /** An archive programme is over: its channel goes on live. */
  onCatchupEnded(): void {
    const { state } = this;
    if (!state.currentChannel) return;
    log.info('catch-up ended — resuming live');
    this.player.progress.saveCatchupProgress({ ended: true });
    state.catchupInfo = null;
    this.player.media.recreateVideoEl();
    this.playResolved(state.currentChannel, state.currentIndex);
  }

  channelUp(): void {
    this.play(steppedChannel(this.state, 1));
  }

  channelDown(): void {
    this.play(steppedChannel(this.state, -1));
  }

  /** The viewer asks for a picture where a channel was given up. False when none was. */
  retryFailed(): boolean {
    const { currentChannel, currentIndex, catchupInfo, playback } = this.state;
    if (!currentChannel || playback.failure !== 'final') return false;
    this.playResolved(currentChannel, currentIndex, catchupInfo);
    return true;
  }

  enterFullscreen(): void {
    const { state } = this;
    const { currentChannel, presentation } = state;
    if (!currentChannel || state.vod || this.retryFailed()) return;
    state.presentation = 'full';
    if (presentation === 'mini') this.player.layout.animateMiniToFull();
    else this.player.layout.applyPresentation();
    this.player.showView();
  }

  /** The picture moves once the application has drawn the list with its preview slot. */
  shrinkToMini(): void {
    const { state } = this;
    if (!state.currentChannel || state.vod) return;
    state.presentation = 'mini';
    if (isPausedByViewer(state)) void state.videoEl?.play(); // the preview has no key for it
    this.player.hideView();
    this.player.layout.shrinkOnNextLayout();
  }

  syncCurrentIndex(): void {
    const { state } = this;
    if (!state.currentChannel) return;
    state.currentIndex = channelStore.placeOf(state.currentChannel);
    const listed = channelStore.getByIndex(state.currentIndex);
    if (listed) {
      state.currentChannel = listed; // a list that was loaded anew has another object, perhaps with a new address
      state.currentIndexAnchor = state.currentIndex;
    }
    this.player.recovery.forgetTriedVersions();
    this.player.noteChange();
  }

  /** Films only pause their helpers; a channel would go on using the provider's connection unseen. */
  suspend(): void {
    const { state, startupWatchdog, buffering, media, progress, tracks, pipeline } = this.player;
    startupWatchdog.stop();
    buffering.clear();
    platform.setPlaying(false);
    if (state.videoEl) suspendAvplay(state.videoEl);
    if (!state.videoEl || !state.currentChannel || this.wasPlayingBeforeHide) return;
    if (isPausedByViewer(state) || state.playback.failure === 'final') return;
    this.wasPlayingBeforeHide = true;
    state.playback.failure = 'none'; // another version isn't tried before the window is back
    progress.keepCatchupPlace();
    if (this.losesItsPlace()) {
      state.videoEl.pause();
      return;
    }
    this.player.stallWatchdog.stop();
    tracks.suspend();
    pipeline.destroy();
    media.recreateVideoEl();
  }

  resume(): void {
    const { currentChannel, currentIndex, catchupInfo, presentation, playback, videoEl } = this.state;
    if (!videoEl) return;
    restoreAvplay(videoEl);
    if (playback.startupPending && videoEl.readyState < HTMLMediaElement.HAVE_CURRENT_DATA)
      this.player.startupWatchdog.start();
    if (!currentChannel || !this.wasPlayingBeforeHide) return;
    if (this.losesItsPlace()) {
      this.forgetSuspension();
      videoEl.play().catch(() => {}); // refused: stays paused, and the display says so
      return;
    }
    this.playResolved(
      currentChannel,
      currentIndex,
      catchupInfo,
      undefined,
      presentation === 'mini' ? 'mini' : 'full',
    );
  }

  /** What was taken down for a hidden window doesn't come back with it. */
  forgetSuspension(): void {
    this.wasPlayingBeforeHide = false;
  }

  /** An archive over MPEG-TS can only be opened at its beginning. */
  private losesItsPlace(): boolean {
    return this.state.catchupInfo !== null && this.player.pipeline.isMpegtsActive();
  }

  private get state(): PlayerState {
    return this.player.state;
  }
}
