/**
 * Some televisions run a service of the application's own beside it: it takes playlists and settings from the
 * viewer's phone, and can call for reminders. It runs while the application can be seen.
 */

import { CONFIG } from '../../config/config';
import { callLuna, hasLunaBridge, type LunaCall, type LunaReply } from '../../platform/luna-bridge';
import { channelStore } from '../../services/channels/channel-store';
import { setServicePort } from '../../services/companion/service-address';
import { setupClient } from '../../services/companion/setup-client';
import { createLogger } from '../../services/log/logger';
import { reminderStore } from '../../services/reminders/reminder-store';
import { isSourceEnabled } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';

export interface LocalServiceHandlers {
  flushUserData(reason: string): unknown;
  /** Makes changes when it is their turn, and loads the channels anew when they tell of other sources. */
  queueDeviceSetupSync(makeChanges: () => Promise<boolean>): Promise<void>;
  /** Both draw the settings page, if it shows them. */
  refreshSetupInfo(): Promise<void>;
  refreshUploads(): Promise<void>;
  loadData(): Promise<void>;
}

const SERVICE = `luna://${CONFIG.SERVICE_ID}`;
const ANSWER_WITHIN_MS = 3000;

const logger = createLogger('App');

export class LocalService {
  /** A start waits for its answer. */
  private bundledServiceStarting = false;
  /** Ends with the next start: only the last one's answer counts. */
  private lastStart = new AbortController();
  /** The service was told to stop after it had been told to start. */
  private isStopped = false;
  private serviceEventsSubscription: LunaCall | null = null;
  /** The service has said whether it calls for reminders. */
  private remindersInitialized = false;
  /** The viewer has no source yet: the first one to arrive is loaded at once. */
  private enterChannelsAfterUploadSync = StorageService.getPlaylists().length === 0;
  /** The first channels were loaded before the service ran, which has the files that were sent to it. */
  private mayLackUploads = true;

  constructor(private readonly handlers: LocalServiceHandlers) {}

  /** Before the first channels are loaded, which the viewer may not wait for. */
  bindBundledServiceLifecycle(): void {
    let wasHidden = document.hidden;
    document.addEventListener('visibilitychange', () => {
      if (document.hidden === wasHidden) return;
      wasHidden = document.hidden;
      if (wasHidden) {
        this.handlers.flushUserData('background');
        logger.info('App backgrounded — stopping bundled service');
        this.stopBundledService();
      } else if (this.bundledServiceStarting) {
        logger.info('App foregrounded while bundled service start is pending');
      } else {
        logger.info('App foregrounded — restarting bundled service');
        void this.run('Bundled service restart failed:');
      }
    });
  }

  /** Starts the service and does all that follows. Never fails. */
  async run(failure = 'Bundled service initialization failed:'): Promise<void> {
    try {
      if (await this.startBundledService()) await this.finishBundledServiceInit();
    } catch (error) {
      logger.error(failure, error);
    }
  }

  /** True when the service answered in time. One that answers later is taken into use then. */
  async startBundledService(): Promise<boolean> {
    if (this.bundledServiceStarting) return false;
    if (!hasLunaBridge()) {
      logger.debug('webOS Luna service bus not available — skipping bundled service start');
      return false;
    }
    this.bundledServiceStarting = true;
    this.isStopped = false;
    this.lastStart.abort();
    this.lastStart = new AbortController();
    const { signal } = this.lastStart;
    logger.info(`Calling ${SERVICE}/start ...`);
    let reason = 'timeout after 3s';
    const hasStarted = await ask('start', {
      onSuccess: (reply) => {
        reason = 'onSuccess';
        return !signal.aborted && this.onStarted(reply);
      },
      onFailure: (reply) => {
        reason = 'onFailure';
        logger.error('Bundled service start onFailure:', JSON.stringify(reply));
      },
      onLate: () => {
        this.finishBundledServiceInit().catch((error) =>
          logger.error('Late bundled service initialization failed:', error),
        );
      },
    });
    if (!signal.aborted) this.bundledServiceStarting = false;
    logger.info('startBundledService settled:', reason);
    return hasStarted;
  }

  /** Nobody asks the service anything from now on, whenever it stops. */
  stopBundledService(): void {
    this.serviceEventsSubscription?.cancel();
    this.serviceEventsSubscription = null;
    setServicePort(null);
    this.isStopped = true;
    if (!hasLunaBridge()) return;
    callLuna(SERVICE, {
      method: 'stop',
      onSuccess: (reply) => logger.info('Bundled service stop onSuccess:', JSON.stringify(reply)),
      onFailure: (reply) => logger.warn('Bundled service stop onFailure:', JSON.stringify(reply)),
    });
  }

  /** The setup page shows the sources as they are now. */
  publishState(): void {
    void setupClient.publishState();
  }

  private onStarted(reply: LunaReply): boolean {
    this.bundledServiceStarting = false;
    if (document.hidden) {
      logger.info('Bundled service started after app was hidden — stopping it');
      this.stopBundledService();
      return false;
    }
    if (this.isStopped) {
      // Hidden and shown again meanwhile: the service has stopped after this start.
      void this.run('Bundled service restart failed:');
      return false;
    }
    if (typeof reply.port === 'number') setServicePort(reply.port);
    logger.info('Bundled service start onSuccess:', JSON.stringify(reply));
    return true;
  }

  private async finishBundledServiceInit(): Promise<void> {
    if (document.hidden) return;
    const { handlers } = this;
    this.subscribeToServiceEvents();
    if (!this.remindersInitialized) {
      const isKnown = await this.queryDevMode();
      reminderStore.reschedulePending();
      this.remindersInitialized = isKnown;
    }
    await this.applySetupChanges();
    this.publishState();
    await handlers.refreshSetupInfo();
    await handlers.refreshUploads();
    await this.loadChannelsAfterFirstUpload();
    await this.loadMissedUploads();
  }

  /** On a television in developer mode the service itself calls for reminders. True when it has answered. */
  private async queryDevMode(): Promise<boolean> {
    reminderStore.devMode = false;
    if (!hasLunaBridge()) {
      logger.debug('Luna unavailable — dev-mode alert disabled, using in-app prompt');
      return false;
    }
    return ask('getDevMode', {
      onSuccess: ({ devmode }) => {
        if (document.hidden) return false;
        reminderStore.devMode = devmode === true;
        logger.info('getDevMode:', reminderStore.devMode);
        return true;
      },
      onFailure: (reply) => logger.warn('getDevMode onFailure:', JSON.stringify(reply)),
      onLate: () => {
        this.remindersInitialized = true;
        reminderStore.reschedulePending();
      },
    });
  }

  private subscribeToServiceEvents(): void {
    if (!hasLunaBridge()) {
      logger.debug('Luna unavailable — service event subscription skipped');
      return;
    }
    this.serviceEventsSubscription?.cancel();
    logger.info(`Subscribing to ${SERVICE}/serviceEvents ...`);
    this.serviceEventsSubscription = callLuna(SERVICE, {
      method: 'serviceEvents',
      subscribe: true,
      onSuccess: (push) => {
        logger.info('serviceEvents push:', JSON.stringify(push));
        if (push.subscribed === true) return;
        if (push.event === 'setup-changed') void this.applySetupChanges();
        else void this.takeUploads();
      },
      onFailure: (reply) => logger.warn('serviceEvents subscription failed:', JSON.stringify(reply)),
    });
  }

  /** What the viewer changed on the setup page. */
  private applySetupChanges(): Promise<void> {
    return this.handlers.queueDeviceSetupSync(() => setupClient.applyPendingActions());
  }

  private async takeUploads(): Promise<void> {
    try {
      await this.handlers.refreshUploads();
      await this.loadChannelsAfterFirstUpload();
    } catch (error) {
      logger.error('Upload event refresh failed:', error);
    }
  }

  private async loadChannelsAfterFirstUpload(): Promise<void> {
    if (!this.enterChannelsAfterUploadSync || StorageService.getPlaylists().length === 0) return;
    this.enterChannelsAfterUploadSync = false;
    const hasChannels = channelStore.channels.length > 0; // of a source that was entered here meanwhile
    if (!hasChannels) await this.handlers.loadData();
  }

  private async loadMissedUploads(): Promise<void> {
    if (!this.mayLackUploads) return;
    this.mayLackUploads = false;
    const failures = StorageService.getPlaylistFailStreaks();
    const isMissed = StorageService.getPlaylists().some(
      (source) => source.source === 'upload' && isSourceEnabled(source) && failures[source.id],
    );
    if (isMissed) await this.handlers.queueDeviceSetupSync(async () => true);
  }
}

interface AnswerHandlers {
  /** False when the answer is of no use any more. */
  onSuccess(reply: LunaReply): boolean;
  onFailure(reply: LunaReply): void;
  /** After a useful answer that nobody waited for any longer. */
  onLate(): void;
}

/** Settles with true for a useful answer, with false after a failure or three seconds. */
function ask(method: string, { onSuccess, onFailure, onLate }: AnswerHandlers): Promise<boolean> {
  return new Promise((resolve) => {
    let isLate = false;
    const timer = setTimeout(() => {
      isLate = true;
      resolve(false);
    }, ANSWER_WITHIN_MS);
    callLuna(SERVICE, {
      method,
      onSuccess: (reply) => {
        const isUseful = onSuccess(reply);
        if (isUseful && isLate) onLate();
        resolve(isUseful);
      },
      onFailure: (reply) => {
        onFailure(reply);
        resolve(false);
      },
      onComplete: () => clearTimeout(timer),
    });
  });
}
