// `npm start`: opens the application's window. Only when build or browser are missing are the tools loaded that get them.
import { spawnSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const PROGRAM = '../dist/main.js';
const SOURCES = [
  ...['src', 'css', 'assets', 'desktop', 'index.html', 'package.json', 'package-lock.json', '.env'],
  ...['vite.config.ts', 'vite.desktop.config.ts'],
];

/**
 * A missing path counts as 0, so an absent .env never asks for a build. A folder's own time counts
 * too, which reveals a deleted file.
 */
function newestChange(path) {
  const facts = statSync(path, { throwIfNoEntry: false });
  if (!facts) return 0;
  const inside = facts.isDirectory() ? readdirSync(path).map((name) => newestChange(join(path, name))) : [];
  return Math.max(facts.mtimeMs, ...inside);
}

function isBuilt() {
  // Without a build this is 0, and any source that exists is newer.
  const built = newestChange(fileURLToPath(new URL(PROGRAM, import.meta.url)));
  return SOURCES.every((source) => newestChange(join(ROOT, source)) <= built);
}

/**
 * Call it only once the build is known to exist, since it imports from dist.
 */
async function hasWindow() {
  const { findBrowser, hasDisplay } = await import('../dist/find-browser.js');
  const { findElectron } = await import('../dist/electron-window.js');
  return !hasDisplay() || findElectron() !== null || findBrowser() !== null;
}

/**
 * An outdated build skips the window check and names both; prepare-start.ts then looks for a
 * browser itself.
 */
const missing = isBuilt() ? ((await hasWindow()) ? [] : ['browser']) : ['build', 'browser'];
if (missing.length > 0) {
  const args = [join(ROOT, 'scripts/run.mjs'), join(ROOT, 'scripts/prepare-start.ts'), ...missing];
  const { status } = spawnSync(process.execPath, args, { stdio: 'inherit' });
  // The status is null when a signal ended the child, which counts as failure 1.
  if (status !== 0) process.exit(status ?? 1);
}
await import(PROGRAM);
