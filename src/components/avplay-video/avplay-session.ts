/**
 * One film in the television's own player, shown to the rest of the application as if the video element played it:
 * the same properties, and the same events in the same order.
 */

import { createLogger } from '../../services/log/logger';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { type AvplayPlayer, errorCode, errorText, extraInfo, GuardedPlayer } from './avplay-player';
import { AvplayTracks } from './avplay-tracks';
import { CueLayer } from './cue-layer';
import { type AvplayMediaProperty, own } from './element-shim';
import { FilmClock } from './film-clock';
import { PlayerReports } from './player-reports';
import { SeekQueue } from './seek-queue';
import { type PictureSize, ShownFilm } from './shown-film';
import { Suspension } from './suspension';
import { VideoPlane } from './video-plane';

export interface SessionHandlers {
  /** The element plays by itself again. */
  onReleased(): void;
}

const log = createLogger('Player');

/**
 * Keeps what is wanted (wantsPlay, the seek's target, isHidden) apart from what the player has
 * obeyed (playerState), and pump() closes the gap step by step. The element's properties answer
 * from the wish, so a change shows at once, while calls to the player wait until it is free.
 */
export class AvplaySession {
  readonly tracks: AvplayTracks;
  private readonly player: GuardedPlayer;
  private readonly reports: PlayerReports;
  private readonly seeks: SeekQueue;
  private readonly suspension: Suspension;
  private readonly clock: FilmClock;
  private readonly plane: VideoPlane;
  private readonly cues: CueLayer;
  private readonly shown: ShownFilm;

  /**
   * Goes from 'opening' to 'ready', and from either to 'failed'. Any of them can end in
   * 'released', which is never left.
   */
  private phase: 'opening' | 'ready' | 'failed' | 'released' = 'opening';
  /**
   * What the player last obeyed, not what it reports. It stays 'PLAYING' through a seek, a
   * suspension and the film's end, so going on after these needs no new call of play.
   */
  private playerState: 'IDLE' | 'READY' | 'PLAYING' | 'PAUSED' = 'IDLE';
  private isPreparing = false;
  private wantsPlay: boolean;
  private isHidden = false;

  constructor(
    private readonly element: HTMLVideoElement,
    private readonly url: string,
    api: AvplayPlayer,
    private readonly handlers: SessionHandlers,
  ) {
    // Read once: changing autoplay later has no effect on this film.
    this.wantsPlay = element.autoplay;
    this.shown = new ShownFilm(element);
    this.player = new GuardedPlayer(api, () => this.describe());
    this.clock = new FilmClock(api, () => this.onTick());
    // These callbacks use tracks, which is assigned further down, so they must not run before the
    // constructor is done.
    this.cues = new CueLayer(element, {
      time: () => this.currentTime,
      line: () => this.tracks.currentLine,
    });
    this.plane = new VideoPlane(element, (...rect) => {
      this.player.call(`setDisplayRect ${rect.join(',')}`, () => api.setDisplayRect(...rect));
      this.cues.draw();
    });
    this.tracks = new AvplayTracks(this.player, {
      // A sound track chosen at any other moment is kept until playOn() sends it.
      isPlaying: () => this.playerState === 'PLAYING' && !this.busy,
      onLine: () => this.cues.draw(),
    });
    this.reports = new PlayerReports(this.player, {
      onBuffering: (isBuffering) => (isBuffering ? this.onDataShort() : this.onDataThere()),
      onBufferingPercent: () => this.shown.fire('avplaybuffering'),
      onCompleted: () => this.onCompleted(),
      onSubtitle: (duration, text) => this.tracks.showLine(duration, text),
      onError: (reason, detail) => this.fail(reason, detail),
    });
    this.seeks = new SeekQueue(this.player, {
      onArrived: (seconds) => this.onArrived(seconds),
      onFree: () => this.pump(),
      onFailed: (reason) => this.fail(reason),
    });
    this.suspension = new Suspension(this.player, {
      onRestored: () => this.onRestored(),
      onFailed: (reason) => this.fail(reason),
    });
  }

  // What the element answers

  get currentTime(): number {
    // While a seek waits or is on its way its target counts, so the position does not jump back to
    // where the player still is.
    return this.seeks.target ?? this.clock.seconds;
  }

  /** A whole number while the player waits for data, else null. */
  get bufferingPercent(): number | null {
    return this.reports.bufferingPercent;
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
        // An empty range: how much the player has loaded is not told.
        return timeRange(0);
      case 'audioTracks':
        return this.tracks.audio;
      case 'textTracks':
        // A new array on each call, the film's tracks first. own() reaches the element's real
        // list; asking element.textTracks would lead back here.
        return [...this.tracks.text, ...own(this.element, 'textTracks')];
      default:
        return this.shown[name];
    }
  }

  // What it is told

  open(): void {
    const { element, player, plane, shown, url } = this;
    log.info('avplay open', `url=${redactStreamUrl(url)}`, `autoplay=${this.wantsPlay}`);
    shown.setLoading(true);
    shown.fire('loadstart');
    element.classList.add('avplay-host');
    // Set before the player is told anything, so that busy holds back every pump until the answer
    // is there.
    this.isPreparing = true;
    // Serves both a failure reported later and an exception thrown at once. After a release it
    // does nothing.
    const onFailed = player.whileOpen((error: unknown) => this.onPrepareFailed(errorText(error)));
    try {
      plane.show();
      this.cues.show();
      player.call('open', (api) => api.open(url));
      // Set before preparing, so that reports of buffering during the preparation are not lost.
      player.call('setListener', (api) => api.setListener(this.reports.listener));
      plane.follow();
      player.call('setDisplayMethod', (api) => api.setDisplayMethod('PLAYER_DISPLAY_MODE_LETTER_BOX'));
      log.info('avplay prepareAsync');
      const onDone = player.whileOpen(() => this.onPrepared());
      // Goes to the api directly: player.call() would swallow an exception, and the session would
      // stay in 'opening' for good.
      player.api.prepareAsync(onDone, onFailed);
    } catch (error) {
      onFailed(error);
    }
  }

  /**
   * The promise is fulfilled at once and never rejects, so it does not tell whether the film
   * plays. Listen for 'playing' and 'error' instead.
   */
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
    // In a film of 120 s, 500 becomes 119 and -5 becomes 0. While the length is NaN the comparison
    // is false, and only the lower bound holds.
    const target = Math.max(0, duration > 1 ? Math.min(seconds, duration - 1) : seconds);
    this.seeks.ask(target);
    // Without this neither playOn() nor followFilm() would set a finished film going again.
    this.shown.ended = false;
    // A seek asked while the film is still opening just waits; onPrepared() fires its 'seeking'.
    if (this.phase === 'ready') {
      const waits = this.busy ? [`waits for ${this.busy}`] : [];
      log.info('avplay seek asked', `target=${target.toFixed(1)}`, ...waits);
      this.shown.fire('seeking');
    }
    this.pumpSoon();
  }

  /** The application was hidden. */
  suspend(): void {
    if (this.phase === 'released' || this.isHidden) return;
    this.isHidden = true;
    this.clock.stop();
    log.info('avplay hidden', this.describe());
    // A busy player is not interrupted. The pump that follows its answer finds isHidden and
    // suspends it then.
    if (this.phase === 'ready' && !this.busy) this.suspendPlayer();
  }

  /** The application is shown again. */
  restore(): void {
    if (this.phase === 'released' || !this.isHidden) return;
    this.isHidden = false;
    // When true, onRestored() goes on once the player is back. Otherwise the player was never
    // suspended, and only the clock has to start again.
    if (this.suspension.end()) return;
    this.followFilm();
    this.pumpSoon();
  }

  /** For good. */
  release(): void {
    if (this.phase === 'released') return;
    log.info('avplay release', `t=${this.currentTime.toFixed(1)}`);
    // Comes first, so that whatever the steps below set off finds the session over and does
    // nothing.
    this.phase = 'released';
    this.clock.stop();
    this.seeks.clear();
    this.player.close();
    this.plane.hide();
    this.cues.hide();
    this.element.classList.remove('avplay-host');
    // The element is handed back before 'emptied' is fired, so listeners already read its own
    // values.
    this.handlers.onReleased();
    this.shown.end();
  }

  // Playing

  private setWanted(wantsPlay: boolean): void {
    this.wantsPlay = wantsPlay;
    this.shown.fire(wantsPlay ? 'play' : 'pause');
    this.pumpSoon();
  }

  /** What the player works on. It does one thing at a time. */
  private get busy(): string {
    if (this.isPreparing) return 'prepare';
    if (this.suspension.isEnding) return 'restore';
    return this.seeks.isBusy ? 'seek' : '';
  }

  private pumpSoon(): void {
    // Runs after the calling code has returned and sees only the final wish: pause() and play() in
    // one go leave a playing film without any call to the player.
    this.shown.after(() => this.pump());
  }

  /** Brings the player a step nearer to what is wanted. Nothing else makes it play, pause or seek. */
  private pump(): void {
    if (this.phase !== 'ready' || this.busy) return;
    // Asked before anything else, so a hidden film neither seeks nor starts. A waiting seek is
    // kept for later.
    if (this.isHidden) {
      this.suspendPlayer();
      return;
    }
    // Seeking goes before playing, so a film with a place to go on from does not first play its
    // beginning.
    if (this.seeks.isWaiting) {
      this.shown.leavePlace();
      this.seeks.start();
      return;
    }
    // Reached only when no seek waits, so 'loadeddata' and 'canplay' are heard at the place that
    // was asked for.
    this.shown.showFirstFrame();
    if (this.wantsPlay) this.playOn();
    else if (this.playerState === 'PLAYING') this.pausePlayer();
  }

  private playOn(): void {
    if (this.playerState !== 'PLAYING') {
      // When the player refuses, playerState stays as it was and the next pump asks again.
      if (this.shown.ended || !this.player.call('play', (api) => api.play())) return;
      this.playerState = 'PLAYING';
      this.followFilm();
      // While data is short 'playing' is left to onDataThere().
      if (!this.reports.isBuffering) {
        this.shown.haveData();
        this.shown.fire('playing');
      }
      // The tracks are read once, after the first start that the player accepted.
      if (!this.tracks.isKnown) {
        this.tracks.read();
        this.shown.fire('avplaytracks');
      }
    }
    // Also reached when the film plays already, as after a seek, to send the sound track chosen
    // meanwhile.
    this.tracks.sendPendingAudio();
  }

  private pausePlayer(): void {
    if (!this.player.call('pause', (api) => api.pause())) return;
    this.playerState = 'PAUSED';
    this.clock.stop();
    // Read once more after the stop, so that the position told is the one where the player halted.
    this.clock.read();
    this.shown.fire('timeupdate');
  }

  private suspendPlayer(): void {
    // A film that is prepared but was never started has nothing to suspend; pump() simply doesn't
    // start it while hidden.
    if (this.playerState === 'PLAYING' || this.playerState === 'PAUSED') this.suspension.start();
  }

  /** True while pictures move, or would with more data. The player may still have to hear of a pause. */
  private get isRunning(): boolean {
    return this.phase === 'ready' && this.playerState === 'PLAYING' && this.wantsPlay && !this.seeks.isBusy;
  }

  /** After a start, and after all that stops the clock but not the player: a hidden page, the film's end. */
  private followFilm(): void {
    const isMoving = this.phase === 'ready' && this.playerState === 'PLAYING' && !this.shown.ended;
    if (isMoving && !this.isHidden) this.clock.start();
  }

  private onTick(): void {
    // During a seek or a restore the player's position may still be the old one, so the tick is
    // skipped.
    if (this.phase !== 'ready' || this.busy) return;
    this.clock.read();
    this.shown.fire('timeupdate');
    this.cues.draw();
  }

  // What the player answers

  private onPrepared(): void {
    if (this.phase !== 'opening') return; // it has failed meanwhile
    const { player, shown } = this;
    this.isPreparing = false;
    this.phase = 'ready';
    this.playerState = 'READY';
    const ms = player.read('getDuration', 0, (api) => api.getDuration());
    // 120000 ms become 120 s. A length of 0, or none at all, becomes NaN, as a media element shows
    // an unknown length.
    shown.setFacts(ms > 0 ? ms / 1000 : Number.NaN, pictureSize(player));
    // Buffering may have begun during the preparation and still go on.
    shown.setLoading(this.reports.isBuffering);
    const size = `size=${shown.videoWidth}x${shown.videoHeight}`;
    log.info('avplay prepared', this.describe(), `duration=${ms}ms`, size);
    if (this.seeks.isWaiting) shown.fire('seeking');
    shown.fire('loadedmetadata');
    // Queued after 'loadedmetadata', so a listener that sets currentTime there gets its seek in
    // before the film plays.
    this.pumpSoon();
  }

  private onPrepareFailed(reason: string): void {
    this.isPreparing = false;
    log.warn('avplay prepareAsync failed', reason);
    this.fail(reason);
  }

  private onArrived(seconds: number): void {
    // Takes the place that was asked for, not the one the player reached, until the next tick
    // reads the player.
    this.clock.seconds = seconds;
    if (this.seeks.isWaiting) {
      this.pump(); // nobody hears of places on the way
      return;
    }
    const { isBuffering } = this.reports;
    // The clock may have been stopped since the film's end or a short time in the background.
    this.followFilm();
    this.cues.draw();
    this.shown.reachPlace(isBuffering);
    if (this.isRunning && !isBuffering && !this.isHidden) this.shown.fire('playing');
    this.pumpSoon();
  }

  private onRestored(): void {
    // If the page was hidden again meanwhile nothing is told, and the pump below suspends the
    // player anew.
    if (this.isRunning && !this.isHidden) {
      this.clock.read();
      this.shown.fire('playing');
    }
    this.followFilm();
    this.pumpSoon();
  }

  private onDataShort(): void {
    this.shown.setLoading(true);
    // In a pause or during a seek nobody waits for moving pictures, so only the loading state
    // changes.
    if (this.isRunning) this.shown.waitForData();
  }

  private onDataThere(): void {
    this.shown.setLoading(false);
    // Before the film is ready there are no pictures to report; onPrepared() asks for the
    // buffering state itself.
    if (this.phase !== 'ready') return;
    this.shown.haveData();
    if (this.isRunning) this.shown.fire('playing');
  }

  private onCompleted(): void {
    const { shown, clock } = this;
    clock.stop();
    // The last position read may lie a little before the end, so the full length is shown.
    if (shown.duration > 0) clock.seconds = shown.duration;
    shown.ended = true;
    shown.fire('timeupdate');
    if (this.wantsPlay) {
      // Set directly and not through setWanted(), whose pump would send a pause to a player that
      // has finished.
      this.wantsPlay = false;
      shown.fire('pause');
    }
    shown.fire('ended');
  }

  private fail(reason: string, detail = ''): void {
    // The first failure counts, and later ones leave its error in place. The player stays open
    // until release().
    if (this.phase === 'failed' || this.phase === 'released') return;
    this.phase = 'failed';
    this.isPreparing = false;
    this.clock.stop();
    this.seeks.clear();
    this.shown.fail(errorCode(reason), detail ? `${reason} ${detail}` : reason);
  }

  /** For the log. */
  private describe(): string {
    // GuardedPlayer asks for this while it logs a refused call, so an exception from getState()
    // must not get out; '?' stands in.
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

function pictureSize(player: GuardedPlayer): PictureSize {
  // Not every player has this method, and an empty list then leads to a size of 0 by 0. Of several
  // video streams the last one counts.
  const streams = player.read('getCurrentStreamInfo', [], (api) => api.getCurrentStreamInfo?.() ?? []);
  const picture = streams.findLast(({ type }) => type === 'VIDEO');
  const { Width, Height } = picture ? extraInfo(picture) : {};
  // The sizes come as texts or numbers: "1280" and 720 both end up as numbers, and anything
  // unusable as 0.
  return { videoWidth: Number(Width) || 0, videoHeight: Number(Height) || 0 };
}

/** From the start to there; an unknown or empty length has no range. */
function timeRange(end: number): TimeRanges {
  // 120 gives one range from 0 to 120; 0, NaN and Infinity give none. The index passed to start()
  // and end() is ignored, so they never throw.
  const hasRange = Number.isFinite(end) && end > 0;
  return { length: hasRange ? 1 : 0, start: () => 0, end: () => (hasRange ? end : 0) };
}
