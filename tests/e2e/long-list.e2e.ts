import { expect, test } from 'vitest';
import { openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

test('30,000 channels: few rows, a long way down, and a channel by its number', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.url}/many/30000.m3u`));
  await app.see('[data-live-group-key]', { within: 30_000 });
  await app.page.keyboard.press('ArrowRight');
  const start = await focusedPosition();
  for (let press = 0; press < 300; press++) await app.press('down');
  expect(await focusedPosition()).toBe(start + 300);
  expect(await app.page.locator('[data-list-position]').count()).toBeLessThanOrEqual(60);

  await app.press('2', '5', '0', '0', '0');
  await app.see('#view-player');
  await app.playing();
  expect(provider.log.entries.some(({ search }) => search === '?copy=25000')).toBe(true);

  function focusedPosition(): Promise<number> {
    return app.page.evaluate(() =>
      Number(document.querySelector('#view-channels .focused')?.getAttribute('data-list-position') ?? -1),
    );
  }
});
