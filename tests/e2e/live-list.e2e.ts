import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

/** Presses a key until the focused element says this. */
async function moveTo(app: App, key: string, text: string): Promise<void> {
  for (let press = 0; press < 40 && !(await app.focused()).includes(text); press++) await app.press(key);
  expect(await app.focused()).toContain(text);
}

test('the next evening the list knows the group, the favourite and the version that were chosen', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=ts`));
  await app.see('[data-live-group-key]');
  await moveTo(app, 'down', 'Arena Sport 1');
  await app.press('ok');
  await app.see('Choose a version to watch');
  await moveTo(app, 'down', 'SD');
  await app.press('ok');
  expect(await app.playing()).toMatchObject({ fullScreen: false });
  expect(provider.log.openStreams()).toEqual(['106']);

  await app.press('back', 'green', 'ok', 'back', 'left');
  await moveTo(app, 'down', 'United Kingdom');
  await app.press('ok');
  await app.restart();
  await app.see('.group-row.active:has-text("United Kingdom")');
  await app.see('★ Arena Sport 1');
  await moveTo(app, 'down', 'Arena Sport 1');
  provider.log.clear();
  await app.press('ok');
  await app.playing();
  expect(provider.log.openStreams()).toEqual(['106']);
  expect(app.errors()).toEqual([]);
});

test('a source that gives no channels says so, and comes back with a reload', async () => {
  const provider = await sampleProvider();
  provider.answer('/playlist.m3u', { status: 500 });
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see("This playlist couldn't be loaded. Check it in Settings.");
  provider.answer('/playlist.m3u', null);
  await app.press('left');
  await moveTo(app, 'down', 'Reload');
  await app.press('ok', 'left', 'ok');
  await app.see('Meridian News');
});

test('a preview ends, its stream too, when its channel leaves the list', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=ts`));
  await app.see('[data-live-group-key]');
  await moveTo(app, 'down', 'Meridian World');
  await app.press('ok');
  await app.playing('preview');
  await app.press('left', 'left');
  await moveTo(app, 'down', 'Countries');
  await app.press('ok');
  await moveTo(app, 'down', 'France');
  await app.press('ok', 'back');
  await app.see('Select a channel to preview');
  await expect.poll(() => provider.log.openStreams()).toEqual([]);
});
