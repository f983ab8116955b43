/**
 * An evening with somebody who presses anything, and a provider that refuses, stalls, cuts and comes back:
 *
 *   npm run monkey                 # an hour, with a new seed
 *   npm run monkey -- 20 4711      # twenty minutes, with the presses of an earlier run
 *
 * It looks after every few presses whether the application still stands. What is wrong is printed with the last presses
 * and a picture; the end says whether the evening held. Timing differs between runs, so a seed leads to the same
 * presses, not always to the same fault. Even seeds have the largest text.
 */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startAppServer } from '../../desktop/app-server.ts';
import { App } from '../e2e/app.ts';
import { buildPage } from '../e2e/sample.ts';
import { startProvider } from '../provider/provider.ts';
import { type Demand, EveningReport, measureMemory, noteNoAnswers, round } from './evening-report.ts';
import { PLACES } from './places.ts';
import { ProviderMoods } from './provider-moods.ts';
import { Presses } from './random-presses.ts';
import { lookAt, type Screen } from './screen-checks.ts';
import { forgetCaches, StoredThings } from './stored-things.ts';

const ACCOUNT = 'pltest';
/** A busy machine makes it slow, not wrong. */
const ANSWER_MS = 30_000;
/** An account whose server is silent is given up after two minutes; until then there may be no list. */
const START_MS = 180_000;
/** How long the focus may be away, as while a view opens. */
const FOCUS_MS = 10_000;
/** How long something may still load after the provider has recovered. */
const LOADING_MS = 90_000;
/** Presses without any effect, of which some were arrows and Back. */
const DEAF_PRESSES = 40;
/** The plug is pulled so often in the first tenth; then the memory has to settle. */
const EARLY_RESTARTS = 3;

const [minutes = 60, seed = Date.now() % 100_000] = process.argv.slice(2).map(Number);
const end = Date.now() + minutes * 60_000;
const provider = await startProvider();
const neighbour = await startProvider({ username: 'bob' });
const folders = ['build', 'profile'].map((name) => mkdtempSync(join(tmpdir(), `orvu-monkey-${name}-`)));
const [build, profile] = folders as [string, string];
buildPage(build, provider);
const server = await startAppServer(build);
const accounts = [provider, neighbour].map(({ account: { server: url, ...xtream } }, index) => ({
  ...{ id: index === 0 ? ACCOUNT : 'plsecond', name: index === 0 ? 'Sample' : 'Neighbour' },
  ...{ url, source: 'xtream', xtream },
}));
const link = { id: 'pllink', name: 'Link', url: `${neighbour.url}/many/500.m3u`, source: 'url' };
const textSize = seed % 2 === 0 ? '150' : '100';
const stored = { playlists: [...accounts, link], first_run_setup_done: true, text_size: textSize };
const app = new App(server, profile, { stored });
const moods = new ProviderMoods([provider, neighbour], seed);
const presses = new Presses(app, seed);
const things = new StoredThings(app);
const evening = new EveningReport();

const startedAt = Date.now();
const seen = new Map(Object.keys(PLACES).map((name) => [name, 0]));
let lastScreen = '';
let unchanged = 0;
let loadingSince = 0;
let restarts = 0;

console.log(`Seed ${seed}, ${minutes} minutes, text at ${textSize} %`);
await begin();
await app.see('[data-live-group-key]', { within: START_MS });
await sendPhotographs();
await things.fill(provider, ACCOUNT, minutes);
for (let round = 1, measured = 0; Date.now() < end; round++) {
  if (app.page.isClosed()) await begin(); // Back was pressed twice: the next evening
  try {
    moods.next();
    if (round % 8 === 0) {
      await presses.visitNextPlace();
      await check(presses.lately);
    }
    await check(await presses.some());
    if (Date.now() - measured > 60_000) {
      measured = Date.now();
      await measure();
      if (restarts < EARLY_RESTARTS && minutesGone() > ((restarts + 1) * minutes) / 30) await pullThePlug();
    }
  } catch (error) {
    if (!app.page.isClosed()) {
      await report('Goes on', `The check failed: ${(error as Error).message.split('\n')[0]}`);
    }
  }
}
if (app.page.isClosed()) await begin();
const memory = evening.memoryRow(minutes / 3);
await pullThePlug();
await app.close();
server.close();
await Promise.all([provider.close(), neighbour.close()]);
for (const folder of folders) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

const missed = [...seen].filter(([, count]) => count === 0).map(([name]) => name);
console.log(`\nSeed ${seed}: ${presses.count} presses in ${round(minutesGone())} minutes`);
console.log(evening.table(things.summary()));
console.log(memory);
console.log(
  `${seen.size - missed.length} of ${seen.size} places shown${missed.length ? `, not: ${missed.join(', ')}` : ''}`,
);
process.exit(evening.faultCount === 0 && !memory.startsWith('NO') ? 0 : 1);

/** The provider's drawings would each be a document of their own in the page, and look like a leak. */
async function sendPhotographs(): Promise<void> {
  const body = await app.page.screenshot({ type: 'jpeg', clip: { x: 0, y: 0, width: 342, height: 513 } });
  for (const pictures of ['/t/p/w*', '/poster/*', '/logo/*']) {
    for (const one of [provider, neighbour]) {
      one.answer(pictures, { body, headers: { 'content-type': 'image/jpeg' } });
    }
  }
}

async function begin(): Promise<void> {
  await app.close();
  await app.start();
  await noteNoAnswers(app.page);
  await app.see('.tab-bar', { within: START_MS });
  [lastScreen, unchanged, loadingSince] = ['', 0, 0];
  evening.forgetMemory();
  if (restarts < EARLY_RESTARTS) return;
  // Back twice would end the evening, and with it what the memory has gathered.
  await app.page.evaluate(() => {
    window.close = () => {};
  });
}

async function check(takingOff: number): Promise<void> {
  for (const line of app.console.splice(0)) {
    if (isFault(line)) {
      await report('No error that nobody caught', line.split('\n').slice(0, 6).join('\n    '));
    }
  }
  let screen = await look();
  for (const since = Date.now(); !screen.hasFocus && Date.now() - since < FOCUS_MS; ) {
    await app.page.waitForTimeout(250);
    screen = await look();
  }
  if (!screen.hasFocus) {
    await report('No focus lost', `Nothing has the focus in ${screen.view}`);
    await presses.visit(['live']);
  }

  for (const place of screen.places) seen.set(place, (seen.get(place) ?? 0) + 1);
  unchanged = screen.content === lastScreen && !screen.isWaiting ? unchanged + presses.lately : 0;
  lastScreen = screen.content;
  if (unchanged > DEAF_PRESSES) {
    await report('Goes on', `${unchanged} presses had no effect in ${screen.view}`);
    await begin();
  }

  if (!screen.loading || !moods.isWell) loadingSince = 0;
  else if (loadingSince === 0) loadingSince = Date.now();
  else if (Date.now() - loadingSince > LOADING_MS) {
    await report('Goes on', `"${screen.loading}" stays in ${screen.view}`);
    await begin();
  }

  const lost = await things.lostLately();
  if (lost.length > takingOff + 1) {
    await report('Everything stored is there', `Without a press went ${lost.join(', ')}`);
  }
}

async function look(): Promise<Screen> {
  const answer = lookAt(app);
  const late = app.page.waitForTimeout(ANSWER_MS).then(() => null);
  late.catch(() => {}); // the page may be gone by then
  const screen = await Promise.race([answer, late]);
  if (screen) return screen;
  await report('Goes on', `The page didn't answer for ${ANSWER_MS / 1000} s`);
  return answer;
}

/** The browser says each time that an address failed, and the application which provider let it down. */
function isFault(line: string): boolean {
  if (moods.wasInTrouble && /^\w+ error \[(?!GlobalError)/.test(line)) return false;
  if (/^page error .*(Failed to load resource|net::ERR_|blocked by CORS)/s.test(line)) return false;
  // A provider that refuses too often isn't asked again for up to five minutes.
  if (/^page error .*Provider refused the request \((403|429)\)/s.test(line)) return false;
  return /^\w+ error /.test(line);
}

async function pullThePlug(): Promise<void> {
  restarts += 1;
  moods.change();
  const lost = await things.lostBy(async () => {
    await forgetCaches(app);
    await app.kill();
    await begin();
    await app.see('.focused', { within: START_MS });
  });
  if (lost.length > 0) {
    await report('Everything stored is there', `A killed browser forgot ${lost.join(', ')}`);
  }
  console.log(`${clock()}  killed and started again; ${things.summary()}`);
}

/** With every section at its start and nothing playing, so that the numbers can be compared. */
async function measure(): Promise<void> {
  for (const section of ['movies', 'series', 'epg', 'live', 'settings']) await presses.visit([section]);
  await app.page.waitForTimeout(1500); // what has left the page is kept for a second
  const memory = await measureMemory(app.page);
  await presses.visit(['live']);
  evening.addMemory(minutesGone(), memory);
  const numbers = Object.entries(memory).map(([kind, value]) => `${kind} ${round(value)}`);
  console.log(`${clock()}  ${presses.count} presses, ${numbers.join(', ')}; the provider ${moods.name}`);
}

async function report(demand: Demand, what: string): Promise<void> {
  if (evening.addFault(demand, what) >= 3) return;
  const picture = await app.screenshot(`monkey-${seed}-${presses.count}`).catch(() => 'no picture');
  console.log(`\n${clock()}  FAULT: ${what}`);
  console.log(`  ${picture}; the provider ${moods.name}\n  ${presses.last(30).join(' ')}\n`);
}

function minutesGone(): number {
  return (Date.now() - startedAt) / 60_000;
}

function clock(): string {
  const seconds = Math.round(minutesGone() * 60);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
