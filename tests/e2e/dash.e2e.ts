/*
 * Tunes by number through a playlist: channel 2 has to play, channel 3 has to report an error, and
 * channel 1 has to play after that failure.
 */
import { test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

test('a protected channel plays with its key, and says that it fails with a wrong one', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.url}/dash.m3u`));
  await app.see('[data-live-group-key]');
  await app.press('2');
  await app.playing('full screen');
  await app.press('3');
  await app.see('Playback error.');
  await app.press('1');
  await app.playing('full screen');
});
