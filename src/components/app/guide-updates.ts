/** Keeps the guide fresh. */

import { CONFIG } from '../../config/config';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import { setGuideClockMode } from '../../services/guide/guide-clock';
import { createLogger } from '../../services/log/logger';
import { type EpgSource, withOwnGuide } from '../../services/playlist/channel';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { ageOf } from '../../services/timing/age';
import { RetryPause } from '../../services/timing/retry-pause';

/** Between two attempts to get a guide that is missing, at first and at last. */
const FIRST_RETRY_MS = 60_000;
const LAST_RETRY_MS = 60 * 60_000;
/** A timer for hours would stand still while the computer sleeps, and the evening begin with yesterday's guide. */
const CLOCK_CHECK_MS = 60_000;

const logger = createLogger('App');

export class GuideUpdates {
  private epgRefreshTimer: ReturnType<typeof setInterval> | undefined;
  private epgChannelReloadTimer: ReturnType<typeof setTimeout> | undefined;

  /** Ends when nothing more is to be loaded. */
  private life: AbortController | null = null;
  private isRetrying = false;

  constructor() {
    epgStore.onChange(this.applyDisplayTz);
    epgStore.onChange(() => void this.getMissing());
  }

  /** Programme times follow the device or the feed, as the viewer chose. */
  readonly applyDisplayTz = (): void => {
    const offset = epgStore.tzOffsetMinutes;
    if (offset !== null) StorageService.setEpgTzOffset(offset);
    setGuideClockMode(StorageService.getTzMode(), offset ?? StorageService.getEpgTzOffset());
  };

  /** Loads the guides now and every few hours. */
  startEpgRefresh(): void {
    this.stopEpgRefresh();
    this.life = new AbortController();
    const interval = CONFIG.EPG_REFRESH_INTERVAL;
    let lastRound = Date.now();
    void this.refresh('EPG load failed:').then(() => {
      lastRound = Math.min(lastRound, epgStore.loadedAt); // what came from the cache may be due soon
    });
    this.epgRefreshTimer = setInterval(() => {
      if (ageOf(lastRound) < interval) return;
      lastRound = Date.now();
      // What would be out of date long before the next round is renewed in this one.
      this.refresh('EPG refresh failed:', interval / 2);
    }, CLOCK_CHECK_MS);
  }

  /** Until the next `startEpgRefresh` nothing is loaded. */
  stopEpgRefresh(): void {
    clearTimeout(this.epgChannelReloadTimer);
    clearInterval(this.epgRefreshTimer);
    this.life?.abort();
    this.life = null;
  }

  /** Who fails now may be back long before the next round. */
  private async getMissing(): Promise<void> {
    if (this.isRetrying) return;
    this.isRetrying = true;
    const pause = new RetryPause(FIRST_RETRY_MS, LAST_RETRY_MS);
    while (this.life && epgStore.isIncomplete) {
      await pause.wait(this.life.signal);
      if (this.life) await epgStore.refresh().catch((error) => logger.error('EPG refresh failed:', error));
    }
    this.isRetrying = false;
  }

  /** Channels changed. A burst of edits causes one reload, a moment after the last. */
  scheduleEpgReload(): void {
    clearTimeout(this.epgChannelReloadTimer);
    this.epgChannelReloadTimer = setTimeout(() => {
      const sources = epgSources();
      if (sources.length === 0) return;
      epgStore
        .load(sources, channelStore.getEpgEligibleChannels())
        .catch((error) => logger.error('EPG reload after a channel change failed:', error));
    }, CONFIG.EPG.CHANNEL_CHANGE_RELOAD_DELAY);
  }

  /** Never fails. */
  async refresh(failure = 'EPG refresh failed:', maxAge?: number): Promise<void> {
    await epgStore.refresh(maxAge).catch((error) => logger.error(failure, error));
  }
}

/** Those of the enabled sources and the viewer's own, with the viewer's time corrections; none without a source. */
export function epgSources(): EpgSource[] {
  if (!StorageService.getPlaylists().some(isSourceEnabled)) return [];
  const offsets = StorageService.getEpgOffsets();
  return withOwnGuide(channelStore.epgSources, StorageService.getEpgUrl()).map((source) => ({
    ...source,
    offsetMinutes: offsets[source.url] ?? 0,
  }));
}
