/*
 * Loads a guide of 300,000 programmes while keys keep arriving, and looks for keys that cost the
 * page's thread far more than usual. It then restarts with the guide out of reach, and the
 * programme that is on must still be shown.
 */
import { expect, test } from 'vitest';
import type { Provider } from '../provider/provider.ts';
import { type App, openApp, withPlaylist } from './app.ts';
import { threadTime } from './computing-time.ts';
import { sampleProvider } from './sample.ts';

const CHANNELS = 3000;
const LENGTH = 45 * 60_000;

test('3,000 channels with 100 programmes each load while the viewer walks through the live list', async () => {
  const provider = await sampleProvider();
  sendLargeGuide(provider);
  const app = await openApp(withPlaylist(`${provider.url}/large.m3u`));
  await app.see('Channel 1');
  await app.press('right');
  const costs = await costOfKeys(app, () => app.console.join().includes('epg.xmltv.load.completed'));
  const usual = costs.toSorted((a, b) => a - b)[Math.floor(costs.length / 2)]!;
  // With a usual cost of 4 ms the limit is 100 ms; with 10 ms it is 150 ms.
  const slow = costs.filter((cost) => cost > Math.max(100, 15 * usual)); // other programs slow every key down
  // One key in a hundred may be slow, so 400 keys allow four.
  expect(slow.length, `${slow} of ${costs.length}`).toBeLessThanOrEqual(costs.length / 100);
  await app.see('Programme 1 of 1');

  provider.answer('/large.xml', { status: 503 });
  await app.restart();
  await app.see('Programme 1 of 1');
  // The one request is that of the first start; after the restart the guide comes from what was
  // kept.
  expect(provider.log.to('/large.xml')).toHaveLength(1);
  expect(app.errors()).toEqual([]);
});

function sendLargeGuide(provider: Provider): void {
  const numbers = Array.from({ length: CHANNELS }, (_, i) => i + 1);
  const entries = numbers.map(
    (i) =>
      `#EXTINF:-1 tvg-id="c${i}" group-title="All",Channel ${i}\n${provider.url}/live/alice/s3cret/101.m3u8?copy=${i}\n`,
  );
  provider.answer('/large.m3u', {
    body: `#EXTM3U x-tvg-url="${provider.url}/large.xml"\n${entries.join('')}`,
  });

  // Programme 0 began one length ago and ends now, so programme 1 is on during the test, as the
  // text waited for says.
  const start = Date.now() - LENGTH;
  // 101 times bound 100 programmes. Only the digits are kept, and the first 14 of them run from
  // the year to the second.
  const times = Array.from({ length: 101 }, (_, i) =>
    new Date(start + i * LENGTH).toISOString().replace(/\D/g, '').slice(0, 14),
  );
  const programmes = numbers.flatMap((i) =>
    times
      .slice(1)
      .map(
        (stop, slot) =>
          `<programme start="${times[slot]} +0000" stop="${stop} +0000" channel="c${i}"><title>Programme ${slot} of ${i}</title>` +
          `<desc>Part ${slot}: what moved the country today, who decides tomorrow, and a long walk along the shore with channel ${i}.</desc>` +
          '<category>Documentary</category></programme>\n',
      ),
  );
  const channels = numbers.map(
    (i) => `<channel id="c${i}"><display-name>Channel ${i}</display-name></channel>\n`,
  );
  provider.answer('/large.xml', { body: `<tv>\n${channels.join('')}${programmes.join('')}</tv>` });
}

/** What the page's thread did for each key, in ms. */
async function costOfKeys(app: App, isOver: () => boolean): Promise<number[]> {
  const measure = await threadTime(app, 'TaskDuration');
  const costs: number[] = [];
  // Some more keys come while the guide is put together and shown.
  for (let more = 0; more < 60; more += isOver() ? 1 : 0) {
    // Twenty steps down and twenty up keep the walk within the same part of the list.
    costs.push(await measure(() => app.press(costs.length % 40 < 20 ? 'down' : 'up')));
  }
  return costs;
}
