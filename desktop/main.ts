/** Starts the application: picks who draws its window, and stays until that window is closed. */

import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startAppServer } from './app-server.ts';
import { openBrowserWindow } from './browser-window.ts';
import { findElectron, openElectronWindow } from './electron-window.ts';
import { findBrowser, hasDisplay } from './find-browser.ts';
import { claimProfile, profileFolder } from './profile.ts';
import { type AppWindow, NoWindowError } from './window-rules.ts';

const APP_DIR = fileURLToPath(new URL('app', import.meta.url));
const ELECTRON_MAIN = fileURLToPath(new URL('electron-main.js', import.meta.url));
/** Always the same while it is free: what a browser has stored belongs to the address with its port. */
const PAGE_PORT = 4170;

function chooseWindow(profile: string): () => Promise<AppWindow> {
  if (!hasDisplay()) throw new NoWindowError('There is no screen here.');
  const browserProfile = join(profile, 'browser');
  const browser = findBrowser();
  const electron = findElectron();
  // Each stores the page's data in its own way, so a profile stays with the one that it began with.
  if (electron && !(browser && existsSync(browserProfile))) {
    return () => openElectronWindow(electron, ELECTRON_MAIN);
  }
  if (browser) return () => openBrowserWindow({ browser, appDir: APP_DIR, profile: browserProfile });
  throw new NoWindowError('There is no Chromium, Google Chrome or Microsoft Edge here.');
}

async function showWindow(): Promise<void> {
  const profile = profileFolder();
  const openWindow = chooseWindow(profile);
  mkdirSync(profile, { recursive: true });
  const copy = await claimProfile(profile);
  if (copy === null) {
    console.log('Orvu is already running; its window is in front now.');
    return;
  }
  try {
    const window = await openWindow();
    copy.onSecondStart(() => window.raise());
    onEnd(() => window.close());
    await window.closed;
  } finally {
    copy.end();
  }
}

/** For a machine without a screen: whoever sits at it opens the page in a browser of their own. */
async function servePage(reason: string): Promise<void> {
  const server = await startAppServer(APP_DIR, { port: PAGE_PORT });
  const address = `localhost:${server.port}`;
  console.log(`
  ${reason} Orvu is served as a web page instead, until you press Ctrl+C:

  On this machine        http://${address}/
  From another machine   the same, after  ssh -L ${server.port}:${address} THIS-MACHINE

  An ordinary browser plays only from providers that allow requests from other pages, and can't send the user
  agent that a playlist asks for.
`);
  await new Promise<void>((resolve) => onEnd(resolve));
  server.close();
}

function onEnd(end: () => void): void {
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, end);
}

try {
  await showWindow().catch((error: unknown) => {
    if (error instanceof NoWindowError) return servePage(error.message);
    throw error;
  });
} catch (error) {
  console.error(`Orvu can't start: ${(error as Error).message}`);
  process.exitCode = 1;
}
