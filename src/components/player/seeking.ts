/** Moving through what plays: films and archive programmes by their length, live streams inside their window. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { finishPosition } from '../../services/catalog/playback-finished';
import { clamp } from '../../services/clamp';
import { createLogger } from '../../services/log/logger';
import { StorageService } from '../../services/storage/storage-service';
import { isKeyHeld } from '../toolkit/key-input';
import { type DvrWindow, dvrWindow } from './dvr-window';
import type { PlayerController } from './player-controller';
import { type PlayerState, shownPosition } from './player-state';

const log = createLogger('Player');

const {
  DVR_MIN_WINDOW,
  DVR_GO_LIVE_PAD,
  DVR_LIVE_EDGE,
  DVR_OLDEST_PAD,
  SEEK_CONFIRM_MS,
  SCRUB_PREVIEW_MS,
  SEEK_HOLD_GAP_MS,
  SEEK_HOLD_TIERS,
  RESYNC_SEEK_BACK,
  RESYNC_TIMEOUT,
} = CONFIG.PLAYER;

const DVR_TICK_MS = 1000;
/** At the very end of its data the MPEG-TS engine would look for more. */
const BUFFER_END_PAD_SECS = 0.1;
/** A position this close to the wanted one is the wanted one. */
const ARRIVED_SECS = 1;

/** A held key repeats thirty times a second, faster than anybody can let go. */
const HELD_STEP_MS = 250;
/** A held key stops this far before the title counts as watched, at most a twentieth of it: time to turn back. */
const HELD_END_PAD_SECS = 30;

/** Makes a held seek key jump further the longer it is held. */
export class SeekAccelerator {
  private direction = 0;
  private heldSince = 0;
  private lastAt = 0;
  private steppedAt = 0;

  /** The seconds to move by: negative for backwards, 0 for a repeat that comes too soon. Times in ms. */
  step(direction: 1 | -1, baseSeconds: number, isRepeat = false, now = Date.now()): number {
    if (direction !== this.direction || now - this.lastAt > SEEK_HOLD_GAP_MS) this.heldSince = now;
    this.direction = direction;
    this.lastAt = now;
    if (isRepeat && now - this.steppedAt < HELD_STEP_MS) return 0;
    this.steppedAt = now;
    const reached = SEEK_HOLD_TIERS.filter((tier) => now - this.heldSince >= tier.afterMs);
    return direction * Math.max(baseSeconds, ...reached.map((tier) => tier.seconds));
  }
}

export class Seeking {
  private readonly seekAccelerator = new SeekAccelerator();
  /** Times in ms. */
  private seekConfirmUntil = 0;
  private scrubPreviewUntil = 0;
  private scrubPreviewTimer: ReturnType<typeof setTimeout> | undefined;
  private dvrPauseTick: ReturnType<typeof setInterval> | undefined;
  /** Runs while the picture and the sound are being brought together. */
  private resyncTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly player: PlayerController) {}

  /** Forgets what belongs to the playback before. */
  reset(): void {
    this.seekConfirmUntil = 0;
    this.scrubPreviewUntil = 0;
    clearTimeout(this.scrubPreviewTimer);
    clearTimeout(this.resyncTimer);
    this.resyncTimer = undefined;
    this.stopDvrPauseTick();
  }

  /** The on-screen display is up and the position can move. */
  canSeek(): boolean {
    const { videoEl, vod, catchupInfo } = this.state;
    if (!videoEl || !this.player.osd.isVisible()) return false;
    return vod || catchupInfo ? hasLength(videoEl) : this.liveDvrWindow() !== null;
  }

  /** The stretch of a live stream that can be reached. */
  liveDvrWindow(): DvrWindow | null {
    const { videoEl, vod, catchupInfo } = this.state;
    if (!videoEl || vod || catchupInfo) return null;
    const ranges = this.player.pipeline.isMpegtsActive() ? videoEl.buffered : videoEl.seekable;
    return dvrWindow(ranges, videoEl.duration, DVR_MIN_WINDOW, this.player.pipeline.liveStart() ?? 0);
  }

  /** A key press, or the repeat of a held one; presses in a row go further and further. */
  seekPress(direction: 1 | -1): void {
    const isHeld = isKeyHeld();
    const step = this.seekAccelerator.step(direction, StorageService.getSeekStep(), isHeld);
    if (step === 0) return;
    const from = shownPosition(this.state);
    const target = isHeld && step > 0 ? Math.min(from + step, this.heldLimit()) : from + step;
    if (step < 0 || target > from) this.seekTo(target);
  }

  /** From where the viewer already asked to be, not from where the element has got to. */
  seekBy(seconds: number): void {
    this.seekTo(shownPosition(this.state) + seconds);
  }

  seekToFraction(fraction: number): void {
    const share = clamp(fraction, 0, 1);
    const window = this.liveDvrWindow();
    const duration = this.state.videoEl?.duration ?? Number.NaN;
    if (window) this.seekTo(window.start + share * window.length);
    else if (Number.isFinite(duration)) this.seekTo(share * duration);
  }

  seekTo(seconds: number): void {
    const { videoEl, playback, vod } = this.state;
    if (this.isUnread(seconds)) {
      this.player.recovery.reloadCurrentStream();
      return;
    }
    const target = videoEl && this.reachable(videoEl, seconds);
    if (!videoEl || target === null) return;
    playback.pendingSeekTarget = target;
    playback.resubmittedSeekTarget = null;
    if (platform.media.queueSeeks && videoEl.seeking) {
      log.info('seek queued', `target=${target.toFixed(1)}`); // asked for once the running seek has ended
    } else {
      videoEl.currentTime = target;
    }
    if (vod) {
      const now = Date.now();
      playback.viewerSeekAt = now;
      this.seekConfirmUntil = now + SEEK_CONFIRM_MS;
      this.holdScrubPreview(now);
    }
    this.keepOsdShown();
    this.player.refreshProgress();
  }

  goToLive(): void {
    const window = this.liveDvrWindow();
    if (window) this.seekTo(window.end);
  }

  goToOldest(): void {
    const window = this.liveDvrWindow();
    if (window) this.seekTo(oldestDvrTarget(window));
  }

  /** Select right after a film's seek means "play from here", not "pause". */
  isSeekConfirmable(): boolean {
    return Date.now() < this.seekConfirmUntil;
  }

  confirmSeek(): void {
    this.seekConfirmUntil = 0;
    this.scrubPreviewUntil = 0;
    if (this.state.videoEl?.paused) this.pauseToggle();
    else this.redrawOsd();
  }

  /** The seek-preview picture is to be shown. */
  isScrubbing(): boolean {
    return Date.now() < this.scrubPreviewUntil;
  }

  /** Run on every move of the position, and with `seeked` after each seek: asks once more for a missed target. */
  reconcilePendingSeek(seeked = false): void {
    const { videoEl, playback } = this.state;
    const target = playback.pendingSeekTarget;
    if (!videoEl || target === null) return;
    const arrived = Math.abs(videoEl.currentTime - target) <= ARRIVED_SECS;
    if (!arrived && !seeked) return;
    if (!arrived && playback.resubmittedSeekTarget !== target) {
      playback.resubmittedSeekTarget = target;
      videoEl.currentTime = target;
      return;
    }
    if (!arrived) log.info('seek landed off target', `target=${target.toFixed(1)}`);
    playback.pendingSeekTarget = null;
    playback.resubmittedSeekTarget = null;
  }

  /** The window of a live stream moves on; a position that it has left behind moves into it once its data is played. */
  reconcileLiveDvrPosition(): void {
    const { videoEl, playback } = this.state;
    if (!videoEl || videoEl.seeking) return;
    const window = this.liveDvrWindow();
    if (!window || videoEl.currentTime >= window.start || hasDataAhead(videoEl)) return;
    playback.pendingSeekTarget = oldestDvrTarget(window);
    videoEl.currentTime = playback.pendingSeekTarget;
  }

  pauseToggle(): void {
    const { videoEl, catchupInfo, vod } = this.state;
    if (!videoEl) return;
    if (videoEl.paused) {
      this.reconcileLiveDvrPosition();
      videoEl.play().catch(() => {}); // refused: stays paused, and the display says so
      this.stopDvrPauseTick();
    } else {
      videoEl.pause();
      if (catchupInfo) this.player.progress.saveCatchupProgress();
      else if (!vod) this.startDvrPauseTick();
    }
    this.redrawOsd();
  }

  private stopDvrPauseTick(): void {
    clearInterval(this.dvrPauseTick);
    this.dvrPauseTick = undefined;
  }

  /** Seeks back a little, which makes the element line up picture and sound anew. */
  resyncAV(): void {
    const { videoEl, vod, catchupInfo } = this.state;
    if (!videoEl || !(vod || catchupInfo) || !hasLength(videoEl)) return;
    if (this.resyncTimer !== undefined || videoEl.seeking) return;
    const from = videoEl.currentTime;
    const target = Math.max(0, from - RESYNC_SEEK_BACK);
    log.info('A/V resync — seek', from.toFixed(2), '→', target.toFixed(2));
    this.player.osd.updateMessage(translate('player.resyncing'));
    videoEl.currentTime = target;
    this.resyncTimer = setTimeout(() => this.endResync(), RESYNC_TIMEOUT);
  }

  endResync(): void {
    if (this.resyncTimer === undefined) return;
    clearTimeout(this.resyncTimer);
    this.resyncTimer = undefined;
    if (this.player.osd.isVisible()) this.player.osd.render();
  }

  /** Where a held key stops, so that nobody loses a place by it. */
  private heldLimit(): number {
    const { videoEl, vod, catchupInfo } = this.state;
    const duration = videoEl?.duration ?? Number.NaN;
    if (!Number.isFinite(duration) || !(vod || catchupInfo)) return Number.POSITIVE_INFINITY;
    const end = vod ? finishPosition(duration, vod.kind) : duration - CONFIG.CATCHUP.FINISH_PAD;
    return end - Math.min(HELD_END_PAD_SECS, duration / 20);
  }

  private get state(): PlayerState {
    return this.player.state;
  }

  /** The live point of a stream that was paused for longer than it is read ahead: only a new connection leads there. */
  private isUnread(seconds: number): boolean {
    const window = this.liveDvrWindow();
    const isLivePoint = window !== null && seconds >= window.end - DVR_GO_LIVE_PAD;
    return isLivePoint && this.player.pipeline.liveLag() > DVR_LIVE_EDGE;
  }

  /** The nearest position that can be asked for, or null where none can. */
  private reachable(video: HTMLVideoElement, seconds: number): number | null {
    const window = this.liveDvrWindow();
    if (window) {
      const latest = window.end - DVR_GO_LIVE_PAD;
      return seconds >= latest ? latest : Math.max(seconds, oldestDvrTarget(window));
    }
    if (!hasLength(video)) return null;
    let [earliest, latest] = [0, video.duration];
    const { buffered } = video;
    if (this.player.pipeline.isMpegtsActive() && buffered.length > 0) {
      earliest = buffered.start(buffered.length - 1);
      latest = buffered.end(buffered.length - 1) - BUFFER_END_PAD_SECS;
    }
    return clamp(seconds, earliest, latest);
  }

  private holdScrubPreview(now: number): void {
    this.scrubPreviewUntil = now + SCRUB_PREVIEW_MS;
    clearTimeout(this.scrubPreviewTimer);
    this.scrubPreviewTimer = setTimeout(() => this.player.noteChange(), SCRUB_PREVIEW_MS);
  }

  /** While a live stream is paused, the distance to the live point grows without any event. */
  private startDvrPauseTick(): void {
    this.stopDvrPauseTick();
    this.dvrPauseTick = setInterval(() => {
      if (!this.state.videoEl?.paused) this.stopDvrPauseTick();
      else if (this.player.osd.isVisible()) this.player.refreshProgress();
    }, DVR_TICK_MS);
  }

  private keepOsdShown(): void {
    if (this.player.osd.isVisible()) this.player.osd.resetTimer();
    else this.player.osd.show();
  }

  private redrawOsd(): void {
    if (this.player.osd.isVisible()) this.player.osd.render();
    this.keepOsdShown();
  }
}

/** A little after the window's start, which moves on while the seek runs. */
function oldestDvrTarget({ start, end, length }: DvrWindow): number {
  return Math.min(end - DVR_GO_LIVE_PAD, start + Math.min(DVR_OLDEST_PAD, length / 2));
}

function hasDataAhead({ buffered, currentTime }: HTMLVideoElement): boolean {
  for (let i = 0; i < buffered.length; i++) {
    if (currentTime >= buffered.start(i) && currentTime < buffered.end(i) - BUFFER_END_PAD_SECS) return true;
  }
  return false;
}

function hasLength({ duration }: HTMLVideoElement): boolean {
  return Number.isFinite(duration) && duration > 0;
}
