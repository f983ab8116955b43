import { expect, onTestFinished, test } from 'vitest';
import { startProvider } from '../provider/provider.ts';
import { openApp } from './app.ts';

test('an empty profile is led to its channels with the keyboard alone', async () => {
  const provider = await startProvider();
  onTestFinished(() => provider.close());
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
  expect(app.console.join('\n')).not.toContain('7 wrong');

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
  expect(await app.page.locator('.welcome').count()).toBe(0);
  expect(app.errors()).toEqual([]);
});
