/** What has to be there before the application can start or be tested: its build, and a browser. */

import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { findBrowser } from '../desktop/find-browser.ts';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

/** Builds the page and the programs that open its window into dist/. */
export async function buildAll(): Promise<void> {
  for (const config of ['vite.config.ts', 'vite.desktop.config.ts']) {
    await build({ root: ROOT, configFile: `${ROOT}${config}`, logLevel: 'warn' });
  }
}

/** True when a browser is there, or could be fetched: Debian's package, else the download of `playwright-core`. */
export function provideBrowser(): boolean {
  if (findBrowser()) return true;
  if (canInstallPackage()) {
    console.log('Installing Chromium …');
    const install = 'apt-get update -q && DEBIAN_FRONTEND=noninteractive apt-get install -qy chromium';
    spawnSync('sh', ['-c', install], { stdio: ['ignore', 'ignore', 'inherit'] });
    if (findBrowser()) return true;
  }
  console.log('Downloading Chromium, which can take some minutes …');
  const program = join(ROOT, 'node_modules', 'playwright-core', 'cli.js');
  spawnSync(process.execPath, [program, 'install', '--no-shell', 'chromium'], { stdio: 'ignore' });
  return findBrowser() !== null;
}

/** Ubuntu's package of that name only fetches a snap, which can't be given a profile. */
function canInstallPackage(): boolean {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).status !== 0) return false;
  return !/^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'));
}
