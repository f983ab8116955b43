import { expect, test } from 'vitest';
import { openApp } from './app.ts';
import { sampleProvider } from './sample.ts';
import { addFirstPlaylist } from './shortcuts.ts';

test('from an empty profile to a channel that plays, and it is all there the next evening', async () => {
  const provider = await sampleProvider();
  const app = await openApp();
  await addFirstPlaylist(app, `${provider.playlistUrl}&output=ts`);

  // "Meridian World" has one version only: OK shows it in the preview, OK again on the whole screen.
  await app.see('[data-live-group-key]');
  while (!(await app.focused()).includes('Meridian World')) await app.press('down');
  await app.press('ok');
  expect(await app.playing('preview')).toMatchObject({ width: 1280 });
  await app.press('ok');
  await app.playing('full screen');
  await app.press('back', 'back');
  await app.playing('preview');
  expect(provider.log.entries.filter(({ stream }) => stream === '103')).toHaveLength(1);

  // Back ends the preview, then leads to the tab bar; twice there leaves.
  const closed = app.page.waitForEvent('close');
  await app.press('back', 'back', 'back');
  await app.page.keyboard.down('Escape'); // the page may be gone before the key comes up
  await closed;
  provider.log.clear();
  await app.restart();
  await app.see('Meridian World');
  expect(provider.log.entries.filter(({ path }) => path === '/playlist.m3u')).toEqual([]);
  expect(app.errors()).toEqual([]);
});
