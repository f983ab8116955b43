/** Asks about each programme of which the viewer wanted to be reminded, once it has begun. */

import { CONFIG } from '../../config/config';
import { platform } from '../../platform/platform';
import type { LaunchParams } from '../../platform/profiles';
import { truncateText } from '../../services/guide/programme-texts';
import { createLogger } from '../../services/log/logger';
import { reminderKey, reminderStore } from '../../services/reminders/reminder-store';
import { shownVersion } from '../../services/stations/stations';
import { onMinute } from '../../services/timing/minutes';
import type { App } from './app';

const logger = createLogger('App');

export class DueReminders {
  /** What the prompt asks about, or asked last. */
  private asked = '';

  constructor(private readonly app: Pick<App, 'screens' | 'views'>) {}

  /** Looks at the clock from now on, and when the page is seen again. */
  listen(): void {
    onMinute(this.scanReminders); // when programmes begin
    setInterval(this.scanReminders, CONFIG.REMINDER_SCAN_INTERVAL);
    document.addEventListener('visibilitychange', () => {
      if (!document.hidden) this.scanReminders();
    });
    platform.onRelaunch((params) => this.handleLaunchParams(params));
  }

  readonly scanReminders = (): void => {
    reminderStore.followGuide();
    reminderStore.prune();
    if (!reminderStore.devMode) this.showNextReminder();
  };

  /** A reminder can start the application; then its channel plays. */
  handleLaunchParams(params: LaunchParams | undefined): void {
    const index = reminderStore.resolveLaunchChannel(params);
    if (index < 0) return;
    logger.info('Reminder launch — tuning channel index', index);
    this.app.screens.playChannel(index);
  }

  private showNextReminder(): void {
    const { screens, views } = this.app;
    const { reminderPrompt } = screens;
    const due = reminderStore.dueNow();
    const [next] = due;
    if (!due.some((reminder) => reminderKey(reminder) === this.asked)) reminderPrompt.hide(); // ended without an answer
    if (!next || reminderPrompt.visible) return;
    if (views.entries.settings.view.pinPrompt.visible) return; // it takes every key, also those for a question above it
    if (screens.firstRunSetup.visible) return; // its questions would lie over the channel
    this.asked = reminderKey(next);
    const { channelKey, channelName, startMs } = next;
    const title = truncateText(next.title, CONFIG.REMINDER.TITLE_MAX);
    const channel = truncateText(channelName, CONFIG.REMINDER.CHANNEL_MAX);
    reminderPrompt.show(title, channel, {
      onConfirm: () => {
        reminderStore.remove(channelKey, startMs);
        const index = reminderStore.resolveChannelIndex(channelKey, channelName);
        if (index >= 0) screens.playChannel(shownVersion(index));
        this.showNextReminder();
      },
      onCancel: () => {
        reminderStore.remove(channelKey, startMs);
        this.showNextReminder();
      },
    });
  }
}
