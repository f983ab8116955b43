/*
 * Edits the channel list with the keys and with the mouse, and measures what moving a channel
 * costs in a very long list. The first test serves its own playlist, so that it can send the same
 * channels in another order later and see whether the edits still belong to the right ones. The
 * names read from the rows are the result that the tests compare.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { computingTime } from './computing-time.ts';
import { sampleProvider } from './sample.ts';

const PLAYLIST = [
  ['One', 'News'],
  ['Two', 'News'],
  ['Three', 'Sport'],
  ['Four', 'Sport'],
  ['Five', 'Sport'],
] as const;

const names = ({ page }: App) => page.locator('#view-channels .channel-row .channel-name').allTextContents();

test('one channel hidden, one renamed, one moved up twice, one in a new group: so it stays, whatever the provider sends', async () => {
  const provider = await sampleProvider();
  const serve = (channels: readonly (readonly [string, string])[]) => {
    // All entries lead to the same stream; `copy` gives each an address of its own.
    const entries = channels.map(
      ([name, group]) =>
        `#EXTINF:-1 group-title="${group}",${name}\n${provider.url}/live/alice/s3cret/101.ts?copy=${name}\n`,
    );
    provider.answer('/edited.m3u', { body: `#EXTM3U\n${entries.join('')}` });
  };
  serve(PLAYLIST);
  const app = await openApp(withPlaylist(`${provider.url}/edited.m3u`, { live_category_view: 'provider' }));
  await app.see('5 channels');

  await app.page.locator('[data-section="settings"]').click();
  await app.page.getByText('Edit Channels', { exact: true }).last().click();
  await app.see('.hint-bar:has-text("Options")');
  await app.see('.channel-row.focused:has-text("One")');
  // Green hides "One", down goes to "Two", and blue opens the field for its new name.
  await app.press('green', 'down', 'blue');
  await app.see('.channel-row .text-field');
  await app.type('Zwei');
  // After the name, two steps down reach "Four". It is picked up, carried over "Three" and "Zwei",
  // and put down, which makes the order Four, Zwei, Three, Five.
  await app.press('ok', 'down', 'down', 'ok', 'ok', 'up', 'up', 'ok');
  await app.see('.channel-row.focused:has-text("Four")');
  // Three steps down from "Four" lead to "Five", which goes into the new group.
  await app.press('down', 'down', 'down', 'red', 'up', 'ok');
  await app.type('Mine');
  await app.press('ok', 'back');
  await expect.poll(() => names(app)).toEqual(['Four', 'Zwei', 'Three', 'Five']);
  await app.see('.group-row:has-text("Mine")');

  await app.restart();
  await expect.poll(() => names(app)).toEqual(['Four', 'Zwei', 'Three', 'Five']);
  serve(PLAYLIST.toReversed());
  await app.page.locator('[data-live-action="reload"]').click();
  await app.page.locator('.reload-prompt').getByText('Reload', { exact: true }).click();
  // Two requests in all, for the first start and for this reload: the restart between them has to
  // do without one.
  await expect.poll(() => provider.log.to('/edited.m3u')).toHaveLength(2);
  await app.see('4 channels');
  expect(await names(app)).toEqual(['Four', 'Zwei', 'Three', 'Five']);
  await app.page.locator('.group-row:has-text("Mine")').click();
  await expect.poll(() => names(app)).toEqual(['Five']);
  expect(app.errors()).toEqual([]);
});

test('the mouse drags a channel to its new place, and opens nothing there', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.url}/many/10.m3u`, { live_category_view: 'provider' }));
  await app.see('.channel-row');
  const [first = '', second = '', third = ''] = await names(app);
  await app.press('yellow');
  await app.see('.hint-bar');
  const { mouse } = app.page;
  const x = 900;
  const centre = async (position: number) => {
    // Measured anew at each call, because rows change places during the test.
    const box = await app.page.locator(`#view-channels [data-list-position="${position}"]`).boundingBox();
    return box!.y + box!.height / 2;
  };
  await mouse.move(x, await centre(0));
  await mouse.down();
  // Ten pixels below the middle of the third row put the channel behind it. The steps send moves
  // on the way, as a real drag does.
  await mouse.move(x, (await centre(2)) + 10, { steps: 20 });
  await app.see('.channel-row.grabbed');
  await mouse.up();
  await expect.poll(() => app.page.locator('.grabbed').count()).toBe(0);
  expect((await names(app)).slice(0, 3)).toEqual([second, third, first]);
  expect(await app.page.locator('.action-menu').filter({ visible: true }).count()).toBe(0);
  // An ordinary click must still open the menu, and for the channel that now stands there.
  await mouse.click(x, await centre(1));
  await app.see(`.action-menu:has-text("${third}")`);
  expect(app.errors()).toEqual([]);
});

test('a held arrow carries a channel through a list of 20,000 at the pace of the key', async () => {
  const provider = await sampleProvider();
  const app = await openApp(
    withPlaylist(`${provider.url}/many/20000.m3u`, { live_category_view: 'provider' }),
  );
  await app.see('20000 channels');
  const [first = ''] = await names(app);
  // This walks as far up as down, so the first channel has the focus again when it is picked up
  // below.
  const costOf = await computingTime(app);
  await app.press('yellow', 'ok', 'ok');
  await app.see('.channel-row.grabbed');
  const cost = await costOf(async () => {
    // Repeated downs with a single up at the end are what a held key sends.
    for (let repeat = 0; repeat < 60; repeat++) await app.page.keyboard.down('ArrowDown');
    await app.page.keyboard.up('ArrowDown');
    // Waiting inside the measured action also counts the work that is still to be done after the
    // last key.
    await app.see(`.channel-row.grabbed.focused[data-list-position="60"]:has-text("${first}")`);
  });
  expect(cost).toBeLessThan(60 * 33); // a held key comes 30 times a second
});
