/*
 * Leaves a film after some quick skips, restarts the app, and compares the stored position with
 * the one on the screen, all against a slow server.
 */
import { expect, test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';
import { playTitle } from './shortcuts.ts';

test('a film goes on where it was left, and quick presses add up, however slow its server is', async () => {
  const provider = await sampleProvider();
  provider.answer('/movie/*', { delayMs: 500, bytesPerSecond: 50_000, chunkBytes: 8192 });
  const app = await openApp(withPlaylist(provider.playlistUrl));
  const play = async (resumeSecs: number) => {
    await playTitle(app, provider, { resumeSecs });
    await app.playing('full screen');
    await app.press('play'); // and so pauses
  };
  // Gives -1 instead of failing while no video element exists, so it can be polled.
  const position = () => app.page.evaluate(() => document.querySelector('video')?.currentTime ?? -1);

  await play(60);
  const start = await position();
  expect(start).toBeGreaterThan(60);
  await app.press('right', 'right', 'right');
  // Each press is worth ten seconds, so 61 becomes 91. The film is paused, or the half second of
  // tolerance would not hold.
  await expect.poll(position).toBeCloseTo(start + 30, 0);
  await app.press('back');
  await app.see('#view-movies, #view-series');

  await app.restart();
  await app.see('[data-live-group-key]');
  const storage = await findPart(app, 'getResume', 'setResume');
  const kept = (await storage('getResume', 'pltest', 'vod', '2001')) as { position: number };
  expect(kept.position).toBeCloseTo(start + 30, 0);
  const began = Date.now();
  await play(kept.position);
  const played = (await position()) - kept.position;
  expect(played).toBeGreaterThanOrEqual(0);
  // Playback may run on before the pause takes effect: up to 15 seconds, or the time passed since
  // `began` if that is longer.
  expect(played).toBeLessThan(Math.max(15, (Date.now() - began) / 1000));
});
