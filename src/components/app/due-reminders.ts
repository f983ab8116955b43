/** Asks about each programme of which the viewer wanted to be reminded, once it has begun. */

import { CONFIG } from '../../config/config';
import { truncateText } from '../../services/guide/truncate-text';
import { type ReminderStore, reminderStore } from '../../services/reminders/reminder-store';
import type { ReminderPrompt } from '../reminders/reminder-prompt';

export interface DueRemindersContext {
  readonly prompt: Pick<ReminderPrompt, 'visible' | 'show'>;
  playChannel(index: number): void;
  /** A reminder is gone without having been watched. */
  onDismissed(): void;
}

export class DueReminders {
  constructor(
    private readonly context: DueRemindersContext,
    private readonly reminders: Pick<
      ReminderStore,
      'prune' | 'devMode' | 'dueNow' | 'remove' | 'resolveChannelIndex'
    > = reminderStore,
  ) {}

  readonly scanReminders = (): void => {
    this.reminders.prune();
    if (!this.reminders.devMode) this.showNextReminder();
  };

  private showNextReminder(): void {
    const { reminders, context } = this;
    if (context.prompt.visible) return;
    const [due] = reminders.dueNow();
    if (!due) return;
    const { channelKey, startMs } = due;
    const title = truncateText(due.title, CONFIG.REMINDER.TITLE_MAX);
    const channel = truncateText(due.channelName, CONFIG.REMINDER.CHANNEL_MAX);
    context.prompt.show(title, channel, {
      onConfirm: () => {
        reminders.remove(channelKey, startMs);
        const index = reminders.resolveChannelIndex(channelKey);
        if (index >= 0) context.playChannel(index);
        this.showNextReminder();
      },
      onCancel: () => {
        reminders.remove(channelKey, startMs);
        context.onDismissed();
        this.showNextReminder();
      },
    });
  }
}
