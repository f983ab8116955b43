/** The Reminders view. Reminders are made in the guide, so there are none yet. */

import { translate } from '../../i18n/translate';
import type { AppView } from '../app/app-view';
import { quietPage } from '../app/quiet-page';
import { bellIcon } from '../toolkit/glyphs';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';

export class ReminderManager implements Pick<AppView, 'open' | 'handleAction' | 'isPromptVisible'> {
  readonly isPromptVisible: boolean = false;

  constructor(
    private readonly container: HTMLElement,
    private readonly onBack: () => void,
  ) {}

  open(): void {
    const [title, text] = [translate('reminderManager.title'), translate('reminderManager.empty')];
    morph(this.container, quietPage(bellIcon(false), title, text));
  }

  handleAction(action: KeyAction): void {
    if (action === 'back') this.onBack();
  }
}
