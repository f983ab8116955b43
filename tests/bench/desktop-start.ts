/** One start of the application as its viewer knows it, from the command to the first picture. */

import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { findBrowser } from '../../desktop/find-browser.ts';
import type { Provider } from '../provider/provider.ts';

/** What ends each step: a program that starts, the page, or a line that the application writes. */
const STEPS: readonly (readonly [name: string, end: string])[] = [
  ['npm', 'start.mjs'],
  ['checks, program around the window', 'browser'],
  ['browser, until it opens the window', 'window'],
  ['the page in it', 'page'],
  ['its code', 'Initializing app'],
  ['settings, stored lists, views', 'init: '],
  ['the list of the last evening', 'Auto-play resuming'],
  ['player, until the picture moves', '[Player] playing'],
];

/** The page is asked when its picture has been there for a while: asking costs time, too. */
const SETTLED_MS = 2000;

/** Milliseconds of each step. The profile in this folder has auto-play on and a last channel. */
export async function timeDesktopStart(
  userData: string,
  provider: Provider,
  env: NodeJS.ProcessEnv,
): Promise<Record<string, number>> {
  const file = (name: string) => join(userData, name);
  const [marks, marker, browser] = [file('marks'), file('marker.cjs'), file('marked-browser')];
  const port = join(userData, 'browser', 'DevToolsActivePort');
  for (const old of [marks, port]) rmSync(old, { force: true });
  writeFileSync(
    marker,
    `require('fs').appendFileSync(${JSON.stringify(marks)}, Date.now() + process.argv[1] + '\\n');`,
  );
  writeFileSync(
    browser,
    `#!/bin/sh\necho "$(date +%s%3N)browser" >> '${marks}'\nexec '${findBrowser()}' --remote-debugging-port=0 "$@"\n`,
    { mode: 0o755 },
  );

  provider.log.clear();
  const startedAt = Date.now();
  const program = spawn('npm', ['start', '--silent'], {
    stdio: 'inherit',
    env: { ...env, ORVU_USER_DATA: userData, ORVU_BROWSER: browser, NODE_OPTIONS: `--require ${marker}` },
  });
  const ended = once(program, 'exit');
  while (!provider.log.entries.some(({ stream }) => stream !== undefined)) await delay(50);
  await delay(SETTLED_MS);

  const [address] = readFileSync(port, 'utf8').split('\n');
  const window = await chromium.connectOverCDP(`http://127.0.0.1:${address}`);
  const page = window.contexts()[0]!.pages()[0]!;
  const lines = readFileSync(marks, 'utf8')
    .split('\n')
    .map((line) => ({ at: Number.parseInt(line, 10), text: line }));
  const origins = await page.evaluate(() => ({
    window: performance.timeOrigin,
    page: document.querySelector('iframe')!.contentWindow!.performance.timeOrigin,
  }));
  for (const [text, at] of Object.entries(origins)) lines.unshift({ at, text });
  const devTools = await page.context().newCDPSession(page);
  devTools.on('Runtime.consoleAPICalled', ({ timestamp, args }) => {
    lines.push({ at: timestamp, text: args.map(({ value }) => value).join(' ') });
  });
  await devTools.send('Runtime.enable'); // it tells what was written before, too
  const endOf = (text: string) => lines.find((line) => line.text.includes(text))?.at;
  while (!endOf(STEPS.at(-1)![1])) await delay(50);
  await (await window.newBrowserCDPSession()).send('Browser.close');
  await ended;

  let last = startedAt;
  return Object.fromEntries(
    STEPS.map(([name, end]) => {
      const at = endOf(end) ?? Number.NaN;
      const step = at - last;
      last = at;
      return [name, step];
    }),
  );
}
