/** What happens when a stream fails: reopening it, another address, another version, or a word to the viewer. */

import { translate } from '../../i18n/translate';
import { channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import { versionIndexes } from '../../services/stations/stations';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { urlExtension } from '../../services/streams/stream-type';
import { RetryPause } from '../../services/timing/retry-pause';
import { elementFields, playedSeconds } from './media-state';
import type { PlayerController } from './player-controller';
import { isLive, type PlayerState } from './player-state';
import { askForStream, classifyRefusal, LIVE_REFUSAL_MESSAGES, type StreamAnswer } from './stream-refusal';
import type { StallReport, StartupFailure, StartupProbe } from './watchdogs';

const log = createLogger('Player');

/** A live stream without a picture after this time isn't slow but dead. */
const LIVE_PATIENCE_MS = 45_000;
/** Time to read why a channel failed before its next version starts. */
const ADVANCE_DELAY_MS = 2000;
/** At most this many reconnects in a row. Once a connection has lasted for `STEADY_SECS`, they are counted anew. */
const MAX_RECONNECTS = 2;
const STEADY_SECS = 10;
/** A connection that lasts this long is worth another one, for ever, where the station has no other version. */
const WORTHWHILE_SECS = 3;
/** A channel that the viewer waits for is tried again every 15 seconds, after five minutes every minute. */
const RETURN_CHECK_MS = 15_000;
const LATE_RETURN_CHECK_MS = 60_000;
const MAX_RETURN_CHECKS = 20;

export class PlaybackRecovery {
  /** Versions of the failing station that were played since one of them worked. */
  private readonly triedLiveVersions = new Set<number>();
  /** The playback that begins is one of recovery's own. */
  private isRestarting = false;
  /** The channel has shown a picture since the viewer chose it. */
  private hasPlayed = false;
  /** It has no end of its own: when it ends, the provider has closed it. */
  private isEndless = false;
  /** How often it was tried again since it went away. */
  private returnChecks = 0;

  constructor(private readonly player: PlayerController) {}

  /** A playback begins; one that recovery started itself belongs to the same chain of versions. */
  notePlayback(): void {
    if (this.isRestarting) return;
    this.triedLiveVersions.clear();
    this.hasPlayed = false;
    this.isEndless = false;
    this.returnChecks = 0;
  }

  /** Other channels stand at the places of the versions that were tried. */
  forgetTriedVersions(): void {
    this.triedLiveVersions.clear();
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
    this.markTrackedLiveHealthy();
  }

  /** @param status what the server answered for a part of the stream, if it refused one */
  onError(status?: number): void {
    const { vod, playback, presentation } = this.state;
    if (presentation === 'idle') return; // a stopped stream's last word
    this.player.progress.cancelLiveHistoryTimer();
    this.player.buffering.clear();
    if (vod) {
      this.player.onDemand.onError(vod);
      return;
    }
    if (this.tryNextCatchupSource() || playback.failure !== 'none') return;
    this.failChannel(status);
  }

  /** True while the stream may still start. */
  onStartupFailure(reason: StartupFailure, probe: StartupProbe, elapsedMs: number): boolean {
    const { videoEl, vod, playback } = this.state;
    const type = videoEl?.querySelector('source')?.type;
    const deferred = reason === 'timeout' && !vod && elapsedMs < LIVE_PATIENCE_MS;
    const fields = [
      'event=playback.startup.failed',
      this.player.playbackLabel(),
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
      this.player.playbackLabel(),
      recoveryState(report),
    );
    const { vod } = this.state;
    if (vod) this.player.onDemand.reopen(vod);
    else this.reloadCurrentStream();
  }

  onStallExhausted(report: StallReport): void {
    log.error(
      'Watchdog recovery exhausted',
      'event=playback.stall.exhausted',
      this.player.playbackLabel(),
      recoveryState(report),
    );
    if (this.state.vod) {
      this.onError();
      return;
    }
    this.markLiveUnavailable('stall_exhausted');
    this.player.say(translate('player.streamError'));
    this.tryAnotherLiveVersion();
  }

  /** The provider closed a live connection that has no end of its own. */
  onLiveClosed(): void {
    const { playback, videoEl } = this.state;
    if (!this.isEndless) return; // a recording
    const seconds = videoEl ? playedSeconds(videoEl) : 0;
    if (seconds >= STEADY_SECS) playback.reconnects = 0;
    const isWorthwhile = seconds >= WORTHWHILE_SECS && this.untriedVersion() === undefined;
    if (playback.reconnects >= MAX_RECONNECTS && !isWorthwhile) {
      this.onError();
      return;
    }
    playback.reconnects++;
    this.reloadCurrentStream();
  }

  private get state(): PlayerState {
    return this.player.state;
  }

  reloadCurrentStream(): void {
    if (!this.state.currentChannel) return;
    this.player.say(translate('player.reconnecting'));
    this.player.media.renewElement();
    this.player.live.loadChannel();
  }

  /** Providers differ in where their archive answers; the next form is tried until one gave data. */
  private tryNextCatchupSource(): boolean {
    const { catchupInfo, currentChannel, videoEl, playback } = this.state;
    if (!catchupInfo || currentChannel?.catchup !== 'xtream' || playback.catchupVariantConfirmed)
      return false;
    const sources = this.player.live.catchupSources();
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
      this.player.playbackLabel(),
    );
    this.player.say(translate('player.retryingCatchup'));
    this.player.media.renewElement();
    this.player.live.loadChannel();
    return true;
  }

  /** Says what is wrong, then why as soon as the provider has told, then tries another version. */
  private failChannel(status = 0): void {
    const { playback, videoEl, currentChannel } = this.state;
    playback.failure = 'handling';
    this.player.progress.keepCatchupPlace();
    this.markLiveUnavailable('playback_error');
    log.error(
      'Video playback error',
      'event=playback.video.error',
      this.player.playbackLabel(),
      ...elementFields(videoEl),
      '| channel:',
      currentChannel?.name,
      '| url:',
      redactStreamUrl(playback.url),
    );
    this.player.say(translate('player.streamError'));
    // It may have played on by itself meanwhile.
    const isHandling = () => !playback.over.aborted && playback.failure === 'handling';
    const asked = askForStream(playback.url).then((whole) => {
      const answer = whole === 'served' ? (classifyRefusal(status) ?? whole) : whole;
      if (answer && answer !== 'served' && isHandling()) {
        this.player.say(translate(LIVE_REFUSAL_MESSAGES[answer.kind], { code: answer.status }));
      }
      return answer;
    });
    setTimeout(async () => {
      const answer = await asked;
      if (isHandling()) this.tryAnotherLiveVersion(answer);
    }, ADVANCE_DELAY_MS);
  }

  private tryAnotherLiveVersion(answer: StreamAnswer = 'served'): void {
    const { currentIndex, playback } = this.state;
    this.triedLiveVersions.add(currentIndex);
    const target = this.untriedVersion();
    if (target === undefined) {
      log.warn(
        'No other version of the channel to try',
        'event=playback.live.failed',
        this.player.playbackLabel(),
        `tried=${this.triedLiveVersions.size}`,
      );
      playback.failure = 'final';
      playback.startupPending = false;
      this.player.startupWatchdog.stop();
      this.player.pipeline.destroy(); // or they would go on asking the provider
      this.awaitReturn(answer);
      return;
    }
    log.warn(
      'Trying another version of the channel',
      'event=playback.live.version.retry',
      `from=${currentIndex}`,
      `to=${target}`,
    );
    this.restart(target);
    this.player.say(translate('player.tryingVersion'));
  }

  /** Another version of the channel that has not failed yet. */
  private untriedVersion(): number | undefined {
    const { currentIndex } = this.state;
    const versions = isLive(this.state) ? versionIndexes(currentIndex) : [];
    return versions.find((index) => index !== currentIndex && !this.triedLiveVersions.has(index));
  }

  /** The viewer still sits in front of the channel. */
  private awaitReturn(answer: StreamAnswer): void {
    const { playback } = this.state;
    const isLate = this.returnChecks >= MAX_RETURN_CHECKS;
    if (!isLive(this.state) || (answer === 'served' && (!this.hasPlayed || isLate))) return;
    const isRefused = answer !== null && answer !== 'served' && answer.kind !== 'server';
    this.returnChecks++;
    const check = async () => {
      if (playback.over.aborted || this.state.presentation !== 'full') return;
      // What was wrong stays on the screen until the provider serves the channel.
      const asksFirst = isRefused || isLate || !this.hasPlayed;
      const { url = playback.url } = this.state.currentChannel ?? {}; // another one since the list was renewed
      const isBack = !document.hidden && (!asksFirst || (await askForStream(url)) === 'served');
      if (playback.over.aborted) return;
      if (!isBack) {
        this.awaitReturn(answer);
        return;
      }
      const [chosen = this.state.currentIndex] = this.triedLiveVersions;
      this.triedLiveVersions.clear();
      this.restart(chosen);
      this.player.say(translate('player.reconnecting'));
    };
    const pause = isLate ? LATE_RETURN_CHECK_MS : RETURN_CHECK_MS;
    void new RetryPause(pause, pause).wait(playback.over).then(check);
  }

  /** Once for each playback; a channel that never failed gets no record. */
  private markTrackedLiveHealthy(): void {
    const { playback, currentChannel } = this.state;
    if (!isLive(this.state) || !currentChannel || playback.isHealthNoted) return;
    playback.isHealthNoted = true;
    const latencyMs = Math.max(0, Date.now() - playback.startedAt);
    this.store(channelHealth.recordPlaybackSuccess(currentChannel, latencyMs));
  }

  private markLiveUnavailable(reason: 'playback_error' | 'stall_exhausted'): void {
    const { currentChannel } = this.state;
    if (!isLive(this.state) || !currentChannel) return;
    this.state.playback.isHealthNoted = false;
    this.store(channelHealth.recordPlaybackFailure(currentChannel, reason));
  }

  private store(record: Promise<unknown>): void {
    record.catch((error: unknown) => {
      log.error('Channel health playback update failed', 'event=channel.health.playback.write.failed', error);
    });
  }

  private restart(index: number): void {
    this.isRestarting = true;
    try {
      this.player.play(index, undefined, undefined, this.player.isMini() ? 'mini' : 'full');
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
