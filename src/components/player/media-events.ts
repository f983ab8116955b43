/** What each event of the media element sets in motion. */

import { CONFIG } from '../../config/config';
import { platform } from '../../platform/platform';
import { createLogger } from '../../services/log/logger';
import { saveLiveResolution, saveStreamResolution } from '../../services/streams/stream-resolutions';
import { avplayBufferingPercent } from '../avplay-video/avplay-video';
import { hasMediaSource, isGivenSource, mediaErrorText, mediaState } from './media-state';
import type { PlayerController } from './player-controller';
import { isLive, type PlayerState } from './player-state';

const log = createLogger('Player');

/** What the buffering ring follows. */
const BUFFERING_EVENTS = [
  'loadstart',
  'waiting',
  'seeking',
  'stalled',
  'seeked',
  'canplay',
  'playing',
  'pause',
  'ended',
  'error',
  'emptied',
] as const;

/** Listens until the signal: a replaced element has nothing more to say. */
export function bindVideoEvents(
  player: PlayerController,
  video: HTMLVideoElement,
  signal: AbortSignal,
): void {
  // The objects are taken once, but state.playback is read anew inside each handler, so an event
  // is judged by the playback that is current when it arrives.
  const { state, tracks, osd, buffering, recovery, seeking, progress } = player;
  const on = (name: keyof HTMLVideoElementEventMap, handle: () => void) =>
    video.addEventListener(name, handle, { signal });
  // A function, so that each log line shows the element as it is at that event and not as it was
  // when the listeners were bound.
  const describe = () => [player.pipeline.videoLabel(video), mediaState(video)];
  const redrawOsd = () => {
    if (osd.isVisible()) osd.render();
  };

  // Logged before the check, so an error that recovery doesn't hear of still leaves a trace.
  on('error', () => {
    log.warn('video error', ...describe(), mediaErrorText(video));
    // Without a source it is the last word of a stream that was left while it was being attached.
    if (isGivenSource(video)) recovery.onError();
  });
  // The startup watchdog counts from here until 'playing' stops it. A load without a source has no
  // picture to wait for and must not start it.
  on('loadstart', () => {
    if (hasMediaSource(video)) player.startupWatchdog.start();
  });
  // Listeners of one element run in the order they were added. The ring therefore hears 'error'
  // and 'loadstart' after the two handlers above, but 'playing', 'pause' and 'ended' before those
  // further down.
  for (const name of BUFFERING_EVENTS) {
    on(name, () => {
      if (name === 'loadstart' && !hasMediaSource(video)) return;
      if (name === 'emptied' && state.playback.startupPending) return; // of the stream before the awaited one
      buffering.onMediaEvent(name, video);
    });
  }

  // The length and the tracks become known here, which the resume position and the choice of
  // languages both depend on.
  on('loadedmetadata', () => {
    const size = `${video.videoWidth}x${video.videoHeight}`;
    log.info('loadedmetadata', ...describe(), size, '| pendingResume:', state.playback.pendingResumeSecs);
    savePictureSize(state, video);
    recovery.noteLength(video);
    // The jump makes the element load again at another place, so the startup watchdog gets more
    // time, but only if the element really was sent there.
    if (seekToResumePoint(state, video)) player.startupWatchdog.extend(CONFIG.PLAYER.RESUME_SEEK_TIMEOUT);
    tracks.applyNativeAudioSelection();
    tracks.applyNativeSubtitleSelection();
    redrawOsd();
  });
  // The first picture is there. From now on 'emptied' counts for the ring again, and a window that
  // comes back no longer restarts the startup watchdog.
  on('loadeddata', () => {
    state.playback.startupPending = false;
    if (state.vod) state.playback.vodStarted = true;
    if (state.catchupInfo) state.playback.catchupVariantConfirmed = true;
    redrawOsd(); // it may have been paused before there was a picture
  });
  on('resize', () => {
    savePictureSize(state, video); // a stream may begin small
    redrawOsd();
  });
  // Tracks may turn up after the metadata, so the selection is applied again for each one. The
  // question mark is needed because many browsers have no audioTracks, while textTracks is
  // standard.
  video.audioTracks?.addEventListener('addtrack', () => tracks.applyNativeAudioSelection(), { signal });
  video.textTracks.addEventListener('addtrack', () => tracks.applyNativeSubtitleSelection(), { signal });

  // From a television's own player, when it stands behind the element
  video.addEventListener(
    'avplaytracks',
    () => {
      tracks.applyNativeAudioSelection();
      tracks.applyNativeSubtitleSelection();
      redrawOsd();
    },
    { signal },
  );
  // The event only says that the figure changed; the percentage itself is read from the element.
  const showPercent = () => buffering.setPercent(avplayBufferingPercent(video));
  video.addEventListener('avplaybuffering', showPercent, { signal });

  // Comes at the first start and again after each interruption or seek, so everything in here has
  // to bear being repeated.
  on('playing', () => {
    log.info('playing', ...describe());
    if (state.catchupInfo) state.playback.catchupVariantConfirmed = true;
    // One watchdog relieves the other: the wait for a start is over before the watch for a
    // standstill begins. An archive programme doesn't get the second one here.
    player.startupWatchdog.stop();
    player.clearMessage();
    if (!state.catchupInfo && platform.media.stallWatchdog) player.stallWatchdog.start();
    recovery.noteSuccess();
    tracks.reapplyNativeSubtitleCompositor();
    seeking.endResync();
    progress.confirmLiveHistory();
    if (osd.isVisible()) osd.resetTimer();
    platform.setPlaying(true);
  });
  on('waiting', () => {
    log.debug('waiting', ...describe());
    seeking.reconcileLiveDvrPosition();
    // The counterpart of confirmLiveHistory() in 'playing', which is called again once the picture
    // goes on.
    progress.cancelLiveHistoryTimer();
  });
  on('stalled', () => log.debug('stalled event', ...describe()));

  on('timeupdate', () => {
    // A time of 0 is passed over, so an element that begins anew doesn't wipe out the position
    // reached before.
    if (state.vod && video.currentTime > 0) state.playback.vodPosition = video.currentTime;
    seeking.reconcileLiveDvrPosition();
    seeking.reconcilePendingSeek();
    player.refreshProgress();
  });
  on('progress', () => {
    seeking.reconcileLiveDvrPosition();
    if (state.vod) player.stallWatchdog.noteData(); // a live stream may send on and stand still
  });
  on('durationchange', () => seeking.reconcileLiveDvrPosition());
  on('seeking', () => log.info('seeking', ...describe()));
  on('seeked', () => {
    log.info('seeked', ...describe());
    seeking.reconcilePendingSeek(true);
    if (video.paused) seeking.endResync(); // it won't play
    progress.saveCatchupProgress();
    player.refreshProgress();
  });
  on('play', () => {
    state.playback.wasPaused = false;
    player.noteChange();
  });
  on('pause', () => {
    // Browsers also send 'pause' when a stream reaches its end, and one may follow a failure.
    // Neither counts as paused, which is why error and ended are ruled out.
    if (!video.error && !video.ended) state.playback.wasPaused = true;
    progress.saveVodResume();
    player.noteChange();
  });
  // The order decides: a film first, then an archive programme, and what is left is live. A live
  // stream has no end of its own, so its end is handed to recovery, unless the pipeline plays a
  // whole file.
  on('ended', () => {
    if (state.vod) player.onDemand.onEnded(state.vod);
    else if (state.catchupInfo) player.live.onCatchupEnded();
    else if (!player.pipeline.isWholeFile()) recovery.onLiveClosed();
  });
  // 'waiting' is left out on purpose of the list: during a short wait for data the platform is
  // still told that something plays, until 'playing' confirms it.
  for (const name of ['pause', 'ended', 'error', 'emptied'] as const) {
    on(name, () => platform.setPlaying(false));
  }
}

/**
 * Films and episodes are filed under account, kind and item, a live picture under its channel.
 * When neither case applies, nothing is saved.
 */
function savePictureSize(state: PlayerState, { videoWidth, videoHeight }: HTMLVideoElement): void {
  const { vod, currentChannel } = state;
  if (vod) saveStreamResolution(vod.accountId, vod.kind, vod.itemId, videoWidth, videoHeight);
  else if (currentChannel && isLive(state)) saveLiveResolution(currentChannel, videoWidth, videoHeight);
}

/** True when the element was sent to where the viewer had left off. */
function seekToResumePoint({ vod, catchupInfo, playback }: PlayerState, video: HTMLVideoElement): boolean {
  // A length that is unknown or endless gives no place to jump to. The wish then stays in
  // pendingResumeSecs, and a later 'loadedmetadata' can still fulfil it.
  const { pendingResumeSecs } = playback;
  const { duration } = video;
  if (!(vod || catchupInfo) || pendingResumeSecs <= 0 || !Number.isFinite(duration) || duration <= 0) {
    return false;
  }
  // Stays a second short of the end, since a jump to the very end would finish the stream at once.
  // With a duration of 3600, a wish for 3600 becomes 3599, while 1200 stays 1200.
  const target = Math.min(pendingResumeSecs, duration - 1);
  log.info('resume seek', '| requested:', pendingResumeSecs, '| target:', target, '| duration:', duration);
  video.currentTime = target;
  // Used up, or the next 'loadedmetadata' of this playback would throw the viewer back to the same
  // place.
  playback.pendingResumeSecs = 0;
  if (vod) playback.pendingSeekTarget = target;
  return true;
}
