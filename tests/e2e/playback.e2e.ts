/*
 * Checks what happens when live channels fail or are changed quickly, by the messages on the
 * screen and by the provider's log of requests and open streams. A refused version has to hand
 * over to another one, and with none left the requests have to stop. After a run of quick changes
 * a single stream may remain, and a single channel may count as watched.
 */
import { expect, test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

/** Runs in the page. */
const unbroken = () => {
  const video = document.querySelector('video') as HTMLVideoElement & { wholeSince?: number };
  // The time is kept on the video element, so it lasts from one call to the next and the listener
  // is added once. Each `waiting` event starts the count again, and a new video element starts its
  // own.
  if (video.wholeSince === undefined) {
    video.wholeSince = Date.now();
    video.addEventListener('waiting', () => {
      video.wholeSince = Date.now();
    });
  }
  return Date.now() - video.wholeSince > 6000;
};

test('a refused channel says why, and another version of the station plays', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=ts`));
  await app.see('[data-live-group-key]');
  provider.answer('/live/alice/s3cret/101.ts', { status: 403, delayMs: 400 });
  const said = await app.messagesIn('#player-osd', [
    'Playback error.',
    'Your provider refused this channel (error 403).',
  ]);
  await app.press('1'); // the number of the HD version
  // Compares the whole list, so both the order and the absence of further messages count.
  await expect.poll(said).toEqual(['Playback error.', 'Your provider refused this channel (error 403).']);
  await app.playing();
  expect(provider.log.openStreams()).toEqual(['102']);
  const [refused, next] = ['101', '102'].map(
    (id) => provider.log.to(`/live/alice/s3cret/${id}.ts`)[0]?.startedAt ?? 0,
  );
  expect(next! - refused!).toBeGreaterThan(2000); // time to read the message

  // With no version left the message stays, and nobody asks the provider again and again.
  provider.answer('/live/alice/s3cret/*.ts', { status: 403 });
  // Each version is refused now, so the app runs out of them and logs the failure that is waited
  // for below.
  await app.press('1');
  await expect.poll(() => app.console.join()).toContain('playback.live.failed');
  await app.see('Your provider refused this channel (error 403).');
  // Counted only after the failure was logged; three seconds later the number must be the same.
  const requests = provider.log.entries.length;
  await app.page.waitForTimeout(3000);
  expect(provider.log.entries).toHaveLength(requests);
  expect(await app.page.locator('.buffering').isVisible()).toBe(false);
});

test.each(['m3u8', 'ts'])(
  'after twenty quick channel changes over %s only the last channel plays',
  async (output) => {
    const provider = await sampleProvider();
    const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=${output}`));
    await app.see('[data-live-group-key]');
    await app.press('3');
    await app.playing();
    for (let press = 0; press < 20; press++) {
      await app.press('channelUp');
      // A new change every 100 ms or so comes while the channel before may still be starting.
      await app.page.waitForTimeout(100);
    }
    await app.playing();
    // The last stream that was asked for is taken as the one to stay; requests without a stream,
    // such as playlists, are passed over.
    const { stream: last } = provider.log.entries.findLast(({ stream }) => stream !== undefined) ?? {};
    const others = () => provider.log.openStreams().filter((stream) => stream !== last);
    await expect.poll(others).toEqual([]);
    await app.waitFor(
      'five seconds without a break, which a channel needs to be remembered',
      unbroken,
      30_000,
    );
    await app.press('back', 'back');
    await app.see('#view-channels');
    // The row's text ends in its count. The blank before the 1 keeps 11 or 21 from matching, so
    // the channels that were only passed through must not have been added.
    expect(await app.page.locator('[data-group="builtin:recently-watched"]').textContent()).toMatch(/ 1\s*$/);
  },
);
