/**
 * How long a viewer waits: from `npm start` on a built copy to the first picture, with what each step took, and for the
 * live list from the cache, with many channels against few:
 *
 *   npm run start-time             # medians of seven starts
 *   npm run start-time -- 15
 */

import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { startAppServer } from '../../desktop/app-server.ts';
import { hasDisplay } from '../../desktop/find-browser.ts';
import { App, withPlaylist } from '../e2e/app.ts';
import { startProvider } from '../provider/provider.ts';
import { timeDesktopStart } from './desktop-start.ts';

const FEW = 100;
const MANY = 50_000;
/** The list of many channels may take so many times as long as that of few. */
const LIMIT = 1.2;

declare global {
  interface Window {
    listShownAt?: number;
  }
}

const rounds = Number(process.argv[2] ?? 7);
const folder = mkdtempSync(join(tmpdir(), 'orvu-start-'));
const provider = await startProvider();
const server = await startAppServer('dist/app');
const screen = hasDisplay() ? { display: process.env.DISPLAY } : await openScreen();
if (screen) await measurePicture(screen.display);
else console.log('No window opens here: install Xvfb to measure the first picture.');
const ratio = await measureLists();
screen?.program?.kill();
server.close();
await provider.close();
rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
process.exit(ratio <= LIMIT ? 0 : 1);

interface Screen {
  display: string | undefined;
  program?: ChildProcess;
}

/** One that nobody sees, where this machine has none; null when it can't have that either. */
async function openScreen(): Promise<Screen | null> {
  const args = ['-displayfd', '3', '-screen', '0', '1920x1080x24'];
  const program = spawn('Xvfb', args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  try {
    await once(program, 'spawn');
  } catch {
    return null;
  }
  const [number] = await once(program.stdio[3]!, 'data');
  return { program, display: `:${String(number).trim()}` };
}

async function measurePicture(display: string | undefined): Promise<void> {
  const userData = join(folder, 'user');
  const profile = withPlaylist(provider.playlistUrl, { auto_play: true });
  const app = new App(server, join(userData, 'browser'), profile);
  await app.start();
  await app.playing('full screen');
  await cacheWritten(app);
  await app.close();

  const env = { ...process.env, DISPLAY: display };
  await timeDesktopStart(userData, provider, env); // warms up
  const starts: Record<string, number>[] = [];
  for (let round = 0; round < rounds; round++) starts.push(await timeDesktopStart(userData, provider, env));
  console.log(`\nFrom npm start to the first picture, medians of ${rounds} starts`);
  for (const step of Object.keys(starts[0]!))
    print(
      step,
      starts.map((start) => start[step]!),
    );
  print(
    'all',
    starts.map((start) => Object.values(start).reduce((sum, time) => sum + time)),
  );
}

/** Starts in turns, so that a busy machine slows both alike. */
async function measureLists(): Promise<number> {
  const lists = [FEW, MANY].map((count) => {
    const options = {
      ...withPlaylist(`${provider.url}/many/${count}.m3u`),
      before: noteWhenListShows,
    };
    return { count, app: new App(server, join(folder, String(count)), options), times: [] as number[] };
  });
  for (const { app } of lists) {
    await app.start();
    await cacheWritten(app);
  }
  for (let round = -1; round < rounds; round++) {
    for (const { app, times } of lists) {
      await app.restart();
      await app.waitFor('the live list', () => window.listShownAt);
      if (round >= 0) times.push(await app.page.evaluate(() => window.listShownAt!));
      await app.close();
    }
  }
  console.log(`\nFrom the opening of the page to the live list, from the cache, medians of ${rounds} starts`);
  for (const { count, times } of lists) print(`${count} channels`, times);
  const [few, many] = lists.map(({ times }) => median(times)) as [number, number];
  console.log(`  ${(many / few).toFixed(2)} times as long; at most ${LIMIT} is fine`);
  return many / few;
}

/** It is written some time after the list shows. */
async function cacheWritten(app: App): Promise<void> {
  while (!app.console.some((line) => line.includes('event=playlist.cache.write.completed'))) await delay(100);
}

/** Runs in the page, with each frame until the list shows. */
function noteWhenListShows(): void {
  const look = () => {
    const isShown = (selector: string) => document.querySelector(selector)?.checkVisibility();
    if (isShown('#view-channels .channel-row') && !isShown('#view-loading')) {
      window.listShownAt = performance.now();
    } else requestAnimationFrame(look);
  };
  look();
}

function median(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!;
}

function print(name: string, times: readonly number[]): void {
  console.log(`  ${name.padEnd(34)}${Math.round(median(times)).toString().padStart(6)} ms`);
}
