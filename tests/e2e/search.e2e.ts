import { expect, test } from 'vitest';
import { openApp } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

test('one search finds films, series, channels and programmes, and Back from each leads to the same place', async () => {
  const provider = await sampleProvider();
  const { server: url, ...xtream } = provider.account;
  const playlists = [{ id: 'pltest', name: 'Sample', url, source: 'xtream', xtream }];
  const app = await openApp({ page: buildFor(provider), stored: { playlists, first_run_setup_done: true } });
  const { page } = app;
  const headings = () => page.locator('.search-heading').allTextContents();

  await app.see('[data-live-group-key]');
  await page.locator('[data-section="search"]').click();
  await app.type('lantern');
  await expect.poll(headings).toEqual(['Movies', 'Series', 'Channels', 'Programs']);
  await app.press('down', 'right', 'right');
  const film = await app.focused();
  expect(film).toMatch(/Lantern/);
  await app.press('ok');
  await app.see('#view-movies .detail-scroll');
  await app.press('back');
  await app.see('#view-search .search-results');
  expect(await app.focused()).toBe(film);

  await app.press('down', 'down', 'down');
  await expect.poll(() => app.focused()).toMatch(/Live now$/);
  await app.press('down', 'ok');
  await expect.poll(() => app.focused()).toMatch(/Reminder set$/);
  while (!(await app.focused()).endsWith('Catch up')) await app.press('down');
  const programme = await app.focused();
  await app.press('ok');
  await app.playing('full screen');
  await app.see('CATCH-UP');
  await app.press('back', 'back');
  await app.see('#view-search .search-results');
  expect(await app.focused()).toBe(programme);
  expect(await page.locator('.tab-search-field').inputValue()).toBe('lantern');

  await app.press('back'); // into the live list
  await app.see('#view-channels');
  await page.locator('[data-section="search"]').click();
  await app.type('nothing like it');
  await app.see('No results found.');
  expect(app.errors()).toEqual([]);
});
