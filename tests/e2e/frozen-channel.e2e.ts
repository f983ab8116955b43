/*
 * Freezes a live channel in four ways and expects the app to start it again by itself. Each
 * accident gets a provider and an app of its own, which lets them run side by side without sharing
 * answers or logs.
 */
import { expect, test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

const TS = '/live/alice/s3cret/103.ts';
const HLS = '/hls/103/*.m3u8';

const STANDS_STILL = (playlist: string) => playlist;
const ENDS = (playlist: string) => `${playlist}#EXT-X-ENDLIST\n`;

/** What happens to a channel: its address, how the server answers there, what it makes of the HLS playlist. */
const ACCIDENTS = [
  ['a connection that stays open and silent', TS, { silentAfterBytes: 300_000, times: 1 }, null],
  ['time stamps that jump', `${TS}?jump=4`, null, null],
  ['a playlist that stands still', '/live/alice/s3cret/103.m3u8', null, STANDS_STILL],
  ['a playlist that ends', '/live/alice/s3cret/103.m3u8', null, ENDS],
] as const;

type Accident = (typeof ACCIDENTS)[number];

/** All at once: most of the time they only wait until the channel counts as frozen. */
test('a live channel outlives what freezes it', async () => {
  // A failure becomes text in the result, so one accident that goes wrong does not hide how the
  // others ended.
  const outcomes = ACCIDENTS.map(async (accident) => [accident[0], await outlive(accident).catch(String)]);
  expect(await Promise.all(outcomes)).toEqual(ACCIDENTS.map(([name]) => [name, 'plays again']));
});

async function outlive([, path, answer, change]: Accident): Promise<string> {
  const provider = await sampleProvider();
  provider.answer('/one.m3u', { body: `#EXTM3U\n#EXTINF:-1,Frozen\n${provider.url}${path}\n` });
  if (answer) provider.answer(path, answer);
  const app = await openApp(withPlaylist(`${provider.url}/one.m3u`));
  await app.see('[data-live-group-key]');
  await app.press('1');
  await app.playing('full screen');
  // The mark tells the elements apart: a video without it means that the app has begun another
  // try.
  await app.page.locator('video').evaluate((video) => video.classList.add('first'));
  if (change) {
    // The log gives the address of the playlist last asked for; its text, fetched once, is then
    // served unchanged to every request.
    const { path: playlist } = provider.log.entries.findLast((entry) => /^\/hls\/.*m3u8$/.test(entry.path))!;
    provider.answer(HLS, { body: change(await (await fetch(provider.url + playlist)).text()) });
  }
  await app.waitFor('another try', () => !document.querySelector('video.first'), 60_000);
  // Lifted before the new try is judged, since it needs a playlist that moves on.
  provider.answer(HLS, null);
  await app.playing('full screen');
  return 'plays again';
}
