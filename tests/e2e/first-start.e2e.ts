/*
 * Takes an empty profile through the welcome, once straight to the channels with a wrong password
 * on the way, and once with a detour and a way back at each stage. Both use the keyboard for the
 * fields. The second holds the playlist back at first, so that connecting can be broken off, and
 * releases it later.
 */
import { expect, test } from 'vitest';
import { openApp } from './app.ts';
import { sampleProvider } from './sample.ts';

test('an empty profile is led to its channels with the keyboard alone', async () => {
  const provider = await sampleProvider();
  const { server, username, password } = provider.account;
  const app = await openApp();

  await app.see('Welcome to Orvu IPTV');
  await app.press('ok');
  await app.type(server);
  await app.press('ok');
  await app.type(username);
  await app.press('ok');
  await app.type('7 wrong'); // a digit that opens a field is no channel number
  await app.press('ok', 'ok');
  await app.see('Login failed. Check your credentials.');
  // What was typed as a password must not reach the console, even when the login fails.
  expect(app.console.join('\n')).not.toContain('7 wrong');

  // Selecting everything first makes the right password replace the wrong one instead of being
  // added to it.
  await app.press('up', 'ok', 'ControlOrMeta+a');
  await app.type(password);
  await app.press('ok', 'ok');
  await app.see('Step 1 of 4: Live TV countries');
  await app.press('up', 'up', 'ok');
  await app.see('Step 2 of 4: Subtitle languages');
  await app.press('ok');
  await app.see('Step 3 of 4: Audio languages');
  await app.press('ok');
  await app.see('Step 4 of 4: Open on startup');
  await app.press('ok');
  await app.see('All set.');
  await app.see('Meridian World');
  expect(await app.page.locator('.welcome').isVisible()).toBe(false);

  await app.restart();
  await app.see('Meridian World');
  // Stricter than the check before the restart: a finished setup may not even put the welcome into
  // the document.
  expect(await app.page.locator('.welcome').count()).toBe(0);
  expect(app.errors()).toEqual([]);
});

test('the first evening has a way back from everywhere, and nothing typed is lost', async () => {
  const provider = await sampleProvider();
  // The request gets no headers at all, so "Connecting" stays until the viewer goes back.
  provider.answer('/playlist.m3u', { stall: 'headers' });
  const app = await openApp();

  await app.see('Welcome to Orvu IPTV');
  await app.press('down', 'ok');
  await app.see('#view-settings');
  await app.page.locator('#run-setup').click(); // too early for the countries: it comes again with the channels
  await app.see('Step 1 of 2');
  await app.press('back', 'back');
  await app.see('Welcome to Orvu IPTV');

  await app.press('down', 'ok');
  await app.page.locator('#edit-channel-list').click();
  await app.see('.hint-bar');
  await app.press('back');
  await app.waitFor('the end of the editing', () => !document.querySelector('.hint-bar'));
  await app.press('back');
  await app.see('Welcome to Orvu IPTV');

  await app.press('up', 'ok', 'left', 'up', 'right', 'ok', 'down'); // nothing stands left of a field
  // Typed without its scheme, the link has to work all the same and must come back exactly as
  // typed.
  const link = provider.playlistUrl.replace('http://', '');
  await app.type(link);
  await app.press('ok', 'ok');
  await app.see('Connecting');
  await app.press('back');
  await app.see('.welcome .text-field');
  expect(await app.page.locator('.welcome .text-field').inputValue()).toBe(link);

  provider.answer('/playlist.m3u', null);
  // Sent again without typing: the text kept in the field is what connects now.
  await app.press('down', 'ok');
  await app.see('Step 1 of 3');
  await app.press('back');
  await app.see('Meridian World');
});
