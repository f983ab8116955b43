/** The one media element and what is loaded into it. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import { StorageService } from '../../services/storage/storage-service';
import type { TrackController } from '../../services/subtitles/track-controller';
import { dropSource, releaseStream } from './media-state';
import type { BufferingIndicator } from './osd/buffering-indicator';
import type { PlayerState } from './player-state';
import type { PictureFormat, PictureLayout } from './presentation';
import type { LoadOptions, PlaybackPipeline, StreamProperties } from './stream/playback-pipeline';
import type { StartupWatchdog } from './watchdogs';

const VOLUME_STEP = 0.05;

export interface PlayerMediaContext {
  readonly state: PlayerState;
  readonly pipeline: Pick<PlaybackPipeline, 'setVideoElement' | 'load' | 'destroy'>;
  readonly tracks: Pick<TrackController, 'resetForLoad' | 'attachVod' | 'stop'>;
  readonly buffering: BufferingIndicator;
  readonly startupWatchdog: Pick<StartupWatchdog, 'stop'>;
  readonly layout: PictureLayout;
  readonly pictureFormat: PictureFormat;
  bindVideoEvents(video: HTMLVideoElement, signal: AbortSignal): void;
  redrawOsd(): void;
}

export class PlayerMedia {
  /** Ends the listening to the present element. */
  private listening = new AbortController();

  constructor(private readonly context: PlayerMediaContext) {}

  init(video: HTMLVideoElement): void {
    video.volume = StorageService.getPlayerVolume();
    this.adopt(video);
    this.context.buffering.attachAfter(video);
  }

  /** Puts a fresh element in the old one's place, which lets go of its stream. It is drawn nowhere yet. */
  recreateVideoEl(): void {
    const { videoEl: old } = this.context.state;
    if (!old) return;
    this.listening.abort(); // what the old one still reports is no news of what plays next
    dropSource(old);
    old.load();
    const video = document.createElement('video');
    video.id = old.id;
    video.volume = old.volume;
    old.replaceWith(video);
    this.adopt(video);
  }

  /** A fresh element that goes on where the old one was drawn. */
  renewElement(): void {
    this.recreateVideoEl();
    this.context.layout.activate();
  }

  loadStream(url: string, extras: StreamProperties | null, options: LoadOptions = {}): void {
    const { state, pipeline, tracks, buffering, startupWatchdog, pictureFormat } = this.context;
    tracks.resetForLoad();
    state.playback.url = url;
    state.playback.manifestVariants = [];
    state.playback.startupPending = true;
    startupWatchdog.stop(); // the element's next loadstart starts it again
    buffering.arm();
    pictureFormat.applyAspectMode();
    this.endDirectPlayback();
    if (state.videoEl) state.videoEl.autoplay = !options.paused;
    pipeline.load(url, extras, options);
  }

  loadVod(item: VodPlayback, paused = false): void {
    this.loadStream(item.url, null, { direct: true, paused });
    this.context.tracks.attachVod(item);
  }

  /** Ends the stream; the element stays, drawn nowhere. */
  stop(): void {
    const { state, pipeline, tracks, buffering, startupWatchdog, layout } = this.context;
    startupWatchdog.stop();
    buffering.clear();
    tracks.stop();
    pipeline.destroy();
    const { videoEl } = state;
    if (!videoEl) return;
    dropSource(videoEl);
    layout.deactivate();
    setTimeout(() => releaseStream(videoEl));
  }

  getVolume(): number {
    return this.context.state.videoEl?.volume ?? 1;
  }

  stepVolume(direction: 1 | -1): void {
    this.setVolume(this.getVolume() + direction * VOLUME_STEP);
  }

  setVolume(level: number): void {
    const { videoEl } = this.context.state;
    if (!Number.isFinite(level)) return;
    const volume = Math.min(1, Math.max(0, level));
    if (videoEl) videoEl.volume = volume;
    StorageService.setPlayerVolume(volume);
    this.context.redrawOsd();
  }

  toggleMute(): void {
    const { videoEl } = this.context.state;
    if (videoEl) videoEl.muted = !videoEl.muted;
    this.context.redrawOsd();
  }

  /** A file that the element plays itself would play on, and keep its connection, until the next one is found. */
  private endDirectPlayback(): void {
    const { videoEl } = this.context.state;
    if (!videoEl?.hasAttribute('src') || videoEl.src.startsWith('blob:')) return;
    dropSource(videoEl);
    videoEl.load();
  }

  private adopt(video: HTMLVideoElement): void {
    const { state, pipeline, pictureFormat } = this.context;
    state.videoEl = video;
    this.listening = new AbortController();
    this.context.bindVideoEvents(video, this.listening.signal);
    pictureFormat.applyAspectMode();
    pipeline.setVideoElement(video);
  }
}
