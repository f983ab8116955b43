import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { type CostOf, computingTime } from './computing-time.ts';
import { sampleProvider } from './sample.ts';

test('50,000 channels in 400 groups are scrolled, searched, tuned and there again without a request', async () => {
  const provider = await sampleProvider();
  const entries = Array.from(
    { length: 50_000 },
    (_, i) =>
      `#EXTINF:-1 tvg-logo="${provider.url}/logo/101.svg" group-title="Group ${i % 400}",Channel ${i + 1}\n` +
      `${provider.url}/live/alice/s3cret/101.m3u8?copy=${i + 1}\n`,
  );
  provider.answer('/large.m3u', { body: `#EXTM3U\n${entries.join('')}` });
  const settings = { live_category_view: 'provider', channel_cycle_mode: 'active' };
  const app = await openApp(withPlaylist(`${provider.url}/large.m3u`, settings));
  await expect.poll(() => app.console.join()).toContain('playlist.cache.write.completed');

  await app.press('right');
  const costOf = await computingTime(app);
  const start = await focusedPosition(app);
  for (let press = 0; press < 300; press++) await app.press('down');
  expect(await focusedPosition(app)).toBe(start + 300);
  expect(await app.page.locator('[data-list-position]').count()).toBeLessThanOrEqual(60);

  await app.page.locator('[data-section="search"]').click();
  expect(await costOfTyping(app, costOf, '3100', '#view-search .channel-name')).toBeLessThan(100);
  await app.press('Escape', 'down'); // out of the search, out of the tab bar

  await app.press('2', '5', '0', '0', '0');
  await app.playing('full screen');
  expect(provider.log.entries.some(({ search }) => search === '?copy=25000')).toBe(true);
  await app.press('back', 'left'); // Back puts the display away, which would take Left for a seek
  await app.see('#player-sidebar .channel-row.playing.focused:has-text("Channel 25000")');
  await app.page.mouse.move(200, 500); // as long as the pointer is over it, the sidebar stays
  await app.page.locator('.sidebar-search input').click();
  expect(await costOfTyping(app, costOf, '3100', '#player-sidebar .channel-name')).toBeLessThan(100);
  await app.press('Escape');

  await app.press('left', 'left');
  await app.see('.sidebar-group.focused');
  expect(await app.page.locator('#player-sidebar [data-focusable]').count()).toBeLessThan(90);

  // A channel of a group far down; channel up then stays inside the group.
  for (let press = 0; press < 62; press++) await app.press('down');
  await app.see('.sidebar-group.focused:has-text("Group 59")');
  await app.press('ok', 'down', 'ok');
  await app.playing('full screen');
  await app.press('channelUp', 'back', 'left');
  await app.see('#player-sidebar .channel-row.playing.focused:has-text("Channel 860")');

  await app.restart();
  await app.see('50000 channels');
  expect(provider.log.to('/large.m3u')).toHaveLength(1);
  expect(app.errors()).toEqual([]);
});

function focusedPosition({ page }: App): Promise<number> {
  return page.evaluate(() =>
    Number(document.querySelector('#view-channels .focused')?.getAttribute('data-list-position') ?? -1),
  );
}

/**
 * Types "channel " and some digits, each as soon as the one before has brought its channel to the top. Returns the
 * most that a digit cost.
 */
async function costOfTyping(app: App, costOf: CostOf, digits: string, results: string): Promise<number> {
  const first = () => app.page.locator(results).first().textContent();
  await app.type('channel ');
  await expect.poll(first).toBe('Channel 1');
  let most = 0;
  for (let count = 1; count <= digits.length; count++) {
    const cost = await costOf(async () => {
      await app.type(digits.charAt(count - 1));
      await expect.poll(first).toBe(`Channel ${digits.slice(0, count)}`);
    });
    most = Math.max(most, cost);
  }
  return most;
}
