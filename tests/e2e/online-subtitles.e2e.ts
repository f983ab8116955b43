/*
 * Plays the same film before and after a restart, and follows which subtitle file is on the screen
 * by the release named in its first line. The first file comes by itself, the second through the
 * online search, and the second play has to bring that one back without a request to the
 * provider's `/api/` paths.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';
import { playTitle } from './shortcuts.ts';

/** The first line of the subtitle that shows; the sample files name their release in it. */
const shownFile = (app: App) =>
  app.page.evaluate(() => {
    // Without a video, a showing track or a loaded cue the result is an empty string, so the polls
    // go on until the file is there.
    const tracks = [...(document.querySelector('video')?.textTracks ?? [])];
    const cue = tracks.find(({ mode }) => mode === 'showing')?.cues?.[0] as VTTCue | undefined;
    return cue?.text ?? '';
  });

test('a film finds its subtitles, the viewer chooses others, and those are back the next evening', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    page: buildFor(provider),
    ...withPlaylist(provider.playlistUrl, { subtitle_lang_priority: ['de', 'en'] }),
  });
  const play = async () => {
    const searchMeta = { tmdbId: 51_001 };
    await playTitle(app, provider, { title: 'EN - The Long Tide (1996)', searchMeta });
    await app.playing('full screen');
  };
  await play();
  await expect.poll(() => shownFile(app)).toBe('[BluRay.1080p]');

  await app.page.mouse.move(900, 500); // the display may have gone meanwhile
  await app.page.locator('[data-osd-button="subtitles"]').click();
  await app.page.getByText('Search online…').click();
  await app.see('The.Film.WEBRip');
  // The search starts with the bare title: "EN - " and "(1996)" are gone from "EN - The Long Tide
  // (1996)".
  expect(await app.page.locator('#subtitle-search input').inputValue()).toBe('The Long Tide');
  await app.page.getByText('The.Film.WEBRip').click();
  await expect.poll(() => shownFile(app)).toBe('[WEBRip]');
  await app.see('Subtitles: Deutsch 3 · online');

  await app.restart();
  // Empties the log of the first play and the search, whose requests would otherwise fail the last
  // check.
  provider.log.clear();
  await play();
  await expect.poll(() => shownFile(app)).toBe('[WEBRip]');
  expect(provider.log.entries.filter(({ path }) => path.startsWith('/api/'))).toEqual([]);
});
