/** Builds the player's parts and ties them to each other. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { Changes } from '../../services/changes';
import { TrackController } from '../../services/subtitles/track-controller';
import { showToast } from '../toolkit/toast';
import { LiveMarks } from './live-marks';
import { LivePlayback } from './live-playback';
import { bindVideoEvents } from './media-events';
import { mediaState } from './media-state';
import { EpisodePanel } from './menu/episode-panel';
import { OnDemand } from './on-demand';
import { BufferingIndicator } from './osd/buffering-indicator';
import { pressOsdButton } from './osd/osd-buttons';
import { onFactsChange, osdSnapshot, type SnapshotContext } from './osd/osd-snapshot';
import { PlayerOsd } from './osd/player-osd';
import { PlaybackRecovery } from './playback-recovery';
import { PlayerMedia } from './player-media';
import { newPlayerState, type Playback, type PlayerState, startPlaybackGeneration } from './player-state';
import { PictureFormat, PictureLayout } from './presentation';
import { ProgressKeeper } from './progress';
import { Seeking } from './seeking';
import type { PipelineCallbacks, PlaybackPipeline } from './stream/playback-pipeline';
import { type StallProbe, StallWatchdog, StartupWatchdog } from './watchdogs';

/**
 * Creates the player's parts in one function and hands each the others it needs, as references or
 * as callbacks. They share one state record, and `playingChanges` tells the display and outside
 * listeners when something in it is worth reading again. Since the parts need each other in
 * circles, many callbacks name a constant that is set further down; that works only as long as no
 * constructor calls them. A playback begins in `beginPlayback()`, reports through media events,
 * pipeline callbacks and two watchdogs, and finishes in `stop()` or `onEnded()`.
 */
const { PLAYER } = CONFIG;

/** The stream loader as the player uses it. */
export type StreamLoader = Pick<PlaybackPipeline, keyof PlaybackPipeline>;

/** What the player asks of the application. */
export interface PlayerHandlers {
  /** The viewer leaves the player's view. */
  onBack(): void;
  /** Nothing else covers the player, so its display may come and go by itself. */
  canAutoRevealOsd?(): boolean;
  onOpenChannels?(): void;
  onOpenGuide?(): void;
  onOpenVersions?(channelIndex: number): void;
  onOpenAudio?(): void;
  onOpenSubtitles?(): void;
  onToggleFavorite?(): void;
}

/**
 * Derived from the returned object, so a part added there is in the type at once.
 */
export type PlayerParts = ReturnType<typeof assemblePlayer>;

export function assemblePlayer(
  container: HTMLElement,
  handlers: PlayerHandlers,
  createPipeline: (callbacks: PipelineCallbacks) => StreamLoader,
) {
  // A missing handler counts as yes; only an answer of false keeps the display from coming by
  // itself.
  const canAutoRevealOsd = () => handlers.canAutoRevealOsd?.() ?? true;
  const state = newPlayerState();
  /** Something else plays, or other tracks can be chosen. */
  const playingChanges = new Changes();
  const buffering = new BufferingIndicator(PLAYER.BUFFERING_DELAY_MS);
  const layout = new PictureLayout(state, buffering);
  const pictureFormat = new PictureFormat(state);
  const progress = new ProgressKeeper(state);
  const marks = new LiveMarks(state);

  const startupWatchdog = new StartupWatchdog({
    // Both zeros mean "nothing loaded" for a media element, so a missing one looks to the watchdog
    // like one that got no data.
    probe: () => state.videoEl ?? { readyState: 0, networkState: 0 },
    // `recovery` is read when the failure happens. Passing its method directly would throw here,
    // because the constant isn't initialised yet.
    onFailure: (reason, probe, elapsedMs) => recovery.onStartupFailure(reason, probe, elapsedMs),
    pollMs: PLAYER.STARTUP_POLL_MS,
    timeoutMs: PLAYER.STARTUP_TIMEOUT,
  });
  const stallWatchdog = new StallWatchdog({
    probe: () => stallProbe(state),
    onReload: (report) => recovery.onStall(report),
    onEscalate: (report) => recovery.onStallExhausted(report),
    pollMs: PLAYER.STALL_POLL_MS,
    freezeTicks: PLAYER.STALL_FREEZE_TICKS,
    maxReloads: PLAYER.STALL_MAX_RELOADS,
  });

  const pipeline = createPipeline({
    playbackLabel,
    mediaState,
    isCatchup: () => state.catchupInfo !== null,
    onError: () => recovery.onError(),
    onSoundMissing: () => showToast(translate('player.noSound')),
    onAudioTracksUpdated() {
      // The choice is applied before the news goes out, so that listeners already find it made.
      tracks.applyHlsAudioSelection();
      playingChanges.tell();
    },
    onSubtitleTracksUpdated() {
      tracks.applyHlsSubtitleSelection();
      playingChanges.tell();
    },
    onManifest(manifest) {
      state.playback.manifestVariants = manifest.variants;
      tracks.applyManifest(manifest);
    },
    // `renewElement()` and not `recreateVideoEl()`: the latter leaves the fresh element drawn
    // nowhere.
    replaceElement: () => media.renewElement(),
  });
  // Getters instead of values, because the element is replaced and channel and film change during
  // the player's life.
  const played = {
    getVideoElement: () => state.videoEl,
    getChannel: () => state.currentChannel,
    getVod: () => state.vod,
  };
  const tracks = new TrackController(pipeline, played, showToast);

  const osd: PlayerOsd = new PlayerOsd(container, {
    onChange(listener) {
      // The display has one listener for two sources: changes in what plays, and changes in the
      // facts shown about it.
      playingChanges.onChange(listener);
      onFactsChange(listener);
    },
    getSnapshot: () => osdSnapshot(osdContext),
    // The episode panel lies within the player, so the application's handler can't be relied on to
    // count it as a cover.
    canAutoReveal: () => canAutoRevealOsd() && !episodePanel.visible,
    canSeek: () => seeking.canSeek(),
    onSeekFraction: (fraction) => seeking.seekToFraction(fraction),
    onPauseToggle: () => seeking.pauseToggle(),
    onGoLive: () => seeking.goToLive(),
    onResync: () => seeking.resyncAV(),
    onPlayNext: () => onDemand.playNextItem(),
    onCancelNext: () => onDemand.cancelNextItem(),
    onButton: (id) => pressOsdButton(osdContext, id),
    onVolumeStep: (direction) => media.stepVolume(direction),
    onVolumeLevel: (level) => media.setVolume(level),
    onMuteToggle: () => media.toggleMute(),
  });
  const episodePanel: EpisodePanel = new EpisodePanel(container, {
    onPlay: (episode) => onDemand.playFromEpisodeList(episode),
    onClose: () => episodePanel.hide(),
  });

  const seeking = new Seeking({
    state,
    osd,
    isMpegtsActive: () => pipeline.isMpegtsActive(),
    liveStart: () => pipeline.liveStart(),
    refreshProgress,
    saveCatchupProgress: () => progress.saveCatchupProgress(),
  });
  const media: PlayerMedia = new PlayerMedia({
    state,
    pipeline,
    tracks,
    buffering,
    startupWatchdog,
    layout,
    pictureFormat,
    redrawOsd: () => playingChanges.tell(),
    // The signal comes from the media part, which aborts it when it replaces the element; the old
    // one's events then no longer arrive.
    bindVideoEvents: (video, signal) => bindVideoEvents(video, mediaEventContext, signal),
  });
  const live: LivePlayback = new LivePlayback({
    state,
    media,
    layout,
    progress,
    tracks,
    pipeline,
    buffering,
    startupWatchdog,
    stallWatchdog,
    beginPlayback,
    showView,
    hideView,
    onChange: () => playingChanges.tell(),
  });
  const onDemand: OnDemand = new OnDemand({
    state,
    progress,
    osd,
    episodePanel,
    beginPlayback,
    loadVod: (item) => media.loadVod(item),
    showFull() {
      state.presentation = 'full';
      layout.activate();
      showView();
    },
    showView,
    recreateVideoEl: () => media.recreateVideoEl(),
    stop,
    canAutoRevealOsd,
  });
  const recovery: PlaybackRecovery = new PlaybackRecovery({
    state,
    marks,
    playbackLabel: () => playbackLabel(pipeline.currentLoadToken()),
    say,
    clearBuffering: () => buffering.clear(),
    destroyEngines: () => pipeline.destroy(),
    renewElement: () => media.renewElement(),
    loadChannel: () => live.loadChannel(),
    loadVod: (item: VodPlayback, paused: boolean) => media.loadVod(item, paused),
    // A switch made by the recovery keeps a preview a preview; any other presentation, "idle"
    // included, becomes the full screen.
    play: (index) => live.play(index, undefined, undefined, state.presentation === 'mini' ? 'mini' : 'full'),
    stop,
    keepCatchupPlace: () => progress.keepCatchupPlace(),
    catchupSources: () => live.catchupSources(),
  });

  // Holds references, so a snapshot built from it sees the present state. The object must stand
  // below the parts it lists: they are read at once here, not later as in the callbacks.
  const osdContext: SnapshotContext = {
    state,
    osd,
    handlers,
    tracks,
    onDemand,
    seeking,
    pictureFormat,
    pipeline,
  };
  const mediaEventContext = {
    state,
    tracks,
    osd,
    buffering,
    startupWatchdog,
    stallWatchdog,
    recovery,
    marks,
    seeking,
    progress,
    videoLabel: (video: HTMLVideoElement) => pipeline.videoLabel(video),
    refreshProgress,
    onEnded,
    onPauseChange: () => playingChanges.tell(),
  };

  function playbackLabel(loadToken: number): string {
    // The third playback with load token 7 gives "session=3 load=7", which ties log lines to one
    // load.
    return `session=${state.playback.generation} load=${loadToken}`;
  }

  /** The preview has no room for the player's display. */
  function say(text: string): void {
    if (state.presentation === 'mini') showToast(text);
    else osd.updateMessage(text);
  }

  function showView(): void {
    osd.show();
    container.classList.remove('hidden');
  }

  function hideView(): void {
    osd.hide();
    seeking.stopDvrPauseTick();
    container.classList.add('hidden');
  }

  function refreshProgress(): void {
    // Without an element there is no position to save or draw. The display comes last, so that it
    // can show what the check for the end has changed.
    if (!state.videoEl) return;
    progress.checkpoint();
    onDemand.watchForEnd();
    osd.refreshProgress();
  }

  /** Saves and ends the playback before; the answer is the new one's record. */
  function beginPlayback(): Playback {
    stallWatchdog.stop();
    // Both saves must come before the new record and before callers change `state.vod`, or the
    // place of the playback that ends would be lost.
    progress.saveVodResume();
    progress.saveCatchupProgress();
    onDemand.reset();
    live.forgetSuspension();
    recovery.notePlayback();
    seeking.reset();
    osd.clearFailedIcons();
    // From here `state.playback` is another object: the old one's signal is aborted and its
    // history timer cleared. Whoever still holds the old record writes to one that nobody plays.
    return startPlaybackGeneration(state);
  }

  function stop(): void {
    // Stopping is a beginning with nothing loaded, so the generation rises here, too. It has to
    // run before `media.stop()`, which drops the source and with it the element's position.
    beginPlayback();
    media.stop();
    platform.setPlaying(false);
    hideView();
    state.presentation = 'idle';
    // Only the film is cleared; `currentChannel` stays, so the state still tells which channel was
    // last on.
    state.vod = null;
    // Told last, so that listeners find the player idle and without a film.
    playingChanges.tell();
  }

  function onEnded(): void {
    // The film is asked for first, then the archive. What remains is live, where an end means a
    // closed connection and calls for recovery, unless the stream was a whole file that has simply
    // run out.
    if (state.vod) onDemand.onEnded(state.vod);
    else if (state.catchupInfo) live.onCatchupEnded();
    else if (!pipeline.isWholeFile()) recovery.onLiveClosed();
  }

  // Parts such as the recovery and the stall watchdog are left out: they act only through the
  // callbacks above.
  return {
    state,
    onChange: playingChanges.onChange,
    osd,
    tracks,
    pictureFormat,
    layout,
    media,
    seeking,
    live,
    onDemand,
    episodePanel,
    stop,
  };
}

function stallProbe({ videoEl, playback }: PlayerState): StallProbe {
  if (!videoEl) {
    // Without an element the probe reports a pause, so a position that stays at 0 needn't be taken
    // for a frozen picture.
    return { currentTime: 0, readyState: 0, networkState: 0, paused: true, seeking: false, starting: false };
  }
  const { currentTime, readyState, networkState, paused, seeking } = videoEl;
  // `starting` is also true after a failure, "handling" or "final": the picture stands still for a
  // known reason then, and the watchdog can tell this from a stall.
  return {
    currentTime,
    readyState,
    networkState,
    paused,
    seeking,
    starting: playback.startupPending || playback.failure !== 'none',
  };
}
