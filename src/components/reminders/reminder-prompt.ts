/** Asks whether to watch a programme that the viewer wanted to be reminded of. */

import { translate } from '../../i18n/translate';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import type { KeyAction } from '../toolkit/key-action';

export interface ReminderAnswers {
  /** Watch now. */
  onConfirm(): void;
  onCancel(): void;
}

export class ReminderPrompt {
  private readonly prompt = new ConfirmationPrompt('reminder-prompt');

  get visible(): boolean {
    return this.prompt.visible;
  }

  show(title: string, channel: string, answers: ReminderAnswers): void {
    this.prompt.show({
      title: translate('reminder.title'),
      message: translate('reminder.message', { channel, title }),
      confirmLabel: translate('reminder.watchNow'),
      cancelLabel: translate('common.cancel'),
      startsOn: 'confirm',
      onConfirm: answers.onConfirm,
      onCancel: answers.onCancel,
    });
  }

  /** Without an answer. */
  hide(): void {
    this.prompt.hide();
  }

  /** True while the prompt is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    return this.prompt.handleAction(action);
  }
}
