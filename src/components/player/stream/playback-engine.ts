/** The common face of the playback engines, and what the stream loader lends them for one load. */

import type { TrackOption } from '../../../services/tracks/track-options';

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

/** The adapter over the HLS or the DASH engine. */
export interface PlaybackEngine {
  audioOptions(): TrackOption[];
  /** True when the engine took the choice. */
  setAudioTrack(index: number): boolean;
  subtitleOptions(): TrackOption[];
  /** -1 switches subtitles off. */
  setSubtitleTrack(index: number): boolean;
  streamInfo(): EngineStreamInfo | null;
  /** The oldest position of a live stream that the provider still has; null when unknown. */
  liveStart?(): number | null;
  /** Seconds that a live stream is played behind its newest data; null when unknown. */
  liveDelay?(): number | null;
  /** Nothing, or a promise that settles once the engine has let go of the media element. */
  destroy(): void | Promise<void>;
}

/** One load, as the engine that plays it sees it. Nothing here acts once a newer load has begun. */
export interface EngineLoad {
  readonly url: string;
  readonly element: HTMLVideoElement;
  /** Names the load in log lines. */
  readonly label: string;
  isCurrent(): boolean;
  /** The element's position and states for log lines. */
  mediaState(): string;
  /** Starts the element; a refusal is only logged, with the path that it came by. */
  start(path: string): void;
  /** Gives up on the engine: the element tries the address itself. */
  playDirectly(): void;
  /** The load can't go on; `status` is what the server answered where it refused a part of the stream. */
  fail(status?: number): void;
  /** The picture plays, but the browser can't decode its sound. */
  soundMissing(): void;
  audioTracksUpdated(): void;
  subtitleTracksUpdated(): void;
}
