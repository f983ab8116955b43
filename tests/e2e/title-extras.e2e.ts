/*
 * Walks through detail pages with the remote's keys and checks where the focus is after each step.
 * The first test goes from a film to its people and to a similar title, and each Back must return
 * to the card that was left. Some answers are delayed or broken on purpose, so that content
 * arrives while the viewer is already further down the page. The focus found before a step is kept
 * and compared afterwards, so the key presses build on each other and can't be reordered.
 */
import { expect, test } from 'vitest';
import { openApp, withAccount } from './app.ts';
import { buildFor, sampleProvider } from './sample.ts';

test("a film's page leads to its people and to similar titles, and Back to the same card each time", async () => {
  const provider = await sampleProvider();
  const app = await openApp({ page: buildFor(provider), ...withAccount(provider.account) });
  const title = () => app.page.locator('.detail-logo img').getAttribute('alt');
  // Presses nothing if a fitting element already has the focus. It has no limit of its own, so the
  // element must be reachable by going down.
  const downTo = async (selector: string) => {
    while ((await app.page.locator(`${selector}.focused`).count()) === 0) await app.press('down');
  };
  await app.page.getByText('Movies', { exact: true }).click();
  await app.see('Popular now');
  await app.press('down', 'right');
  const card = await app.focused();
  await app.press('ok');
  await app.see('More like this');
  await app.see('.detail-logo img');
  const film = await title();

  await expect.poll(() => app.focused()).toBe('Play');
  await app.press('right', 'right', 'right', 'ok');
  await app.see("Liked. You'll see more like it.");
  await app.press('right', 'ok');
  await app.see("Disliked. You'll see less like it.");
  // The dislike took the place of the like; both together would give 2.
  expect(await app.page.locator('.detail-opinion[aria-pressed="true"]').count()).toBe(1);
  // The same button pressed again takes the rating back.
  await app.press('ok');
  await app.see('Removed your rating.');
  // Three steps right led to the like and one more to the dislike, so four lead back to Play.
  await app.press('left', 'left', 'left', 'left');

  // A plot that fits takes no focus, and a row isn't left sideways.
  await expect.poll(() => app.focused()).toBe('Play');
  await downTo('.detail-person');
  const director = await app.focused();
  expect(director).toContain('Director');
  await app.press('left');
  expect(await app.focused()).toBe(director);

  await app.press('ok');
  await app.see('.person-panel .title-card');
  // The film the viewer came from stands first among the person's titles.
  expect(await app.page.locator('.person-panel .title-card-name').first().textContent()).toBe(film);
  await app.press('back');
  await expect.poll(() => app.focused()).toBe(director);

  // When the film database answers with nonsense, the film that the viewer came from can still be chosen.
  provider.answer('/tmdb/person/*', { body: 'Down for maintenance' });
  await app.press('ok');
  await app.see('.person-panel');
  await expect.poll(() => app.focused()).toContain(film);
  // Once the status line is gone the broken answer has been dealt with. The focus is then checked
  // a second time, because that is the moment when it could be lost.
  await expect.poll(() => app.page.locator('.person-panel [role="status"]').count()).toBe(0);
  expect(await app.focused()).toContain(film);
  // Takes the broken answer away, so that the person opened later gets real films.
  provider.answer('/tmdb/person/*', null);
  await app.press('back');
  await expect.poll(() => app.focused()).toBe(director);

  await downTo('.title-card');
  await app.press('right');
  const similar = await app.focused();
  await app.press('ok');
  await expect.poll(title).not.toBe(film);
  expect(similar).toContain(await title());
  await app.press('back');
  await expect.poll(title).toBe(film);
  await expect.poll(() => app.focused()).toBe(similar);
  await app.press('back');
  await expect.poll(() => app.focused()).toBe(card);

  // What comes in late stands above what the viewer has come to: episodes, and a person's films. Neither pushes the
  // focus off the screen.
  const isInSight = async () => {
    // `boundingBox` gives null when the element isn't visible. Otherwise the whole height must lie
    // within the 1080 pixels of the screen: a card at 900 that is 200 high would reach 1100 and
    // fail.
    const place = await app.page.locator('#view-series .detail-scroll .focused').boundingBox();
    return place !== null && place.y >= 0 && place.y + place.height <= 1080;
  };
  // The delay leaves time to reach the people before the episodes come in above them.
  provider.answer('/player_api.php*action=get_series_info*', { delayMs: 3000 });
  await app.page.getByText('Series', { exact: true }).click();
  await app.see('Popular now');
  await app.press('down', 'ok');
  await app.see('.detail-person');
  await downTo('.detail-person');
  // Marks the arrival of the late episodes; a check before it would say nothing about the shift.
  await app.see('.season-button');
  await expect.poll(isInSight).toBe(true);
  await app.press('ok');
  await app.see('.person-panel [data-key="movies"]');
  await expect.poll(isInSight).toBe(true);
  expect(app.errors()).toEqual([]);
});

test('the title below a series’ episodes that has the focus stays whole when they come, however large the text', async () => {
  const provider = await sampleProvider();
  const app = await openApp({
    page: buildFor(provider),
    ...withAccount(provider.account, { text_size: '150' }),
  });
  // The delay has to outlast the longer way down, past the people to the title cards.
  provider.answer('/player_api.php*action=get_series_info*', { delayMs: 4000 });
  await app.page.getByText('Series', { exact: true }).click();
  await app.see('Popular now');
  await app.press('down', 'ok');
  await app.see('.detail-person');
  const card = app.page.locator('#view-series .detail-scroll .title-card.focused');
  while ((await card.count()) === 0) await app.press('down');
  await app.see('.season-button');
  await expect
    .poll(async () => {
      const place = await card.boundingBox();
      return place !== null && place.y >= 0 && place.y + place.height <= 1080;
    })
    .toBe(true);
});
