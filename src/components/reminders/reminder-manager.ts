/** The Reminders view. Reminders are made in the guide, so there are none yet. */

import { translate } from '../../i18n/translate';
import type { AppView } from '../app/app-view';
import { bellIcon } from '../toolkit/glyphs';
import { morph } from '../toolkit/morph';
import { quietPage } from '../toolkit/quiet-page';

export class ReminderManager implements AppView {
  constructor(private readonly container: HTMLElement) {}

  open(): void {
    const [title, text] = [translate('reminderManager.title'), translate('reminderManager.empty')];
    morph(this.container, quietPage(bellIcon(false), title, text));
  }

  /** There is nothing to move to. */
  handleAction(): void {}
}
