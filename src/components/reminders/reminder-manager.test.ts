import '../../../css/tokens.css';
import '../../../css/main.css';
import '../../../css/channels.css';
import '../../../css/controls.css';
import '../../../css/reminders.css';
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { setGuideClockMode } from '../../services/guide/guide-clock';
import { newChannel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import type { KeyAction } from '../toolkit/key-action';
import { ReminderManager } from './reminder-manager';

const HOUR = 3_600_000;
/** A Saturday evening */
const now = Date.UTC(2099, 0, 10, 20);
const channel = newChannel('One', 'http://a.tv/1');

let page: HTMLElement;
let view: ReminderManager;
let backs: number;

beforeAll(async () => {
  await StorageService.init();
  await channelStore.holdChannels({ channels: [channel], epgSources: [] }, () => true);
});

beforeEach(() => {
  setGuideClockMode('feed', 0);
  reminderStore.clearAll();
  page = document.createElement('div');
  page.className = 'view';
  document.body.append(page);
  backs = 0;
  view = new ReminderManager(page, { onBack: () => backs++ });
});

afterEach(() => {
  view.dismissPrompt();
  page.remove();
});

function remind(...hours: number[]): void {
  for (const hour of hours) {
    const startMs = now + hour * HOUR;
    const [channelKey, channelName] = [streamKey(channel), channel.name];
    reminderStore.add({ channelKey, channelName, title: `In ${hour}`, startMs, stopMs: startMs + HOUR });
  }
}

function press(...actions: KeyAction[]): void {
  for (const action of actions) view.handleAction(action);
}

const texts = (selector: string) =>
  Array.from(page.querySelectorAll(selector), (element) => element.textContent!.replace(/\s+/g, ' ').trim());

/** The programme whose button has the focus, or the text of another button. */
const focused = () => {
  const button = page.querySelector('.focused');
  return button?.closest('.reminder')?.querySelector('.reminder-title')?.textContent ?? button?.textContent;
};

test('programmes stand under the days of the chosen time zone', () => {
  remind(72, 1, 5, 3);
  view.open(now);
  expect(texts('.reminder-day, .reminder-time')).toEqual([
    'Today 01/10',
    '21:00',
    '23:00',
    'Tomorrow 01/11',
    '01:00',
    'Tue 01/13',
    '20:00',
  ]);
  setGuideClockMode('feed', 120);
  view.open(now);
  expect(texts('.reminder-day, .reminder-time').slice(0, 5)).toEqual([
    'Today 01/10',
    '23:00',
    'Tomorrow 01/11',
    '01:00',
    '03:00',
  ]);
});

test('after a removal the next one has the focus, else the last, else Back', () => {
  remind(1, 2, 3);
  view.open(now);
  press('down', 'select');
  press('up'); // before the next frame
  expect(focused()).toBe('In 1');
  press('down', 'select', 'left', 'right');
  expect(focused()).toBe('In 1');
  press('select', 'down');
  expect(texts('button')).toEqual(['Back']);
  expect(page.textContent).toContain('No upcoming reminders.');
  press('select');
  expect(backs).toBe(1);
});

test('clearing all asks first', async () => {
  remind(1, 2);
  view.open(now);
  press('left', 'down', 'select', 'select');
  expect(reminderStore.list()).toHaveLength(2);
  press('select', 'left', 'select');
  expect(view.isPromptVisible).toBe(false);
  await expect.poll(focused).toBe('Back');
  expect(reminderStore.list()).toEqual([]);
});

test('two hundred are a few rows, and the focus reaches the last', () => {
  remind(...Array.from({ length: 200 }, (_, i) => i + 1));
  view.open(now);
  for (let i = 0; i < 250; i++) press('down');
  expect(focused()).toBe('In 200');
  expect(page.querySelectorAll('.reminder').length).toBeLessThan(50);
});
