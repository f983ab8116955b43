/*
 * Drives the player by remote keys, once on a live channel that is wound back and paused, and once
 * in a list of 20,000 channels. Each test starts its own sample provider and opens the application
 * with a playlist from it. What a key has done is read from the page: visible text, the focused
 * label, or the video element's own times.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

const REWIND = 412;
const FAST_FORWARD = 417;

test('a live channel is rewound, paused past the reach of its provider, and goes on', async () => {
  // The pause further down lasts 30 seconds, longer than this window of 24, so the place where
  // playback stopped is no longer offered when it goes on.
  const provider = await sampleProvider({ windowSeconds: 24 });
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see('[data-live-group-key]');
  await app.press('3');
  await app.playing();

  await pressRemote(app, REWIND);
  await app.see('TIMESHIFT');
  const { position, start } = await reach(app);
  expect(position - start).toBeGreaterThan(0);
  expect(position - start).toBeLessThan(8); // three seconds, and what has played since
  await pressRemote(app, FAST_FORWARD);
  await app.waitFor('the live picture', () => {
    return document.querySelector('[data-behind-live]')?.textContent === 'LIVE';
  });

  await app.press('play');
  await app.page.waitForTimeout(30_000);
  await app.see('#player-osd'); // a paused player keeps its display
  await app.press('play');
  await app.playing();
  const later = await reach(app);
  // Playback must have moved up into what can still be fetched; a position before the start would
  // have nothing to play.
  expect(later.position).toBeGreaterThanOrEqual(later.start);
});

test('20,000 channels in 400 groups: the sidebar opens at the playing one with few rows', async () => {
  const provider = await sampleProvider();
  // Groups repeat every 400 entries: Channel 12345 has i = 12344 and so belongs to Group 344,
  // while Group 59 holds the channels 60, 460, 860 and so on.
  const entries = Array.from(
    { length: 20_000 },
    (_, i) =>
      `#EXTINF:-1 tvg-logo="${provider.url}/logo/101.svg" group-title="Group ${i % 400}",Channel ${i + 1}\n` +
      `${provider.url}/live/alice/s3cret/101.m3u8?copy=${i + 1}\n`,
  );
  provider.answer('/large.m3u', { status: 200, body: `#EXTM3U\n${entries.join('')}` });
  const { stored } = withPlaylist(`${provider.url}/large.m3u`);
  const app = await openApp({
    stored: { ...stored, live_category_view: 'provider', channel_cycle_mode: 'active' },
  });
  await app.see('[data-live-group-key]', { within: 30_000 });
  await app.press('1', '2', '3', '4', '5');
  await app.playing();
  await app.press('back', 'left'); // Back puts the display away, which would take Left for a seek

  await app.see('.sidebar-row.playing.focused');
  expect(await app.focused()).toContain('Channel 12345');
  await app.press('left');
  await app.see('.sidebar-group.focused');
  // Bounds what is in the document, not what is visible: a sidebar that drew a whole list would
  // fail here.
  expect(await app.page.locator('#player-sidebar [data-focusable]').count()).toBeLessThan(90);

  // A channel of a group far down; channel up then stays inside the group.
  for (let press = 0; press < 62; press++) await app.press('down');
  const group = await app.focused();
  await app.press('ok', 'down', 'ok');
  await app.playing();
  await app.press('channelUp');
  await app.page.waitForTimeout(500);
  await app.press('back', 'left');
  await app.see('.sidebar-row.playing.focused');
  expect(group).toContain('Group 59');
  // Down led from Channel 60 to 460. The next of the same group is 460 + 400 = 860, whereas the
  // playlist's own order would give 461.
  expect(await app.focused()).toContain('Channel 860');
});

/** Keys that only a remote control has. */
function pressRemote({ page }: App, keyCode: number): Promise<void> {
  // The callback runs in the page and can't see this function's variables, so the code is handed
  // over as an argument.
  return page.evaluate((code) => {
    const event = new KeyboardEvent('keydown', { keyCode: code, bubbles: true } as KeyboardEventInit);
    document.body.dispatchEvent(event);
  }, keyCode);
}

/**
 * Both times come from one call into the page, so they belong to the same moment. It needs a video
 * with a seekable range: start(0) throws when there is none.
 */
function reach({ page }: App): Promise<{ position: number; start: number }> {
  return page.evaluate(() => {
    const video = document.querySelector('video') as HTMLVideoElement;
    return { position: video.currentTime, start: video.seekable.start(0) };
  });
}
