/** The common face of the HLS and the DASH engine. */

import type { TrackOption } from './track-options';

export interface EngineStreamInfo {
  /** Codec strings as the manifest gives them; empty when unknown, like the other texts. */
  videoCodec: string;
  audioCodec: string;
  videoRange: string;
  /** 0 when unknown. */
  frameRate: number;
  audioChannels: string;
  /** Told by the DASH engine only. */
  audioAtmos?: boolean;
}

export interface PlaybackEngine {
  audioOptions(): TrackOption[];
  /** True when the engine took the choice. */
  setAudioTrack(index: number): boolean;
  subtitleOptions(): TrackOption[];
  /** -1 switches subtitles off. */
  setSubtitleTrack(index: number): boolean;
  streamInfo(): EngineStreamInfo | null;
  /** Nothing, or a promise that settles once the engine has let go of the media element. */
  destroy(): void | Promise<void>;
}
