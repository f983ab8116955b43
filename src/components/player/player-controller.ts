/**
 * The one player: live channels, archive programmes, films and episodes on the page's one media element. It builds the
 * parts that do the work, which reach each other through it.
 */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { Changes } from '../../services/changes';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import type { Channel } from '../../services/playlist/channel';
import type { LiveScope } from '../../services/stations/channel-selection';
import { FilmSubtitleSearch } from '../../services/subtitles/online/film-subtitle-search';
import { subtitleSearch } from '../../services/subtitles/online/subtitle-search';
import { TrackController } from '../../services/subtitles/track-controller';
import { query } from '../toolkit/elements';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { hideToast, showToast } from '../toolkit/toast';
import { LivePlayback, type ShownPresentation } from './live-playback';
import { mediaState } from './media-state';
import { EpisodePanel } from './menu/episode-panel';
import { SubtitleOffsetOverlay } from './menu/subtitle-offset-overlay';
import { SubtitleSearchOverlay } from './menu/subtitle-search-overlay';
import { OnDemand } from './on-demand';
import { BufferingIndicator } from './osd/buffering-indicator';
import { pressOsdButton } from './osd/osd-buttons';
import { onFactsChange, osdSnapshot } from './osd/osd-snapshot';
import { PlayerOsd } from './osd/player-osd';
import { PictureFormat } from './picture-format';
import { PictureLayout } from './picture-layout';
import { PlaybackRecovery } from './playback-recovery';
import { handleAction } from './player-keys';
import { PlayerMedia } from './player-media';
import { newPlayerState, type Playback, type PlayerState, startPlaybackGeneration } from './player-state';
import { ProgressKeeper } from './progress-keeper';
import { Seeking } from './seeking';
import { type PipelineCallbacks, PlaybackPipeline } from './stream/playback-pipeline';
import { type StallProbe, StallWatchdog, StartupWatchdog } from './watchdogs';

const log = createLogger('Player');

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

export class PlayerController {
  readonly state = newPlayerState();
  readonly buffering = new BufferingIndicator(PLAYER.BUFFERING_DELAY_MS);
  readonly layout = new PictureLayout(this.state, this.buffering);
  readonly pictureFormat = new PictureFormat(this.state);
  readonly progress = new ProgressKeeper(this.state);
  readonly media = new PlayerMedia(this);
  readonly live = new LivePlayback(this);
  readonly onDemand = new OnDemand(this);
  readonly seeking = new Seeking(this);
  readonly recovery = new PlaybackRecovery(this);
  readonly startupWatchdog = new StartupWatchdog({
    probe: () => this.state.videoEl ?? { readyState: 0, networkState: 0 },
    onFailure: (reason, probe, elapsedMs) => this.recovery.onStartupFailure(reason, probe, elapsedMs),
    pollMs: PLAYER.STARTUP_POLL_MS,
    timeoutMs: PLAYER.STARTUP_TIMEOUT,
  });
  readonly stallWatchdog = new StallWatchdog({
    probe: () => stallProbe(this.state),
    onReload: (report) => this.recovery.onStall(report),
    onEscalate: (report) => this.recovery.onStallExhausted(report),
    pollMs: PLAYER.STALL_POLL_MS,
    freezeTicks: PLAYER.STALL_FREEZE_TICKS,
    maxReloads: PLAYER.STALL_MAX_RELOADS,
  });
  readonly pipeline: StreamLoader;
  readonly tracks: TrackController;
  readonly osd: PlayerOsd;
  readonly episodePanel: EpisodePanel;
  readonly offsetOverlay: SubtitleOffsetOverlay;
  private readonly changes = new Changes();
  /** The last notice about what plays. */
  private notice = '';
  /** Tells when something else plays or it stands elsewhere, is paused or goes on, or has other tracks. */
  readonly onChange = this.changes.onChange;

  constructor(
    private readonly container: HTMLElement,
    readonly handlers: PlayerHandlers,
    createPipeline = (callbacks: PipelineCallbacks): StreamLoader => new PlaybackPipeline(callbacks),
  ) {
    const { state } = this;
    this.pipeline = createPipeline({
      playbackLabel: (loadToken) => this.playbackLabel(loadToken),
      mediaState,
      isCatchup: () => state.catchupInfo !== null,
      onError: (status) => this.recovery.onError(status),
      onSoundMissing: () => this.tell(translate('player.noSound')),
      onAudioTracksUpdated: () => {
        this.tracks.applyHlsAudioSelection();
        this.noteChange();
      },
      onSubtitleTracksUpdated: () => {
        this.tracks.applyHlsSubtitleSelection();
        this.noteChange();
      },
      onManifest: (manifest) => {
        state.playback.manifestVariants = manifest.variants;
        this.tracks.applyManifest(manifest);
      },
      replaceElement: () => this.media.renewElement(),
    });
    const played = {
      getVideoElement: () => state.videoEl,
      getChannel: () => state.currentChannel,
      getVod: () => state.vod,
    };
    this.tracks = new TrackController(this.pipeline, played, {
      onMessage: (text) => this.tell(text),
      onChange: () => this.noteChange(),
    });
    if (subtitleSearch.isAvailable) this.offerOnlineSubtitles();
    this.offsetOverlay = new SubtitleOffsetOverlay(query('#subtitle-offset', container), this);
    this.osd = new PlayerOsd(container, {
      onChange: (listener) => {
        this.onChange(listener);
        onFactsChange(listener);
      },
      getSnapshot: () => osdSnapshot(this),
      canAutoReveal: () => this.canAutoRevealOsd() && !this.episodePanel.visible,
      canSeek: () => this.seeking.canSeek(),
      onSeekFraction: (fraction) => this.seeking.seekToFraction(fraction),
      onPauseToggle: () => this.seeking.pauseToggle(),
      onGoLive: () => this.seeking.goToLive(),
      onResync: () => this.seeking.resyncAV(),
      onPlayNext: () => this.onDemand.playNextItem(),
      onCancelNext: () => this.onDemand.cancelNextItem(),
      onButton: (id) => pressOsdButton(this, id),
      onVolumeStep: (direction) => this.media.stepVolume(direction),
      onVolumeLevel: (level) => this.media.setVolume(level),
      onMuteToggle: () => this.media.toggleMute(),
    });
    this.layout.keepSubtitlesAbove(query('#player-osd', container));
    this.episodePanel = new EpisodePanel(container, {
      onPlay: (episode) => this.onDemand.playFromEpisodeList(episode),
      onClose: () => this.onDemand.closeEpisodePanel(),
    });
  }

  /** Adopts the page's media element, once at start-up. */
  init(video: HTMLVideoElement): void {
    this.media.init(video);
    for (const name of ['visibilitychange', 'webkitvisibilitychange']) {
      document.addEventListener(name, ({ type }) => {
        log.debug('visibilitychange →', document.visibilityState);
        log.debug(document.hidden ? 'suspend trigger:' : 'resume trigger:', type);
        if (document.hidden) this.suspend();
        else this.resume();
      });
    }
  }

  // Starting and ending

  /** An absent scope keeps the one in force; null clears it. A catch-up always plays full screen. */
  play(
    index: number,
    catchup?: CatchupInfo,
    scope?: LiveScope | null,
    presentation?: ShownPresentation,
  ): void {
    this.live.play(index, catchup, scope, presentation);
  }

  playVod(item: VodPlayback): void {
    this.onDemand.playVod(item);
  }

  /** Ends whatever plays. The channel stays known, so that a guide can open at it. */
  stop(): void {
    this.beginPlayback();
    this.media.stop();
    platform.setPlaying(false);
    this.hideView();
    this.state.presentation = 'idle';
    this.state.vod = null;
    this.noteChange();
  }

  /** The sleep timer's action. */
  stopForSleep(): void {
    const { presentation, vod } = this.state;
    if (vod) {
      this.onDemand.exitVod();
    } else if (presentation !== 'idle') {
      if (presentation === 'full') this.handlers.onBack();
      this.stop();
    }
  }

  /** The window was hidden. */
  suspend(): void {
    this.live.suspend();
  }

  resume(): void {
    this.live.resume();
  }

  // The picture's place

  enterFullscreen(): void {
    this.live.enterFullscreen();
  }

  /** Lays the picture out; called after every drawing that moves the preview slot. */
  applyPresentation(): void {
    this.layout.applyPresentation();
  }

  isMini(): boolean {
    return this.state.presentation === 'mini';
  }

  /** Nothing plays, and nothing is to play. */
  isIdle(): boolean {
    return this.state.presentation === 'idle';
  }

  /** True for an archive programme too. */
  isFullscreenLive(): boolean {
    const { presentation, currentChannel, vod } = this.state;
    return presentation === 'full' && currentChannel !== null && !vod;
  }

  // What plays

  isVod(): boolean {
    return this.state.vod !== null;
  }

  setLiveScope(scope: LiveScope | null): void {
    this.state.currentScope = scope;
  }

  /** Finds the playing channel again after the channel list changed. */
  syncCurrentIndex(): void {
    this.live.syncCurrentIndex();
  }

  /** -1 for none, also when the playing channel left the list. Kept by `stop`. */
  getCurrentIndex(): number {
    return this.state.currentIndex;
  }

  getCurrentChannel(): Channel | null {
    return this.state.currentChannel;
  }

  /** Stands in the picture's place while there is none; '' otherwise. */
  getMessage(): string {
    return this.state.playback.message;
  }

  /** In ms since the epoch; null unless an archive programme plays. */
  getCurrentCatchupStart(): number | null {
    const { catchupInfo } = this.state;
    return catchupInfo && catchupInfo.start * 1000;
  }

  // Keys, and what lies over the picture

  handleAction(action: KeyAction, detail?: KeyDetail): void {
    handleAction(this, action, detail);
  }

  get isEpisodePromptVisible(): boolean {
    return this.onDemand.episodePrompt.visible;
  }

  /** The on-screen display is up and the position can move. */
  canSeek(): boolean {
    return this.seeking.canSeek();
  }

  osdButtonsFocused(): boolean {
    return this.osd.buttonsFocused();
  }

  showOSD(): void {
    this.osd.show();
  }

  hideOSD(): void {
    this.osd.hide();
  }

  closeSubtitleSearch(): void {
    this.tracks.closeSubtitleSearch();
  }

  get subtitleOffsetOpen(): boolean {
    return this.offsetOverlay.visible;
  }

  handleSubtitleOffsetAction(action: KeyAction): void {
    this.offsetOverlay.handleAction(action);
  }

  closeSubtitleOffset(): void {
    this.offsetOverlay.close();
  }

  // For the parts

  noteChange(): void {
    this.changes.tell();
  }

  /** A notice that goes when something else is played. */
  tell(notice: string): void {
    this.notice = notice;
    showToast(notice);
  }

  /** Nothing else covers the player. */
  canAutoRevealOsd(): boolean {
    return this.handlers.canAutoRevealOsd?.() ?? true;
  }

  playbackLabel(loadToken = this.pipeline.currentLoadToken()): string {
    return `session=${this.state.playback.generation} load=${loadToken}`;
  }

  /** One line for the viewer. The preview has no room for the player's display: the live list shows it there. */
  say(text: string): void {
    this.state.playback.message = text;
    if (!this.isMini()) this.osd.updateMessage(text);
    this.noteChange();
  }

  /** There is a picture again. */
  clearMessage(): void {
    if (!this.state.playback.message) return;
    this.state.playback.message = '';
    this.noteChange();
  }

  showView(): void {
    this.osd.show();
    this.container.classList.remove('hidden');
  }

  hideView(): void {
    this.hideOSD();
    this.container.classList.add('hidden');
  }

  /** Run on every move of the position. */
  refreshProgress(): void {
    if (!this.state.videoEl) return;
    this.progress.checkpoint();
    this.onDemand.watchForEnd();
    this.osd.refreshProgress();
  }

  /** Saves and ends the playback before; the answer is the new one's record. */
  beginPlayback(): Playback {
    hideToast(this.notice); // it was about what played before
    this.stallWatchdog.stop();
    this.progress.saveVodResume();
    this.progress.saveCatchupProgress();
    this.onDemand.reset();
    this.live.forgetSuspension();
    this.recovery.notePlayback();
    this.seeking.reset();
    this.offsetOverlay.close();
    this.closeSubtitleSearch();
    this.osd.clearFailedIcons();
    return startPlaybackGeneration(this.state);
  }

  private offerOnlineSubtitles(): void {
    const results = new SubtitleSearchOverlay(query('#subtitle-search', this.container), {
      onOpen: () => this.hideOSD(), // the lines go back to their place
      onPick: (result) => void search.apply(result),
      onSearch: (text) => void search.showResults(text),
    });
    const search = new FilmSubtitleSearch(this.tracks, results, subtitleSearch, {
      onMessage: (text) => this.tell(text),
    });
    this.tracks.online = search;
  }
}

function stallProbe({ videoEl, playback, vod }: PlayerState): StallProbe {
  if (!videoEl) {
    return { currentTime: 0, readyState: 0, networkState: 0, paused: true, seeking: false, starting: false };
  }
  const { currentTime, readyState, networkState, paused, seeking } = videoEl;
  return {
    currentTime,
    readyState,
    networkState,
    paused,
    seeking: seeking && !vod, // a film asks its server for another part, which may never come
    starting: playback.startupPending || playback.failure !== 'none',
  };
}
