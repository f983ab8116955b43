/*
 * Checks what saving or leaving the settings does to the theme and to the sources. The tests store
 * their playlists beforehand, change something by keys, and compare the page and the provider's
 * log afterwards. The log is cleared just before saving, so what it then holds was asked for by
 * the save or later.
 */
import { expect, test } from 'vitest';
import { type App, openApp } from './app.ts';
import { sampleProvider } from './sample.ts';

const themeOf = (app: App) => app.page.locator('html').getAttribute('data-theme');

async function openSettings(app: App): Promise<void> {
  await app.page.locator('.tab-bar [data-section="settings"]').click();
  await app.see('Save Changes');
}

/** From the rail into a category. */
async function enter(app: App, category: string): Promise<void> {
  // Steps down until the label matches; a category that isn't below the focus would never end the
  // loop.
  while ((await app.focused()) !== category) await app.press('down');
  await app.press('right');
}

test('a theme is worn while it has the focus, holds once it is saved, and asks no provider', async () => {
  const provider = await sampleProvider();
  const { server, username, password } = provider.account;
  const account = { id: 'a', name: server, url: server, source: 'xtream', xtream: { username, password } };
  const link = { id: 'l', name: 'Link', url: `${provider.url}/many/10.m3u`, source: 'url' };
  const app = await openApp({ stored: { playlists: [account, link], first_run_setup_done: true } });
  await app.see('Meridian World');

  await openSettings(app);
  await enter(app, 'Appearance');
  // The focus alone puts the next theme on, before anything is chosen.
  await app.press('right');
  expect(await themeOf(app)).toBe('midnight');
  await app.press('ok', 'right', 'right', 'right', 'down', 'ok'); // "Cancel", beside the swatches
  await app.see('Meridian World');
  // Cancel brings the former theme back although another one had been chosen with OK.
  expect(await themeOf(app)).toBe('amethyst-oled');

  await openSettings(app);
  await enter(app, 'Appearance');
  // Two steps from the present theme, past midnight to ember, and then on to the button.
  await app.press('right', 'right', 'ok', 'right', 'right');
  expect(await app.focused()).toBe('Save Changes');
  provider.log.clear();
  await app.press('ok');
  await app.see('Meridian World');
  expect(await themeOf(app)).toBe('ember');
  // These patterns cover the account's requests and the link's playlist. Other requests, such as
  // those for pictures, are allowed.
  expect(provider.log.entries.filter(({ path }) => /player_api|get\.php|many/.test(path))).toEqual([]);

  await app.press('up', 'right', 'right', 'ok');
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('up', 'right', 'right', 'right', 'ok'); // the tab bar takes the focus
  await app.see('Save Changes');
  // Back from the settings must lead to the page they were opened from, with its focus.
  await app.press('back');
  await expect.poll(() => app.focused()).toBe('Play');
  expect(app.errors()).toEqual([]);
});

test('a source that was renamed is read again, and its favourites and edits still apply', async () => {
  const provider = await sampleProvider();
  const playlists = [{ id: 'l', name: 'Sample', url: provider.playlistUrl, source: 'url' }];
  const app = await openApp({ stored: { playlists, first_run_setup_done: true } });
  await app.see('Meridian World');
  await app.press('green');
  // After the green key a click marks the channel instead of playing it; the star below shows that
  // it did.
  await app.page.locator('[data-live-group-key]', { hasText: 'Meridian World' }).click();
  await app.press('back');
  await app.see('★ Meridian World');

  await openSettings(app);
  await enter(app, 'Sources');
  // Selects the old name, so that typing replaces it instead of adding to it.
  await app.press('ok', 'ControlOrMeta+a');
  await app.type('At home');
  await app.press('ok', 'right');
  expect(await app.focused()).toBe('Save Changes');
  provider.log.clear();
  await app.press('ok');
  await expect
    .poll(() => provider.log.entries.some(({ path }) => path.startsWith('/playlist.m3u')))
    .toBe(true);
  // Only the name has changed and the id is still "l", so the favourite must be found again after
  // the new load.
  await app.see('★ Meridian World');
  await openSettings(app);
  expect(await app.page.locator('[data-id="l"] [data-field="name"]').inputValue()).toBe('At home');
  expect(app.errors()).toEqual([]);
});
