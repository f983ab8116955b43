/** The one player: live channels, archive programmes, films and episodes on the page's one media element. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import type { CatchupInfo } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import type { SubtitleSize, SubtitleStyle, TrackMenuEntry } from '../../services/subtitles/track-controller';
import type { KeyAction, KeyDetail } from '../toolkit/key-input';
import type { LiveScope, OsdActions, Presentation } from './player-types';

export class PlayerController {
  constructor(
    readonly container: HTMLElement,
    readonly onBack: () => void,
    readonly onTvPlaybackChanged: (index: number, catchupStartMs: number | null) => void = () => {},
    readonly canAutoRevealOsd: () => boolean = () => true,
    readonly onChannelHealthChanged: () => void = () => {},
    readonly osdActions: OsdActions = {},
  ) {}

  /** Adopts the page's media element, once at start-up. */
  init(_video: HTMLVideoElement): void {}

  /** An absent scope keeps the one in force; null clears it. A catch-up always plays full screen. */
  play(
    _index: number,
    _catchup?: CatchupInfo,
    _scope?: LiveScope | null,
    _presentation: Exclude<Presentation, 'idle'> = 'full',
  ): void {}
  playVod(_item: VodPlayback): void {}
  stop(): void {}
  /** The sleep timer's action. */
  stopForSleep(): void {}
  suspend(): void {}
  resume(): void {}

  enterFullscreen(): void {}
  /** Lays the picture out; called after every drawing that moves the preview slot. */
  applyPresentation(): void {}
  setLiveScope(_scope: LiveScope | null): void {}
  /** Finds the playing channel again after the channel list changed. */
  syncCurrentIndex(): void {}

  isMini(): boolean {
    return false;
  }
  /** True for an archive programme too. */
  isFullscreenLive(): boolean {
    return false;
  }
  isVod(): boolean {
    return false;
  }
  /** -1 for none, also when the playing channel left the list. Kept by `stop`. */
  getCurrentIndex(): number {
    return -1;
  }
  getCurrentChannel(): Channel | null {
    return null;
  }
  /** In ms since the epoch; null unless an archive programme plays. */
  getCurrentCatchupStart(): number | null {
    return null;
  }

  handleAction(_action: KeyAction, _detail?: KeyDetail): void {}
  get isEpisodePromptVisible(): boolean {
    return false;
  }
  /** The on-screen display is up and the position can move. */
  canSeek(): boolean {
    return false;
  }
  osdButtonsFocused(): boolean {
    return false;
  }
  showOSD(): void {}
  hideOSD(): void {}

  getVolume(): number {
    return 1;
  }
  setVolume(_level: number): void {}
  isMuted(): boolean {
    return false;
  }
  toggleMute(): void {}
  aspectModeLabel(): string {
    return '';
  }
  cycleAspectMode(): void {}

  getAudioTracks(): TrackMenuEntry[] {
    return [];
  }
  selectAudioTrack(_index: number): void {}
  getSubtitleTracks(): TrackMenuEntry[] {
    return [];
  }
  /** True when the menu stays open. */
  selectSubtitleTrack(_index: number): boolean {
    return false;
  }
  async loadOnlineSubtitleChoices(): Promise<boolean> {
    return false;
  }
  closeSubtitleSearch(): void {}
  subtitleOffsetState(): { available: boolean; label: string } {
    return { available: false, label: '' };
  }
  setSubtitleOffset(_seconds: number): void {}
  openSubtitleOffset(): void {}
  get subtitleOffsetOpen(): boolean {
    return false;
  }
  handleSubtitleOffsetAction(_action: KeyAction): void {}
  closeSubtitleOffset(): void {}
  subtitleAppearanceState(): { size: SubtitleSize; style: SubtitleStyle } {
    return { size: 'medium', style: 'default' };
  }
  cycleSubtitleSize(): void {}
  cycleSubtitleStyle(): void {}
}
