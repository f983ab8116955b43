/**
 * One film in the television's own player, shown to the rest of the application as if the video element played it:
 * the same properties, and the same events in the same order.
 */

import { createLogger } from '../../services/log/logger';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { type AvplayListener, type AvplayPlayer, errorCode, errorText, GuardedPlayer } from './avplay-player';
import { AvplayTracks, extraInfo } from './avplay-tracks';
import { clearCues, cuesAt, drawCues, plainCue } from './cue-layer';
import { type AvplayMediaProperty, own } from './element-shim';
import { EventQueue } from './event-queue';
import { SeekQueue } from './seek-queue';
import { VideoPlane } from './video-plane';

export interface SessionHandlers {
  /** The element plays by itself again. */
  onReleased(): void;
}

/** Of the element's properties those that are plain values. */
interface Shown {
  /** Seconds, NaN while unknown. */
  duration: number;
  ended: boolean;
  readyState: number;
  networkState: number;
  error: { code: number; message: string } | null;
  /** Pixels, 0 while unknown. */
  videoWidth: number;
  videoHeight: number;
}

const { HAVE_METADATA, HAVE_CURRENT_DATA, HAVE_ENOUGH_DATA, NETWORK_IDLE, NETWORK_LOADING } =
  HTMLMediaElement;
const POSITION_PERIOD_MS = 250;
const MAX_EVENT_DATA = 120;

const log = createLogger('Player');

export class AvplaySession {
  /** A whole number while the player waits for data, else null. */
  bufferingPercent: number | null = null;
  readonly tracks: AvplayTracks;
  private readonly player: GuardedPlayer;
  private readonly seeks: SeekQueue;
  private readonly plane: VideoPlane;
  private readonly events = new EventQueue();

  private phase: 'opening' | 'ready' | 'failed' | 'released' = 'opening';
  private playerState: 'IDLE' | 'READY' | 'PLAYING' | 'PAUSED' = 'IDLE';
  /** What the player works on, seeks aside. It does one thing at a time. */
  private operation: 'prepare' | 'restore' | '' = '';
  private wantsPlay: boolean;
  private time = 0;
  private timer: ReturnType<typeof setInterval> | undefined;
  private hasFirstFrame = false;
  private isBuffering = false;
  private isHidden = false;
  /** The player was told that the application is hidden. */
  private isSuspended = false;
  private readonly shown: Shown = {
    duration: Number.NaN,
    ended: false,
    readyState: 0,
    networkState: 0,
    error: null,
    videoWidth: 0,
    videoHeight: 0,
  };

  constructor(
    private readonly element: HTMLVideoElement,
    private readonly url: string,
    api: AvplayPlayer,
    private readonly handlers: SessionHandlers,
  ) {
    this.wantsPlay = element.autoplay;
    this.player = new GuardedPlayer(api, () => this.describe());
    this.plane = new VideoPlane(element, (...rect) => {
      this.player.call(`setDisplayRect ${rect.join(',')}`, () => api.setDisplayRect(...rect));
      this.drawCues();
    });
    this.tracks = new AvplayTracks(this.player, {
      isPlaying: () => this.playerState === 'PLAYING' && !this.busy,
      onLine: () => this.drawCues(),
    });
    this.seeks = new SeekQueue(this.player, {
      onArrived: (seconds) => this.onArrived(seconds),
      onFree: () => this.pump(),
      onFailed: (message) => this.fail(message),
    });
  }

  // What the element answers

  get currentTime(): number {
    return this.seeks.target ?? this.time;
  }

  property(name: AvplayMediaProperty): unknown {
    switch (name) {
      case 'paused':
        return !this.wantsPlay;
      case 'seeking':
        return this.seeks.target !== null;
      case 'currentSrc':
        return this.url;
      case 'seekable':
        return timeRange(this.shown.duration);
      case 'buffered':
        return timeRange(0);
      case 'audioTracks':
        return this.tracks.audio;
      case 'textTracks':
        return [...this.tracks.text, ...own(this.element, 'textTracks')];
      default:
        return this.shown[name];
    }
  }

  // What it is told

  open(): void {
    const { element, player, plane, url } = this;
    log.info('avplay open', `url=${redactStreamUrl(url)}`, `autoplay=${this.wantsPlay}`);
    this.shown.networkState = NETWORK_LOADING;
    this.fire('loadstart');
    element.classList.add('avplay-host');
    this.operation = 'prepare';
    try {
      plane.show();
      player.call('open', (api) => api.open(url));
      player.call('setListener', (api) => api.setListener(this.listener));
      plane.follow();
      player.call('setDisplayMethod', (api) => api.setDisplayMethod('PLAYER_DISPLAY_MODE_LETTER_BOX'));
      log.info('avplay prepareAsync');
      player.api.prepareAsync(
        () => this.whileLive(() => this.onPrepared()),
        (error) => this.whileLive(() => this.onPrepareFailed(error)),
      );
    } catch (error) {
      this.onPrepareFailed(error);
    }
  }

  play(): Promise<void> {
    if (!this.wantsPlay && this.phase !== 'released') this.setWanted(true);
    return Promise.resolve();
  }

  pause(): void {
    if (this.wantsPlay && this.phase !== 'released') this.setWanted(false);
  }

  seek(seconds: number): void {
    if (!Number.isFinite(seconds) || this.phase === 'failed' || this.phase === 'released') return;
    const { duration } = this.shown;
    const target = Math.max(0, duration > 1 ? Math.min(seconds, duration - 1) : seconds);
    this.seeks.ask(target);
    this.shown.ended = false;
    if (this.phase === 'ready') {
      const waits = this.busy ? [`waits for ${this.busy}`] : [];
      log.info('avplay seek asked', `target=${target.toFixed(1)}`, ...waits);
      this.fire('seeking');
    }
    this.pumpSoon();
  }

  /** The application was hidden. */
  suspend(): void {
    if (this.phase === 'released' || this.isHidden) return;
    this.isHidden = true;
    this.stopTimer();
    log.info('avplay hidden', this.describe());
    if (this.phase === 'ready' && !this.busy) this.suspendPlayer();
  }

  /** The application is shown again. */
  restore(): void {
    if (this.phase === 'released' || !this.isHidden) return;
    this.isHidden = false;
    if (!this.isSuspended) {
      if (this.playerState === 'PLAYING' && !this.shown.ended) this.startTimer(); // it has played on
      this.pumpSoon();
      return;
    }
    this.isSuspended = false;
    this.operation = 'restore';
    const { api } = this.player;
    const onFailed = (error: unknown) => this.whileLive(() => this.onRestoreFailed(error));
    try {
      if (api.restoreAsync) {
        log.info('avplay restoreAsync');
        api.restoreAsync(null, 0, false, () => this.whileLive(() => this.onRestored()), onFailed);
      } else {
        log.info('avplay restore');
        api.restore?.(null, 0, false);
        this.onRestored();
      }
    } catch (error) {
      onFailed(error);
    }
  }

  /** For good. */
  release(): void {
    if (this.phase === 'released') return;
    log.info('avplay release', `t=${this.currentTime.toFixed(1)}`);
    this.phase = 'released';
    this.stopTimer();
    this.seeks.clear();
    this.events.clear();
    this.player.call('stop', (api) => api.stop());
    this.player.call('close', (api) => api.close());
    this.plane.hide();
    clearCues();
    this.element.classList.remove('avplay-host');
    this.handlers.onReleased();
    this.element.dispatchEvent(new Event('emptied'));
  }

  // Playing

  private setWanted(wantsPlay: boolean): void {
    this.wantsPlay = wantsPlay;
    this.fire(wantsPlay ? 'play' : 'pause');
    this.pumpSoon();
  }

  private get busy(): string {
    return this.operation || (this.seeks.isBusy ? 'seek' : '');
  }

  private pumpSoon(): void {
    this.events.add(() => this.pump());
  }

  /** Brings the player a step nearer to what is wanted. Nothing else makes it play, pause or seek. */
  private pump(): void {
    if (this.phase !== 'ready' || this.busy) return;
    if (this.isHidden) {
      this.suspendPlayer();
      return;
    }
    if (this.seeks.isWaiting) {
      this.shown.readyState = Math.min(this.shown.readyState, HAVE_METADATA);
      this.seeks.start();
      return;
    }
    if (!this.hasFirstFrame) {
      this.hasFirstFrame = true;
      this.shown.readyState = Math.max(this.shown.readyState, HAVE_CURRENT_DATA);
      this.fire('loadeddata');
      this.fire('canplay');
    }
    if (this.wantsPlay) this.playOn();
    else if (this.playerState === 'PLAYING') this.pausePlayer();
  }

  private playOn(): void {
    if (this.playerState !== 'PLAYING') {
      if (this.shown.ended || !this.player.call('play', (api) => api.play())) return;
      this.playerState = 'PLAYING';
      this.startTimer();
      if (!this.isBuffering) {
        this.shown.readyState = HAVE_ENOUGH_DATA;
        this.fire('playing');
      }
      if (!this.tracks.isKnown) {
        this.tracks.read();
        this.fire('avplaytracks');
      }
    }
    this.tracks.sendPendingAudio();
  }

  private pausePlayer(): void {
    if (!this.player.call('pause', (api) => api.pause())) return;
    this.playerState = 'PAUSED';
    this.stopTimer();
    this.readPosition();
    this.fire('timeupdate');
  }

  private suspendPlayer(): void {
    const hasPicture = this.playerState === 'PLAYING' || this.playerState === 'PAUSED';
    if (this.isSuspended || !hasPicture) return;
    this.isSuspended = this.player.call('suspend', (api) => api.suspend());
  }

  /** True while pictures move, or would with more data. */
  private get isRunning(): boolean {
    return this.phase === 'ready' && this.playerState === 'PLAYING' && !this.seeks.isBusy;
  }

  // What the player answers

  private onPrepared(): void {
    if (this.phase !== 'opening') return; // it has failed meanwhile
    const { player, shown } = this;
    this.operation = '';
    this.phase = 'ready';
    this.playerState = 'READY';
    const ms = player.read('getDuration', 0, (api) => api.getDuration());
    shown.duration = ms > 0 ? ms / 1000 : Number.NaN;
    Object.assign(shown, pictureSize(player));
    shown.readyState = HAVE_METADATA;
    shown.networkState = this.isBuffering ? NETWORK_LOADING : NETWORK_IDLE;
    const size = `size=${shown.videoWidth}x${shown.videoHeight}`;
    log.info('avplay prepared', this.describe(), `duration=${ms}ms`, size);
    this.fire('durationchange');
    if (shown.videoWidth && shown.videoHeight) this.fire('resize');
    if (this.seeks.isWaiting) this.fire('seeking');
    this.fire('loadedmetadata');
    this.pumpSoon();
  }

  private onPrepareFailed(error: unknown): void {
    const reason = errorText(error);
    this.operation = '';
    log.warn('avplay prepareAsync failed', reason);
    this.fail(reason);
  }

  private onArrived(seconds: number): void {
    this.time = seconds;
    if (this.seeks.isWaiting) {
      this.pump(); // nobody hears of places on the way
      return;
    }
    this.shown.readyState = this.isBuffering ? HAVE_CURRENT_DATA : HAVE_ENOUGH_DATA;
    this.drawCues();
    this.fire('timeupdate');
    this.fire('seeked');
    if (this.isRunning && !this.isBuffering && !this.isHidden) this.fire('playing');
    this.pumpSoon();
  }

  private onRestored(): void {
    this.operation = '';
    if (this.playerState === 'PLAYING' && !this.isHidden) {
      this.readPosition();
      this.startTimer();
      this.fire('playing');
    }
    this.pumpSoon();
  }

  private onRestoreFailed(error: unknown): void {
    const reason = errorText(error);
    this.operation = '';
    log.warn('avplay restore failed', reason);
    this.fail(reason);
  }

  private readonly listener: AvplayListener = {
    onbufferingstart: () => this.whileLive(() => this.onBufferingStart()),
    onbufferingprogress: (percent) => this.whileLive(() => this.onBufferingProgress(percent)),
    onbufferingcomplete: () => this.whileLive(() => this.onBufferingComplete()),
    oncurrentplaytime() {},
    onstreamcompleted: () => this.whileLive(() => this.onCompleted()),
    onevent: (type, data) => log.info('avplay onevent', type, String(data).slice(0, MAX_EVENT_DATA)),
    onerror: (error) => this.whileLive(() => this.onError('onerror', errorText(error))),
    onerrormsg: (error, message) =>
      this.whileLive(() => this.onError('onerrormsg', errorText(error), message)),
    onsubtitlechange: (duration, text) => this.whileLive(() => this.tracks.showLine(duration, text || '')),
    ondrmevent: (event) => log.info('avplay ondrmevent', errorText(event)),
    onresourceconflicted: () =>
      this.whileLive(() => this.onError('onresourceconflicted', 'PLAYER_ERROR_RESOURCE_CONFLICTED')),
  };

  /** A session that was replaced has nothing more to say, whatever the player still tells it. */
  private whileLive(handle: () => void): void {
    if (this.phase !== 'released') handle();
  }

  private onBufferingStart(): void {
    log.info('avplay onbufferingstart', this.describe());
    this.isBuffering = true;
    this.shown.networkState = NETWORK_LOADING;
    if (!this.isRunning) return;
    this.shown.readyState = Math.min(this.shown.readyState, HAVE_CURRENT_DATA);
    this.fire('waiting');
  }

  private onBufferingProgress(value: number): void {
    const percent = Math.round(value);
    const before = this.bufferingPercent;
    if (!Number.isFinite(percent) || percent === before) return;
    this.bufferingPercent = percent;
    this.fire('avplaybuffering');
    const hasNewQuarter = before === null || Math.floor(before / 25) !== Math.floor(percent / 25);
    if (hasNewQuarter) log.debug('avplay onbufferingprogress', value);
  }

  private onBufferingComplete(): void {
    log.info('avplay onbufferingcomplete', this.describe());
    this.isBuffering = false;
    if (this.bufferingPercent !== null) {
      this.bufferingPercent = null;
      this.fire('avplaybuffering');
    }
    this.shown.networkState = NETWORK_IDLE;
    if (this.phase !== 'ready') return;
    if (this.hasFirstFrame) this.shown.readyState = HAVE_ENOUGH_DATA;
    if (this.isRunning) this.fire('playing');
  }

  private onCompleted(): void {
    log.info('avplay onstreamcompleted', this.describe());
    this.stopTimer();
    if (this.shown.duration > 0) this.time = this.shown.duration;
    this.shown.ended = true;
    this.fire('timeupdate');
    if (this.wantsPlay) {
      this.wantsPlay = false;
      this.fire('pause');
    }
    this.fire('ended');
  }

  private onError(callback: string, reason: string, detail = ''): void {
    log.warn(`avplay ${callback}`, reason, detail, this.describe());
    this.fail(reason, detail);
  }

  private fail(reason: string, detail = ''): void {
    if (this.phase === 'failed' || this.phase === 'released') return;
    this.phase = 'failed';
    this.operation = '';
    this.stopTimer();
    this.seeks.clear();
    this.shown.error = { code: errorCode(reason), message: detail ? `${reason} ${detail}` : reason };
    this.fire('error');
  }

  // Time, events and subtitles

  private startTimer(): void {
    this.stopTimer();
    this.timer = setInterval(() => {
      if (this.phase !== 'ready' || this.busy) return;
      this.readPosition();
      this.fire('timeupdate');
      this.drawCues();
    }, POSITION_PERIOD_MS);
  }

  private stopTimer(): void {
    clearInterval(this.timer);
  }

  private readPosition(): void {
    try {
      const ms = this.player.api.getCurrentTime();
      if (ms >= 0) this.time = ms / 1000;
    } catch {
      // the next one will do
    }
  }

  private fire(name: string): void {
    this.events.add(() => this.element.dispatchEvent(new Event(name)));
  }

  private drawCues(): void {
    if (this.phase === 'released') return;
    const files = cuesAt(own(this.element, 'textTracks'), this.currentTime);
    drawCues(this.element, [...plainCue(this.tracks.currentLine), ...files]);
  }

  /** For the log. */
  private describe(): string {
    let state = '?';
    try {
      state = this.player.api.getState();
    } catch {
      // it says so
    }
    const busy = this.busy ? ` busy=${this.busy}` : '';
    return `state=${state} t=${this.currentTime.toFixed(1)}${busy}${this.isHidden ? ' hidden' : ''}`;
  }
}

function pictureSize(player: GuardedPlayer): Pick<Shown, 'videoWidth' | 'videoHeight'> {
  const streams = player.read('getCurrentStreamInfo', [], (api) => api.getCurrentStreamInfo?.() ?? []);
  const picture = streams.findLast(({ type }) => type === 'VIDEO');
  const { Width, Height } = extraInfo(picture?.extra_info ?? '');
  return { videoWidth: Number(Width) || 0, videoHeight: Number(Height) || 0 };
}

/** From the start to there; an unknown or empty length has no range. */
function timeRange(end: number): TimeRanges {
  const hasRange = Number.isFinite(end) && end > 0;
  return { length: hasRange ? 1 : 0, start: () => 0, end: () => (hasRange ? end : 0) };
}
