/*
 * Goes through the films as a list of categories beside posters, and through what the viewer gets
 * when the provider holds categories or films back. The first test carries its changed order over
 * a restart, so its later steps depend on the earlier ones. The other two make the provider fail,
 * then lift that and expect the films without a restart.
 */
import { expect, test } from 'vitest';
import type { Provider } from '../provider/provider.ts';
import { type App, openApp, withAccount } from './app.ts';
import { sampleProvider } from './sample.ts';

/** The home shows the categories instead of its rows. */
async function openByCategory(provider: Provider): Promise<App> {
  const app = await openApp(withAccount(provider.account, { catalog_home_mode: 'categories' }));
  await openMovies(app);
  return app;
}

async function openMovies(app: App): Promise<void> {
  await app.see('[data-live-group-key]');
  await app.page.locator('[data-section="movies"]').click();
  // The click leaves the pointer on the tab, so it is parked near the top edge before the keys
  // take over.
  await app.page.mouse.move(960, 5);
}

test('films by category: the viewer looks through them, puts them in order, hides one and has it back', async () => {
  const provider = await sampleProvider();
  const app = await openByCategory(provider);
  const rows = () => app.page.locator('.cb-row-name').allTextContents();
  await app.see('.catalog-tile');
  const [first, second, third, fourth] = (await rows()) as [string, string, string, string];

  // A second step to the right enters the posters, left of the first one the list has the focus again.
  await app.press('down', 'down', 'right');
  await app.see(`.cb-heading:has-text("${third}")`);
  await app.see('.catalog-tile');
  expect(await app.focused()).toBe(third);
  await app.press('right', 'right', 'down', 'left', 'left');
  expect(await app.focused()).toBe(third);

  // The same arrow keeps moving the same category.
  await app.press('green', 'right', 'right', 'ok', 'ok', 'ok', 'left', 'down', 'ok');
  await app.see(`${first} hidden`);
  expect((await rows()).slice(0, 3)).toEqual([third, second, fourth]);
  await app.press('back');
  expect(await app.page.locator('.cb-control').count()).toBe(0);

  // Back from a film its poster has the focus again.
  await app.see('.catalog-tile');
  await app.press('right', 'right', 'ok');
  await app.see('.detail-scroll');
  await app.press('back');
  await app.see('[data-grid-index="1"] > .focused');

  // Only requests for a single category are refused. Tiles must still appear after the restart,
  // and a category nine rows further down then shows the refusal.
  provider.answer('*action=get_vod_streams&category_id=*', { status: 403 });
  await app.restart();
  await openMovies(app);
  await app.see('.catalog-tile');
  expect((await rows()).slice(0, 3)).toEqual([third, second, fourth]);
  await app.press(...Array.from({ length: 9 }, () => 'down'), 'ok');
  await app.see('Your provider is refusing requests (error 403)');

  // What was hidden stands at the end while the list is edited, where it can be had back.
  expect(await rows()).not.toContain(first);
  // Forty steps are more than the list needs, so the focus ends on its last row whatever the
  // number of categories.
  await app.press('green', ...Array.from({ length: 40 }, () => 'down'));
  expect(await app.focused()).toBe(first);
  await app.press('right', 'ok');
  await app.see(`${first} is shown again.`);
  await app.press('back', ...Array.from({ length: 40 }, () => 'up'), 'down');
  expect(await app.page.locator('.cb-row.is-hidden').count()).toBe(0);
});

test('categories that the provider keeps back can be asked for again', async () => {
  const provider = await sampleProvider();
  provider.answer('*action=get_vod_categories', { status: 500 });
  const app = await openByCategory(provider);
  await app.see('Press OK to try again');
  await expect.poll(() => app.focused()).toBe('Try again');
  await app.press('ok'); // in vain
  await expect.poll(() => app.focused()).toBe('Try again');
  // Null takes the prepared answer away, and the next try gets the provider's usual list.
  provider.answer('*action=get_vod_categories', null);
  await app.page.getByText('Try again', { exact: true }).click();
  await app.see('.catalog-tile');
});

test('a provider that kept its films back once has its rows at the next visit', async () => {
  const provider = await sampleProvider();
  // The reply is valid JSON, but an object that denies the login stands where a list is expected.
  provider.answer('*action=get_vod_*', { body: '{"user_info":{"auth":0}}' });
  const app = await openApp(withAccount(provider.account));
  await openMovies(app);
  await app.see('No movies are available for this account.');
  await expect.poll(() => app.focused()).toBe('Movies'); // only the tabs can be chosen
  await app.press('down');
  expect(await app.focused()).toBe('Movies');
  provider.reset();
  // Leaving for the series and coming back must be enough to ask again: the empty result may not
  // stick until a restart.
  await app.page.locator('[data-section="series"]').click();
  await app.see('#view-series .gh-row');
  await app.page.locator('[data-section="movies"]').click();
  await app.see('#view-movies .gh-row');
});
