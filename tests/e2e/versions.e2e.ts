/*
 * Opens a film that is available in several copies and hides one kind of them. The number on the
 * card and the rows in the film's list must agree, before the choice, after it and after a
 * restart. The film starts out with a stored position, which puts it under "Continue Watching" and
 * gives its page a Resume button.
 */
import { expect, test } from 'vitest';
import { openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

test('a title that goes on has eight copies; a kind that is hidden is gone, after a restart too', async () => {
  const provider = await sampleProvider();
  const point = {
    ...{ accountId: 'pltest', kind: 'vod', itemId: '2001', name: 'The Long Tide', poster: '', ext: 'mp4' },
    ...{ position: 120, duration: 360, updatedAt: 1 },
  };
  // The key of the stored position is made of its account, kind and item, joined by `|`, and must
  // agree with the fields of `point`.
  const app = await openApp({
    page: buildFor(provider),
    ...withAccount(provider.account, { resume: { 'pltest|vod|2001': point } }),
  });
  const openFilms = async () => {
    await app.see('[data-live-group-key]');
    await app.page.getByText('Movies', { exact: true }).click();
    await app.see('Continue Watching');
  };
  const card = () => app.page.locator('.title-card', { hasText: 'The Long Tide' }).first();

  await openFilms();
  await expect.poll(() => card().textContent()).toContain('8 versions');
  await card().click();
  await app.see('Remove from Continue Watching');
  expect(await app.focused()).toBe('Resume');
  await app.press('down', 'ok');
  // Six rows and "+2 more versions" make up the eight on the card.
  await app.see('[data-version-id]', { count: 6 });
  await app.see('+2 more versions');

  await app.page.locator('[data-key="ver-hide"]').click();
  await app.page.getByRole('checkbox', { name: 'IT', exact: true }).click();
  await app.press('back');
  await app.see('Hidden: IT');
  // One of the eight copies is marked IT, so seven remain, and now all of them are listed.
  await app.see('[data-version-id]', { count: 7 });
  await app.press('back');
  await expect.poll(() => card().textContent()).toContain('7 versions');

  await app.restart();
  await openFilms();
  await expect.poll(() => card().textContent()).toContain('7 versions');
  expect(app.errors()).toEqual([]);
});
