import { expect, test } from 'vitest';
import { openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

test('episodes have names in every copy, and the next one follows over the end of a season', async () => {
  const provider = await sampleProvider();
  // Nothing can be found out about the copy that is shown first, so another one proves better.
  provider.answer('/series/alice/s3cret/40010.mp4', { status: 404 });
  provider.answer('/series/alice/s3cret/50010.mp4', { delayMs: 1000 });
  const app = await openApp({ page: buildFor(provider), ...withAccount(provider.account) });
  const { page } = app;
  const copy = (id: string) => page.locator(`[data-version-id="${id}"]`);
  const openSeries = async (name: string) => {
    await page.locator('[data-section="search"]').click();
    await page.locator('.tab-search-field').fill(name);
    await page.locator('#view-search .title-card', { hasText: name }).click();
  };

  await app.see('[data-live-group-key]');
  await openSeries('Harbour Street');
  await app.see('Play S1 · E1');
  // By keys: what is found out about the copies moves everything beneath them while the page is new.
  while (!(await app.focused()).startsWith('Season')) await app.press('down');
  while ((await app.focused()) !== 'Season 2') await app.press('right');
  await app.press('ok');
  const season = () => page.locator('.season-button.is-active').textContent();
  await expect.poll(season).toBe('Season 2');
  await app.press('down', 'down', 'down', 'down');
  await app.see('.is-active[data-version-id="3101"]');
  await app.press('right', 'left'); // nothing is beside an episode but its own button
  await expect.poll(() => app.focused()).toContain('E4A Quiet Street');

  // The provider names the episodes of the second copy only.
  for (const id of ['3001', '3101', '3001']) {
    await copy(id).click();
    await app.see(`.is-active[data-version-id="${id}"]`);
    await app.see('Small Print');
    expect(await season()).toBe('Season 2');
  }
  await expect.poll(() => page.getByText('Checking versions…').isVisible()).toBe(false);

  await page.getByText('Season 1', { exact: true }).click();
  await page.locator('.episode-row').last().click();
  await app.playing('full screen');
  await page.evaluate(() => {
    document.querySelector('video')!.currentTime = 352;
  });
  await app.see('Harbour Street · S2E1 · Small Print');
  await app.press('left', 'ok');
  await app.waitFor('the next season', () => document.querySelector('video')?.src.endsWith('/40020.mp4'));
  await app.playing('full screen');

  // Play is there before the provider has told of the episodes, and keeps its word.
  provider.answer('/player_api.php*action=get_series_info*', { delayMs: 1500 });
  await app.press('back', 'back'); // the display, then the player
  await openSeries('Saltmarsh');
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('ok');
  await app.waitFor('its first episode', () => document.querySelector('video')?.src.endsWith('/42910.mp4'));
  expect(app.errors().filter((line) => !line.includes('404'))).toEqual([]);
});
