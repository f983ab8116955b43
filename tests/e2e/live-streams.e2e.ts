/*
 * Plays live channels through rewinding, a long pause, the end of an archive programme and a lost
 * connection. The provider's clock and answers are set by the test, so that minutes pass at once
 * and a connection breaks on cue. Playback is judged by the label that tells the distance to live
 * and by the provider's log.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';

const REWIND = 412;
const FAST_FORWARD = 417;

test('a live channel is rewound, paused for longer than its provider reaches back, and goes on', async () => {
  let ahead = 0;
  // Only the provider's clock runs ahead; the browser keeps real time. The provider offers the
  // last 120 seconds.
  const provider = await sampleProvider({ windowSeconds: 120, now: () => Date.now() + ahead });
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see('[data-live-group-key]');
  await app.press('3');
  await app.playing();
  const behindLive = () => app.page.locator('[data-behind-live]').textContent();

  await pressRemote(app, REWIND);
  await app.see('TIMESHIFT');
  await app.playing();
  expect(await behindLive()).toMatch(/^-[12]:/);
  await pressRemote(app, FAST_FORWARD);
  await expect.poll(behindLive).toBe('LIVE');

  await app.press('play'); // and so pauses
  const looks = () => provider.log.entries.filter(({ path }) => /^\/hls\/.*\.m3u8$/.test(path)).length;
  // Three steps of 60 seconds go beyond the window of 120. Each waits until the player has asked
  // for a playlist again, so that it sees the window move on instead of leaping 180 seconds at
  // once.
  for (let minute = 0; minute < 3; minute++) {
    const before = looks();
    ahead += 60_000;
    await expect.poll(looks).toBeGreaterThan(before);
  }
  await app.press('play');
  await app.playing();
  // Accepts -1:40 to -2:09, which is about the far end of the window and not the three minutes
  // that the pause lasted.
  expect(await behindLive()).toMatch(/^-(1:[45]|2:0)/);
});

test('an archive programme leads on to the live channel, which outlives a closed connection', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=ts`));
  await app.see('[data-live-group-key]');
  provider.answer('*/103.ts', { delayMs: 1500 });
  // Holds for one request only: the live stream breaks off after three seconds, and the request
  // that reconnects gets one that lasts.
  provider.answer('/live/alice/s3cret/103.ts', { endAfterMs: 3000, times: 1 });
  // Seconds since 1970, cut to a whole minute: at 10:30:45 this gives 09:30:00, and the programme
  // ends at 09:31:00.
  const start = Math.floor(Date.now() / 60_000 - 60) * 60;
  const programme = { start, end: start + 60, title: 'An hour ago', description: '', icon: '' };
  const playback = await findPart(app, 'playChannel', 'stopPreview');
  await playback('playChannel', 2, programme);
  await app.see('An hour ago');
  await app.playing('full screen');
  // The duration is not finite while the end of the stream is still unknown.
  await app.waitFor('the whole archive', () => Number.isFinite(document.querySelector('video')?.duration));
  await app.press('up', 'right', 'right', 'right', 'right', 'right', 'right');

  await expect.poll(() => provider.log.to('/live/alice/s3cret/103.ts').length).toBe(1);
  await app.see('Reconnecting…');
  await app.playing('full screen');
  expect(provider.log.openStreams()).toEqual(['103']);
  expect(app.errors()).toEqual([]);
});

/** Keys that only a remote control has. */
function pressRemote({ page }: App, keyCode: number): Promise<void> {
  // TypeScript's KeyboardEventInit has no `keyCode`, hence the cast; Chromium takes it over all
  // the same. The event bubbles, so listeners on the document and the window get it too.
  return page.evaluate((code) => {
    const event = new KeyboardEvent('keydown', { keyCode: code, bubbles: true } as KeyboardEventInit);
    document.body.dispatchEvent(event);
  }, keyCode);
}
