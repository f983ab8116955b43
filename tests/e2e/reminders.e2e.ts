/*
 * Follows reminders from being set to being called or deleted. The first test puts them into the
 * application's own store and moves the page's clock forward across restarts; the second sets one
 * in the guide by keys and checks where Back leads. The shifted clock rests on one localStorage
 * value, which restartIn writes and the replaced Date.now reads.
 */
import { expect, test } from 'vitest';
import { newChannel } from '../../src/services/playlist/channel.ts';
import { streamKey } from '../../src/services/sources/stream-keys.ts';
import { type App, openApp, withPlaylist } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';

const HOUR = 3_600_000;

/** The next evening, so many hours from now. */
async function restartIn(app: App, hours: number): Promise<void> {
  // The offset counts from the real time and replaces the one before: 29 and then 30.1 means 30.1
  // hours ahead, not 59.1.
  await app.page.evaluate((ms) => localStorage.setItem('ahead', String(ms)), hours * HOUR);
  await app.restart();
}

test('reminders outlive a day without the provider, and then call one after the other', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    ...withPlaylist(`${provider.playlistUrl}&output=ts`),
    // Before the first restart nothing is stored, and Number(null) is 0, so the clock starts out
    // right.
    before: () => {
      const now = Date.now;
      Date.now = () => now() + Number(localStorage.getItem('ahead'));
    },
  });
  await app.see('[data-live-group-key]');
  const store = await findPart(app, 'listManageable', 'dueNow');
  // The key is derived from the address of the channel's stream, so this has to be the one that
  // the playlist gives with output=ts.
  const channelKey = streamKey(newChannel('', `${provider.url}/live/alice/s3cret/101.ts`));
  const night = Date.now() + 30 * HOUR;
  for (const [title, startMs] of [
    ['News at Ten', night],
    ['Weather', night + 1],
  ] as const) {
    // The two starts are one millisecond apart, which gives them an order though both fall due
    // together.
    const [channelName, playlistIds, stopMs] = ['Meridian News', ['pltest'], startMs + HOUR];
    await store('add', { channelKey, channelName, playlistIds, title, startMs, stopMs });
  }
  expect(await store('listManageable')).toHaveLength(2);

  provider.answer('/playlist.m3u', { status: 500 });
  // One hour before the start, with the playlist failing: the reminders must survive a start that
  // brings no channels.
  await restartIn(app, 29);
  await app.see('.toast.visible');
  provider.answer('/playlist.m3u', null);

  // 0.1 hours is six minutes past both starts and well before their ends, so both are due at once.
  await restartIn(app, 30.1);
  await app.see('Meridian News: News at Ten is now live. Watch now?');
  expect(await app.focused()).toBe('Watch now');
  await app.press('ok');
  await app.see('Meridian News: Weather is now live. Watch now?');
  await app.press('back');
  await app.playing('full screen');
  // Declining the second reminder leaves the first one's channel playing, with no second stream
  // beside it.
  expect(provider.log.openStreams()).toEqual(['101']);
});

test('a reminder that is set in the guide stands in the Reminders view, which leads back to where it was opened', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see('[data-live-group-key]');
  await app.page.click('.tab-bar [data-section="epg"]');
  await app.see('.epg-tl-cell.focused');
  await app.press('right', 'right', 'ok');
  await app.see('Reminder set');
  await app.page.click('[data-epg-reminders]');
  await app.see('1 upcoming reminders');
  await app.press('back');
  await app.see('#view-epg');
  expect(await app.focused()).toBe('Reminder');

  await app.page.click('.tab-bar [data-section="settings"]');
  await app.page.click('#manage-reminders');
  await app.see('1 upcoming reminders');
  // The focus is on the one reminder, and OK removes it; the next OK leaves the empty view.
  await app.press('ok');
  await app.see('No upcoming reminders.');
  await app.press('ok');
  await app.see('#view-settings');
  expect(await app.focused()).toBe('Manage reminders (0)');
});
