/** What happens when a stream fails: reopening it, another address, another version, or a word to the viewer. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { createLogger } from '../../services/log/logger';
import { versionIndexes } from '../../services/stations/stations';
import type { TimeshiftCandidate } from '../../services/streams/catchup-urls';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { urlExtension } from '../../services/streams/stream-type';
import { showToast } from '../toolkit/toast';
import type { LiveMarks } from './live-marks';
import { mediaErrorText, mediaState, playedSeconds } from './media-state';
import { isLive, type PlayerState } from './player-state';
import {
  LIVE_REFUSAL_MESSAGES,
  probeStreamRefusal,
  type RefusalInfo,
  VOD_REFUSAL_MESSAGES,
} from './stream-refusal';
import type { StallReport, StartupFailure, StartupProbe } from './watchdogs';

const log = createLogger('Player');

const { VOD_REOPEN_MIN_INTERVAL_MS } = CONFIG.PLAYER;

/** A live stream that gave no picture for so long isn't slow any more. */
const LIVE_PATIENCE_MS = 45_000;
/** Time to read why a channel failed before its next version starts. */
const ADVANCE_DELAY_MS = 2000;
/** A provider that keeps closing the connection is asked again so often, unless this much was played between. */
const MAX_RECONNECTS = 2;
const STEADY_SECS = 10;
/** A channel that played until its provider went away is looked for again so often, five minutes long. */
const RETURN_CHECK_MS = 15_000;
const MAX_RETURN_CHECKS = 20;

export interface RecoveryContext {
  readonly state: PlayerState;
  readonly marks: Pick<LiveMarks, 'cancelLiveHistoryTimer' | 'markLiveUnavailable'>;
  playbackLabel(): string;
  /** One line for the viewer. */
  say(text: string): void;
  clearBuffering(): void;
  destroyEngines(): void;
  /** Puts a fresh media element where the old one was. */
  renewElement(): void;
  /** Loads the address of the current channel or archive programme. */
  loadChannel(): void;
  loadVod(item: VodPlayback, paused: boolean): void;
  /** Plays another channel in the present presentation. */
  play(index: number): void;
  stop(): void;
  keepCatchupPlace(): void;
  /** The address forms of the current archive programme. */
  catchupSources(): TimeshiftCandidate[];
}

export class PlaybackRecovery {
  /** Versions of the failing station that were played since one of them worked. */
  private readonly triedLiveVersions = new Set<number>();
  /** The playback that begins is one of recovery's own. */
  private isRestarting = false;
  /** Since the viewer chose the channel: it has played, and has been looked for again so often. */
  private hasPlayed = false;
  /** It has no end of its own, so that one means that the provider has closed it. */
  private isEndless = false;
  private returnChecks = 0;

  constructor(private readonly context: RecoveryContext) {}

  /** A playback begins; one that recovery started itself belongs to the same chain of versions. */
  notePlayback(): void {
    if (this.isRestarting) return;
    this.triedLiveVersions.clear();
    this.hasPlayed = false;
    this.isEndless = false;
    this.returnChecks = 0;
  }

  /** A channel that was live and now has a length is over for the time being: only its last minutes are there. */
  noteLength(video: HTMLVideoElement): void {
    if (!isLive(this.state)) return;
    if (video.duration === Number.POSITIVE_INFINITY) this.isEndless = true;
    else if (this.isEndless && Number.isFinite(video.duration)) video.currentTime = video.duration;
  }

  noteSuccess(): void {
    const { playback } = this.state;
    if (!isLive(this.state)) return;
    this.triedLiveVersions.clear();
    this.hasPlayed = true;
    if (playback.failure === 'handling') playback.failure = 'none';
  }

  onError(): void {
    const { vod, playback, presentation } = this.state;
    if (presentation === 'idle') return; // a stopped stream's last word
    this.context.marks.cancelLiveHistoryTimer();
    this.context.clearBuffering();
    if (vod) {
      if (!this.reopenVod(vod)) this.leaveFailedVod(vod);
      return;
    }
    if (this.tryNextCatchupSource() || playback.failure !== 'none') return;
    this.failChannel();
  }

  /** True while the stream may still start. */
  onStartupFailure(reason: StartupFailure, probe: StartupProbe, elapsedMs: number): boolean {
    const { videoEl, vod, playback } = this.state;
    const type = videoEl?.querySelector('source')?.type;
    const deferred = reason === 'timeout' && !vod && elapsedMs < LIVE_PATIENCE_MS;
    const fields = [
      'event=playback.startup.failed',
      this.context.playbackLabel(),
      `reason=${reason}`,
      `handled=${deferred ? 'deferred' : 'error'}`,
      `elapsedMs=${elapsedMs}`,
      `ready=${probe.readyState}`,
      `network=${probe.networkState}`,
      `type=${type || '(none)'}`,
      `extension=${urlExtension(playback.url) || '(none)'}`,
      `canPlayType=${type ? videoEl?.canPlayType(type) || '(rejected)' : 'n/a'}`,
      `url=${redactStreamUrl(playback.url)}`,
    ];
    if (deferred) {
      log.warn('Stream produced no frame', ...fields);
      return true;
    }
    log.error('Stream never started', ...fields);
    playback.startupPending = false;
    this.onError();
    return false;
  }

  onStall(report: StallReport): void {
    log.warn(
      'Watchdog reloading a stalled stream',
      'event=playback.stall.reload',
      this.context.playbackLabel(),
      recoveryState(report),
    );
    this.reloadCurrentStream();
  }

  onStallExhausted(report: StallReport): void {
    log.error(
      'Watchdog recovery exhausted',
      'event=playback.stall.exhausted',
      this.context.playbackLabel(),
      recoveryState(report),
    );
    this.context.marks.markLiveUnavailable('stall_exhausted');
    this.context.say(translate('player.streamError'));
    this.tryAnotherLiveVersion();
  }

  /** The provider closed a live connection that has no end of its own. */
  onLiveClosed(): void {
    const { playback, videoEl } = this.state;
    if (!this.isEndless) return; // a recording
    if (videoEl && playedSeconds(videoEl) >= STEADY_SECS) playback.reconnects = 0;
    if (playback.reconnects >= MAX_RECONNECTS) {
      this.onError();
      return;
    }
    playback.reconnects++;
    this.reloadCurrentStream();
  }

  private get state(): PlayerState {
    return this.context.state;
  }

  private reloadCurrentStream(): void {
    if (!this.state.currentChannel) return;
    this.context.say(translate('player.reconnecting'));
    this.context.renewElement();
    this.context.loadChannel();
  }

  /** A film that broke while it played is opened again at its place, at most once a minute by itself. */
  private reopenVod(item: VodPlayback): boolean {
    const { videoEl, playback } = this.state;
    if (!videoEl || !playback.vodStarted) return false;
    const now = Date.now();
    const viewerSeeked = playback.viewerSeekAt > playback.vodReopenedAt;
    if (now - playback.vodReopenedAt < VOD_REOPEN_MIN_INTERVAL_MS && !viewerSeeked) return false;

    playback.vodReopenedAt = now;
    playback.vodStarted = false;
    const isPaused = playback.wasPaused || (videoEl.paused && !videoEl.error);
    const position = playback.pendingSeekTarget ?? (videoEl.currentTime || playback.vodPosition);
    log.warn(
      'VOD failed mid-play; reopening it',
      'event=playback.vod.reopen',
      this.context.playbackLabel(),
      mediaState(videoEl),
      mediaErrorText(videoEl),
      `position=${position.toFixed(1)}`,
    );
    this.context.say(translate('player.reconnecting'));
    this.context.destroyEngines();
    this.context.renewElement();
    playback.pendingResumeSecs = position;
    playback.pendingSeekTarget = null;
    playback.resubmittedSeekTarget = null;
    this.context.loadVod(item, isPaused);
    return true;
  }

  private leaveFailedVod(item: VodPlayback): void {
    const { videoEl, playback } = this.state;
    this.state.vod = null; // the last checkpoint stands; nothing is saved of the failed state
    log.warn(
      'VOD playback error',
      'event=playback.vod.error',
      this.context.playbackLabel(),
      item.title,
      ...elementFields(videoEl),
      `started=${playback.vodStarted}`,
      `url=${redactStreamUrl(item.url)}`,
    );
    this.context.stop();
    item.onBack?.();
    void probeStreamRefusal(item.url).then((refusal) => {
      showToast(
        refusal
          ? translate(VOD_REFUSAL_MESSAGES[refusal.kind], { code: refusal.status })
          : translate('player.unableToPlay'),
      );
    });
  }

  /** Providers differ in where their archive answers; the next form is tried until one gave data. */
  private tryNextCatchupSource(): boolean {
    const { catchupInfo, currentChannel, videoEl, playback } = this.state;
    if (!catchupInfo || currentChannel?.catchup !== 'xtream' || playback.catchupVariantConfirmed)
      return false;
    const sources = this.context.catchupSources();
    const next = playback.catchupSourceIndex + 1;
    const candidate = sources[next];
    if (!candidate) {
      log.warn(
        'Xtream catch-up endpoint variants exhausted',
        'event=xtream.catchup.variant.failed',
        `variant=${sources[next - 1]?.kind ?? 'unknown'}`,
        `attempt=${next}`,
        `total=${sources.length}`,
      );
      return false;
    }
    playback.pendingResumeSecs = Math.max(playback.pendingResumeSecs, videoEl?.currentTime ?? 0);
    playback.catchupSourceIndex = next;
    log.warn(
      'Xtream catch-up failed; trying the next endpoint',
      'event=xtream.catchup.variant.attempted',
      `variant=${candidate.kind}`,
      `attempt=${next + 1}`,
      `total=${sources.length}`,
      this.context.playbackLabel(),
    );
    this.context.say(translate('player.retryingCatchup'));
    this.context.renewElement();
    this.context.loadChannel();
    return true;
  }

  /** Says what is wrong, then why as soon as the provider has told, then tries another version. */
  private failChannel(): void {
    const { playback, videoEl, currentChannel } = this.state;
    playback.failure = 'handling';
    this.context.keepCatchupPlace();
    this.context.marks.markLiveUnavailable('playback_error');
    log.error(
      'Video playback error',
      'event=playback.video.error',
      this.context.playbackLabel(),
      ...elementFields(videoEl),
      '| channel:',
      currentChannel?.name,
      '| url:',
      redactStreamUrl(playback.url),
    );
    this.context.say(translate('player.streamError'));
    // It may have played on by itself meanwhile.
    const isHandling = () => !playback.over.aborted && playback.failure === 'handling';
    const probe = probeStreamRefusal(playback.url).then((refusal) => {
      if (refusal && isHandling()) {
        this.context.say(translate(LIVE_REFUSAL_MESSAGES[refusal.kind], { code: refusal.status }));
      }
      return refusal;
    });
    setTimeout(async () => {
      const refusal = await probe;
      if (isHandling()) this.tryAnotherLiveVersion(refusal);
    }, ADVANCE_DELAY_MS);
  }

  private tryAnotherLiveVersion(refusal: RefusalInfo | null = null): void {
    const { currentIndex, playback } = this.state;
    this.triedLiveVersions.add(currentIndex);
    const versions = isLive(this.state) ? versionIndexes(currentIndex) : [];
    const target = versions.find((index) => !this.triedLiveVersions.has(index));
    if (target === undefined) {
      log.warn(
        'No other version of the channel to try',
        'event=playback.live.failed',
        this.context.playbackLabel(),
        `tried=${this.triedLiveVersions.size}`,
      );
      playback.failure = 'final';
      this.context.destroyEngines(); // or they would go on asking the provider
      if (!refusal || refusal.kind === 'server') this.awaitReturn();
      return;
    }
    log.warn(
      'Trying another version of the channel',
      'event=playback.live.version.retry',
      `from=${currentIndex}`,
      `to=${target}`,
    );
    this.context.say(translate('player.tryingVersion'));
    this.restart(target);
  }

  /** The viewer still sits in front of the channel that broke off. */
  private awaitReturn(): void {
    const { playback } = this.state;
    if (!isLive(this.state) || !this.hasPlayed || this.returnChecks >= MAX_RETURN_CHECKS) return;
    this.returnChecks++;
    setTimeout(() => {
      if (playback.over.aborted || this.state.presentation !== 'full') return;
      if (document.hidden) {
        this.awaitReturn();
        return;
      }
      const [chosen = this.state.currentIndex] = this.triedLiveVersions;
      this.triedLiveVersions.clear();
      this.restart(chosen);
      this.context.say(translate('player.reconnecting'));
    }, RETURN_CHECK_MS);
  }

  private restart(index: number): void {
    this.isRestarting = true;
    try {
      this.context.play(index);
    } finally {
      this.isRestarting = false;
    }
  }
}

function recoveryState({ probe, frozenMs, reloadCount, maxReloads }: StallReport): string {
  const { currentTime, readyState, networkState, paused, seeking } = probe;
  return (
    `frozen=${frozenMs}ms reloads=${reloadCount}/${maxReloads} t=${currentTime.toFixed(3)}` +
    ` ready=${readyState} network=${networkState} paused=${paused} seeking=${seeking}`
  );
}

function elementFields(video: HTMLVideoElement | null): string[] {
  return video ? [mediaState(video), mediaErrorText(video)] : ['no video element'];
}
