/** Sources that arrive from another device are loaded when that doesn't disturb the viewer. */

import { translate } from '../../i18n/translate';
import { clearPlaylistCache } from '../../services/cache/playlist-cache';
import { createLogger } from '../../services/log/logger';
import type { PairingPayload } from '../../services/pairing/pairing-box';
import { reminderStore } from '../../services/reminders/reminder-store';
import { usageEvents } from '../../services/reporting/usage-events';
import { mergePushedSource } from '../../services/sources/merge-pushed-source';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { showToast } from '../toolkit/toast';
import type { App } from './app';

/**
 * The steps of a reload, handed in so that their order can be tested without the application. The
 * stage given to defer tells whether the cache was already cleared when the reload was put off.
 */
export interface DeferrableReload {
  shouldDefer(): boolean;
  defer(stage: 'before_clear' | 'after_clear'): void;
  clear(): Promise<void>;
  reload(): Promise<void>;
}

/** Asks twice, since clearing takes a while. True when the reload ran. */
export async function runDeferrableReload(steps: DeferrableReload): Promise<boolean> {
  if (steps.shouldDefer()) {
    steps.defer('before_clear');
    return false;
  }
  await steps.clear();
  // With the answers false, then true, the cache is already cleared but nothing is loaded. The
  // caller has to remember the reload, or the new sources would not show up.
  if (steps.shouldDefer()) {
    steps.defer('after_clear');
    return false;
  }
  await steps.reload();
  return true;
}

const logger = createLogger('App');

export class SetupReload {
  /**
   * Set when a reload is put off and taken back by the flush. It is a flag, not a count, so
   * several postponed reloads end in a single one.
   */
  private pendingSetupReload = false;
  /** Reloads run one after another. */
  private deviceSetupSync: Promise<void> = Promise.resolve();

  constructor(private readonly app: Pick<App, 'views' | 'screens' | 'loader' | 'localService'>) {}

  addPhoneSource(payload: PairingPayload): void {
    // The merge changes the array it is given. Working on a copy leaves the stored list alone
    // until setPlaylists accepts the result.
    const sources = structuredClone(StorageService.getPlaylists()) as PlaylistSource[];
    const added = mergePushedSource(sources, payload);
    reminderStore.backfillSourceIds();
    if (!StorageService.setPlaylists(sources)) {
      logger.error('Source from the phone was not persisted');
      return;
    }
    usageEvents.track('playlist_added', added.source ?? 'url');
    showToast(translate('pairing.added'));
    // The source is already stored, so there is nothing left to change: the answer true just asks
    // for a reload, which waits for its turn in the queue.
    void this.queueDeviceSetupSync(async () => true);
    this.app.localService?.publishState();
  }

  /** Makes changes when it is their turn, and reloads when they tell of other sources. Never fails. */
  queueDeviceSetupSync(makeChanges: () => Promise<boolean>): Promise<void> {
    // Each call hangs its work on the end of the chain. The catch has to stay inside the callback:
    // a rejected chain would skip the work of later calls.
    this.deviceSetupSync = this.deviceSetupSync.then(async () => {
      try {
        if (await makeChanges()) await this.reloadFromDeviceSetup();
      } catch (error) {
        logger.error('Device setup sync failed:', error);
      }
    });
    return this.deviceSetupSync;
  }

  /** Called where the viewer has come back to the live list. */
  flushPendingSetupReload(): void {
    if (!this.pendingSetupReload) return;
    // Cleared before the reload starts, because that reload may be deferred again and set the flag
    // anew. Clearing it afterwards would lose that request.
    this.pendingSetupReload = false;
    logger.info('Applying deferred setup reload', 'event=setup.reload.flush');
    void this.reloadFromDeviceSetup();
  }

  /** The viewer watches, searches or looks at something that a reload would take away. */
  shouldDeferSetupReload(): boolean {
    const { views, screens } = this.app;
    const { player, tabBar } = screens;
    const isSearching = views.entries.search.view.isActive || tabBar.searchOpen;
    // One reason is enough. On the live list, which allows a reload, a mini player still defers
    // it; with the player idle, the guide defers it because its entry has no allowsReload.
    return player.isMini() || player.isFullscreenLive() || isSearching || !views.shown.allowsReload;
  }

  private async reloadFromDeviceSetup(): Promise<void> {
    // Errors end here, since the flush doesn't wait for the result and a rejection would go
    // unhandled there.
    try {
      await runDeferrableReload({
        shouldDefer: () => this.shouldDeferSetupReload(),
        defer: (stage) => this.deferSetupReload(stage),
        clear: clearPlaylistCache,
        reload: () => {
          // Reached only after the second question, so a viewer who may be moved, for example from
          // the settings, is taken to the live list before loading begins.
          this.app.views.showView('channels');
          return this.app.loader.loadData();
        },
      });
    } catch (error) {
      logger.error('Phone source reload failed:', error);
    }
  }

  /**
   * The stage goes into the log and nowhere else. A reload put off after clearing is later
   * repeated from the start, clearing included.
   */
  private deferSetupReload(stage: string): void {
    this.pendingSetupReload = true;
    logger.info(
      'Deferring setup reload until Live',
      'event=setup.reload.deferred',
      `stage=${stage}`,
      `view=${this.app.views.top}`,
    );
  }
}
