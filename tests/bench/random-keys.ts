/**
 * An evening with somebody who presses anything, and a provider that refuses, stalls, cuts and comes back:
 *
 *   npm run monkey                 # an hour, with a new seed
 *   npm run monkey -- 20 4711      # twenty minutes, with the presses of an earlier run
 *
 * It looks after every few presses whether the application still stands. What is wrong is printed with the last presses
 * and a picture. Timing differs between runs, so a seed leads to the same presses, not always to the same fault.
 */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startAppServer } from '../../desktop/app-server.ts';
import { App } from '../e2e/app.ts';
import { findPart } from '../e2e/part.ts';
import { buildPage } from '../e2e/sample.ts';
import { startProvider } from '../provider/provider.ts';
import { ProviderMoods } from './provider-moods.ts';
import { Presses } from './random-presses.ts';
import { forgetCaches, lookAt, type Screen, storedRecords } from './screen-checks.ts';

const ACCOUNT = 'pltest';
const TITLES = ['2001', '2002', '2003', '2004'];
/** A busy machine makes it slow, not wrong. */
const ANSWER_MS = 30_000;
/** How long the focus may be away, as while a view opens. */
const FOCUS_MS = 10_000;
/** How long something may still load after the provider has recovered. */
const LOADING_MS = 90_000;
/** Presses without any effect, of which some were arrows and Back. */
const DEAF_PRESSES = 40;

const [minutes = 60, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number);
const end = Date.now() + minutes * 60_000;
const provider = await startProvider();
const folders = ['build', 'profile'].map((name) => mkdtempSync(join(tmpdir(), `orvu-monkey-${name}-`)));
const [build, profile] = folders as [string, string];
buildPage(build, provider);
const server = await startAppServer(build);
const { server: url, ...xtream } = provider.account;
const playlists = [{ id: ACCOUNT, name: 'Sample', url, source: 'xtream', xtream }];
const app = new App(server, profile, { stored: { playlists, first_run_setup_done: true } });
const moods = new ProviderMoods(provider, seed);
const presses = new Presses(app, seed);

const startedAt = Date.now();
const faults = new Map<string, number>();
/** Since the last line about the memory. */
const visited = new Set<string>();
let lastScreen = '';
let unchanged = 0;
let loadingSince = 0;
let restarts = 0;

console.log(`Seed ${seed}, ${minutes} minutes`);
await begin();
await storeSomething();
let records = await storedRecords(app);
for (let round = 1, measured = 0; Date.now() < end; round++) {
  if (app.page.isClosed()) await begin(); // Back was pressed twice: the next evening
  try {
    moods.next();
    if (round % 12 === 0) await presses.visitNextSection();
    const ok = await presses.some();
    await check(ok);
    if (Date.now() - measured > 60_000) {
      measured = Date.now();
      await measure();
      // Memory has to be level later, so nobody pulls the plug then.
      if (restarts < 3 && Date.now() - startedAt > ((restarts + 1) * minutes * 60_000) / 15)
        await pullThePlug();
    }
  } catch (error) {
    if (!app.page.isClosed()) await report(`The check failed: ${(error as Error).message.split('\n')[0]}`);
  }
}
if (app.page.isClosed()) await begin();
await pullThePlug();
await app.close();
server.close();
await provider.close();
for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

const found = [...faults.values()].reduce((sum, count) => sum + count, 0);
console.log(`\n${presses.count} presses, ${found} faults`);
for (const [what, count] of faults) console.log(`  ${count} × ${what}`);
process.exit(found === 0 ? 0 : 1);

async function begin(): Promise<void> {
  await app.close();
  await app.start();
  await app.see('.tab-bar', { within: 120_000 });
  [lastScreen, unchanged, loadingSince] = ['', 0, 0];
}

/** What must still be there at the end, beside all that the presses store. */
async function storeSomething(): Promise<void> {
  await app.see('[data-live-group-key]', { within: 120_000 });
  const storage = await findPart(app, 'getResume', 'setResume');
  for (const [index, itemId] of TITLES.entries()) {
    const title = { accountId: ACCOUNT, kind: 'vod', itemId, name: `Film ${itemId}`, poster: '' };
    await storage('toggleWatchlist', { ...title, rating: '', categoryId: '', addedAt: Date.now() + index });
    const point = { ext: 'mp4', position: 70, duration: 180, updatedAt: Date.now() + index };
    await storage('setResume', { ...title, ...point });
  }
}

async function check(okPresses: number): Promise<void> {
  for (const line of app.console.splice(0)) {
    if (isFault(line)) await report(line.split('\n').slice(0, 6).join('\n    '));
  }
  let screen = await look();
  for (const since = Date.now(); !screen.hasFocus && Date.now() - since < FOCUS_MS; ) {
    await app.page.waitForTimeout(250);
    screen = await look();
  }
  if (!screen.hasFocus) {
    await report(`Nothing has the focus in ${screen.view}`);
    await presses.visitNextSection();
  }

  visited.add(screen.view);
  unchanged = screen.content === lastScreen ? unchanged + presses.lately : 0;
  lastScreen = screen.content;
  if (unchanged > DEAF_PRESSES) {
    await report(`${unchanged} presses had no effect in ${screen.view}`);
    await begin();
  }

  if (!screen.loading || !moods.isWell) loadingSince = 0;
  else if (loadingSince === 0) loadingSince = Date.now();
  else if (Date.now() - loadingSince > LOADING_MS) {
    await report(`"${screen.loading}" stays in ${screen.view}`);
    await begin();
  }

  const now = await storedRecords(app);
  const lost = records.filter((key) => !now.includes(key));
  if (lost.length > okPresses + 1) await report(`Stored records went: ${lost.join(', ')}`);
  records = now;
}

async function look(): Promise<Screen> {
  const answer = lookAt(app);
  const late = app.page.waitForTimeout(ANSWER_MS).then(() => null);
  late.catch(() => {}); // the page may be gone by then
  const screen = await Promise.race([answer, late]);
  if (screen) return screen;
  await report(`The page didn't answer for ${ANSWER_MS / 1000} s`);
  return answer;
}

/** The browser says each time that an address failed, and the application which provider let it down. */
function isFault(line: string): boolean {
  if (moods.wasInTrouble && /^\w+ error \[(?!GlobalError)/.test(line)) return false;
  if (/^page error .*(Failed to load resource|net::ERR_|blocked by CORS)/s.test(line)) return false;
  return /^\w+ error /.test(line);
}

async function pullThePlug(): Promise<void> {
  restarts += 1;
  moods.change();
  const before = await storedRecords(app, true);
  await forgetCaches(app);
  await app.kill();
  await begin();
  await app.see('.focused', { within: 120_000 });
  const after = await storedRecords(app, true);
  const lost = before.filter((key) => !after.includes(key));
  if (lost.length > 0) await report(`A killed browser forgot ${lost.join(', ')}`);
  console.log(
    `${clock()}  killed and started again: ${after.length} records and settings, ${lost.length} lost`,
  );
  records = await storedRecords(app);
}

async function measure(): Promise<void> {
  const devTools = await app.page.context().newCDPSession(app.page);
  await devTools.send('HeapProfiler.collectGarbage');
  await devTools.send('Performance.enable');
  const { metrics } = await devTools.send('Performance.getMetrics');
  await devTools.detach();
  const metric = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
  const heap = (metric('JSHeapUsedSize') / 1024 / 1024).toFixed(1);
  const numbers = `heap ${heap} MB, ${metric('Nodes')} nodes, ${metric('JSEventListeners')} listeners`;
  console.log(`${clock()}  ${presses.count} presses, ${numbers}; the provider ${moods.name}`);
  console.log(`        in ${[...visited].map((view) => view.replaceAll('view-', '')).join(', ')}`);
  visited.clear();
}

async function report(what: string): Promise<void> {
  const known = faults.get(what) ?? 0;
  faults.set(what, known + 1);
  if (known >= 3) return;
  const picture = await app.screenshot(`monkey-${seed}-${presses.count}`).catch(() => 'no picture');
  console.log(`\n${clock()}  FAULT: ${what}`);
  console.log(`  ${picture}; the provider ${moods.name}\n  ${presses.last(30).join(' ')}\n`);
}

function clock(): string {
  const seconds = Math.round((Date.now() - startedAt) / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
