/** Films and episodes: starting them, what follows at their end, and choosing another episode. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import type { VodPlayback } from '../../services/catalog/vod-playback';
import { createLogger } from '../../services/log/logger';
import { type MediaProbeResult, probeMedia } from '../../services/media/media-probe';
import { waitForMediaReadsIdle } from '../../services/media/media-reads';
import { type PreviewStripHandle, previewKey, startPreviewStrip } from '../../services/media/preview-strips';
import { usageEvents } from '../../services/reporting/usage-events';
import { StorageService } from '../../services/storage/storage-service';
import { redactStreamUrl } from '../../services/streams/redact-stream-url';
import { ageOf } from '../../services/timing/age';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import { elementFields } from './media-state';
import type { PlayerController } from './player-controller';
import { sleepTimer } from './sleep-timer';
import { RELEASE_CHECK_MS, RELEASE_MS } from './stream/playback-pipeline';
import { probeStreamRefusal, VOD_REFUSAL_MESSAGES } from './stream-refusal';

const log = createLogger('Player');

/**
 * Counted per playback, and set back to 0 when a started film is reopened after an ordinary break.
 */
const MAX_REFUSED_JUMPS = 4;
const { NEXT_EPISODE_SECS, UP_NEXT_COUNTDOWN, VOD_REOPEN_MIN_INTERVAL_MS } = CONFIG.PLAYER;

/**
 * Works on the state shared through the player. state.vod is both the current title and the mark
 * by which late work recognises itself: code that resumes after an await compares it with its own
 * item and gives up when they differ. onEnded() leads to the episode prompt, a countdown to the
 * next film, or back to the caller; onError() leads to another load or out of the title.
 */
export class OnDemand {
  readonly episodePrompt = new ConfirmationPrompt('episode-next-prompt');
  /** Container facts of what plays, when they were read before. */
  vodInfo: MediaProbeResult | null = null;
  /** Seconds until the next film starts; 0 without a countdown. */
  upNextSeconds = 0;
  private upNextTimer: ReturnType<typeof setInterval> | undefined;
  /**
   * Held from the end of an episode until whenNextPicturesStop() takes it; null when nothing is
   * being read.
   */
  private nextPictures: PreviewStripHandle | null = null;
  /** When another stream was left that was playing; 0 for never. */
  private leftAt = 0;

  constructor(private readonly player: PlayerController) {}

  /**
   * The state is filled before the film is loaded, and state.vod in particular before
   * readContainerFacts(), which drops its result if another title is there by then. Channel and
   * catch-up are emptied, so the title stands alone.
   */
  playVod(item: VodPlayback): void {
    const { state } = this.player;
    if (!state.videoEl) {
      log.warn('playVod ignored — no video element');
      return;
    }
    usageEvents.track('play_start', item.episodeQueue ? 'episode' : 'vod');
    const playback = this.player.beginPlayback();
    log.info('playVod', item.title, '| resume', item.resumeSecs);
    state.currentChannel = null;
    state.currentIndex = -1;
    state.currentScope = null;
    state.catchupInfo = null;
    state.vod = item;
    // A missing or negative place counts as 0. vodPosition starts at the same value, so a film
    // that fails before its element has a time is reopened at 200 if it was to resume at 200.
    playback.pendingResumeSecs = Math.max(0, item.resumeSecs ?? 0);
    playback.vodPosition = playback.pendingResumeSecs;
    this.player.media.loadVod(item);
    void this.readContainerFacts(item);
    state.presentation = 'full';
    this.player.layout.activate();
    this.player.showView();
  }

  /**
   * onBack is taken from the title before stop() and called after it, so it doesn't depend on what
   * stopping leaves in the state.
   */
  exitVod(): void {
    const onBack = this.player.state.vod?.onBack;
    this.player.stop();
    onBack?.();
  }

  /** Ends everything of the title but its playback. */
  reset(): void {
    const { videoEl, playback } = this.player.state;
    // Noted only if the stream had started or the element had metadata; onError() measures from
    // here whether a refusal may be due to the stream just left.
    if (playback.vodStarted || (videoEl && videoEl.readyState > 0)) this.leftAt = Date.now();
    this.player.episodePanel.hide();
    void this.whenNextPicturesStop();
    this.clearUpNextTimer();
    this.episodePrompt.hide();
  }

  /** Offers the next episode shortly before this one's end. */
  watchForEnd(): void {
    // An empty queue or a dismissed prompt ends this early.
    const { vod, videoEl, playback } = this.player.state;
    if (!vod?.episodeQueue?.length || !videoEl || playback.episodePromptDismissed) return;
    if (videoEl.seeking || videoEl.currentTime <= 0) return;
    const remaining = videoEl.duration - videoEl.currentTime;
    // The window is the last tenth, capped at NEXT_EPISODE_SECS: 20 seconds of video give 2, so it
    // opens at 18. While the duration is unknown, remaining is NaN and both comparisons are false.
    const isNearEnd = remaining >= 0 && remaining <= Math.min(NEXT_EPISODE_SECS, videoEl.duration / 10);
    if (isNearEnd && this.player.canAutoRevealOsd()) this.showEpisodePrompt();
  }

  /**
   * A film that hasn't started is simply retried while another stream was left less than
   * RELEASE_MS ago. This doesn't use up the reopenings that reopenVod() limits.
   */
  onError(item: VodPlayback): void {
    const { vodStarted } = this.player.state.playback;
    if (!vodStarted && ageOf(this.leftAt) < RELEASE_MS) this.tryAgainSoon(item);
    else if (!this.reopenVod(item)) this.leaveFailedVod(item);
  }

  /**
   * With a next episode the title stays current under the prompt, and nothing is stopped yet.
   * Otherwise it is stopped, and a film may hand over to the next of its watchlist. A sleep timer
   * set to the end of the title, or a prompt dismissed earlier, rules the episode offer out; the
   * sleep timer also rules out the next film.
   */
  onEnded(item: VodPlayback): void {
    const { state, progress } = this.player;
    const { accountId, kind, itemId, watchlistOwner } = item;
    // Read before titleEnded() and kept, since two later decisions depend on it.
    const sleepsNow = sleepTimer.atEnd;
    if (sleepsNow) sleepTimer.titleEnded();
    const nextEpisode = item.episodeQueue?.[0];
    const offersNext = nextEpisode && !state.playback.episodePromptDismissed && !sleepsNow;

    // Position 1 of duration 1 records the title as watched to its end, whatever the element
    // reports.
    progress.saveWatchHistory(item, 1, 1);
    StorageService.clearResume(accountId, kind, itemId);
    if (offersNext) {
      state.playback.episodeEnded = true;
      this.showEpisodePrompt(); // over the last picture
      this.prepareNextPictures(nextEpisode);
      return;
    }

    state.vod = null; // or stopping would save a resume point again
    // A film leaves the watchlist by itself, a series with its last episode. An empty queue means
    // the last one; an undefined queue says nothing about it and removes nothing.
    if (kind === 'vod') StorageService.removeWatchlist(accountId, kind, itemId);
    else if (item.episodeQueue?.length === 0 && watchlistOwner) {
      StorageService.removeWatchlist(accountId, watchlistOwner.kind, watchlistOwner.itemId);
    }
    this.player.stop();
    const [nextFilm, ...rest] = item.watchlistQueue ?? [];
    if (kind === 'vod' && nextFilm && !sleepsNow) this.startNextItem(nextFilm, rest, item.onBack);
    else item.onBack?.();
  }

  /** The countdown's "play now", and its end. */
  playNextItem(): void {
    // During the countdown state.vod already holds the next film. Clearing the timer sets the
    // seconds to 0, so a second call finds nothing to start.
    const { vod } = this.player.state;
    if (!vod || this.upNextSeconds <= 0) return;
    this.clearUpNextTimer();
    this.playVod(vod);
  }

  cancelNextItem(): void {
    // The waiting film carries the onBack of the one that ended, so this returns to where the
    // viewer came from.
    this.exitVod();
  }

  hasEpisodeList(): boolean {
    // A list with one episode offers no choice.
    return (this.player.state.vod?.seriesEpisodes?.length ?? 0) > 1;
  }

  openEpisodePanel(): void {
    const { vod } = this.player.state;
    if (!vod?.seriesEpisodes) return;
    this.player.osd.hide();
    this.player.episodePanel.show(vod.seriesEpisodes, vod.itemId);
  }

  closeEpisodePanel(): void {
    this.player.episodePanel.hide();
    // The prompt was held back while the panel was open, so an episode that ended meanwhile gets
    // it now.
    if (this.player.state.playback.episodeEnded) this.showEpisodePrompt();
  }

  /**
   * Picking the current episode only closes the panel. For another, the queue is what follows it
   * in the list: position 2 of 5 leaves the episodes at 3 and 4.
   */
  playFromEpisodeList(episode: VodPlayback): void {
    const { vod } = this.player.state;
    const episodes = vod?.seriesEpisodes;
    if (!episodes || episode.itemId === vod.itemId) {
      this.closeEpisodePanel();
      return;
    }
    const position = episodes.findIndex(({ itemId }) => itemId === episode.itemId);
    // Saved first, while the element and state.vod still belong to the episode being left.
    this.player.progress.saveVodResume();
    this.player.media.recreateVideoEl();
    this.playVod({
      ...episode,
      resumeSecs: StorageService.getResume(episode.accountId, 'episode', episode.itemId)?.position ?? 0,
      episodeQueue: episodes.slice(position + 1),
      seriesEpisodes: episodes,
      onBack: vod.onBack,
    });
  }

  /** Loads the film again and goes on at its place. */
  reopen(item: VodPlayback): void {
    const { videoEl, playback } = this.player.state;
    if (!videoEl) return;
    playback.vodReopenedAt = Date.now();
    playback.vodStarted = false;
    // An element that is paused and has an error doesn't count as paused by the viewer; only
    // wasPaused speaks for that case.
    const isPaused = playback.wasPaused || (videoEl.paused && !videoEl.error);
    // A pending seek wins, even one to 0, because ?? skips only null and undefined. A current time
    // of 0 does fall through to vodPosition, as an element that never got going reports 0.
    const position = playback.pendingSeekTarget ?? (videoEl.currentTime || playback.vodPosition);
    log.warn(
      'VOD failed mid-play; reopening it',
      'event=playback.vod.reopen',
      this.player.playbackLabel(),
      ...elementFields(videoEl),
      `position=${position.toFixed(1)}`,
    );
    this.player.say(translate('player.reconnecting'));
    this.player.pipeline.destroy();
    this.player.media.renewElement();
    // The place was read from the old element and is handed on as a resume point; seeks meant for
    // that element are dropped.
    playback.pendingResumeSecs = position;
    playback.pendingSeekTarget = null;
    playback.resubmittedSeekTarget = null;
    this.player.media.loadVod(item, { paused: isPaused, again: true });
  }

  /** The provider may still count the stream that was just left, and refuse this one for it. */
  private tryAgainSoon(item: VodPlayback): void {
    const { startupWatchdog, state } = this.player;
    // Taken now, so the timer asks about the playback that failed and not about whichever is
    // current when it fires.
    const { over } = state.playback;
    startupWatchdog.stop(); // or it would report the same failure
    setTimeout(() => {
      if (!over.aborted) this.reopen(item);
    }, RELEASE_CHECK_MS);
  }

  /** A film that broke while it played is opened again at its place, at most once a minute by itself. */
  private reopenVod(item: VodPlayback): boolean {
    const { videoEl, playback } = this.player.state;
    if (!videoEl) return false;
    const isDue = ageOf(playback.vodReopenedAt) >= VOD_REOPEN_MIN_INTERVAL_MS;
    // A started film is reopened when the interval has passed, or when the viewer has sought since
    // the last reopening. Reopened at second 0 and broken at 20, it is given up unless they sought
    // in between.
    if (playback.vodStarted && (isDue || playback.viewerSeekAt > playback.vodReopenedAt)) {
      playback.vodRefusedJumps = 0;
    } else if (isRefusedJump(videoEl, playback.vodStarted) && playback.vodRefusedJumps < MAX_REFUSED_JUMPS) {
      playback.vodRefusedJumps += 1;
    } else {
      return false;
    }
    this.reopen(item);
    return true;
  }

  /**
   * The log line comes before stop(), while the element still has its error. The general message
   * is shown at once; the probe's answer arrives later and adds the reason, unless a title is
   * current again by then.
   */
  private leaveFailedVod(item: VodPlayback): void {
    const { videoEl, playback } = this.player.state;
    this.player.state.vod = null; // the last checkpoint stands; nothing is saved of the failed state
    log.warn(
      'VOD playback error',
      'event=playback.vod.error',
      this.player.playbackLabel(),
      item.title,
      ...elementFields(videoEl),
      `started=${playback.vodStarted}`,
      `url=${redactStreamUrl(item.url)}`,
    );
    this.player.stop();
    item.onBack?.();
    this.player.tell(translate('player.unableToPlay'));
    void probeStreamRefusal(item.url).then((refusal) => {
      if (!refusal || this.player.state.vod) return; // the viewer is trying again
      this.player.tell(translate(VOD_REFUSAL_MESSAGES[refusal.kind], { code: refusal.status }));
    });
  }

  /** Waits while the viewer looks for an episode themselves. */
  private showEpisodePrompt(): void {
    const item = this.player.state.vod;
    const next = item?.episodeQueue?.[0];
    // watchForEnd() and onEnded() can both ask for the prompt, so one that is already up is left
    // as it is.
    if (!next || this.episodePrompt.visible || this.player.episodePanel.visible) return;
    this.episodePrompt.show({
      title: translate('player.nextEpisode'),
      message: next.title,
      confirmLabel: translate('player.playNow'),
      cancelLabel: translate('player.keepWatching'),
      onConfirm: () => void this.playNextEpisode(item, next),
      onCancel: () => this.keepWatching(),
    });
  }

  private async playNextEpisode(item: VodPlayback, next: VodPlayback): Promise<void> {
    // Its preview is read from the same provider; both at once may be one connection too many.
    if (this.nextPictures) await this.whenNextPicturesStop();
    // Another title may have been started or this one left during the wait.
    if (this.player.state.vod !== item) return;
    // The next episode starts from 0, and the queue loses its first entry, which is the one
    // starting now.
    this.player.stop();
    this.player.media.recreateVideoEl();
    this.playVod({
      ...next,
      resumeSecs: 0,
      episodeQueue: item.episodeQueue?.slice(1),
      seriesEpisodes: item.seriesEpisodes,
      onBack: item.onBack,
    });
  }

  private keepWatching(): void {
    const { playback } = this.player.state;
    // Keeps both watchForEnd() and onEnded() from offering again. If the episode is already over
    // there is nothing left to watch, so the title is left.
    playback.episodePromptDismissed = true;
    void this.whenNextPicturesStop();
    if (playback.episodeEnded) this.exitVod();
  }

  private prepareNextPictures({ accountId, kind, itemId, url, title }: VodPlayback): void {
    // One reading at a time; startPreviewStrip() may also give null, in which case nothing has to
    // be stopped later.
    if (this.nextPictures) return;
    this.nextPictures = startPreviewStrip(previewKey(accountId, kind, itemId), url);
    if (this.nextPictures) log.info('Next episode pictures', 'event=preview.next_episode', title);
  }

  private async whenNextPicturesStop(): Promise<void> {
    const pictures = this.nextPictures;
    // Emptied before the first await, so a second caller doesn't stop the same reading again.
    this.nextPictures = null;
    if (!pictures) return;
    await pictures.stop();
    await waitForMediaReadsIdle();
  }

  private startNextItem(item: VodPlayback, rest: VodPlayback[], onBack: VodPlayback['onBack']): void {
    const { state, osd } = this.player;
    this.player.media.recreateVideoEl();
    // Nothing is loaded here: the film is only put in place for display, and playNextItem() starts
    // it. Episode fields are emptied, and the rest of the watchlist travels along for the film
    // after it.
    state.vod = {
      ...item,
      resumeSecs: 0,
      watchlistQueue: rest,
      episodeQueue: undefined,
      seriesEpisodes: undefined,
      onBack,
    };
    this.upNextSeconds = UP_NEXT_COUNTDOWN;
    this.player.showView();
    this.upNextTimer = setInterval(() => {
      // A countdown of 10 falls to 1 in nine ticks, and the tenth plays, so 0 is never drawn.
      if (this.upNextSeconds <= 1) this.playNextItem();
      else {
        this.upNextSeconds--;
        osd.render();
      }
    }, 1000);
  }

  private clearUpNextTimer(): void {
    clearInterval(this.upNextTimer);
    // The seconds go with the timer, because playNextItem() takes a value above 0 as a running
    // countdown.
    this.upNextSeconds = 0;
  }

  private async readContainerFacts(item: VodPlayback): Promise<void> {
    // Emptied at once, so the facts of the title before don't stand for this one while the lookup
    // runs.
    this.vodInfo = null;
    const key = `${item.accountId}|media_probe|${item.kind}|${item.itemId}`;
    // Without the network: no connection to the provider is opened beside the film's own.
    const facts = await probeMedia(item.url, key, { network: false });
    if (!facts || this.player.state.vod !== item) return;
    this.vodInfo = facts;
    this.player.noteChange();
  }
}

/**
 * To reach a film's index or the place where it goes on, the element ends its connection and opens another. A provider
 * that allows one may not have noticed the end of the first by then, and refuse the second.
 */
function isRefusedJump({ error, seeking }: HTMLVideoElement, isStarted: boolean): boolean {
  // Matters while the element seeks or before the film has started. Without an error the optional
  // chain gives undefined, which the comparison turns into false.
  return (seeking || !isStarted) && error?.message.includes('PIPELINE_ERROR_READ') === true;
}
