/*
 * Covers what the page of a film does with the film's file before and around playback: it reads
 * subtitles from it, and must let go of it when something else plays. The tests make the provider
 * slow or allow it one stream only, because a quick and generous one would hide a reading that
 * goes on too long.
 */
import { expect, test } from 'vitest';
import { FILMS } from '../provider/library.ts';
import type { Provider } from '../provider/provider.ts';
import { type App, openApp, withAccount } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';
import { openFilmPage } from './shortcuts.ts';

/**
 * Which film this is depends on the library: the first one in a Matroska container, and there must
 * be one.
 */
const film = FILMS.find(({ container }) => container === 'mkv')!;

/** The page of a Matroska film for somebody who reads German, as one of its text tracks is; its provider has no facts and no files beside it. */
async function openFilm(provider: Provider): Promise<App> {
  provider.answer('/player_api.php?*get_vod_info*', { body: '{}' });
  const app = await openApp(withAccount(provider.account, { subtitle_lang_priority: ['de'] }));
  await app.see('[data-live-group-key]');
  await openFilmPage(app, provider, film);
  await app.see('.detail-scroll');
  return app;
}

test('subtitles are read out of a film while its page shows; Play waits for them and starts by itself', async () => {
  const provider = await sampleProvider();
  // The delay makes the reading last long enough for Play to be pressed before the subtitles are
  // ready.
  provider.answer('/movie/*', { delayMs: 250 });
  const app = await openFilm(provider);
  await app.see('Preparing German subtitles from the video…');
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('ok');
  await app.see('Subtitles aren’t ready');
  await app.press('right', 'ok');
  await app.see('Playing when they’re ready');
  await app.see('% done, about');
  expect(await app.page.locator('#view-player').isVisible()).toBe(false);
  await app.playing('full screen');
  // Counts the lines of the track that is showing, and gives 0 as long as there is none.
  const shownLines = () =>
    app.page.evaluate(() => {
      const tracks = [...document.querySelector('video')!.textTracks];
      return tracks.find(({ mode }) => mode === 'showing')?.cues?.length ?? 0;
    });
  await expect.poll(shownLines).toBeGreaterThan(20);
  expect(app.errors()).toEqual([]);
});

test('a film left after a minute goes on from its page, which has the focus on "Resume"', async () => {
  // With a single stream allowed, playback needs the one that the reading may still hold.
  const app = await openFilm(await sampleProvider({ maxStreams: 1 })); // the page reads the film's file until Play
  await app.press('ok');
  await app.playing('full screen');
  await app.page.evaluate(() => {
    document.querySelector('video')!.currentTime = 75;
  });
  await app.playing('full screen');
  await app.press('play', 'back');
  await app.see('Play from start');
  expect(await app.focused()).toBe('Resume');
  await app.press('ok');
  await app.playing('full screen');
  const position = await app.page.evaluate(() => document.querySelector('video')!.currentTime);
  // Five seconds below the 75 set above leave room for a resume that begins a little earlier.
  expect(position).toBeGreaterThan(70);
  expect(app.errors()).toEqual([]);
});

test('a channel that a reminder leads to ends what the page of a film reads: providers count that as a stream', async () => {
  const provider = await sampleProvider();
  provider.answer('/movie/*', { delayMs: 250 });
  const app = await openFilm(provider);
  await app.see('Preparing German subtitles from the video…');
  // At 20 bytes a second a request stays open long enough to be seen in the log, and would not end
  // by itself before the channel starts.
  provider.answer('/movie/*', { bytesPerSecond: 20, chunkBytes: 20 });
  const isRead = () => provider.log.openStreams().includes(film.id);
  await expect.poll(isRead, { timeout: 10_000 }).toBe(true);
  const screens = await findPart(app, 'playChannel', 'togglePlayingFavorite');
  // Called directly, without a key, since a reminder also changes to a channel without the viewer
  // leaving the page first.
  await screens('playChannel', 0);
  await expect.poll(isRead, { timeout: 10_000 }).toBe(false);
});
