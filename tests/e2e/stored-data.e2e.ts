/*
 * Runs the application against a sample provider to check what survives in its storage, and what
 * stays out of its log. Where a test needs a changed world, it alters the provider's answers or
 * the page's database between two starts, then looks at the same channels again. Favourites are
 * set through the keys and counted in the group list, while edits go straight to the part of the
 * application that has the methods. The order matters: a playlist has to be served before the
 * application opens, and a change must be on the screen before a restart.
 */
import { expect, test } from 'vitest';
import { streamKey } from '../../src/services/sources/stream-keys.ts';
import { type App, openApp, withPlaylist } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';
import { addFirstPlaylist } from './shortcuts.ts';

const FAVORITES = '[data-group="builtin:favorites"]';

/** Stars a channel in favourite mode. */
async function star(app: App, name = ''): Promise<void> {
  await app.see('[data-live-group-key]');
  await app.press('green');
  await app.page.locator('[data-live-group-key]', { hasText: name }).first().click();
  await app.press('back');
}

/**
 * Reads the number at the end of the group's label. A label without one gives NaN, not 0, so a
 * missing count can't pass for an empty group.
 */
const countOf = (app: App) =>
  app.page
    .locator(FAVORITES)
    .textContent()
    .then((text) => Number(/\d+$/.exec(text?.trim() ?? '')?.[0]));

test('edits and favourites stay with their channels when the provider changes its order and its tokens', async () => {
  const provider = await sampleProvider();
  // Uses `urlOf`, which is declared further down, so it may only be called after that line has
  // run.
  const serve = (channels: string[], query: string) => {
    const entries = channels.map((name) => `#EXTINF:-1 group-title="News",${name}\n${urlOf(name)}${query}\n`);
    provider.answer('/list.m3u', { body: `#EXTM3U\n${entries.join('')}` });
  };
  const urlOf = (name: string) => `${provider.url}/s/${name}.m3u8`;
  const channels = ['Alder', 'Birch', 'Cedar', 'Dogwood', 'Elm'];
  serve(channels, '?b=2&Token=abc&a=1#x');
  const app = await openApp(withPlaylist(`${provider.url}/list.m3u`, { live_category_view: 'provider' }));
  await star(app, 'Dogwood');
  const edits = await findPart(app, 'rename', 'setGroup', 'toggleHidden');
  // Made from the addresses of the first playlist. The second one has its parameters in another
  // order, `token` in small letters with a new value and no fragment, so the edits are found again
  // only if the key leaves all of that out.
  const keyOf = (name: string) => streamKey({ url: `${urlOf(name)}?b=2&Token=abc&a=1#x` });
  await edits('rename', keyOf('Alder'), 'My Alder');
  await edits('setGroup', keyOf('Birch'), 'Mine');
  await edits('toggleHidden', keyOf('Cedar'));

  // Reversed, the list is Elm, Dogwood, Cedar, Birch, Alder. Below, Cedar is missing because it
  // was hidden, and Alder appears under its new name.
  serve(channels.toReversed(), '?a=1&b=2&token=zzz');
  await app.page.locator('[data-live-action="reload"]').click();
  await app.see('Reload channels?');
  await app.page.getByRole('button', { name: 'Reload', exact: true }).last().click();
  await app.see('My Alder');
  await app.restart();
  const names = () => app.page.locator('[data-live-group-key] .channel-name').allTextContents();
  // Polls because the rows may still be those of the group shown before the click.
  const seeChannels = async (group: string, expected: string[]) => {
    await app.page.locator(`[data-group="${group}"]`).click();
    await expect.poll(names).toEqual(expected);
  };
  await seeChannels('builtin:all', ['Elm', '★ Dogwood', 'Birch', 'My Alder']);
  await seeChannels('source:Mine', ['Birch']);
  await seeChannels('builtin:favorites', ['Dogwood']);
});

test('a browser that is killed right after the first source was added still has it', async () => {
  const provider = await sampleProvider();
  const app = await openApp();
  await addFirstPlaylist(app, provider.playlistUrl);
  await app.see('Meridian World');
  await app.kill();
  await app.start();
  await app.see('Meridian World');
  expect(await app.page.locator('.welcome').count()).toBe(0);
});

test('without its database the application works, and what was marked then is kept', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    ...withPlaylist(provider.playlistUrl),
    // The database is gone until the flag is set in `localStorage`, which outlasts the restart. So
    // the first start runs without `indexedDB` and the second with it.
    before: () => {
      if (!localStorage.getItem('test_has_database'))
        Object.defineProperty(window, 'indexedDB', { value: undefined });
    },
  });
  await star(app);
  expect(await countOf(app)).toBe(1);
  // The list must match as a whole: a further toast, such as one about storage, would fail here.
  expect(await app.page.locator('.toast').allTextContents()).toEqual([
    expect.stringContaining('Favorite mode'),
  ]);
  // Without this the request made at the start would already satisfy the check for a reload.
  provider.log.clear();
  await app.page.locator('[data-live-action="reload"]').click();
  await app.page.getByRole('button', { name: 'Reload', exact: true }).last().click();
  await expect.poll(() => provider.log.entries.map(({ path }) => path)).toContain('/playlist.m3u');
  await app.page.evaluate(() => localStorage.setItem('test_has_database', '1'));
  await app.restart();
  await app.see(FAVORITES);
  expect(await countOf(app)).toBe(1);
});

test('no password reaches a console, of the page or of its worker', async () => {
  const provider = await sampleProvider();
  const { username, password } = provider.account;
  const guide = `${provider.url}/xmltv.php?username=${username}&password=${password}`;
  const stream = `${provider.url}/${username}/${password}/101.ts`;
  // The password stands in a query and in a path, two forms that have to be masked differently.
  provider.answer('/list.m3u', { body: `#EXTM3U url-tvg="${guide}"\n#EXTINF:-1,One\n${stream}\n` });
  provider.answer('*/101.ts', { status: 500 });
  const app = await openApp(withPlaylist(`${provider.url}/list.m3u`));
  await app.see('[data-live-group-key]');
  await app.press('1');
  // Waits for the failure that the status 500 provokes. An empty log would hold no password either
  // and prove nothing.
  await expect.poll(() => app.console.join('\n')).toContain('playback.live.failed');
  const log = app.console.join('\n');
  expect(log).toContain('/***/***/101.ts');
  expect(log).not.toContain(password);
});
