/** Leaving the application: not before everything the viewer did is stored. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { flushPlaylistCacheWrites } from '../../services/cache/playlist-cache';
import { createLogger } from '../../services/log/logger';
import { StorageService } from '../../services/storage/storage-service';
import { ageOf } from '../../services/timing/age';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import type { KeyAction } from '../toolkit/key-action';
import { showToast } from '../toolkit/toast';

/** How long the first Back waits for the second; the hint shows as long. */
const SECOND_PRESS_MS = 3000;

/**
 * Decides when a request to leave is meant. A host with `confirmExit` opens the prompt and leaves
 * on its confirmation; elsewhere a second request within `SECOND_PRESS_MS` leaves, and the first
 * one only shows the hint.
 */
export class ExitGuard {
  /**
   * In milliseconds; 0 means that no first press is waiting.
   */
  private backPressTime = 0;
  private readonly prompt = new ConfirmationPrompt('exit-prompt');

  constructor(
    private readonly exit: () => void,
    private readonly host: { readonly confirmExit: boolean } = platform,
  ) {}

  get visible(): boolean {
    return this.prompt.visible;
  }

  /**
   * A press that comes too late becomes the new first one. With presses at 10000, 13000 and 15999,
   * the second has age 3000 and starts over, and the third has age 2999 and exits.
   */
  request(now = Date.now()): void {
    if (this.host.confirmExit) {
      if (!this.visible) this.ask();
    } else if (ageOf(this.backPressTime, now) < SECOND_PRESS_MS) {
      this.exit();
    } else {
      this.backPressTime = now;
      showToast(translate('app.exitHint'), SECOND_PRESS_MS);
    }
  }

  /** Forgets the first Back: leaving didn't work. */
  reset(): void {
    this.backPressTime = 0;
  }

  handleAction(action: KeyAction): boolean {
    return this.prompt.handleAction(action);
  }

  private ask(): void {
    this.prompt.show({
      title: translate('app.exitConfirm'),
      message: '',
      confirmLabel: translate('app.exitYes'),
      cancelLabel: translate('app.exitNo'),
      onConfirm: this.exit,
      onCancel: () => {},
    });
  }
}

const logger = createLogger('App');

/** True when everything queued reached the storage. */
export async function flushUserData(reason: string): Promise<boolean> {
  const fields = ['operation=flush', `reason=${reason}`];
  try {
    // Both writes start together, and one rejection is enough to make the whole flush count as
    // failed.
    await Promise.all([StorageService.flush(), flushPlaylistCacheWrites()]);
    logger.info('User data flush completed', 'event=persistence.user.flush.completed', ...fields);
    return true;
  } catch (error) {
    logger.error('User data flush failed', 'event=persistence.user.flush.failed', ...fields, error);
    return false;
  }
}

/**
 * Joins the guard to the steps of leaving: `backToExit` asks the guard, which calls `exitApp` once
 * the viewer means it. `leave` runs only after `flush` has resolved with true.
 */
export class AppExit {
  readonly guard = new ExitGuard(() => void this.exitApp());

  constructor(private readonly steps: { flush(reason: string): Promise<boolean>; leave(): void }) {}

  /** Back where nothing is left to go back to. */
  readonly backToExit = (): void => this.guard.request();

  private async exitApp(): Promise<void> {
    if (await this.steps.flush('exit')) {
      this.steps.leave();
      return;
    }
    // Without this the old press time would still count, and the next Back could try to leave at
    // once instead of showing the hint again.
    this.guard.reset();
    showToast(translate('app.saveFailed'));
  }
}
