/*
 * Follows one reminder through its life against a fake system bus: added, handed over again in
 * developer mode, removed. The store's change events drive the first and last call,
 * `reschedulePending` the middle one. The steps build on each other, so their order matters.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { type BusCall, startFakeBus } from '../../platform/luna-bridge.fixture';
import { channelStore } from '../channels/channel-store';
import { newChannel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { ClosedAppReminders } from './closed-app-reminders';
import { type ProgrammeReminder, ReminderStore } from './reminder-store';

const CHANNEL = newChannel('News', 'http://tv.example/news');
/**
 * Far enough ahead to be pending by the real clock. Month 0 is January, and the time is local, as
 * the schedule expects.
 */
const START = new Date(2099, 0, 5, 20, 15).getTime();
const REMINDER: ProgrammeReminder = {
  ...{ channelKey: streamKey(CHANNEL), channelName: CHANNEL.name, title: 'x'.repeat(50) },
  ...{ startMs: START, stopMs: START + 3_600_000 },
};

beforeAll(async () => {
  await StorageService.init();
  await StorageService.clearUserData(); // of other tests
});

test('the television is told of each reminder to come, and of each that is gone', () => {
  // With an empty channel list `reschedulePending` would return without a call.
  vi.spyOn(channelStore, 'channels', 'get').mockReturnValue([CHANNEL]);
  vi.spyOn(channelStore, 'resolveChannelKey').mockReturnValue({ index: 0 } as never);
  onTestFinished(() => void vi.restoreAllMocks());
  const calls = startFakeBus(() => ({}));
  // Empties the record of calls, so each check sees only what happened since the one before.
  const news = () => calls.splice(0).map(({ method, request }: BusCall) => [method, request]);
  const store = new ReminderStore();
  // Created before the first `add`, because it learns of reminders through the store's changes.
  store.closedApp = new ClosedAppReminders(store);
  const name = `iptvReminder-${REMINDER.channelKey}-${START}`;

  store.add(REMINDER);
  const activity = { name, schedule: { start: '2099-01-05 20:15:00', local: true } };
  // The title of 50 letters is cut to 40 and an ellipsis.
  const message = `News: ${'x'.repeat(40)}… is now live. Open the app to watch.`;
  expect(news()).toMatchObject([
    ['create', { activity: { ...activity, callback: { params: { message } } }, replace: true }],
  ]);

  store.devMode = true;
  store.reschedulePending();
  const method = 'luna://com.orvuiptv.app.service/fireReminderAlert';
  expect(news()).toMatchObject([['create', { activity: { ...activity, callback: { method } } }]]);

  store.remove(REMINDER.channelKey, START);
  expect(news()).toEqual([['cancel', { activityName: name }]]);
});
