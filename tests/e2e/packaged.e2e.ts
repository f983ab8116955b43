/*
 * Builds the desktop program, copies just the paths that the packaging configuration lists into an
 * empty folder, and runs its main file there with plain Node. The `ELECTRON` text takes the place
 * of the `electron` module; it asks the program's own handler for the window's address and prints
 * the answer as JSON. A file that the program needs but the configuration does not list thus makes
 * the run or the checks fail.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import config from '../../electron-builder.config.ts';

/** Plays Electron as far as the window's program asks for it, and prints how the window's address is answered. */
const ELECTRON = `
const anything = new Proxy(() => anything, { get: (_, name) => (name === 'then' ? undefined : anything) });
const but = (own) => new Proxy(own, { get: (_, name) => own[name] ?? anything });
let answer;
export const app = but({ requestSingleInstanceLock: () => true, whenReady: async () => {} });
export const protocol = but({ handle: (_, handler) => (answer = handler) });
export const net = { fetch: async () => new Response('') };
export const screen = { getPrimaryDisplay: () => ({ workAreaSize: { width: 1920, height: 1080 } }) };
export const BrowserWindow = function ({ icon }) {
  return but({ loadURL: async (url) => console.log(JSON.stringify({ icon, url, status: (await answer({ url })).status })) });
};
export { anything as Menu, anything as session, anything as shell };
`;

test('what is packed is enough to open the window, also where no copy ever ran', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'orvu-packaged-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const built = join(folder, 'built');
  await build({
    configFile: 'vite.desktop.config.ts',
    logLevel: 'error',
    build: { outDir: join(built, 'dist') },
  });
  // The application itself is not built here: it has to lie in ORVU_APP_DIR or dist/app already.
  symlinkSync(resolve(process.env.ORVU_APP_DIR ?? 'dist/app'), join(built, 'dist', 'app'));

  const packed = join(folder, 'packed');
  // Entries that start with "!" exclude files and are left out. The others are used as plain
  // paths, not patterns, and a path that does not exist makes the copy throw. `dereference` copies
  // the files behind the `dist/app` link instead of the link.
  for (const file of config.files.filter((name) => !name.startsWith('!'))) {
    cpSync(join(built, file), join(packed, file), { recursive: true, dereference: true });
  }
  const electron = join(packed, 'node_modules', 'electron');
  mkdirSync(electron, { recursive: true });
  writeFileSync(join(electron, 'index.js'), ELECTRON);
  // Both folders need this: "type" makes Node read their .js files as modules, and "exports" lets
  // `import 'electron'` find index.js.
  for (const place of [packed, electron]) {
    writeFileSync(join(place, 'package.json'), '{"type":"module","exports":"./index.js"}');
  }

  // Not even the parent folder exists yet; the check at the end wants the program to have created
  // the profile.
  const profile = join(folder, 'new', 'profile');
  // Throws if the program exits with an error. Its standard output must be that one JSON text and
  // nothing else, or the parsing below fails.
  const said = execFileSync(process.execPath, [join(packed, config.extraMetadata.main)], {
    cwd: folder,
    env: { ...process.env, ORVU_USER_DATA: profile },
    encoding: 'utf8',
  });
  const { icon, url, status } = JSON.parse(said);
  expect({ url, status }).toEqual({ url: 'app://orvu/desktop/window.html', status: 200 });
  // Keeps the paths that do not exist, so a failure names the one that is missing.
  expect([icon, profile].filter((path) => !existsSync(path))).toEqual([]);
});
