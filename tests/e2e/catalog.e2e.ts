/*
 * Follows one film over two evenings: found behind the last tile of a row, opened, played a little
 * and left, then found again after a restart and resumed. The text of the focused element, kept in
 * `film`, ties the two halves together, and the same helper opens the list both times.
 */
import { expect, test } from 'vitest';
import { openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

test('from the home through all films to a page, into the film and back, and on from there the next evening', async () => {
  const provider = await sampleProvider();
  const app = await openApp({ page: buildFor(provider), ...withAccount(provider.account) });
  const openFilms = async () => {
    await app.see('[data-live-group-key]');
    await app.press('up', 'up', 'right', 'right', 'ok');
    await app.see('Popular now');
  };

  await openFilms();
  await app.press('down');
  const first = await app.focused();
  // Fifty steps are meant to overshoot: the focus has to stop at the end of the row, on the tile
  // that opens everything.
  await app.press(...Array<string>(50).fill('right'));
  expect(await app.focused()).toMatch(/^View all \d+/);
  await app.press('ok');
  await app.press('down', 'back');
  expect(await app.focused()).toMatch(/^View all \d+/);
  await app.press('left');
  const film = await app.focused();
  expect(film).not.toBe(first);

  await app.press('ok');
  await app.see('.detail-scroll');
  await app.press('ok');
  await app.playing('full screen');
  await app.press('right', 'right', 'right', 'right');
  await app.waitFor('a place in the film', () => document.querySelector('video')!.currentTime > 35);
  // The first one may only close the player's bar.
  do await app.press('back');
  while (await app.page.locator('#view-player').isVisible());
  await app.see('Resume');
  await app.press('back');
  expect(await app.focused()).toBe(film);
  await app.see('Continue Watching');

  await app.restart();
  await openFilms();
  await app.press('down', 'down');
  expect(await app.focused()).toContain(film);
  await app.press('ok');
  await app.see('.resume-choice-menu');
  await app.press('ok');
  await app.playing('full screen');
  // Read as soon as the film plays, so a start from zero could not have got past 35 yet.
  expect(await app.page.evaluate(() => document.querySelector('video')!.currentTime)).toBeGreaterThan(35);
});
