/** Keeps the guide fresh, and the screens that show programmes in step with it. */

import { CONFIG } from '../../config/config';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import { setGuideClockMode } from '../../services/guide/guide-clock';
import { createLogger } from '../../services/log/logger';
import { StorageService } from '../../services/storage/storage-service';
import { epgSources } from './guide-sources';

const logger = createLogger('App');

export class GuideUpdates {
  private refreshTimer: ReturnType<typeof setInterval> | undefined;
  private reloadTimer: ReturnType<typeof setTimeout> | undefined;

  /** @param drawProgrammes draws the screens on which programmes show */
  constructor(private readonly drawProgrammes: () => void) {}

  /** Programme times follow the device or the feed, as the viewer chose. */
  applyDisplayTimeZone(): void {
    const offset = epgStore.tzOffsetMinutes;
    if (offset !== null) StorageService.setEpgTzOffset(offset);
    setGuideClockMode(StorageService.getTzMode(), offset ?? StorageService.getEpgTzOffset());
  }

  /** New programmes are there. */
  readonly refreshViews = (): void => {
    this.applyDisplayTimeZone();
    this.drawProgrammes();
  };

  /** Loads the guides now and every few hours. */
  start(): void {
    clearInterval(this.refreshTimer);
    this.refresh('EPG load failed:');
    this.refreshTimer = setInterval(() => this.refresh('EPG refresh failed:'), CONFIG.EPG_REFRESH_INTERVAL);
  }

  /** Until the next `start` nothing is loaded. */
  stop(): void {
    clearTimeout(this.reloadTimer);
    clearInterval(this.refreshTimer);
  }

  /** Channels changed. A burst of edits causes one reload, a moment after the last. */
  scheduleReload(): void {
    clearTimeout(this.reloadTimer);
    this.reloadTimer = setTimeout(() => {
      const sources = epgSources();
      if (sources.length === 0) return;
      epgStore
        .load(sources, channelStore.getEpgEligibleChannels(), this.refreshViews)
        .catch((error) => logger.error('EPG reload after a channel change failed:', error));
    }, CONFIG.EPG.CHANNEL_CHANGE_RELOAD_DELAY);
  }

  private refresh(failure: string): void {
    epgStore.refresh(this.refreshViews).catch((error) => logger.error(failure, error));
  }
}
