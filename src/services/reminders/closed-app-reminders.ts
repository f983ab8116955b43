/** Has a webOS television call for reminders while the application is closed. */

import { CONFIG } from '../../config/config';
import { translate } from '../../i18n/translate';
import { callLuna, hasLunaBridge } from '../../platform/luna-bridge';
import { channelStore } from '../channels/channel-store';
import { twoDigits } from '../guide/guide-clock';
import { truncateText } from '../guide/programme-texts';
import { createLogger } from '../log/logger';
import { type ProgrammeReminder, type ReminderStore, reminderKey } from './reminder-store';

const ACTIVITIES = 'luna://com.webos.service.activitymanager';
const { TITLE_MAX, CHANNEL_MAX } = CONFIG.REMINDER;

const log = createLogger('Reminder');

/**
 * Keeps the television's activities in step with the store. Single changes go out as they happen,
 * by comparing the store with `known`; `reschedulePending` sends everything again, whatever
 * `known` says.
 */
export class ClosedAppReminders {
  /** What the television was told of, now or on an earlier day. */
  private known: ReadonlyMap<string, ProgrammeReminder>;

  constructor(private readonly store: ReminderStore) {
    // Reminders already in the store count as told, so creating this object sends nothing;
    // `reschedulePending` has to be called to renew them.
    this.known = byKey(store.list());
    store.onChange(() => this.follow());
  }

  /** Hands over all that is to come: its texts may have changed, or whether its channel can be watched. */
  reschedulePending(now = Date.now()): void {
    if (channelStore.channels.length === 0) return; // not loaded: no reminder would find its channel
    const pending = byKey(this.store.pending(now));
    // Goes through the whole list, so that a reminder which is stored but no longer pending loses
    // its activity. Repeating a schedule replaces the activity of the same name instead of adding
    // a second.
    for (const reminder of this.store.list()) {
      if (pending.has(reminderKey(reminder))) schedule(reminder, this.store.devMode);
      else cancelSchedule(reminder);
    }
  }

  /** Reminders were added, moved or removed. */
  private follow(): void {
    // The earlier state is needed by both loops: what it has and the store lacks is cancelled,
    // what is pending and not in it is scheduled. A reminder whose key changed is therefore
    // cancelled under the old key and scheduled under the new one. One that keeps its key isn't
    // sent again, even if its texts changed.
    const { known } = this;
    this.known = byKey(this.store.list());
    for (const [key, reminder] of known) if (!this.known.has(key)) cancelSchedule(reminder);
    for (const reminder of this.store.pending()) {
      if (!known.has(reminderKey(reminder))) schedule(reminder, this.store.devMode);
    }
  }
}

function byKey(reminders: readonly ProgrammeReminder[]): Map<string, ProgrammeReminder> {
  return new Map(reminders.map((reminder) => [reminderKey(reminder), reminder]));
}

function schedule(reminder: ProgrammeReminder, isDevMode: boolean): void {
  if (!hasLunaBridge()) return;
  callLuna(ACTIVITIES, {
    method: 'create',
    parameters: {
      activity: {
        name: activityName(reminder),
        description: translate('reminder.title'),
        type: { foreground: true, persist: true },
        schedule: { start: localTime(new Date(reminder.startMs)), local: true },
        callback: isDevMode ? alertCall(reminder) : toastCall(reminder),
      },
      start: true,
      replace: true,
    },
    onSuccess: () => log.info('Reminder activity scheduled', 'event=reminder.schedule.completed'),
    // A failure is only logged. The reminder still counts as known, so `follow` won't try again;
    // the next `reschedulePending` does.
    onFailure: () =>
      log.warn(
        'Reminder activity schedule failed',
        'event=reminder.schedule.failed',
        'reason=request_failed',
      ),
  });
}

function cancelSchedule(reminder: ProgrammeReminder): void {
  if (!hasLunaBridge()) return;
  callLuna(ACTIVITIES, {
    method: 'cancel',
    parameters: { activityName: activityName(reminder) },
    onSuccess: () => log.debug('Reminder activity cancelled', 'event=reminder.cancel.completed'),
    // Logged at debug level only, because cancels also go out for reminders whose activity may not
    // exist any more.
    onFailure: () =>
      log.debug('Reminder activity cancel failed', 'event=reminder.cancel.failed', 'reason=request_failed'),
  });
}

/**
 * The name is all that links a cancel or a replacement to the activity created earlier, perhaps on
 * another day. It must come out the same for the same channel and start time, or old activities
 * stay behind.
 */
function activityName({ channelKey, startMs }: ProgrammeReminder): string {
  return `iptvReminder-${channelKey}-${startMs}`;
}

/** The television shows a line; the viewer opens the application. */
function toastCall(reminder: ProgrammeReminder) {
  // The finished text is stored with the activity, so a later change of language reaches it only
  // through `reschedulePending`.
  const message = translate('reminder.toast', shownNames(reminder));
  return {
    method: 'luna://com.webos.notification/createToast',
    params: { sourceId: CONFIG.APP_ID, message },
  };
}

/** In developer mode the application's own service asks, and can open the channel. */
function alertCall(reminder: ProgrammeReminder) {
  // The shortened names are for display; `channelKey` goes along uncut to identify the channel.
  const { title, channel } = shownNames(reminder);
  return {
    method: `luna://${CONFIG.SERVICE_ID}/fireReminderAlert`,
    params: {
      copyVersion: 1,
      title,
      channelName: channel,
      channelKey: reminder.channelKey,
      appId: CONFIG.APP_ID,
      alertTitle: translate('reminder.title'),
      alertMessage: translate('reminder.message', { channel, title }),
      watchLabel: translate('reminder.watchNow'),
      cancelLabel: translate('common.cancel'),
    },
  };
}

function shownNames({ title, channelName }: ProgrammeReminder) {
  return { title: truncateText(title, TITLE_MAX), channel: truncateText(channelName, CHANNEL_MAX) };
}

/** "2027-01-31 20:15:00", in the television's own zone. */
function localTime(time: Date): string {
  // Uses the local getters to match `local: true` in the schedule. Months count from 0, so January
  // needs the added 1 to become "01".
  const date = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-');
  return `${date} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':')}`;
}
