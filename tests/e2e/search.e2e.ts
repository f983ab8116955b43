/*
 * Searches as a viewer would and checks that results, focus and scroll position stay where they
 * are expected. Each test opens the application through openSearch, on a build made for its
 * provider and with that provider's account. The first walks from one search into films,
 * programmes and settings and back again; the other two hold back the film list, so that results
 * arrive while the focus is already on its way. The page's data-search-query and
 * data-search-pending attributes tell when the results belong to the text that was typed.
 */
import { expect, test } from 'vitest';
import type { Provider } from '../provider/provider.ts';
import { type App, openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

/**
 * The live list is awaited first, so the search icon is clicked only once the application has
 * loaded something. The caller gets the application with the search open and nothing typed.
 */
async function openSearch(provider: Provider): Promise<App> {
  const app = await openApp({ page: buildFor(provider), ...withAccount(provider.account) });
  await app.see('[data-live-group-key]');
  await app.page.locator('[data-section="search"]').click();
  return app;
}

test('one search finds films, series, channels and programmes, and Back from each leads to the same place', async () => {
  const provider = await sampleProvider();
  const app = await openSearch(provider);
  const { page } = app;
  const headings = () => page.locator('#view-search .card-row-title').allTextContents();

  await app.type('lantern');
  // Both attributes are needed: the query alone could match while results are still coming in, and
  // the headings would then be incomplete.
  await app.see('[data-search-query="lantern"][data-search-pending="false"]');
  await expect.poll(headings).toEqual(['Movies', 'Series', 'Channels', 'Programs']);
  await app.press('down', 'right', 'right');
  const film = await app.focused();
  expect(film).toMatch(/Lantern/);
  await app.press('ok');
  await app.see('#view-movies .detail-scroll');
  // Polled, since the focus may reach the button a moment after the page is there.
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('up', 'down');
  expect(await app.focused()).toBe('Play');
  await app.press('back');
  await app.see('#view-search .search-results');
  expect(await app.focused()).toContain(film); // its page may have found out a rating
  await app.press('ok');
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('up', 'back', 'back'); // closes the search box, and leads from the tab bar to the page
  expect(await app.focused()).toBe('Play');
  await app.press('back');
  await app.see('#view-search .search-results');
  await expect.poll(() => app.focused()).toMatch(/Lantern/);

  await app.press('ok');
  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('ok');
  await app.playing('full screen');
  // The first Back puts the player's display away, the second closes the player.
  await app.press('back', 'back');
  await app.see('#view-movies .detail-scroll');
  await page.locator('[data-section="search"]').click(); // the player has closed the search box: it begins anew
  await app.type('lantern');
  await app.see('[data-search-query="lantern"][data-search-pending="false"]');
  await app.see('#view-search .search-results');
  await app.press('down');

  await app.press('down', 'down', 'down');
  // Three steps down from the films pass the series and the channels and end at the programmes.
  await expect.poll(() => app.focused()).toMatch(/Live now$/);
  await app.press('down', 'ok');
  await expect.poll(() => app.focused()).toMatch(/Reminder set$/);
  // The loop has no limit of its own: it counts on a programme that can be caught up further down,
  // and without one runs until the test times out.
  while (!(await app.focused()).endsWith('Catch up')) await app.press('down');
  // Kept whole, because after playback the focus must be on this very programme and not merely on
  // one like it.
  const programme = await app.focused();
  await app.press('ok');
  await app.playing('full screen');
  await app.see('CATCH-UP');
  await app.press('back', 'back');
  await app.see('#view-search .search-results');
  expect(await app.focused()).toBe(programme);
  const settingsIcon = page.locator('[data-section="settings"]');
  // The blue key and the icon are two ways into the settings; Back from either must find the
  // results and the typed text again.
  for (const openSettings of [() => app.press('blue'), () => settingsIcon.click()]) {
    await openSettings();
    await app.see('#view-settings');
    await app.press('back');
    await app.see('#view-search .search-results');
    expect(await page.locator('.tab-search-field').inputValue()).toBe('lantern');
  }

  await app.press('back'); // into the live list
  await app.see('#view-channels');
  await page.locator('[data-section="search"]').click();
  await app.type('lantern zz');
  await app.see('[data-search-query="lantern zz"][data-search-pending="false"]');
  await app.see('No results found.');
  // OK goes back into the field, and two deletions turn "lantern zz" into "lantern " with a space
  // at its end, which must find the same things as without it.
  await app.press('ok', 'Backspace', 'Backspace'); // corrects the text
  await app.see('#view-search .search-results');
  expect(app.errors()).toEqual([]);
});

test('nothing moves away under the focus or the pointer, and other results show from the top', async () => {
  const provider = await sampleProvider();
  // Films take twelve seconds, so their row comes in above the others while the focus is already
  // further down.
  provider.answer('*action=get_vod_streams*', { delayMs: 12_000 });
  const app = await openSearch(provider);
  const { mouse } = app.page;
  const scrolled = () => app.page.evaluate(() => document.querySelector('.search-results')!.scrollTop);
  await app.type('lantern');
  await app.see('[data-search-query="lantern"][data-search-pending="false"]');
  await app.see('.found-programme');

  await app.press('down', 'down', 'down', 'down', 'down');
  // From here the film row exists and has pushed down what lies beneath it. The focused programme
  // must still end within the 1080 pixels of the screen.
  await app.see('[data-key="section:movies-rail"]');
  const box = await app.page.locator('.found-programme.focused').boundingBox();
  expect(box!.y + box!.height).toBeLessThan(1080);

  await mouse.move(600, 300);
  await mouse.wheel(0, -2000);
  await expect.poll(scrolled).toBe(0);
  // The pointer moves near the lower edge, where a row may be cut off. Taking the focus there must
  // not scroll the list.
  await mouse.move(300, 1060);
  await mouse.move(300, 1050);
  expect(await scrolled()).toBe(0);

  // Scrolls away from the top first; otherwise the check after the new search would hold without
  // anything having happened.
  await mouse.wheel(0, 600);
  await expect.poll(scrolled).toBeGreaterThan(0);
  await app.page.locator('.tab-search-field').fill('lanterns');
  await expect.poll(scrolled).toBe(0);

  // All films that were found: the wheel takes the focus along, a row at a time.
  await app.page.locator('.tab-search-field').fill('a');
  await app.see('[data-search-query="a"][data-search-pending="false"]');
  // Enough steps to the right to reach the end of the film row, where OK opens the full list.
  await app.press('down', ...Array<string>(25).fill('right'), 'ok');
  await mouse.move(960, 700);
  await mouse.wheel(0, 100);
  // One turn of the wheel moves the grid by exactly one row, here 370 pixels, however small the
  // turn was.
  await app.see('.card-grid > [style*="translateY(-370px)"]');
  const lowerEdge = async () => {
    const focus = await app.page.locator('.card-grid .focused').boundingBox();
    return focus!.y + focus!.height;
  };
  await expect.poll(lowerEdge).toBeLessThan(1080); // once the rows have glided there
});

test('who goes down before anything is found is led to what is found later', async () => {
  const provider = await sampleProvider();
  provider.answer('*action=get_vod_streams*', { delayMs: 12_000 });
  const app = await openSearch(provider);
  await app.type('harbour');
  await app.see('Loading your library…');
  // There is nothing to focus yet. The wish to go down has to be remembered until the first result
  // appears.
  await app.press('down');
  await expect.poll(() => app.focused()).toMatch(/The Quiet Harbour/);
});
