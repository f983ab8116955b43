/*
 * Holds arrow keys down in a title row, across the rows and in the card grid, and checks what that
 * costs in computing time and how many elements exist afterwards. `follows` runs each way there
 * and back through `hold`: once unmeasured, then once inside `costOf`. Focus has to end on the
 * element where it began, so a lost or doubled key step fails as well.
 */
import { expect, test } from 'vitest';
import { openApp, withAccount } from './app.ts';
import { computingTime } from './computing-time.ts';
import { buildFor, sampleProvider } from './sample.ts';

test('the rows of films, and all titles of a row, follow a held key 60 times a second, and only what is near exists', async () => {
  const provider = await sampleProvider();
  const app = await openApp({ page: buildFor(provider), ...withAccount(provider.account) });
  await app.see('[data-live-group-key]');
  const costOf = await computingTime(app);
  await app.press('up', 'up', 'right', 'right', 'ok');
  await app.see('Popular now');
  await app.press('down');

  const hold = async (key: string, steps: number) => {
    // Playwright sends a repeated `down` without an `up` between as the auto-repeat of a held key.
    for (let step = 0; step < steps; step++) await app.page.keyboard.down(key);
    await app.page.keyboard.up(key);
  };
  const follows = async (there: string, back: string, steps: number) => {
    const first = await app.focused();
    await hold(there, steps); // until it is compiled
    await hold(back, steps);
    const cost = await costOf(async () => {
      await hold(there, steps);
      await hold(back, steps);
    });
    // There and back makes 2 * steps key events at 16 ms each, about one frame at 60 Hz; 25 steps
    // may cost less than 800.
    expect(cost, there).toBeLessThan(2 * steps * 16);
    expect(await app.focused()).toBe(first);
  };
  await follows('ArrowRight', 'ArrowLeft', 25);
  await follows('ArrowDown', 'ArrowUp', 8);
  expect(await app.page.locator('[data-genre-row="0"] .title-card').count()).toBe(15);
  expect(await app.page.locator('.gh-row').count()).toBeLessThanOrEqual(9);

  await app.press(...Array<string>(50).fill('right'), 'ok');
  await app.see('.card-grid');
  await follows('ArrowDown', 'ArrowUp', 12);
  expect(await app.page.locator('.card-grid .title-card').count()).toBeLessThanOrEqual(7 * 8);
});
