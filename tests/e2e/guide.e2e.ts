/*
 * Uses the guide as a grid of stations and times: playing a past programme and resuming it,
 * keeping the focus in one place while data arrives, and following a held key through thousands of
 * stations. Each test opens the guide in its own app, and the steps wait for the focused cell of a
 * programme that is on now, which shows that the grid is filled and ready for keys.
 */
import { expect, test } from 'vitest';
import { type App, openApp, withPlaylist } from './app.ts';
import { computingTime } from './computing-time.ts';
import { sampleProvider } from './sample.ts';

async function openGuide(app: App): Promise<void> {
  await app.page.locator('[data-section="epg"]').click();
  await app.see('.epg-tl-cell.focused.state-live');
}

test('a programme of this morning plays from the archive, and goes on where it was left', async () => {
  const provider = await sampleProvider();
  const app = await openApp(withPlaylist(provider.playlistUrl));
  await app.see('.channel-row');
  await openGuide(app);
  await goToLastProgramme(app);
  await app.press('ok');
  await app.playing('full screen');
  await app.see('CATCH-UP');
  for (let skip = 0; skip < 6; skip++) await app.press('right');
  // Far enough into the programme that a place worth resuming exists when it is left.
  await app.waitFor('a minute of it', () => document.querySelector('video')!.currentTime > 45);
  await app.press('back', 'back');
  await app.see('#view-channels');

  await openGuide(app);
  // The same walk ends at the same programme, which is why the question about resuming is
  // expected.
  await goToLastProgramme(app);
  await app.press('ok');
  await app.see('.catchup-resume-prompt:has-text("Resume")');
  await app.press('ok');
  await app.playing('full screen');
  expect(app.errors()).toEqual([]);
});

test('a viewer who went up to the tabs while the channels were loading keeps the focus there, until the mouse takes it', async () => {
  const provider = await sampleProvider();
  // Three seconds leave time to go up to the tabs before there is anything to show in the guide.
  provider.answer('/playlist.m3u*', { delayMs: 3000 });
  const app = await openApp(withPlaylist(provider.playlistUrl, { startup_section: 'epg' }));
  await app.see('[data-section="epg"]');
  await app.press('up');
  await expect.poll(() => app.focused()).toBe('Live');
  await app.see('.epg-tl-cell.state-live');
  // Comparing the whole list also catches a second element that shows the focus beside the tab.
  expect(await app.page.locator('.focused:visible').allTextContents()).toEqual(['Guide']);
  await app.press('down');
  await app.see('.epg-tl-cell.focused.state-live');

  await app.press('up', 'up');
  await app.see('.tab.focused');
  await app.page.locator('.epg-day').last().click();
  await app.see('.epg-day.focused');
  expect(await app.page.locator('.focused:visible').count()).toBe(1);
});

test('a held arrow runs through 3,000 stations and their programmes at the pace of the key', async () => {
  const provider = await sampleProvider();
  const { playlist, guide } = manyStations(provider.url, 3000);
  provider.answer('/guide.xml', { body: guide });
  provider.answer('/large.m3u', { body: playlist });
  const app = await openApp(withPlaylist(`${provider.url}/large.m3u`));
  await app.see('.channel-row');
  // Has to come before the guide is opened, because its yardstick is a walk through the live list.
  const costOf = await computingTime(app);
  await openGuide(app);
  for (const [key, repeats] of [
    ['ArrowDown', 60],
    ['ArrowRight', 30],
  ] as const) {
    const cost = await costOf(async () => {
      for (let repeat = 0; repeat < repeats; repeat++) await app.page.keyboard.down(key);
      await app.page.keyboard.up(key);
    });
    // That is 1,980 ms for the 60 steps down and 990 ms for the 30 to the right.
    expect(cost).toBeLessThan(repeats * 33); // a held key comes 30 times a second
  }
  // Of the 3,000 stations only a few may have rows in the document, or the cost would grow with
  // their number.
  expect(await app.page.locator('.epg-tl-row').count()).toBeLessThan(40);
  // Sixty steps down lead to position 60, and the steps to the right must not have changed the
  // row.
  await app.see('.epg-tl-row.selected[data-tl-pos="60"] .epg-tl-cell.focused');
});

/** What is on now may have begun long ago: Left goes through it by half hours. */
async function goToLastProgramme(app: App): Promise<void> {
  // Ends only if the focused row has a programme that is over, so the first station needs one
  // within reach.
  while ((await app.page.locator('.epg-tl-cell.focused.state-past').count()) === 0) await app.press('left');
}

/** Each with programmes of 45 minutes until tomorrow. */
function manyStations(origin: string, count: number): { playlist: string; guide: string } {
  // Turns 2030-01-02T03:04:05 into "20300102030405 +0000"; the offset is right because ISO strings
  // are in UTC.
  const stamp = (time: number) => `${new Date(time).toISOString().slice(0, 19).replace(/[-:T]/g, '')} +0000`;
  // Four hours back is 240 minutes, so slot 5, which begins after 225, is on now. Forty slots last
  // 30 hours and end 26 hours from now.
  const from = Date.now() - 4 * 3_600_000;
  const entries = [`#EXTM3U url-tvg="${origin}/guide.xml"`];
  const programmes: string[] = [];
  for (let station = 1; station <= count; station++) {
    entries.push(`#EXTINF:-1 tvg-id="s${station}",Station ${station}`, `${origin}/live/${station}.ts`);
    for (let slot = 0; slot < 40; slot++) {
      const start = from + slot * 45 * 60_000;
      programmes.push(
        `<programme start="${stamp(start)}" stop="${stamp(start + 45 * 60_000)}" channel="s${station}"><title>Programme ${slot}</title></programme>`,
      );
    }
  }
  return { playlist: entries.join('\n'), guide: `<tv>${programmes.join('\n')}</tv>` };
}
