/** `npm start`: builds the application when its sources are newer, and opens its window. */

import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '../desktop/find-browser.ts';
import { findElectron } from '../desktop/find-electron.ts';
import { buildAll, ROOT } from './build.ts';

const PROGRAM = join(ROOT, 'dist', 'main.js');
const SOURCES = [
  ...['src', 'css', 'assets', 'desktop', 'index.html', 'package-lock.json', '.env'],
  ...['vite.config.ts', 'vite.desktop.config.ts'],
];

function newestChange(path: string): number {
  const facts = statSync(path, { throwIfNoEntry: false });
  if (!facts) return 0;
  const inside = facts.isDirectory() ? readdirSync(path).map((name) => newestChange(join(path, name))) : [];
  return Math.max(facts.mtimeMs, ...inside);
}

function run(...args: string[]): number {
  return spawnSync(process.execPath, args, { stdio: 'inherit' }).status ?? 1;
}

const built = statSync(PROGRAM, { throwIfNoEntry: false })?.mtimeMs ?? 0;
if (SOURCES.some((source) => newestChange(join(ROOT, source)) > built)) {
  console.log('Building Orvu …');
  await buildAll();
}

const electronSetup = join(ROOT, 'node_modules', 'electron', 'install.js');
if (!findBrowser() && !findElectron() && existsSync(electronSetup)) {
  console.log('No browser found that could draw the window: downloading one …');
  run(electronSetup);
}
process.exitCode = run(PROGRAM);
