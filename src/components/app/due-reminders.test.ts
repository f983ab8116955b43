/*
 * Moves the clock by hand over two overlapping programmes and reads, after each scan, what the
 * prompt asks. Both reminders go into the shared `reminderStore`, and `DueReminders` gets plain
 * objects for the PIN prompt and the setup, so that flipping `visible` is enough to block or free
 * the question. Storage and the channel must be in place first, since the answer is resolved to a
 * channel index.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { newChannel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import { ReminderPrompt } from '../reminders/reminder-prompt';
import type { App } from './app';
import { DueReminders } from './due-reminders';

const MINUTE = 60_000;
const now = Date.now();
const channel = newChannel('One', 'http://a.tv/1');

beforeAll(async () => {
  await StorageService.init();
  await channelStore.holdChannels({ channels: [channel], epgSources: [] }, () => true);
});

afterEach(() => {
  vi.useRealTimers();
  reminderStore.clearAll();
});

test('a question waits while a PIN is typed or the setup asks, and gives way to the next when its programme ends', () => {
  // Only `Date` is faked: `setSystemTime` moves what counts as due, while real timers go on.
  vi.useFakeTimers({ toFake: ['Date'], now });
  for (const [title, start] of [
    ['First', 0],
    ['Second', 5],
  ] as const) {
    // First runs from minute 0 to 10, Second from 5 to 15. At minute 6 both are due, yet First
    // keeps the prompt; at 10 it has ended and Second follows.
    const [startMs, stopMs] = [now + start * MINUTE, now + (start + 10) * MINUTE];
    reminderStore.add({ channelKey: streamKey(channel), channelName: 'One', title, startMs, stopMs });
  }
  const reminderPrompt = new ReminderPrompt();
  const played = vi.fn();
  const pinPrompt = { visible: true };
  const firstRunSetup = { visible: true };
  const due = new DueReminders({
    screens: { reminderPrompt, firstRunSetup, playChannel: played },
    views: { entries: { settings: { view: { pinPrompt } } } },
  } as unknown as App);
  const question = (minutes: number) => {
    vi.setSystemTime(now + minutes * MINUTE);
    due.scanReminders();
    return reminderPrompt.visible ? document.querySelector('.confirmation-message')?.textContent : null;
  };

  expect(question(0)).toBeNull();
  pinPrompt.visible = false;
  expect(question(0)).toBeNull();
  firstRunSetup.visible = false;
  expect(question(1)).toContain('First');
  expect(question(6)).toContain('First');
  expect(question(10)).toContain('Second');
  reminderPrompt.handleAction('select');
  expect(played).toHaveBeenCalledExactlyOnceWith(0);
  expect(question(11)).toBeNull();
});
