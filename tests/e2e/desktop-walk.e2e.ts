import { expect, test } from 'vitest';
import { FILMS } from '../provider/library.ts';
import { openApp } from './app.ts';
import { findPart } from './part.ts';
import { sampleProvider } from './sample.ts';

test('the desktop knows nothing of televisions: no service beside it is asked, and no log speaks of one', async () => {
  const provider = await sampleProvider();
  const { server: url, ...xtream } = provider.account;
  const account = { id: 'pltest', name: 'Sample', url, source: 'xtream', xtream };
  const app = await openApp({ stored: { playlists: [account], first_run_setup_done: true } });
  const asked = new Set<string>();
  app.page.context().on('request', (request) => asked.add(new URL(request.url()).host));
  await app.page.reload();

  await app.see('[data-live-group-key]');
  await app.page.locator('.tab-bar [data-section="settings"]').click();
  await app.see('Save Changes');
  await app.page.locator('#save-settings').click();
  await app.see('[data-live-group-key]');
  await app.press('3');
  await app.playing('full screen');

  const sections = await findPart(app, 'openCatalogTitle');
  const { id, title: displayName, container: ext } = FILMS[0]!;
  const copy = { id, name: displayName, categoryId: '', ext, tmdbId: '', dedupKey: id, icon: '', addedAt: 0 };
  const facts = { canonicalName: '', backdrop: '', poster: '', overview: '', originalLanguage: 'en' };
  const group = { key: id, displayName, genres: [], keywords: [], tmdbId: '', versions: [copy], ...facts };
  await sections('openCatalogTitle', account, 'movies', group);
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('ok');
  await app.playing('full screen');
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

  const local = [...asked].filter((host) => /^(127\.|localhost|\[::1\])/.test(host));
  expect(local).toEqual([new URL(provider.url).host]);
  const television = /luna|palmservice|avplay|companion|bundled service|service port|dev-mode/i;
  expect(app.console.filter((line) => television.test(line))).toEqual([]);
});
