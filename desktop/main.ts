/** Starts the application: picks who draws its window, and waits until that window is closed. */

import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { AppWindow } from './app-window.ts';
import { openBrowserWindow } from './browser-window.ts';
import { openElectronWindow } from './electron-window.ts';
import { findBrowser } from './find-browser.ts';
import { findElectron } from './find-electron.ts';
import { profileFolder } from './profile-folder.ts';
import { claimProfile } from './single-copy.ts';

const APP_DIR = fileURLToPath(new URL('app', import.meta.url));
const ELECTRON_MAIN = fileURLToPath(new URL('electron-main.js', import.meta.url));

/** Null when nothing on this machine can draw a window. */
function chooseWindow(profile: string): (() => AppWindow | Promise<AppWindow>) | null {
  const browserProfile = join(profile, 'browser');
  const browser = findBrowser();
  const electron = findElectron();
  // Each stores the page's data in its own way, so a profile stays with the one that it began with.
  if (electron && !(browser && existsSync(browserProfile)))
    return () => openElectronWindow(electron, ELECTRON_MAIN);
  return browser ? () => openBrowserWindow({ browser, appDir: APP_DIR, profile: browserProfile }) : null;
}

async function run(): Promise<number> {
  const profile = profileFolder();
  const openWindow = chooseWindow(profile);
  if (openWindow === null) {
    console.error('Orvu needs Chromium, Google Chrome or Microsoft Edge. Please install one of them.');
    return 1;
  }
  mkdirSync(profile, { recursive: true });
  const copy = await claimProfile(profile);
  if (copy === null) {
    console.log('Orvu is already running; its window is in front now.');
    return 0;
  }
  const window = await openWindow();
  copy.onSecondStart(() => window.raise());
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => window.close());
  await window.closed;
  copy.end();
  return 0;
}

process.exitCode = await run();
