import { expect, test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

const FAVORITES = '[data-group="builtin:favorites"]';

/** Stars the first channel of the list in favourite mode. */
async function starFirstChannel(app: Awaited<ReturnType<typeof openApp>>): Promise<void> {
  await app.see('[data-live-group-key]');
  await app.press('green');
  await app.page.locator('[data-live-group-key]').first().click();
  await app.press('back');
}

const countOf = (app: Awaited<ReturnType<typeof openApp>>) =>
  app.page
    .locator(FAVORITES)
    .textContent()
    .then((text) => Number(/\d+$/.exec(text?.trim() ?? '')?.[0]));

test('a favourite stays one when the provider changes the order and the tokens of its addresses', async () => {
  const provider = await sampleProvider();
  const serve = (address: string) =>
    provider.answer('/list.m3u', { body: `#EXTM3U\n#EXTINF:-1,One\n${provider.url}${address}\n` });
  serve('/s/one.m3u8?b=2&Token=abc&a=1#x');
  const app = await openApp(withPlaylist(`${provider.url}/list.m3u`));
  await starFirstChannel(app);
  expect(await countOf(app)).toBe(1);
  serve('/s/one.m3u8?a=1&b=2&token=zzz');
  await app.page.locator('[data-live-action="reload"]').click();
  await app.see('Reload channels?');
  await app.page.getByRole('button', { name: 'Reload', exact: true }).last().click();
  await expect.poll(() => provider.log.to('/list.m3u').length, { timeout: 10_000 }).toBe(2);
  await app.restart();
  await app.see('One');
  expect(await countOf(app)).toBe(1);
});

test('without its database the application works, and what was marked then is kept', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    ...withPlaylist(provider.playlistUrl),
    before: () => {
      if (!localStorage.getItem('test_has_database'))
        Object.defineProperty(window, 'indexedDB', { value: undefined });
    },
  });
  await starFirstChannel(app);
  expect(await countOf(app)).toBe(1);
  expect(await app.page.locator('.toast').allTextContents()).toEqual([
    expect.stringContaining('Favorite mode'),
  ]);
  await app.page.evaluate(() => localStorage.setItem('test_has_database', '1'));
  await app.restart();
  await app.see(FAVORITES);
  expect(await countOf(app)).toBe(1);
});

test('no password reaches a console, of the page or of its worker', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see('[data-live-group-key]');
  provider.answer('/live/*', { status: 500 });
  await app.press('3');
  await expect.poll(() => app.console.join(), { timeout: 15_000 }).toContain('playback.live.failed');
  const log = app.console.join('\n');
  expect(log).toContain('***');
  expect(log).not.toContain('s3cret');
});
