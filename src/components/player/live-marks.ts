/** What live playback tells about channels: which were watched lately, and which work. */

import { CONFIG } from '../../config/config';
import { channelHealth } from '../../services/health/channel-health';
import { createLogger } from '../../services/log/logger';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import { isLive, type PlayerState } from './player-state';

const log = createLogger('Player');

/**
 * Keeps no marks of its own: the timer and both flags live in the state's playback object.
 */
export class LiveMarks {
  constructor(private readonly state: PlayerState) {}

  /** Run whenever the stream starts to move: five seconds without a break make a channel a watched one. */
  confirmLiveHistory(): void {
    const { playback, currentChannel, videoEl } = this.state;
    if (!isLive(this.state) || !currentChannel) return;
    // A running timer is left alone, so repeated calls do not put off the five seconds. A break
    // has to end it through cancelLiveHistoryTimer.
    if (playback.isHistoryWritten || playback.historyTimer !== undefined) return;
    playback.historyTimer = setTimeout(() => {
      // Cleared before the checks, so that a later call can start a new timer if they refuse this
      // one.
      playback.historyTimer = undefined;
      if (playback.over.aborted || this.state.videoEl !== videoEl || videoEl?.paused || !isLive(this.state))
        return;
      StorageService.touchRecentlyWatchedLive(streamKey(currentChannel));
      playback.isHistoryWritten = true;
    }, CONFIG.RECENTLY_WATCHED.LIVE_CONFIRM_MS);
  }

  cancelLiveHistoryTimer(): void {
    const { playback } = this.state;
    clearTimeout(playback.historyTimer);
    playback.historyTimer = undefined;
  }

  /** Once for each playback; a channel that never failed gets no record. */
  markTrackedLiveHealthy(): void {
    const { playback, currentChannel } = this.state;
    if (!isLive(this.state) || !currentChannel || playback.isHealthNoted) return;
    // Set before the write has finished, so a second call in the meantime records nothing.
    playback.isHealthNoted = true;
    // A clock that was set back would give a negative latency.
    const latencyMs = Math.max(0, Date.now() - playback.startedAt);
    this.write(channelHealth.recordPlaybackSuccess(currentChannel, latencyMs));
  }

  markLiveUnavailable(reason: 'playback_error' | 'stall_exhausted'): void {
    const { currentChannel } = this.state;
    if (!isLive(this.state) || !currentChannel) return;
    // Lets the same playback be noted as healthy again once it recovers.
    this.state.playback.isHealthNoted = false;
    this.write(channelHealth.recordPlaybackFailure(currentChannel, reason));
  }

  /**
   * Callers do not wait for the record; a failed write is logged here and does not disturb
   * playback.
   */
  private write(record: Promise<unknown>): void {
    record.catch((error: unknown) => {
      log.error('Channel health playback update failed', 'event=channel.health.playback.write.failed', error);
    });
  }
}
