/** The one player: live channels, archive programmes, films and episodes on the page's one media element. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { CatchupInfo } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import type { Channel } from '../../services/playlist/channel';
import type { LiveScope } from '../../services/stations/channel-selection';
import type { SubtitleSize, SubtitleStyle } from '../../services/storage/settings/player-settings';
import type { TrackMenuEntry } from '../../services/subtitles/track-controller';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { ShownPresentation } from './live-playback';
import { handleAction, type PlayerKeysContext } from './player-keys';
import { assemblePlayer, type PlayerHandlers, type PlayerParts, type StreamLoader } from './player-parts';
import { type PipelineCallbacks, PlaybackPipeline } from './stream/playback-pipeline';

const log = createLogger('Player');

export class PlayerController {
  private readonly parts: PlayerParts;
  private readonly keys: PlayerKeysContext;

  constructor(
    container: HTMLElement,
    private readonly handlers: PlayerHandlers,
    createPipeline = (callbacks: PipelineCallbacks): StreamLoader => new PlaybackPipeline(callbacks),
  ) {
    this.parts = assemblePlayer(container, handlers, createPipeline);
    this.keys = { ...this.parts, onBack: handlers.onBack };
  }

  /** Tells when something else plays or it stands elsewhere, is paused or goes on, or has other tracks. */
  get onChange(): PlayerParts['onChange'] {
    return this.parts.onChange;
  }

  /** Adopts the page's media element, once at start-up. */
  init(video: HTMLVideoElement): void {
    this.parts.media.init(video);
    for (const name of ['visibilitychange', 'webkitvisibilitychange']) {
      document.addEventListener(name, ({ type }) => {
        log.debug('visibilitychange →', document.visibilityState);
        log.debug(document.hidden ? 'suspend trigger:' : 'resume trigger:', type);
        if (document.hidden) this.suspend();
        else this.resume();
      });
    }
  }

  /** An absent scope keeps the one in force; null clears it. A catch-up always plays full screen. */
  play(
    index: number,
    catchup?: CatchupInfo,
    scope?: LiveScope | null,
    presentation?: ShownPresentation,
  ): void {
    this.parts.live.play(index, catchup, scope, presentation);
  }

  playVod(item: VodPlayback): void {
    this.parts.onDemand.playVod(item);
  }

  /** Ends whatever plays. The channel stays known, so that a guide can open at it. */
  stop(): void {
    this.parts.stop();
  }

  /** The sleep timer's action. */
  stopForSleep(): void {
    const { presentation, vod } = this.parts.state;
    if (vod) {
      this.parts.onDemand.exitVod();
    } else if (presentation !== 'idle') {
      if (presentation === 'full') this.handlers.onBack();
      this.stop();
    }
  }

  /** The window was hidden. */
  suspend(): void {
    this.parts.live.suspend();
  }

  resume(): void {
    this.parts.live.resume();
  }

  enterFullscreen(): void {
    this.parts.live.enterFullscreen();
  }

  /** Lays the picture out; called after every drawing that moves the preview slot. */
  applyPresentation(): void {
    this.parts.layout.applyPresentation();
  }

  setLiveScope(scope: LiveScope | null): void {
    this.parts.state.currentScope = scope;
  }

  /** Finds the playing channel again after the channel list changed. */
  syncCurrentIndex(): void {
    this.parts.live.syncCurrentIndex();
  }

  isMini(): boolean {
    return this.parts.state.presentation === 'mini';
  }

  /** True for an archive programme too. */
  isFullscreenLive(): boolean {
    const { presentation, currentChannel, vod } = this.parts.state;
    return presentation === 'full' && currentChannel !== null && !vod;
  }

  isVod(): boolean {
    return this.parts.state.vod !== null;
  }

  /** -1 for none, also when the playing channel left the list. Kept by `stop`. */
  getCurrentIndex(): number {
    return this.parts.state.currentIndex;
  }

  getCurrentChannel(): Channel | null {
    return this.parts.state.currentChannel;
  }

  /** In ms since the epoch; null unless an archive programme plays. */
  getCurrentCatchupStart(): number | null {
    return this.parts.live.getCurrentCatchupStart();
  }

  handleAction(action: KeyAction, detail?: KeyDetail): void {
    handleAction(this.keys, action, detail);
  }

  get isEpisodePromptVisible(): boolean {
    return this.parts.onDemand.episodePrompt.visible;
  }

  /** The on-screen display is up and the position can move. */
  canSeek(): boolean {
    return this.parts.seeking.canSeek();
  }

  osdButtonsFocused(): boolean {
    return this.parts.osd.buttonsFocused();
  }

  showOSD(): void {
    this.parts.osd.show();
  }

  hideOSD(): void {
    this.parts.osd.hide();
    this.parts.seeking.stopDvrPauseTick();
  }

  getVolume(): number {
    return this.parts.media.getVolume();
  }

  setVolume(level: number): void {
    this.parts.media.setVolume(level);
  }

  isMuted(): boolean {
    return this.parts.state.videoEl?.muted ?? false;
  }

  toggleMute(): void {
    this.parts.media.toggleMute();
  }

  aspectModeLabel(): string {
    return this.parts.pictureFormat.aspectModeLabel();
  }

  cycleAspectMode(): void {
    this.parts.pictureFormat.cycleAspectMode();
  }

  getAudioTracks(): TrackMenuEntry[] {
    return this.parts.tracks.getAudioTracks();
  }

  selectAudioTrack(index: number): void {
    this.parts.tracks.selectAudioTrack(index);
  }

  getSubtitleTracks(): TrackMenuEntry[] {
    return this.parts.tracks.getSubtitleTracks();
  }

  /** True when the menu stays open. */
  selectSubtitleTrack(index: number): boolean {
    return this.parts.tracks.selectSubtitleTrack(index);
  }

  /** True when the subtitle list has changed. */
  loadOnlineSubtitleChoices(): Promise<boolean> {
    return this.parts.tracks.loadOnlineChoices();
  }

  closeSubtitleSearch(): void {
    this.parts.tracks.closeSubtitleSearch();
  }

  subtitleOffsetState(): { available: boolean; label: string } {
    return this.parts.tracks.subtitleOffsetState();
  }

  setSubtitleOffset(seconds: number): void {
    this.parts.tracks.setSubtitleOffset(seconds);
  }

  openSubtitleOffset(): void {
    this.parts.tracks.openSubtitleOffset();
  }

  get subtitleOffsetOpen(): boolean {
    return this.parts.tracks.subtitleOffsetOpen;
  }

  handleSubtitleOffsetAction(action: KeyAction): void {
    this.parts.tracks.handleSubtitleOffsetAction(action);
  }

  closeSubtitleOffset(): void {
    this.parts.tracks.closeSubtitleOffset();
  }

  subtitleAppearanceState(): { size: SubtitleSize; style: SubtitleStyle } {
    return this.parts.tracks.subtitleAppearanceState();
  }

  cycleSubtitleSize(): void {
    this.parts.tracks.cycleSubtitleSize();
  }

  cycleSubtitleStyle(): void {
    this.parts.tracks.cycleSubtitleStyle();
  }
}
