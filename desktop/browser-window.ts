/** The application's window, drawn by an installed Chromium, Chrome or Edge. */

import { spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { PAGE_ORIGIN, startAppServer } from './app-server.ts';
import { type AppWindow, WINDOW_PATH } from './app-window.ts';
import { prepareProfile } from './browser-preferences.ts';
import { DevToolsPipe } from './devtools-pipe.ts';
import type { HostRequest } from './frame.ts';
import { openInSystemBrowser } from './open-link.ts';
import { PAGE_SWITCHES } from './page-switches.ts';
import {
  externalLink,
  MediaAccounts,
  mayNavigate,
  PAGE_HEIGHT,
  PAGE_WIDTH,
  withOwnUserAgent,
} from './window-rules.ts';

interface PausedRequest {
  requestId: string;
  resourceType: string;
  frameId: string;
  request: { url: string; headers: Record<string, string> };
}

export interface BrowserWindowOptions {
  /** The browser's program file. */
  browser: string;
  appDir: string;
  profile: string;
  openLink?: (url: string) => void;
  switches?: readonly string[];
}

export async function openBrowserWindow(options: BrowserWindowOptions): Promise<AppWindow> {
  const { browser, appDir, profile, openLink = openInSystemBrowser, switches = [] } = options;
  const server = await startAppServer(appDir);
  const isRoot = process.getuid?.() === 0;
  prepareProfile(profile);
  const child = spawn(
    browser,
    [
      ...PAGE_SWITCHES,
      server.resolverSwitch,
      '--remote-debugging-pipe',
      `--user-data-dir=${profile}`,
      `--window-size=${PAGE_WIDTH},${PAGE_HEIGHT}`,
      '--class=orvu-iptv',
      '--test-type', // no bar that warns of the switches above
      '--no-first-run',
      '--no-default-browser-check',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      ...switches,
      ...(isRoot ? ['--no-sandbox'] : []),
      `--app=${PAGE_ORIGIN}${WINDOW_PATH}`,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const closed = new Promise<void>((resolve, reject) => {
    child.on('error', reject);
    child.on('exit', () => {
      server.close();
      resolve();
    });
  });
  const [, , , input, output] = child.stdio;
  const window = new BrowserWindow(new DevToolsPipe(input as Writable, output as Readable), closed, openLink);
  await Promise.race([window.attach(), closed]);
  return window;
}

class BrowserWindow implements AppWindow {
  private targetId = '';
  private sessionId = '';
  private readonly accounts = new MediaAccounts();

  constructor(
    private readonly browser: DevToolsPipe,
    readonly closed: Promise<void>,
    private readonly openLink: (url: string) => void,
  ) {}

  /** Waits for the window and takes its requests and wishes. */
  async attach(): Promise<void> {
    const { browser } = this;
    const found = new Promise<string>((resolve) => {
      browser.on('Target.targetCreated', (params) => {
        const { targetId, type } = params.targetInfo as { targetId: string; type: string };
        if (type !== 'page') return;
        if (this.targetId === '') {
          this.targetId = targetId;
          resolve(targetId);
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
    browser.on('Fetch.requestPaused', (params) => void this.passRequest(params as unknown as PausedRequest));
    await this.fitScreen();
    await this.send('Runtime.enable');
    await this.send('Runtime.addBinding', { name: 'askOrvuHost' });
    await this.send('Fetch.enable', {
      patterns: ['XHR', 'Fetch', 'Media', 'Document'].map((resourceType) => ({
        urlPattern: '*',
        resourceType,
      })),
    });
  }

  raise(): void {
    void this.setWindowState('normal', 'minimized');
    void this.send('Page.bringToFront');
  }

  close(): void {
    void this.browser.send('Browser.close').catch(() => {});
  }

  private answer(request: HostRequest): void {
    if ('toggle' in request) void this.toggleFullScreen();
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
    const { windowId } = await this.browser.send('Browser.getWindowForTarget', { targetId: this.targetId });
    const bounds = { left, top, width: Math.min(width, PAGE_WIDTH), height: Math.min(height, PAGE_HEIGHT) };
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private async toggleFullScreen(): Promise<void> {
    if (!(await this.setWindowState('normal', 'fullscreen'))) await this.setWindowState('fullscreen');
  }

  /** Changes the window's state, when given only from one certain state; tells whether it did. */
  private async setWindowState(state: string, from?: string): Promise<boolean> {
    const { windowId, bounds } = await this.browser.send('Browser.getWindowForTarget', {
      targetId: this.targetId,
    });
    if (from !== undefined && (bounds as { windowState: string }).windowState !== from) return false;
    await this.browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
    return true;
  }

  private async passRequest({ requestId, resourceType, request }: PausedRequest): Promise<void> {
    if (resourceType === 'Document' && !mayNavigate(request.url, PAGE_ORIGIN)) {
      await this.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const lent = this.accounts.lend(request.url, resourceType === 'Media', request.headers);
    const changed = withOwnUserAgent(request.headers) ?? lent;
    const headers = changed && Object.entries(changed).map(([name, value]) => ({ name, value }));
    // A request that the page gave up meanwhile can't be continued; nothing is lost then.
    await this.send('Fetch.continueRequest', { requestId, ...(headers && { headers }) }).catch(() => {});
  }

  private send(method: string, params?: Record<string, unknown>): Promise<Record<string, unknown>> {
    return this.browser.send(method, params, this.sessionId);
  }
}
