/** The records that pass between the player, its overlays and the application. Times in seconds where not said. */

import type { CatchupInfo, Programme } from '../../services/guide/guide-types';
import type { Channel } from '../../services/playlist/channel';
import type { DvrState } from './dvr-window';

/** Where the picture is drawn: nowhere, in the live list's preview, or on the whole screen. */
export type Presentation = 'idle' | 'mini' | 'full';

/** The picture format of live channels. */
export type AspectMode = 'auto' | '16:9' | '4:3' | 'crop';

/** What the player asks of the application. A hook that is missing is skipped. */
export interface OsdActions {
  onOpenAudio?(): void;
  onOpenSubtitles?(): void;
  onOpenChannels?(): void;
  onOpenGuide?(): void;
  onToggleFavorite?(): void;
  isFavorite?(channel: Channel): boolean;
  onOpenVersions?(channelIndex: number): void;
  /** How many versions the channel's station has; 0 when unknown. */
  liveVersionCount?(channelIndex: number): number;
  /** The station's name, or empty. */
  liveDisplayName?(channelIndex: number): string;
  /** The station's versions in their order; the given one may be among them. */
  liveVersionIndexes?(channelIndex: number): number[];
}

export type OsdButtonId =
  | 'channels'
  | 'versions'
  | 'episodes'
  | 'subtitles'
  | 'audio'
  | 'picture'
  | 'volume'
  | 'sleep'
  | 'restart'
  | 'guide'
  | 'favorite';

export interface OsdButton {
  id: OsdButtonId;
  label: string;
  /** Shown beside the label. */
  value?: string;
  /** The volume, 0 to 1. */
  level?: number;
  muted?: boolean;
  /** Drawn as switched on. */
  active?: boolean;
}

/** What is known about the stream; a text is empty while its fact isn't known. */
export interface StreamInfo {
  /** "1280 x 720" */
  dimensions: string;
  resolution: { label: string; tier: string } | null;
  /** "HDR", "HLG" or empty. */
  hdr: string;
  drm: string;
  fps: string;
  videoCodec: string;
  audioCodec: string;
  audio: string;
  subtitle: string;
}

/** Everything the on-screen display draws, taken anew for each drawing. */
export interface OsdSnapshot {
  /** Duration is NaN until it is known and infinite for live streams. */
  playback: { position: number; duration: number; paused: boolean } | null;
  /** Null while a film or an episode plays. */
  channel: Channel | null;
  channelName: string;
  /** From 1; 0 when nothing was tuned yet. */
  channelNumber: number;
  catchup: CatchupInfo | null;
  /** Not null exactly while a film or an episode plays or is about to. */
  vodTitle: string | null;
  vodVersion: string;
  /** Seconds until the next film starts by itself; 0 without a countdown. */
  upNextSeconds: number;
  dvr: DvrState | null;
  nowPlaying: Programme | null;
  upcoming: Programme | null;
  streamInfo: StreamInfo | null;
  scrubPreview: { url: string; seconds: number } | null;
  buttons: OsdButton[];
  /** What the handle at the screen's left edge opens. */
  edgePanel: 'channels' | null;
}

/** Why a provider refused a stream: it is gone, the server has a problem, or it said no. */
export interface RefusalInfo {
  kind: 'missing' | 'server' | 'refused';
  status: number;
}
