/*
 * Checks the stacking of two prompts. The reminder is shown and hidden once before the question
 * opens, so its second showing has to come out in front of a prompt that opened after its first.
 */
import { expect, test } from 'vitest';
import '../../../css/tokens.css';
import '../../../css/overlays.css';
import '../../../css/reminders.css';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import { ReminderPrompt } from './reminder-prompt';

test('a reminder stands over a question that is open, since it takes the keys', () => {
  const reminder = new ReminderPrompt();
  reminder.show('News', 'One', { onConfirm() {}, onCancel() {} });
  reminder.hide();
  const [title, message, confirmLabel, cancelLabel] = ['Start over?', '', 'Yes', 'No'];
  const question = new ConfirmationPrompt();
  question.show({ title, message, confirmLabel, cancelLabel, onConfirm() {}, onCancel() {} });
  reminder.show('News', 'One', { onConfirm() {}, onCancel() {} });
  // The hit test at the centre of the screen returns the topmost element there.
  const inFront = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
  expect(inFront?.closest('.confirmation-prompt')?.classList).toContain('reminder-prompt');
});
