/** The one media element and what is loaded into it. */

import type { VodPlayback } from '../../services/catalog/vod-playback';
import { clamp } from '../../services/clamp';
import type { StreamProperties } from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';
import { bindVideoEvents } from './media-events';
import { dropSource, releaseStream } from './media-state';
import type { PlayerController } from './player-controller';
import type { LoadOptions } from './stream/playback-pipeline';

const VOLUME_STEP = 0.05;

export class PlayerMedia {
  /** Ends the listening to the present element. */
  private listening = new AbortController();

  constructor(private readonly player: PlayerController) {}

  init(video: HTMLVideoElement): void {
    video.volume = StorageService.getPlayerVolume();
    this.adopt(video);
    this.player.buffering.attachAfter(video);
  }

  /** Puts a fresh element in the old one's place, which lets go of its stream. It is drawn nowhere yet. */
  recreateVideoEl(): void {
    const { videoEl: old } = this.player.state;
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
    this.player.layout.activate();
  }

  loadStream(url: string, extras: StreamProperties | null, options: LoadOptions = {}): void {
    const { state, pipeline, tracks, buffering, startupWatchdog, pictureFormat } = this.player;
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

  loadVod(item: VodPlayback, options: LoadOptions = {}): void {
    this.loadStream(item.url, null, { ...options, direct: true });
    this.player.tracks.attachVod(item);
  }

  /** Ends the stream; the element stays, drawn nowhere. */
  stop(): void {
    const { state, pipeline, tracks, buffering, startupWatchdog, layout } = this.player;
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
    return this.player.state.videoEl?.volume ?? 1;
  }

  stepVolume(direction: 1 | -1): void {
    this.setVolume(this.getVolume() + direction * VOLUME_STEP);
  }

  setVolume(level: number): void {
    const { videoEl } = this.player.state;
    if (!Number.isFinite(level)) return;
    const volume = clamp(level, 0, 1);
    if (videoEl) videoEl.volume = volume;
    StorageService.setPlayerVolume(volume);
    this.player.noteChange();
  }

  toggleMute(): void {
    const { videoEl } = this.player.state;
    if (videoEl) videoEl.muted = !videoEl.muted;
    this.player.noteChange();
  }

  /** A file that the element plays itself would play on, and keep its connection, until the next one is found. */
  private endDirectPlayback(): void {
    const { videoEl } = this.player.state;
    if (!videoEl?.hasAttribute('src') || videoEl.src.startsWith('blob:')) return;
    dropSource(videoEl);
    videoEl.load();
  }

  private adopt(video: HTMLVideoElement): void {
    const { state, pipeline, pictureFormat } = this.player;
    state.videoEl = video;
    this.listening = new AbortController();
    bindVideoEvents(this.player, video, this.listening.signal);
    pictureFormat.applyAspectMode();
    pipeline.setVideoElement(video);
  }
}
