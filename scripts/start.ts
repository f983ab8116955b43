/** `npm start`: builds the application when its sources are newer, and opens its window. */

import { spawn } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { findElectron } from '../desktop/electron-window.ts';
import { hasDisplay } from '../desktop/find-browser.ts';
import { buildAll, provideBrowser, ROOT } from './prepare.ts';

const PROGRAM = join(ROOT, 'dist', 'main.js');
const SOURCES = [
  ...['src', 'css', 'assets', 'desktop', 'index.html', 'package-lock.json', '.env'],
  ...['vite.config.ts', 'vite.desktop.config.ts'],
];

/**
 * Returns the latest change at or below the path, in milliseconds. Folders count with their own
 * time, so a removed file shows as well, and a missing path gives 0.
 */
function newestChange(path: string): number {
  const facts = statSync(path, { throwIfNoEntry: false });
  if (!facts) return 0;
  const inside = facts.isDirectory() ? readdirSync(path).map((name) => newestChange(join(path, name))) : [];
  return Math.max(facts.mtimeMs, ...inside);
}

/**
 * A missing program counts as 0, so the first start always builds.
 */
const built = statSync(PROGRAM, { throwIfNoEntry: false })?.mtimeMs ?? 0;
if (SOURCES.some((source) => newestChange(join(ROOT, source)) > built)) {
  console.log('Building Orvu …');
  await buildAll();
}
// Comes after the build and before the program is started, which may need the browser for its
// window.
if (hasDisplay() && !findElectron()) provideBrowser();

const program = spawn(process.execPath, [PROGRAM], { stdio: 'inherit' });
// It ends in its own time, and this with it.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => program.kill(signal));
// The program's exit code is passed on; it is null after a signal, which becomes 1.
program.on('exit', (code) => {
  process.exitCode = code ?? 1;
});
