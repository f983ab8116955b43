/** Asks how to play a programme from the archive that the viewer has left unfinished. */

import { translate } from '../../i18n/translate';
import { formatPlaybackTime } from '../../services/guide/guide-clock';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import type { KeyAction } from '../toolkit/key-action';

export interface ResumeAnswers {
  onResume(): void;
  onStartOver(): void;
  onCancel(): void;
}

export class CatchupResumePrompt {
  private readonly prompt = new ConfirmationPrompt('catchup-resume-prompt');

  get visible(): boolean {
    return this.prompt.visible;
  }

  /** @param position in seconds */
  show(title: string, position: number, answers: ResumeAnswers): void {
    this.prompt.show({
      title: translate('prompt.resume', { title, position: formatPlaybackTime(position) }),
      message: '',
      confirmLabel: translate('common.resume'),
      other: { label: translate('prompt.startOver'), onChoose: answers.onStartOver },
      cancelLabel: translate('common.cancel'),
      startsOn: 'confirm',
      onConfirm: answers.onResume,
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
