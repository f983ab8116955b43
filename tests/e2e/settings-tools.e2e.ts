/*
 * Tests the tools in the settings from end to end: the parental lock, the check of channel health,
 * and the clearing of cache and profile. The tests go in through openSettings, use a tool by keys
 * and clicks, and then look at the live list, the search or the stored data for its effect.
 * Whether something is really gone is judged by storedTexts, which reads the browser's storage
 * directly and not through the application.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { sampleProvider } from './sample.ts';

/**
 * Right leads from the category into its first control, so callers can go on with OK at once.
 */
async function openSettings(app: App, category: string): Promise<void> {
  await app.page.locator('.tab-bar [data-section="settings"]').click();
  await app.page.locator(`[data-settings-target="${category}"]`).click();
  await app.press('right');
}

/** Everything that the profile holds, as text. */
const storedTexts = (app: App): Promise<string> =>
  app.page.evaluate(async () => {
    // IndexedDB answers by events; this turns one request into a promise. It stands inside the
    // callback because that runs in the page, where the test's own functions don't exist.
    const request = <T>(asked: IDBRequest<T>) =>
      new Promise<T>((resolve, reject) => {
        asked.onsuccess = () => resolve(asked.result);
        asked.onerror = () => reject(asked.error);
      });
    const texts = [JSON.stringify({ ...localStorage }), JSON.stringify({ ...sessionStorage })];
    for (const { name } of await indexedDB.databases()) {
      // Opened without a version, an existing database keeps the one it has, so reading changes
      // nothing.
      const db = await request(indexedDB.open(name!));
      for (const store of db.objectStoreNames) {
        const records = await request(db.transaction(store).objectStore(store).getAll());
        // The store's name comes before its records, so a test can tell an emptied store,
        // "playlist-cache: []", from a filled one, "playlist-cache: [{".
        texts.push(`${store}: ${JSON.stringify(records)}`);
      }
      // A connection left open would hold up a later deletion of the database, which a reset may
      // need.
      db.close();
    }
    return texts.join('\n');
  });

test('a locked group is out of sight after a restart, everywhere, until the PIN is given', async () => {
  const provider = await sampleProvider();
  const app = await openApp(
    withPlaylist(`${provider.playlistUrl}&output=ts`, { live_category_view: 'provider' }),
  );
  await app.see('Meridian World');
  await openSettings(app, 'parental');
  expect(await app.focused()).toBe('Set a PIN');
  // Four digits complete an entry without OK: 1234 is the PIN and 1235 the repetition that doesn't
  // match. Both are then asked for again.
  await app.press('ok', '1', '2', '3', '4', '1', '2', '3', '5');
  await app.see("The PINs didn't match. Try again.");
  await app.press('1', '2', '3', '4', '1', '2', '3', '4');
  await app.see('Unlocked until the app is restarted.');
  expect(await app.focused()).toBe('None locked');
  // The first OK opens the list of groups, the second locks the focused one, and Back returns to a
  // button that now names it.
  await app.press('ok', 'ok', 'back');
  expect(await app.focused()).toBe('UK | News');

  await app.restart(); // the next moment: what was locked is stored all the same
  await app.see('.channel-row:has-text("Arena Sport 1")');
  await app.see('.group-row:has-text("UK | Sport")');
  // Counted only after the other rows have appeared; in a list that is still empty the count would
  // be 0 as well.
  expect(await app.page.locator(':is(.channel-row, .group-row):has-text("News")').count()).toBe(0);
  await app.press('1');
  await app.playing('full screen');
  expect(provider.log.openStreams()).toEqual(['105']); // the first channel that isn't locked
  await app.press('back', 'back');
  await app.page.locator('.tab-bar [data-section="search"]').click();
  // The search has to leave out locked channels too, and not only the lists.
  await app.type('business');
  await app.see('No results');

  await openSettings(app, 'parental');
  await app.press('ok', '9', '9', '9', '9');
  await app.see('Wrong PIN');
  // After a wrong PIN the question stays open, so the right digits follow without another OK.
  await app.press('1', '2', '3', '4');
  await app.see('Unlocked until the app is restarted.');
  await app.page.locator('.tab-bar [data-section="live"]').click();
  await app.see('.channel-row:has-text("Meridian World")');
  expect(app.errors()).toEqual([]);
});

test('hundreds of channels are checked while the live list stays usable: paused, continued, cancelled', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(`${provider.url}/many/400.m3u`));
  await app.see('.channel-row');
  await openSettings(app, 'sources');
  // Takes the number at the head of the progress text. As long as there is none the result is NaN,
  // which fails the comparison, and the poll tries again.
  const completed = async () => Number.parseInt(await app.page.locator('.health-progress').innerText(), 10);
  await app.page.locator('#check-channel-health').click();
  await expect.poll(completed).toBeGreaterThan(0);
  expect(await app.focused()).toBe('Pause');
  await app.press('ok');
  expect(await app.focused()).toBe('Continue');
  const paused = await completed();
  await app.press('ok');
  // With 12 checked at the pause, 17 is the first count that passes, so one late result isn't
  // taken for a check that goes on.
  await expect.poll(completed).toBeGreaterThan(paused + 4);

  await app.page.locator('.tab-bar [data-section="live"]').click();
  await app.see('.channel-row .channel-health');
  // The elements are evaluated in order: the focus is read before the key is pressed, and only
  // that first value is kept.
  const [first] = [await app.focused(), await app.press('down')];
  expect(await app.focused()).not.toBe(first);

  await openSettings(app, 'sources');
  await app.page.locator('#pause-channel-health').click();
  await app.press('right', 'ok'); // cancelled while it is paused
  await app.see('Check Channel Health');
  await app.page.locator('#check-channel-health').click();
  await expect.poll(completed).toBeGreaterThan(0); // the cancelled one has ended
  expect(app.errors()).toEqual([]);
});

test('an emptied cache costs nothing but a new load; a reset leaves nothing of the old profile', async () => {
  const provider = await sampleProvider();
  const app = await openApp();
  await app.see('Welcome to Orvu IPTV');
  const { stored } = withPlaylist(provider.playlistUrl);
  // The profile is written as the application stores it, each value as JSON under a prefixed key,
  // and takes effect with the reload below.
  await app.page.evaluate((values) => {
    for (const [key, value] of Object.entries(values)) {
      localStorage.setItem(`iptv_${key}`, JSON.stringify(value));
    }
  }, stored!);
  await app.page.reload();
  await app.see('Meridian World');
  await app.press('down', 'ok');
  await app.playing('preview');
  // Waits until the playlist has really been cached; otherwise the emptied store further down
  // would prove nothing.
  await expect.poll(() => storedTexts(app)).toContain('playlist-cache: [{');

  await openSettings(app, 'data');
  await app.page.locator('#clear-cache').click();
  // Left moves to the button that confirms, and OK presses it.
  await app.press('left', 'ok');
  await app.see('Cache cleared');
  await app.see('.cache-ring:has-text("0 B")');
  expect(await storedTexts(app)).toContain('playlist-cache: []');
  await app.page.locator('.tab-bar [data-section="live"]').click();
  await app.press('down', 'ok');
  await app.playing('preview');

  await openSettings(app, 'data');
  await app.page.locator('#reset-app').click();
  await app.press('left', 'ok');
  await app.see('Welcome to Orvu IPTV');
  const left = await storedTexts(app);
  // The host alone is looked for, so an address counts with any path behind it.
  expect(left).not.toContain(new URL(provider.url).host);
  expect(left).not.toContain('Meridian');

  expect(app.errors()).toEqual([]);
});
