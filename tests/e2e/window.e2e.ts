/*
 * Checks the desktop programs from outside: the browser window, the server used without a screen,
 * and the packed application. Each test builds or copies what it needs into a temporary folder and
 * removes that folder at the end. In the window test a page made for the purpose takes the
 * application's place, tries to get out, and reports to the provider, whose log then serves as
 * evidence. The other two start the built programs with Node; for the packed one, a small module
 * stands in for Electron and prints what the window was asked to load.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findBrowser } from '../../desktop/find-browser.ts';
import packages from '../../electron-builder.config.ts';
import { startProvider } from '../provider/provider.ts';

/** A page in the application's place that tries what a page can try, and reports to the provider's log. */
const PAGE = (provider: string) => `<!doctype html><title>Page</title>
<a id="link" href="https://example.com/help" target="_blank">Help</a>
<script>
  const marked = parent.orvuHost;
  const report = (facts) => fetch('${provider}/report?' + new URLSearchParams(facts));
  const frame = (address) => new Promise((done) => {
    const element = document.createElement('iframe');
    element.onload = () => done(element.contentWindow);
    element.src = address;
    document.body.append(element);
  });
  onload = () => setTimeout(async () => {
    frame('${provider}/foreign');
    await frame('${provider}/trailers/1');
    // A frame of its own has the browser's own way to open a window.
    const opened = (await frame('about:blank')).open('${provider}/window');
    while (!opened.closed) await new Promise((done) => setTimeout(done, 20));
    await fetch('${provider}/stream', { headers: { 'X-Orvu-User-Agent': 'Old Set-Top Box' } });
    await fetch('${provider}/private/list', { headers: { Authorization: 'Basic YTpi' } });
    const video = document.createElement('video');
    video.src = '${provider}/private/film.mp4';
    await new Promise((done) => (video.onerror = done));
    const { width } = parent.document.querySelector('iframe').getBoundingClientRect();
    await report({ marked, page: innerWidth + 'x' + innerHeight, scale: (width / 1920).toFixed(4), kept: await navigator.storage.persist() });
    document.querySelector('#link').click();
    window.open('mailto:someone@example.com');
    location.href = '${provider}/elsewhere';
    setTimeout(async () => {
      await report({ still: location.pathname });
      window.close();
    }, 500);
  }, 100);
</script>`;

test('the window keeps the page in and others out, sends links out and closes with the page', async () => {
  const provider = await startProvider();
  vi.stubEnv('ORVU_TRAILER_URL', `${provider.url}/trailers`);
  // The variable has to be set first, then the loaded modules dropped, then the window imported.
  // An import at the top of the file would have read the address before it was set.
  vi.resetModules(); // addresses are read once
  const { openBrowserWindow } = await import('../../desktop/browser-window.ts');
  const folder = mkdtempSync(join(tmpdir(), 'orvu-window-'));
  // Files of the profile may still be in use for a moment after the browser has ended, so the
  // removal is tried again up to five times.
  onTestFinished(async () => {
    await provider.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  const appDir = join(folder, 'app');
  // A copy, because the next step overwrites `index.html` and the real build must stay as it is.
  cpSync(resolve(process.env.ORVU_APP_DIR ?? 'dist/app'), appDir, { recursive: true });
  writeFileSync(join(appDir, 'index.html'), PAGE(provider.url));
  const openLink = vi.fn();

  const window = await openBrowserWindow({
    browser: findBrowser() ?? '',
    appDir,
    profile: join(folder, 'profile'),
    openLink,
    switches: ['--headless', '--disable-popup-blocking', '--screen-info={1920x800}'],
  });
  // The page closes itself only after its last report, so the log is complete from here on.
  await window.closed;

  const [first, last] = provider.log
    .to('/report')
    .map(({ search }) => Object.fromEntries(new URLSearchParams(search)));
  // The values went through a query and are therefore all text. The screen is 800 pixels high and
  // the page 1080, so it is shown at 800 / 1080 = 0.7407, though it still measures itself as
  // 1920x1080.
  expect(first).toEqual({ marked: 'true', page: '1920x1080', scale: '0.7407', kept: 'true' });
  // The page had set its address to `/elsewhere` half a second before, yet it is still the same
  // page.
  expect(last).toEqual({ still: '/index.html' });
  expect(provider.log.to('/elsewhere')).toEqual([]);
  // The frame with the trailer may load; the one with a foreign address doesn't even reach the
  // provider.
  expect(provider.log.to('/trailers/1')).toHaveLength(1);
  expect(provider.log.to('/foreign')).toEqual([]);
  // Only the web link was handed on; the `mailto:` address, opened right after it, was not.
  expect(openLink.mock.calls).toEqual([['https://example.com/help']]);
  // A page can't freely set its user agent with `fetch`, so it names it in a header of its own.
  // The window turns that into the real one and removes the other.
  const [stream] = provider.log.to('/stream');
  expect(stream?.headers).toMatchObject({ 'user-agent': 'Old Set-Top Box' });
  expect(stream?.headers).not.toHaveProperty('x-orvu-user-agent');
  // A video element can't send headers of its own. This one arrives with the authorization that
  // the page used for `/private/list` just before.
  const [film] = provider.log.to('/private/film.mp4');
  expect(film?.headers).toMatchObject({ authorization: 'Basic YTpi' });
});

/** The programs that open the window, beside the page that was built before. */
async function buildPrograms(folder: string): Promise<void> {
  await build({ configFile: 'vite.desktop.config.ts', logLevel: 'error', build: { outDir: folder } });
  symlinkSync(resolve(process.env.ORVU_APP_DIR ?? 'dist/app'), join(folder, 'app'));
}

test.runIf(process.platform === 'linux')(
  'without a screen the page is served until it is ended',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'orvu-served-'));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    await buildPrograms(folder);
    // Taking out both variables makes the program find no screen, even on a machine that has one.
    const { DISPLAY, WAYLAND_DISPLAY, ...env } = process.env;

    const start = async () => {
      const program = spawn(process.execPath, [join(folder, 'main.js')], { env });
      // Also ends the program when a check fails, so that no server is left running.
      onTestFinished(() => void program.kill('SIGKILL'));
      let said = '';
      program.stdout.on('data', (text) => {
        said += text;
      });
      // Output may arrive in pieces, so it is collected and searched as a whole until the address
      // is in it.
      await vi.waitFor(() => expect(said).toContain('http://localhost:'), 30_000);
      return { program, address: /http:\S+/.exec(said)?.[0] ?? '' };
    };
    const first = await start();
    // Started while the first is still running, so it has to find another address and serve the
    // page there.
    const second = await start();
    expect(second.address).not.toBe(first.address);
    expect(await (await fetch(second.address)).text()).toContain('<iframe');

    first.program.kill('SIGINT');
    // Code 0 and no signal mean that the program caught SIGINT and ended by itself; otherwise this
    // would be null and `SIGINT`. Listening after the kill is early enough, as the event can't
    // come before this code gives way.
    expect(await once(first.program, 'exit')).toEqual([0, null]);
  },
);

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
  await buildPrograms(join(built, 'dist'));

  const packed = join(folder, 'packed');
  // The entries apply in their order: one with `!` removes what earlier ones have copied. Each is
  // taken as a plain path, so a pattern with `*` would not be expanded here. `dereference` puts
  // real files in the place of the link to the page.
  for (const file of packages.files) {
    if (file.startsWith('!')) rmSync(join(packed, file.slice(1)), { recursive: true, force: true });
    else cpSync(join(built, file), join(packed, file), { recursive: true, dereference: true });
  }
  // Lies where Node looks for `electron` when the packed program imports it.
  const electron = join(packed, 'node_modules', 'electron');
  mkdirSync(electron, { recursive: true });
  writeFileSync(join(electron, 'index.js'), ELECTRON);
  for (const place of [packed, electron]) {
    writeFileSync(join(place, 'package.json'), '{"type":"module","exports":"./index.js"}');
  }

  // Neither this folder nor the one above it exists yet, so the program has to create both.
  const profile = join(folder, 'new', 'profile');
  const said = execFileSync(process.execPath, [join(packed, packages.extraMetadata.main)], {
    cwd: folder,
    env: { ...process.env, ORVU_USER_DATA: profile },
    encoding: 'utf8',
  });
  // The whole output must be one piece of JSON; a further line printed by the program would make
  // this throw.
  const { icon, url, status } = JSON.parse(said);
  expect({ url, status }).toEqual({ url: 'app://orvu/desktop/window.html', status: 200 });
  // Collects the paths that don't exist, so that a failure names the missing one.
  expect([icon, profile].filter((path) => !existsSync(path))).toEqual([]);
});
