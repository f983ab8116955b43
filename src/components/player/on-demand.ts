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
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import type { EpisodePanel } from './menu/episode-panel';
import type { PlayerOsd } from './osd/player-osd';
import type { Playback, PlayerState } from './player-state';
import type { ProgressKeeper } from './progress';
import { sleepTimer } from './sleep-timer';

const log = createLogger('Player');

const { NEXT_EPISODE_SECS, UP_NEXT_COUNTDOWN } = CONFIG.PLAYER;

export interface OnDemandContext {
  readonly state: PlayerState;
  readonly progress: ProgressKeeper;
  readonly osd: Pick<PlayerOsd, 'isVisible' | 'render' | 'hide'>;
  readonly episodePanel: Pick<EpisodePanel, 'show' | 'hide'>;
  /** Saves and ends the playback before. */
  beginPlayback(): Playback;
  /** Loads the file and attaches its subtitles. */
  loadVod(item: VodPlayback): void;
  /** Gives the picture the whole screen and shows the player's view. */
  showFull(): void;
  /** Shows the player's view without a picture. */
  showView(): void;
  recreateVideoEl(): void;
  stop(): void;
  /** Nothing else covers the player. */
  canAutoRevealOsd(): boolean;
}

export class OnDemand {
  readonly episodePrompt = new ConfirmationPrompt('episode-next-prompt');
  /** Container facts of what plays, when they were read before. */
  vodInfo: MediaProbeResult | null = null;
  /** Seconds until the next film starts; 0 without a countdown. */
  upNextSeconds = 0;
  private upNextTimer: ReturnType<typeof setInterval> | undefined;
  private nextPictures: PreviewStripHandle | null = null;

  constructor(private readonly context: OnDemandContext) {}

  playVod(item: VodPlayback): void {
    const { state } = this.context;
    if (!state.videoEl) {
      log.warn('playVod ignored — no video element');
      return;
    }
    usageEvents.track('play_start', item.episodeQueue ? 'episode' : 'vod');
    const playback = this.context.beginPlayback();
    log.info('playVod', item.title, '| resume', item.resumeSecs);
    state.currentChannel = null;
    state.currentIndex = -1;
    state.currentScope = null;
    state.catchupInfo = null;
    state.vod = item;
    playback.pendingResumeSecs = Math.max(0, item.resumeSecs ?? 0);
    playback.vodPosition = playback.pendingResumeSecs;
    this.context.loadVod(item);
    void this.readContainerFacts(item);
    this.context.showFull();
  }

  exitVod(): void {
    const onBack = this.context.state.vod?.onBack;
    this.context.stop();
    onBack?.();
  }

  /** Ends everything of the title but its playback. */
  reset(): void {
    this.context.episodePanel.hide();
    void this.whenNextPicturesStop();
    this.clearUpNextTimer();
    this.episodePrompt.hide();
  }

  /** Offers the next episode shortly before this one's end. */
  watchForEnd(): void {
    const { vod, videoEl, playback } = this.context.state;
    if (!vod?.episodeQueue?.length || !videoEl || playback.episodePromptDismissed) return;
    if (videoEl.seeking || videoEl.currentTime <= 0) return;
    const remaining = videoEl.duration - videoEl.currentTime;
    const isNearEnd = remaining >= 0 && remaining <= Math.min(NEXT_EPISODE_SECS, videoEl.duration / 10);
    if (isNearEnd && this.context.canAutoRevealOsd()) this.showEpisodePrompt();
  }

  onEnded(item: VodPlayback): void {
    const { state, progress } = this.context;
    const { accountId, kind, itemId, watchlistOwner } = item;
    const sleepsNow = sleepTimer.atEnd;
    if (sleepsNow) sleepTimer.titleEnded();
    const nextEpisode = item.episodeQueue?.[0];
    const offersNext = nextEpisode && !state.playback.episodePromptDismissed && !sleepsNow;

    progress.saveWatchHistory(item, 1, 1);
    StorageService.clearResume(accountId, kind, itemId);
    if (offersNext) {
      state.playback.episodeEnded = true;
      this.showEpisodePrompt(); // over the last picture
      this.prepareNextPictures(nextEpisode);
      return;
    }

    state.vod = null; // or stopping would save a resume point again
    if (kind === 'vod') StorageService.removeWatchlist(accountId, kind, itemId);
    else if (item.episodeQueue?.length === 0 && watchlistOwner) {
      StorageService.removeWatchlist(accountId, watchlistOwner.kind, watchlistOwner.itemId);
    }
    this.context.stop();
    const [nextFilm, ...rest] = item.watchlistQueue ?? [];
    if (kind === 'vod' && nextFilm && !sleepsNow) this.startNextItem(nextFilm, rest, item.onBack);
    else item.onBack?.();
  }

  /** The countdown's "play now", and its end. */
  playNextItem(): void {
    const { vod } = this.context.state;
    if (!vod || this.upNextSeconds <= 0) return;
    this.clearUpNextTimer();
    this.playVod(vod);
  }

  cancelNextItem(): void {
    this.exitVod();
  }

  hasEpisodeList(): boolean {
    return (this.context.state.vod?.seriesEpisodes?.length ?? 0) > 1;
  }

  openEpisodePanel(): void {
    const { vod } = this.context.state;
    if (!vod?.seriesEpisodes) return;
    this.context.osd.hide();
    this.context.episodePanel.show(vod.seriesEpisodes, vod.itemId);
  }

  playFromEpisodeList(episode: VodPlayback): void {
    const { vod } = this.context.state;
    this.context.episodePanel.hide();
    const episodes = vod?.seriesEpisodes;
    if (!episodes || episode.itemId === vod.itemId) return;
    const position = episodes.findIndex(({ itemId }) => itemId === episode.itemId);
    this.context.progress.saveVodResume();
    this.context.recreateVideoEl();
    this.playVod({
      ...episode,
      resumeSecs: StorageService.getResume(episode.accountId, 'episode', episode.itemId)?.position ?? 0,
      episodeQueue: episodes.slice(position + 1),
      seriesEpisodes: episodes,
      onBack: vod.onBack,
    });
  }

  private showEpisodePrompt(): void {
    const item = this.context.state.vod;
    const next = item?.episodeQueue?.[0];
    if (!next || this.episodePrompt.visible) return;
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
    if (this.context.state.vod !== item) return;
    this.context.stop();
    this.context.recreateVideoEl();
    this.playVod({
      ...next,
      resumeSecs: 0,
      episodeQueue: item.episodeQueue?.slice(1),
      seriesEpisodes: item.seriesEpisodes,
      onBack: item.onBack,
    });
  }

  private keepWatching(): void {
    const { playback } = this.context.state;
    playback.episodePromptDismissed = true;
    void this.whenNextPicturesStop();
    if (playback.episodeEnded) this.exitVod();
  }

  private prepareNextPictures({ accountId, kind, itemId, url, title }: VodPlayback): void {
    if (this.nextPictures) return;
    this.nextPictures = startPreviewStrip(previewKey(accountId, kind, itemId), url);
    if (this.nextPictures) log.info('Next episode pictures', 'event=preview.next_episode', title);
  }

  private async whenNextPicturesStop(): Promise<void> {
    const pictures = this.nextPictures;
    this.nextPictures = null;
    if (!pictures) return;
    await pictures.stop();
    await waitForMediaReadsIdle();
  }

  private startNextItem(item: VodPlayback, rest: VodPlayback[], onBack: VodPlayback['onBack']): void {
    const { state, osd } = this.context;
    this.context.recreateVideoEl();
    state.vod = {
      ...item,
      resumeSecs: 0,
      watchlistQueue: rest,
      episodeQueue: undefined,
      seriesEpisodes: undefined,
      onBack,
    };
    this.upNextSeconds = UP_NEXT_COUNTDOWN;
    this.context.showView();
    this.upNextTimer = setInterval(() => {
      if (this.upNextSeconds <= 1) this.playNextItem();
      else {
        this.upNextSeconds--;
        osd.render();
      }
    }, 1000);
  }

  private clearUpNextTimer(): void {
    clearInterval(this.upNextTimer);
    this.upNextSeconds = 0;
  }

  private async readContainerFacts(item: VodPlayback): Promise<void> {
    this.vodInfo = null;
    const key = `${item.accountId}|media_probe|${item.kind}|${item.itemId}`;
    const facts = await probeMedia(item.url, key, { network: false });
    if (!facts || this.context.state.vod !== item) return;
    this.vodInfo = facts;
    if (this.context.osd.isVisible()) this.context.osd.render();
  }
}
