/** Leaving the application: not before everything the viewer did is stored. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { flushPlaylistCacheWrites } from '../../services/cache/playlist-cache';
import { createLogger } from '../../services/log/logger';
import { StorageService } from '../../services/storage/storage-service';
import { ExitGuard } from '../toolkit/exit-guard';
import { showToast } from '../toolkit/toast';

const logger = createLogger('App');

/** True when everything queued reached the storage. */
export async function flushUserData(reason: string): Promise<boolean> {
  const fields = ['operation=flush', `reason=${reason}`];
  try {
    await Promise.all([StorageService.flush(), flushPlaylistCacheWrites()]);
    logger.info('User data flush completed', 'event=persistence.user.flush.completed', ...fields);
    return true;
  } catch (error) {
    logger.error('User data flush failed', 'event=persistence.user.flush.failed', ...fields, error);
    return false;
  }
}

export class AppExit {
  readonly guard = new ExitGuard(() => void this.exitApp());

  constructor(
    private readonly flush: (reason: string) => Promise<boolean> = flushUserData,
    private readonly leave: () => void = () => platform.exit(),
  ) {}

  /** Back where nothing is left to go back to. */
  readonly backToExit = (): void => this.guard.request();

  private async exitApp(): Promise<void> {
    if (await this.flush('exit')) {
      this.leave();
      return;
    }
    this.guard.reset();
    showToast(translate('app.saveFailed'));
  }
}
