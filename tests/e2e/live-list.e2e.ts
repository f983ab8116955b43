/*
 * Drives the live list by remote keys against a sample provider, and checks both what the screen
 * says and which streams the provider has open. The tests cover choices that outlast a restart, a
 * playlist that fails to load, the life of a preview, and names that contain markup. Streams end a
 * little after the key that ends them, so their end is polled for rather than read once.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

/** Presses a key until the focused element says this. */
async function moveTo(app: App, key: string, text: string): Promise<void> {
  // Looks before each press, so an element that already has the focus costs no key. After 40
  // presses it gives up, and the check below fails with the text that was focused instead.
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
  // 106 is the stream of the SD version; the same id is expected after the restart.
  expect(provider.log.openStreams()).toEqual(['106']);

  await app.press('back', 'green', 'ok', 'back', 'left');
  await moveTo(app, 'down', 'United Kingdom');
  await app.press('ok');
  await app.restart();
  await app.see('.group-row.active:has-text("United Kingdom")');
  await app.see('★ Arena Sport 1');
  await moveTo(app, 'down', 'Arena Sport 1');
  provider.log.clear();
  // No version is picked this time: a single OK has to lead to stream 106, which shows that the
  // choice of SD was kept.
  await app.press('ok');
  await app.playing();
  expect(provider.log.openStreams()).toEqual(['106']);
  expect(app.errors()).toEqual([]);
});

test('a source that gives no channels says so, and comes back with a reload', async () => {
  const provider = await sampleProvider();
  // The failure stays in force until the `null` below takes it away, so the reload then gets the
  // real playlist.
  provider.answer('/playlist.m3u', { status: 500 });
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see("This playlist couldn't be loaded. Check it in Settings.");
  provider.answer('/playlist.m3u', null);
  await app.press('left');
  await moveTo(app, 'down', 'Reload');
  await app.press('ok', 'left', 'ok');
  await app.see('Meridian News');
});

test('a preview goes on when the search box was only opened and closed, and ends when its channel leaves the list', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.playlistUrl}&output=ts`));
  await app.see('[data-live-group-key]');
  await moveTo(app, 'down', 'Meridian World');
  await app.press('ok');
  await app.playing('preview');
  await app.page.locator('[data-section="search"]').click();
  // The open search box really ends the stream; the preview that goes on after Back is a new start
  // of the same channel, not one that ran on unseen.
  await expect.poll(() => provider.log.openStreams()).toEqual([]);
  await app.press('back');
  await app.playing('preview');
  expect(await app.page.locator('.preview-name').textContent()).toBe('Meridian World');

  await app.press('down', 'left', 'left'); // from the tab bar
  await moveTo(app, 'down', 'Countries');
  await app.press('ok');
  await moveTo(app, 'down', 'France');
  // The list of France does not hold Meridian World, so the preview loses its channel: the pane
  // falls back to its hint and the stream closes.
  await app.press('ok', 'back');
  await app.see('Select a channel to preview');
  await expect.poll(() => provider.log.openStreams()).toEqual([]);
});

test('names that are markup show as text, wherever they stand', async () => {
  const provider = await sampleProvider();
  // Put into the page as HTML, this would become an image element without any text, and the
  // `has-text` lookups below would not find the name.
  const name = '<img src=x onerror=stop>';
  const stream = `${provider.url}/live/alice/s3cret/103`;
  // Two entries with one name and different endings count as two versions of a station, which is
  // why the version dialog opens after the first OK.
  const entries = ['.ts', '.m3u8'].map(
    (ending) => `#EXTINF:-1 tvg-name="${name}" group-title="${name}",x\n${stream}${ending}\n`,
  );
  provider.answer('/list.m3u', { body: `#EXTM3U\n${entries.join('')}` });
  const app = await openApp(withPlaylist(`${provider.url}/list.m3u`, { live_category_view: 'provider' }));
  const sees = (place: string) => app.see(`${place}:has-text("${name}")`);

  await sees('.group-row');
  await sees('.channel-row');
  await app.press('ok');
  await sees('.channel-version-dialog');
  await app.press('ok');
  await app.playing('preview');
  await sees('.preview-pane');
  await app.press('ok');
  await app.playing('full screen');
  await sees('#player-osd');
  await app.press('back', 'left');
  await sees('#player-sidebar .channel-row');
  await app.press('left');
  await sees('.sidebar-group');
  await app.press('green');
  await sees('.toast');
  // Looks through the whole page for an image made from the name, also outside the places named
  // above.
  expect(await app.page.locator('img[src="x"]').count()).toBe(0);
});
