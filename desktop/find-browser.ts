/** What this machine has to draw a window with. */

import { accessSync, constants, readFileSync, realpathSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
];

const PLACES: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: [process.env.ProgramFiles, process.env['ProgramFiles(x86)'], process.env.LOCALAPPDATA]
    .filter((folder) => folder !== undefined)
    .flatMap((folder) => [
      join(folder, 'Google', 'Chrome', 'Application', 'chrome.exe'),
      join(folder, 'Microsoft', 'Edge', 'Application', 'msedge.exe'),
    ]),
};

/** False where windows have nowhere to open. */
export function hasDisplay(env: NodeJS.ProcessEnv = process.env, platform = process.platform): boolean {
  return platform === 'darwin' || platform === 'win32' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY);
}

/**
 * The program file of a Chromium, Chrome or Edge, or null: the one that `ORVU_BROWSER` names, else an installed one,
 * else the download of `playwright-core`.
 */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | null {
  const onPath = (env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => NAMES.map((name) => join(folder, name)));
  const candidates = [env.ORVU_BROWSER ?? '', ...onPath, ...(PLACES[process.platform] ?? [])];
  return candidates.find(isProgram) ?? [downloadedBrowser()].find(isProgram) ?? null;
}

/** Where `playwright-core` puts its browser; empty when the package isn't there. */
function downloadedBrowser(): string {
  try {
    const { chromium } = createRequire(import.meta.url)(
      'playwright-core',
    ) as typeof import('playwright-core');
    return chromium.executablePath();
  } catch {
    return '';
  }
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return statSync(file).isFile() && !isFromSnapStore(file);
  } catch {
    return false;
  }
}

/** Such a browser may only write to folders of its own, so it can't be given a profile. */
function isFromSnapStore(file: string): boolean {
  const isScript = statSync(file).size < 10_000; // Ubuntu's `chromium-browser` is one that starts the snap
  return (
    realpathSync(file) === '/usr/bin/snap' || (isScript && readFileSync(file, 'utf8').includes('/snap/'))
  );
}
