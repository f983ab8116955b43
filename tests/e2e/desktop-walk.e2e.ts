/*
 * Records the hosts that the page asks while it starts, saves its settings, plays a channel and
 * plays a film. At the end, the provider has to be the only local one among them, and the console
 * may hold no word from televisions.
 */
import { expect, test } from 'vitest';
import { FILMS } from '../provider/library.ts';
import { openApp, withAccount } from './app.ts';
import { sampleProvider } from './sample.ts';
import { openFilmPage } from './shortcuts.ts';

test('the desktop knows nothing of televisions: no service beside it is asked, and no log speaks of one', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withAccount(provider.account));
  const asked = new Set<string>();
  app.page.context().on('request', (request) => asked.add(new URL(request.url()).host));
  // The listener comes after the app has opened, so the reload is what brings the requests of a
  // start into the set.
  await app.page.reload();

  await app.see('[data-live-group-key]');
  await app.page.locator('.tab-bar [data-section="settings"]').click();
  await app.see('Save Changes');
  await app.page.locator('#save-settings').click();
  await app.see('[data-live-group-key]');
  await app.press('3');
  await app.playing('full screen');

  await openFilmPage(app, provider, FILMS[0]!);
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('ok');
  await app.playing('full screen');
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

  const local = [...asked].filter((host) => /^(127\.|localhost|\[::1\])/.test(host));
  // A host includes its port, so another service on the same machine would show up as a second
  // entry.
  expect(local).toEqual([new URL(provider.url).host]);
  const television = /luna|palmservice|avplay|companion|bundled service|service port|dev-mode/i;
  expect(app.console.filter((line) => television.test(line))).toEqual([]);
});
