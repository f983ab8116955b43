/** Decides how Back leaves the application: by a second press, or after a question. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { ConfirmationPrompt } from './confirmation-prompt';
import type { KeyAction } from './key-action';
import { showToast } from './toast';

/** How long the first Back waits for the second; the hint shows as long. */
const SECOND_PRESS_MS = 3000;

export class ExitGuard {
  private backPressTime = 0;
  private readonly prompt = new ConfirmationPrompt('exit-prompt');

  constructor(
    private readonly exit: () => void,
    private readonly host: { readonly confirmExit: boolean } = platform,
  ) {}

  get visible(): boolean {
    return this.prompt.visible;
  }

  request(now = Date.now()): void {
    if (this.host.confirmExit) {
      if (!this.visible) this.ask();
    } else if (now - this.backPressTime < SECOND_PRESS_MS) {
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
