/** The audio and subtitle choices of what plays: one list of each, the default choice, and the viewer's own. */

import type { ManifestTracks, TrackOption } from '../../components/player/stream/track-options';
import type { VodPlayback } from '../catalog/vod-playback';
import type { Channel } from '../playlist/channel';

/** What the stream loader answers about the tracks of the engine in use. */
export interface EngineTracks {
  isMseActive(): boolean;
  mseAudioOptions(): TrackOption[];
  setMseAudioTrack(index: number): boolean;
  mseSubtitleOptions(): TrackOption[];
  setMseSubtitleTrack(index: number): boolean;
}

export interface TrackSources {
  getVideoElement(): HTMLVideoElement | null;
  getChannel(): Channel | null;
  getVod(): VodPlayback | null;
}

/** One row of the audio or subtitle menu. */
export interface TrackMenuEntry {
  /** Subtitles: the stream's tracks from 0, -1 off. The menu draws its own row for "off". */
  index: number;
  label: string;
  lang: string;
  active: boolean;
  /** False for a track that the stream names but can't play. */
  available: boolean;
  /** A result of the online search. */
  online?: boolean;
  /** Shows more results of its language. */
  more?: boolean;
}

export type SubtitleSize = 'small' | 'medium' | 'large' | 'xlarge' | 'xxlarge';
export type SubtitleStyle = 'default' | 'black' | 'yellow';

export class TrackController {
  constructor(
    readonly pipeline: EngineTracks,
    readonly sources: TrackSources,
  ) {}

  resetForLoad(): void {}
  applyManifest(_manifest: ManifestTracks): void {}
  attachVod(_item: VodPlayback): void {}
  suspend(): void {}
  stop(): void {}

  applyNativeAudioSelection(): void {}
  applyHlsAudioSelection(): void {}
  applyNativeSubtitleSelection(): void {}
  applyHlsSubtitleSelection(): void {}
  reapplyNativeSubtitleCompositor(): void {}

  getAudioTracks(): TrackMenuEntry[] {
    return [];
  }
  selectAudioTrack(_index: number): void {}
  getSubtitleTracks(): TrackMenuEntry[] {
    return [];
  }
  /** True when the menu stays open because the choice only listed more results. */
  selectSubtitleTrack(_index: number): boolean {
    return false;
  }
  /** True when the search found subtitles that the list didn't hold. */
  async loadOnlineChoices(): Promise<boolean> {
    return false;
  }

  /** True while the online search results show and take the keys. */
  handleAction(_action: string): boolean {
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
  handleSubtitleOffsetAction(_action: string): void {}
  closeSubtitleOffset(): void {}

  subtitleAppearanceState(): { size: SubtitleSize; style: SubtitleStyle } {
    return { size: 'medium', style: 'default' };
  }
  cycleSubtitleSize(): void {}
  cycleSubtitleStyle(): void {}
}
