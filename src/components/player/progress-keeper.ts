/** Keeps the viewer's place: resume points, the watch history and the progress in archive programmes. */

import { CONFIG } from '../../config/config';
import { splitTitleParts } from '../../services/catalog/episode-names';
import { isPlaybackFinished } from '../../services/catalog/playback-finished';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import type { WatchHistoryEntry } from '../../services/storage/user-data-records';
import { urlExtension } from '../../services/streams/stream-type';
import { ageOf } from '../../services/timing/age';
import { isLive, type PlayerState, shownPosition } from './player-state';

const { HISTORY_MIN_SECS, HISTORY_MIN_FRACTION } = CONFIG.XTREAM;
const { CHECKPOINT_INTERVAL, FINISH_PAD, RESUME_MIN_SECS } = CONFIG.CATCHUP;
const { VOD_CHECKPOINT_MS } = CONFIG.PLAYER;

/** The part of a programme that must be there or seen before its end counts as its end. */
const WHOLE_PROGRAMME = 0.9;

export class ProgressKeeper {
  constructor(private readonly state: PlayerState) {}

  /** Saves now and then while something plays; run on every move of the position. */
  checkpoint(now = Date.now()): void {
    const { playback, vod, catchupInfo } = this.state;
    const interval = vod ? VOD_CHECKPOINT_MS : CHECKPOINT_INTERVAL;
    if ((!vod && !catchupInfo) || ageOf(playback.checkpointAt, now) < interval) return;
    playback.checkpointAt = now;
    if (vod) this.saveVodResume(false);
    else this.saveCatchupProgress();
  }

  /** Run whenever the stream starts to move: five seconds without a break make a channel a watched one. */
  confirmLiveHistory(): void {
    const { playback, currentChannel, videoEl } = this.state;
    if (!isLive(this.state) || !currentChannel) return;
    if (playback.isHistoryWritten || playback.historyTimer !== undefined) return;
    playback.historyTimer = setTimeout(() => {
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

  saveVodResume(withHistory = true): void {
    const { vod, videoEl, playback } = this.state;
    if (!vod || !videoEl || playback.episodeEnded) return;
    const { duration } = videoEl;
    if (!Number.isFinite(duration) || duration <= 0) return;
    const position = shownPosition(this.state);
    if (withHistory) this.saveWatchHistory(vod, position, duration);
    StorageService.setResume({
      accountId: vod.accountId,
      kind: vod.kind,
      itemId: vod.itemId,
      name: vod.title,
      poster: vod.poster,
      ext: urlExtension(vod.url),
      position,
      duration,
      updatedAt: Date.now(),
      episodeQueue: vod.episodeQueue,
      watchlistOwner: vod.watchlistOwner,
      searchMeta: vod.searchMeta,
      versionTag: vod.versionTag,
      originalLanguage: vod.originalLanguage,
    });
  }

  /** From five minutes or a tenth of the title on, whichever comes first. */
  saveWatchHistory(item: VodPlayback, position: number, duration: number): void {
    const itemId = item.kind === 'vod' ? item.itemId : item.watchlistOwner?.itemId;
    if (!itemId || !item.accountId) return;
    const progress = duration > 0 ? Math.min(1, position / duration) : 0;
    if (position < HISTORY_MIN_SECS && progress < HISTORY_MIN_FRACTION) return;
    StorageService.recordWatchHistory({
      accountId: item.accountId,
      kind: item.kind === 'vod' ? 'movies' : 'series',
      itemId,
      name: item.historyName || (item.kind === 'vod' ? item.title : splitTitleParts(item.title)[0]!),
      progress,
      plays: this.state.playback.vodHistoryRecorded ? 0 : 1,
      watchedAt: Date.now(),
      lastEpisode: lastEpisode(item, position, duration),
    });
    this.state.playback.vodHistoryRecorded = true;
  }

  /** The stream of an archive programme is taken down or has failed: it goes on from here when it is opened again. */
  keepCatchupPlace(): void {
    const { catchupInfo, playback } = this.state;
    if (!catchupInfo) return;
    this.saveCatchupProgress();
    const resumeSecs = Math.max(shownPosition(this.state), playback.pendingResumeSecs);
    this.state.catchupInfo = { ...catchupInfo, resumeSecs };
  }

  /** `ended`: the stream came to its end, which isn't always the programme's. */
  saveCatchupProgress({ ended = false } = {}): void {
    const { catchupInfo, currentChannel, videoEl, playback } = this.state;
    if (!catchupInfo || !currentChannel?.catchupSource) return;
    const length = catchupInfo.end - catchupInfo.start;
    // A resume point that can't be reached yet must not be lost to the start of the programme.
    const position = Math.max(shownPosition(this.state), playback.pendingResumeSecs);
    const duration = archiveDuration(videoEl?.duration, length);
    const completed =
      (ended && position >= length * WHOLE_PROGRAMME) || (duration > 0 && position >= duration - FINISH_PAD);
    if (!completed && position < RESUME_MIN_SECS) return;
    const { epgSourceUrl, title, description, icon } = catchupInfo;
    StorageService.setCatchupProgress(
      {
        channelKey: streamKey(currentChannel),
        progStart: catchupInfo.start * 1000,
        progEnd: catchupInfo.end * 1000,
        epgSourceUrl,
        title,
        description,
        icon,
        position,
        duration,
        updatedAt: Date.now(),
        completed,
      },
      currentChannel.catchupDays,
    );
  }
}

/**
 * The stream's own length where it can be believed: a connection that the provider closes early leaves a
 * finite but short one behind.
 */
function archiveDuration(streamDuration: number | undefined, programmeLength: number): number {
  const isWhole = Number.isFinite(streamDuration) && streamDuration! >= programmeLength * WHOLE_PROGRAMME;
  return isWhole ? streamDuration! : programmeLength;
}

function lastEpisode(
  { kind, searchMeta }: VodPlayback,
  position: number,
  duration: number,
): WatchHistoryEntry['lastEpisode'] {
  const { season, episode } = searchMeta ?? {};
  if (kind !== 'episode' || season === undefined || episode === undefined) return undefined;
  return { season, episode, finished: isPlaybackFinished(position, duration, kind) };
}
