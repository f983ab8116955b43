/** The application's window, drawn by an installed Chromium, Chrome or Edge. */

import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { startAppServer } from './app-server.ts';
import { DevToolsPipe } from './devtools-pipe.ts';
import type { HostRequest } from './frame.ts';
import { prepareBrowserProfile } from './profile.ts';
import {
  type AppWindow,
  BROWSER_ORIGIN,
  externalLink,
  MediaAccounts,
  mayNavigate,
  NoWindowError,
  PAGE_HEIGHT,
  PAGE_WIDTH,
  WINDOW_PATH,
  withOwnUserAgent,
} from './window-rules.ts';

const UNWANTED_FEATURES: readonly string[] = [
  'LocalNetworkAccessChecks', // providers may stand at home
  'Translate',
  // Each starts a process: for popups of an address bar that isn't there, and for a next site that never comes.
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  // Overlooks the code that the browser keeps ready to run: all of the page's would be compiled at each start.
  'BackgroundResourceFetch',
];

/**
 * Browser switches that give the page what the application needs: providers send no cross-origin headers and
 * often plain http, playback starts by itself, films offer their other sound tracks, and nothing slows down
 * behind other windows.
 */
export const PAGE_SWITCHES: readonly string[] = [
  '--disable-web-security',
  '--allow-running-insecure-content',
  '--autoplay-policy=no-user-gesture-required',
  '--enable-blink-features=AudioVideoTracks',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  `--disable-features=${UNWANTED_FEATURES.join()}`,
];

export interface BrowserWindowOptions {
  /** The browser's program file. */
  browser: string;
  appDir: string;
  profile: string;
  openLink?: (url: string) => void;
  switches?: readonly string[];
}

/** Fails with a `NoWindowError` when the browser ends before its window is there. */
export async function openBrowserWindow(options: BrowserWindowOptions): Promise<AppWindow> {
  const { browser, appDir, profile, openLink = openInSystemBrowser, switches = [] } = options;
  prepareBrowserProfile(profile);
  let answerPage = () => {};
  const until = new Promise<void>((resolve) => {
    answerPage = resolve;
  });
  const server = await startAppServer(appDir, { until });
  const child = spawn(
    browser,
    [
      ...PAGE_SWITCHES,
      server.resolverSwitch,
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      `--window-size=${PAGE_WIDTH},${PAGE_HEIGHT}`,
      '--class=orvu-iptv',
      '--force-dark-mode', // the window is there before the page: white, it would light up the room
      '--test-type', // no bar that warns of the switches above
      '--no-first-run',
      '--no-default-browser-check',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      ...switches,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      `--app=${BROWSER_ORIGIN}${WINDOW_PATH}`,
    ],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      env: { ...process.env, GTK_THEME: 'Adwaita:dark' }, // on Linux it colours the window until the browser draws
    },
  );
  const closed = new Promise<void>((resolve) => {
    const end = () => {
      server.close();
      resolve();
    };
    child.on('error', end);
    child.on('exit', end);
  });
  const [, , , input, output] = child.stdio;
  const window = new BrowserWindow(new DevToolsPipe(input as Writable, output as Readable), closed, openLink);
  const attached = window.attach().catch((error: unknown) => {
    child.kill();
    throw error;
  });
  const isOpen = await Promise.race([attached.then(() => true), closed.then(() => false)]);
  if (!isOpen) throw new NoWindowError('The browser could not open a window.');
  answerPage();
  return window;
}

class BrowserWindow implements AppWindow {
  private targetId = '';
  private sessionId = '';
  /** The frame of the page; what lies deeper was embedded by it. */
  private pageFrame = '';
  private readonly accounts = new MediaAccounts();

  constructor(
    private readonly browser: DevToolsPipe,
    readonly closed: Promise<void>,
    private readonly openLink: (url: string) => void,
  ) {}

  /** Waits for the window, before it has loaded anything, and takes its requests and wishes. */
  async attach(): Promise<void> {
    const { browser } = this;
    const found = new Promise<string>((resolve) => {
      browser.on('Target.targetCreated', ({ targetInfo }) => {
        const { targetId, type, url } = targetInfo as { targetId: string; type: string; url: string };
        if (type !== 'page') return;
        if (this.targetId === '') {
          this.targetId = targetId;
          resolve(targetId);
        } else if (!url.startsWith('devtools://')) {
          // An ordinary browser window, where every page could read every other: not with our switches.
          attempt(browser.send('Target.closeTarget', { targetId }));
        }
      });
    });
    browser.on('Target.targetDestroyed', ({ targetId }) => {
      if (targetId === this.targetId) this.close();
    });
    await browser.send('Target.setDiscoverTargets', { discover: true });
    const { sessionId } = await browser.send('Target.attachToTarget', {
      targetId: await found,
      flatten: true,
    });
    this.sessionId = String(sessionId);

    browser.on('Runtime.bindingCalled', ({ payload }) =>
      this.answer(JSON.parse(String(payload)) as HostRequest),
    );
    browser.on('Fetch.requestPaused', (params) =>
      attempt(this.passRequest(params as unknown as PausedRequest)),
    );
    await this.fitScreen();
    await this.send('Runtime.addBinding', { name: 'askOrvuHost' });
    await this.send('Fetch.enable', {
      patterns: ['XHR', 'Fetch', 'Media', 'Document'].map((resourceType) => ({
        urlPattern: '*',
        resourceType,
      })),
    });
  }

  raise(): void {
    attempt(this.setWindowState('normal', 'minimized'));
    attempt(this.send('Page.bringToFront'));
  }

  close(): void {
    attempt(this.browser.send('Browser.close'));
  }

  private answer(request: HostRequest): void {
    if ('toggle' in request) attempt(this.toggleFullScreen());
    else {
      const link = externalLink(request.open);
      if (link) this.openLink(link);
    }
  }

  /** The window opens as large as the page; a smaller screen gets one that fills it. */
  private async fitScreen(): Promise<void> {
    const { result } = await this.send('Runtime.evaluate', {
      expression: '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]',
      returnByValue: true,
    });
    const [left, top, width = 0, height = 0] = (result as { value: number[] }).value;
    if (width >= PAGE_WIDTH && height >= PAGE_HEIGHT) return;
    const { windowId, bounds: present } = await this.windowBounds();
    if (present.windowState !== 'normal') return; // the system has made it fill the screen by itself
    const bounds = { left, top, width: Math.min(width, PAGE_WIDTH), height: Math.min(height, PAGE_HEIGHT) };
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private async toggleFullScreen(): Promise<void> {
    if (!(await this.setWindowState('normal', 'fullscreen'))) await this.setWindowState('fullscreen');
  }

  /** Changes the window's state, when given only from one certain state; tells whether it did. */
  private async setWindowState(state: string, from?: string): Promise<boolean> {
    const { windowId, bounds } = await this.windowBounds();
    if (from !== undefined && bounds.windowState !== from) return false;
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
    return true;
  }

  private async windowBounds() {
    const window = await this.browser.send('Browser.getWindowForTarget', { targetId: this.targetId });
    return window as { windowId: number; bounds: { windowState: string } };
  }

  private async passRequest({ requestId, resourceType, frameId, request }: PausedRequest): Promise<void> {
    if (resourceType === 'Document' && !this.mayLoad(request.url, frameId)) {
      await this.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const lent = this.accounts.lend(request.url, resourceType === 'Media', request.headers);
    const changed = withOwnUserAgent(request.headers) ?? lent;
    const headers = changed && Object.entries(changed).map(([name, value]) => ({ name, value }));
    await this.send('Fetch.continueRequest', { requestId, ...(headers && { headers }) });
  }

  private mayLoad(url: string, frameId: string): boolean {
    const isWindow = frameId === this.targetId; // a target and its outermost frame share their id
    if (!isWindow) this.pageFrame ||= frameId;
    return mayNavigate(url, BROWSER_ORIGIN, !isWindow && frameId !== this.pageFrame);
  }

  private send(method: string, params?: Record<string, unknown>): Promise<Record<string, unknown>> {
    return this.browser.send(method, params, this.sessionId);
  }
}

/**
 * The browser refuses to pass a request that the page gave up meanwhile, or to change a window that is just closing.
 * Nothing is lost then, but an error that nobody caught would end this program, and the window with it.
 */
function attempt(wish: Promise<unknown>): void {
  wish.catch(() => {});
}

interface PausedRequest {
  requestId: string;
  resourceType: string;
  frameId: string;
  request: { url: string; headers: Record<string, string> };
}

/** Opens a web address in the browser that the system prefers. */
function openInSystemBrowser(url: string): void {
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open', url]
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler', url] // one argument, never through a shell
        : ['xdg-open', url];
  const child = spawn(program as string, args, { stdio: 'ignore', detached: true });
  child.on('error', () => console.error('No browser could be opened for a link.'));
  child.unref();
}
