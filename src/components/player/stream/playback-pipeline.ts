/** Makes the one media element play a stream, through itself or through a playback engine. */

import { platform } from '../../../platform/platform';
import { createLogger, elapsedSince } from '../../../services/log/logger';
import { splitCredentials } from '../../../services/net/credentials';
import type { StreamProperties } from '../../../services/playlist/channel';
import { redactStreamUrl } from '../../../services/streams/redact-stream-url';
import { nextTurn, wait } from '../../../services/timing/waiting';
import type { ManifestTracks } from '../../../services/tracks/manifest-tracks';
import type { TrackOption } from '../../../services/tracks/track-options';
import { avplayTracksPending } from '../../avplay-video/avplay-video';
import { type DrmLabel, dashEngine, errorCodes, loadDashEngine, loadWithDash } from './dash-engine';
import { drmConfigFromExtras, type EngineDrmConfig, keySystemNameOf, needsEngineDrm } from './drm-config';
import { loadHlsLibrary, loadWithHls } from './hls-engine';
import { loadMpegtsLibrary, loadWithMpegts, type MpegtsPlayer } from './mpegts-engine';
import { NativePlayback } from './native-playback';
import type { EngineLoad, EngineStreamInfo, PlaybackEngine } from './playback-engine';
import { userAgentHeaders } from './request-headers';
import { detectContentType, type OpenedPlaylist, probeStream, StreamConnection } from './stream-probe';

export interface PipelineCallbacks {
  /** Names a load in log lines. */
  playbackLabel(loadToken: number): string;
  /** The element's position and states for log lines. */
  mediaState(element: HTMLVideoElement): string;
  isCatchup(): boolean;
  /** The load can't go on; `status` is what the server answered where it refused a part of the stream. */
  onError(status?: number): void;
  /** The picture plays, but the browser can't decode its sound. */
  onSoundMissing(): void;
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
  /** Opens the stream and waits for the viewer to start it. */
  paused?: boolean;
  /** The same file failed a moment ago: it gets a connection of its own. */
  again?: boolean;
}

/** The end of an engine that the next load has to wait for. */
interface Teardown {
  promise: Promise<void>;
  /** The load that the engine played. */
  label: string;
}

const log = createLogger('Player');

/** The first list of channels is drawn by then. */
const WARM_ENGINES_AFTER_MS = 3000;

/** Browser and provider may take this long to let go of a stream; accounts for one viewer refuse the next till then. */
export const RELEASE_MS = 2000;
export const RELEASE_CHECK_MS = 300;

export class PlaybackPipeline {
  private videoEl: HTMLVideoElement | null = null;
  private engine: { kind: 'HLS' | 'DASH'; adapter: PlaybackEngine } | null = null;
  private mpegtsPlayer: MpegtsPlayer | null = null;
  private connection: StreamConnection | null = null;
  /** When a stream was left that was still coming, on the page's monotonic clock. */
  private leftAt = Number.NEGATIVE_INFINITY;
  private engineTeardown: Teardown | null = null;
  /** A load waits for an engine to come or to go. */
  private msePending = false;
  /** Numbers the loads in log lines. */
  private loadToken = 0;
  private activeDrm: DrmLabel = '';
  /** Aborted when a newer load begins. */
  private superseded = new AbortController();
  private readonly videoLoadLabels = new WeakMap<HTMLVideoElement, string>();
  private readonly native: NativePlayback;

  constructor(private readonly callbacks: PipelineCallbacks) {
    this.native = new NativePlayback({
      onManifest: (tracks) => callbacks.onManifest(tracks),
      playWithDash: (load, drm) => this.playWithDash(load, drm),
      setDrm: (label) => {
        this.activeDrm = label;
      },
    });
    setTimeout(warmEngines, WARM_ENGINES_AFTER_MS);
  }

  setVideoElement(element: HTMLVideoElement | null): void {
    if (element === this.videoEl) return;
    this.engineTeardown = null;
    this.native.release();
    this.videoEl = element;
  }

  /** Starts a new playback; the outcome shows in the element's events and in the callbacks. */
  load(url: string, extras: StreamProperties | null, options: LoadOptions = {}): void {
    const element = this.videoEl;
    if (!element) return;
    this.destroy();
    const load = this.createLoad(url, element, options);
    this.videoLoadLabels.set(element, load.label);
    const play = () => {
      this.msePending = false;
      void this.loadSource(load, extras, options);
    };
    if (this.engineTeardown) {
      this.awaitTeardown(this.engineTeardown, load, play, () => this.load(url, extras, options));
    } else {
      play();
    }
  }

  /** Ends what plays; late results of earlier loads are dropped. */
  destroy(): void {
    this.loadToken++;
    if (this.connection?.isOpen) this.leftAt = performance.now();
    this.superseded.abort();
    this.superseded = new AbortController();
    this.native.release();
    this.destroyEngines();
    this.activeDrm = '';
  }

  currentLoadToken(): number {
    return this.loadToken;
  }

  /** The log label of the element's last load. */
  videoLabel(element: HTMLVideoElement): string {
    return this.videoLoadLabels.get(element) ?? this.callbacks.playbackLabel(this.loadToken);
  }

  /** True while an HLS or DASH engine holds the track lists. */
  isMseActive(): boolean {
    return this.engine !== null || this.msePending;
  }

  /** True while the MPEG-TS engine plays: the element then reports positions that are long gone. */
  isMpegtsActive(): boolean {
    return this.mpegtsPlayer !== null;
  }

  /** The MPEG-TS engine plays a recording, and has all of it. */
  isWholeFile(): boolean {
    return this.mpegtsPlayer !== null && this.connection?.isWhole === true;
  }

  /** True while the host still finds out which tracks a file has. */
  areTracksPending(): boolean {
    return avplayTracksPending(this.videoEl);
  }

  mseAudioOptions(): TrackOption[] {
    return this.engine?.adapter.audioOptions() ?? [];
  }

  mseSubtitleOptions(): TrackOption[] {
    return this.engine?.adapter.subtitleOptions() ?? [];
  }

  setMseAudioTrack(index: number): boolean {
    return this.engine?.adapter.setAudioTrack(index) ?? false;
  }

  setMseSubtitleTrack(index: number): boolean {
    return this.engine?.adapter.setSubtitleTrack(index) ?? false;
  }

  streamInfo(): EngineStreamInfo | null {
    return this.engine?.adapter.streamInfo() ?? null;
  }

  /** The oldest position of a live stream that the provider still has; null when unknown. */
  liveStart(): number | null {
    return this.engine?.adapter.liveStart?.() ?? null;
  }

  /** Seconds that a live stream is played behind its newest data. */
  liveDelay(): number {
    return this.engine?.adapter.liveDelay?.() ?? this.mpegtsPlayer?.live.delay ?? 0;
  }

  /** Seconds by which the newest data of a live stream is older than what is on. */
  liveLag(): number {
    return this.mpegtsPlayer?.live.lag() ?? 0;
  }

  /** "Widevine", "ClearKey", "PlayReady", or empty. */
  drmLabel(): DrmLabel {
    return this.activeDrm;
  }

  /** Two engines on one element would fight over it, so the new load waits until the old one is gone. */
  private awaitTeardown(teardown: Teardown, load: EngineLoad, play: () => void, retry: () => void): void {
    const startedAt = performance.now();
    const fields = () => [load.label, `owner=${teardown.label}`, elapsedSince(startedAt)];
    const isWanted = (): boolean => {
      if (load.isCurrent()) return true;
      const reason = load.element === this.videoEl ? 'superseded' : 'video_replaced';
      log.info(
        'Queued playback cancelled',
        'event=playback.mse.teardown.cancelled',
        ...fields(),
        `reason=${reason}`,
      );
      return false;
    };
    this.msePending = true;
    log.info('Playback waiting for MSE teardown', 'event=playback.mse.teardown.wait', ...fields());
    teardown.promise.then(
      () => {
        if (!isWanted()) return;
        log.info('Playback resuming after MSE teardown', 'event=playback.mse.teardown.resumed', ...fields());
        play();
      },
      (error: unknown) => {
        if (!isWanted()) return;
        this.msePending = false;
        log.warn(
          'Playback blocked by failed MSE teardown',
          'event=playback.mse.teardown.blocked',
          ...fields(),
          error,
        );
        // The engine still holds this element, but it can't hold another one.
        this.callbacks.replaceElement();
        if (this.videoEl && this.videoEl !== load.element) retry();
        else load.fail();
      },
    );
  }

  private async loadSource(
    load: EngineLoad,
    extras: StreamProperties | null,
    { direct = false }: LoadOptions,
  ): Promise<void> {
    if (platform.media.nativeHlsAndTs) {
      await this.native.load(load, extras, direct, this.superseded.signal);
      return;
    }
    if (direct) {
      log.info('Selected direct playback', 'event=playback.path.direct', load.label, 'reason=direct');
      // The element can't bring an account; the desktop window lends it the one that the page has used.
      if (splitCredentials(load.url).authorization !== null) {
        await detectContentType(load.url, this.superseded.signal);
      }
      if (load.isCurrent()) load.playDirectly();
      return;
    }
    // In this turn the old stream's connection closes, for accounts that allow only one.
    await nextTurn();
    if (!load.isCurrent()) return;
    warmEngines(); // while the server answers
    const headers = userAgentHeaders(extras);
    const { connection, probe } = await this.openStream(load, headers);
    if (!load.isCurrent()) return;
    const { outcome, path, type, playlist } = probe;
    log.info(
      'loadStream',
      load.label,
      redactStreamUrl(load.url),
      `| content-type: ${type || '(none)'}`,
      `| catchup: ${this.callbacks.isCatchup()}`,
      `| isHls: ${path === 'hls'} | isTs: ${path === 'mpegts'} | isFlv: ${path === 'flv'} | isDash: ${path === 'dash'}`,
    );
    log.info(
      'Selected a playback path',
      `event=playback.path.${path === 'flv' ? 'mpegts' : path}`,
      load.label,
      'reason=probe',
    );
    if (outcome === 'timeout') load.fail();
    else if (path === 'mpegts' || path === 'flv') {
      await this.playWithMpegts(load, path === 'flv', connection);
    } else if (path === 'direct') load.playDirectly();
    else if (path === 'hls') await this.playWithHls(load, headers, playlist);
    else await this.playDashStream(load, extras);
  }

  /** Asks again while a refusal may only be about the stream that was just left. */
  private async openStream(load: EngineLoad, headers: Readonly<Record<string, string>>) {
    const { signal } = this.superseded;
    for (;;) {
      const connection = new StreamConnection(load.url, headers);
      this.connection = connection;
      const probe = await probeStream(load.url, connection, signal);
      const mayChange = probe.outcome === 'refused' && performance.now() - this.leftAt < RELEASE_MS;
      if (!mayChange || signal.aborted) return { connection, probe };
      await wait(RELEASE_CHECK_MS);
      if (signal.aborted) return { connection, probe };
    }
  }

  private async playWithMpegts(
    load: EngineLoad,
    isFlv: boolean,
    connection: StreamConnection,
  ): Promise<void> {
    const mpegts = await loadMpegtsLibrary().catch(() => null);
    if (load.isCurrent()) this.mpegtsPlayer = loadWithMpegts(mpegts, load, isFlv, connection);
  }

  private async playWithHls(
    load: EngineLoad,
    headers: Readonly<Record<string, string>>,
    playlist: OpenedPlaylist | null,
  ): Promise<void> {
    this.msePending = true;
    const library = await loadHlsLibrary().catch(() => null);
    if (!load.isCurrent()) return;
    this.msePending = false;
    const adapter = loadWithHls(library, load, headers, playlist);
    this.engine = adapter && { kind: 'HLS', adapter };
  }

  private async playDashStream(load: EngineLoad, extras: StreamProperties | null): Promise<void> {
    const drm = drmConfigFromExtras(extras);
    if (drm?.type === 'unsupported') {
      log.warn(
        'Unsupported DASH DRM',
        'event=playback.dash.drm.unsupported',
        load.label,
        `type=${keySystemNameOf(drm)}`,
      );
      load.fail();
      return;
    }
    await this.playWithDash(load, needsEngineDrm(drm) ? drm : null);
  }

  private async playWithDash(load: EngineLoad, drm: EngineDrmConfig | null): Promise<void> {
    this.msePending = true;
    log.info(
      'Starting the DASH engine',
      'event=playback.dash.init.started',
      load.label,
      `drm=${drm?.type ?? 'none'}`,
    );
    try {
      const shaka = await loadDashEngine();
      if (!load.isCurrent()) return;
      const player = new shaka.Player();
      this.engine = { kind: 'DASH', adapter: dashEngine(player) };
      this.msePending = false;
      await loadWithDash(shaka, player, load, drm, (label) => {
        this.activeDrm = label;
      });
    } catch (error) {
      if (!load.isCurrent()) return;
      this.destroyEngines();
      log.warn('DASH playback failed', 'event=playback.dash.init.failed', load.label, errorCodes(error));
      load.fail();
    }
  }

  private destroyEngines(): void {
    const { engine, videoEl } = this;
    this.msePending = false;
    this.engine = null;
    if (engine) {
      const label = videoEl ? this.videoLabel(videoEl) : this.callbacks.playbackLabel(this.loadToken);
      this.destroyEngine(engine.adapter, label, `source=${engine.kind}`);
    }
    this.mpegtsPlayer?.destroy();
    this.mpegtsPlayer = null;
  }

  private destroyEngine(adapter: PlaybackEngine, label: string, source: string): void {
    const startedAt = performance.now();
    const completed = () => {
      const elapsed = elapsedSince(startedAt);
      log.info('MSE engine destroyed', 'event=playback.mse.destroy.completed', label, source, elapsed);
    };
    log.info('Destroying MSE engine', 'event=playback.mse.destroy.started', label, source);
    const promise = adapter.destroy();
    if (!promise) {
      completed();
      return;
    }
    const teardown = { promise, label };
    this.engineTeardown = teardown;
    promise.then(
      () => {
        if (this.engineTeardown === teardown) this.engineTeardown = null;
        completed();
      },
      // The record stays: the engine may still hold the element.
      (error: unknown) =>
        log.warn(
          'MSE engine teardown failed',
          'event=playback.mse.destroy.failed',
          label,
          elapsedSince(startedAt),
          error,
        ),
    );
  }

  private createLoad(url: string, element: HTMLVideoElement, { paused, again }: LoadOptions): EngineLoad {
    const { callbacks } = this;
    const { signal } = this.superseded;
    const label = callbacks.playbackLabel(this.loadToken);
    let failed = false;
    const isCurrent = () => !signal.aborted && element === this.videoEl;
    const start = (path: string): void => {
      if (paused) return;
      element.play().catch((error: DOMException) => {
        if (!isCurrent()) return;
        log.warn('Playback start refused', 'event=playback.play.rejected', label, `path=${path}`, error.name);
      });
    };
    return {
      url,
      element,
      label,
      isCurrent,
      start,
      mediaState: () => callbacks.mediaState(element),
      playDirectly() {
        const address = splitCredentials(url).url;
        // For a known address the browser would go on waiting at the connection that fell silent.
        element.src = again ? `${address.split('#')[0]}#${label}` : address;
        start('direct');
      },
      fail(status) {
        if (failed || !isCurrent()) return;
        failed = true;
        callbacks.onError(status);
      },
      soundMissing() {
        if (isCurrent()) callbacks.onSoundMissing();
      },
      audioTracksUpdated() {
        if (isCurrent()) callbacks.onAudioTracksUpdated();
      },
      subtitleTracksUpdated() {
        if (isCurrent()) callbacks.onSubtitleTracksUpdated();
      },
    };
  }
}

/** Fetches the live engines while the page is idle, so that the first channel needn't wait for them. */
function warmEngines(): void {
  requestIdleCallback(() => {
    void loadHlsLibrary()
      .catch(() => {})
      .then(() => requestIdleCallback(() => void loadMpegtsLibrary().catch(() => {})));
  });
}
