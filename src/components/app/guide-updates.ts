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
  private epgRefreshTimer: ReturnType<typeof setInterval> | undefined;
  private epgChannelReloadTimer: ReturnType<typeof setTimeout> | undefined;

  /** @param drawProgrammes draws the screens on which programmes show */
  constructor(private readonly drawProgrammes: () => void) {}

  /** Programme times follow the device or the feed, as the viewer chose. */
  applyDisplayTz(): void {
    const offset = epgStore.tzOffsetMinutes;
    if (offset !== null) StorageService.setEpgTzOffset(offset);
    setGuideClockMode(StorageService.getTzMode(), offset ?? StorageService.getEpgTzOffset());
  }

  /** New programmes are there. */
  readonly refreshEpgDependentViews = (): void => {
    this.applyDisplayTz();
    this.drawProgrammes();
  };

  /** Loads the guides now and every few hours. */
  startEpgRefresh(): void {
    clearInterval(this.epgRefreshTimer);
    this.refresh('EPG load failed:');
    this.epgRefreshTimer = setInterval(
      () => this.refresh('EPG refresh failed:'),
      CONFIG.EPG_REFRESH_INTERVAL,
    );
  }

  /** Until the next `startEpgRefresh` nothing is loaded. */
  stopEpgRefresh(): void {
    clearTimeout(this.epgChannelReloadTimer);
    clearInterval(this.epgRefreshTimer);
  }

  /** Channels changed. A burst of edits causes one reload, a moment after the last. */
  scheduleEpgReload(): void {
    clearTimeout(this.epgChannelReloadTimer);
    this.epgChannelReloadTimer = setTimeout(() => {
      const sources = epgSources();
      if (sources.length === 0) return;
      epgStore
        .load(sources, channelStore.getEpgEligibleChannels(), this.refreshEpgDependentViews)
        .catch((error) => logger.error('EPG reload after a channel change failed:', error));
    }, CONFIG.EPG.CHANNEL_CHANGE_RELOAD_DELAY);
  }

  private refresh(failure: string): void {
    epgStore.refresh(this.refreshEpgDependentViews).catch((error) => logger.error(failure, error));
  }
}
