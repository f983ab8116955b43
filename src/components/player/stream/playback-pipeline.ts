/** Makes the one media element play a stream, through itself or through a playback engine. */

import type { ManifestTracks } from './manifest-tracks';
import type { EngineStreamInfo, PlaybackEngine } from './playback-engine';
import type { TrackOption } from './track-options';

/** A channel's stream properties, by lower-case name. */
export type StreamProperties = Readonly<Record<string, string>>;

export interface PipelineCallbacks {
  /** Names a load in log lines. */
  playbackLabel(loadToken: number): string;
  /** The element's position and states for log lines. */
  mediaState(element: HTMLVideoElement): string;
  isCatchup(): boolean;
  /** The load can't go on. */
  onError(): void;
  onAudioTracksUpdated(): void;
  onSubtitleTracksUpdated(): void;
  /** The loader has read a manifest itself (televisions only). */
  onManifest(tracks: ManifestTracks): void;
  /**
   * An engine never let go of the element: put a fresh one in its place, marked as the playing one,
   * and hand it over with `setVideoElement`. The loader then tries the stream once more.
   */
  replaceElement(): void;
}

export interface LoadOptions {
  /** A film or an episode: the element plays the file itself, without a look at its type. */
  direct?: boolean;
}

export class PlaybackPipeline {
  private videoEl: HTMLVideoElement | null = null;
  private engine: PlaybackEngine | null = null;
  private loadToken = 0;
  private activeDrm = '';

  constructor(private readonly callbacks: PipelineCallbacks) {}

  setVideoElement(element: HTMLVideoElement | null): void {
    this.videoEl = element;
  }

  /** Starts a new playback; the outcome shows in the element's events and in the callbacks. */
  load(_url: string, _extras: StreamProperties | null, _options: LoadOptions = {}): void {
    if (this.videoEl) this.loadToken++;
  }

  /** Ends what plays; late results of earlier loads are dropped. */
  destroy(): void {
    this.loadToken++;
  }

  currentLoadToken(): number {
    return this.loadToken;
  }

  /** The log label of the element's last load. */
  videoLabel(_element: HTMLVideoElement): string {
    return this.callbacks.playbackLabel(this.loadToken);
  }

  /** True while an HLS or DASH engine holds the track lists. */
  isMseActive(): boolean {
    return this.engine !== null;
  }

  /** True while the MPEG-TS engine plays: the element then reports positions that are long gone. */
  isMpegtsActive(): boolean {
    return false;
  }

  mseAudioOptions(): TrackOption[] {
    return this.engine?.audioOptions() ?? [];
  }

  mseSubtitleOptions(): TrackOption[] {
    return this.engine?.subtitleOptions() ?? [];
  }

  setMseAudioTrack(index: number): boolean {
    return this.engine?.setAudioTrack(index) ?? false;
  }

  setMseSubtitleTrack(index: number): boolean {
    return this.engine?.setSubtitleTrack(index) ?? false;
  }

  streamInfo(): EngineStreamInfo | null {
    return this.engine?.streamInfo() ?? null;
  }

  /** "Widevine", "ClearKey", "PlayReady", or empty. */
  drmLabel(): string {
    return this.activeDrm;
  }
}
