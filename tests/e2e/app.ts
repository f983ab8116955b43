/**
 * Drives the built application in the installed browser, with keys, as a viewer does.
 *
 *   const provider = await startProvider();
 *   const app = await openApp();                            // an empty profile; closed after the test
 *   const app = await openApp(withPlaylist(provider.playlistUrl));   // or one that has its channels
 *   const app = await openApp(withAccount(provider.account));        // and its films and series
 *   await app.press('down', 'ok');                          // arrows, ok, back, red ... blue, digits '1'
 *   await app.see('All set');                               // waits until this text is visible
 *   await app.see('#view-channels .station', { count: 40 }) // or an element
 *   await app.focused();                                    // text of the focused element
 *   await app.playing();                                    // waits for a moving picture
 *   await app.waitFor('a seek', () => document.querySelector('video').seeking)
 *   await app.screenshot('live-list');                      // 1920x1080, in the folder that it returns
 *   app.console                                             // lines of the page and its worker
 *   await app.restart();                                    // same profile, as the next evening
 *   await app.kill();                                       // the browser dies; app.start() opens it again
 *   const again = await openApp({ page: '/tmp/out-me' });   // another build than dist/app
 *
 * Run one file:  npx vite build && npx vitest run --project e2e tests/e2e/guide.e2e.ts
 * ORVU_APP_DIR names another build folder for a whole run.
 */

import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { type AppServer, startAppServer } from '../../desktop/app-server.ts';
import { PAGE_SWITCHES } from '../../desktop/browser-window.ts';
import { findBrowser } from '../../desktop/find-browser.ts';
import { BROWSER_ORIGIN } from '../../desktop/window-rules.ts';
import type { Provider } from '../provider/provider.ts';

export interface OpenOptions {
  /** The built page's folder. */
  page?: string;
  /** Runs in the page before its own scripts. */
  before?: () => void;
  /** Settings as they would be stored, by their short names: `{ theme: 'emerald' }`. */
  stored?: Record<string, unknown>;
}

const KEYS: Record<string, string> = {
  up: 'ArrowUp',
  down: 'ArrowDown',
  left: 'ArrowLeft',
  right: 'ArrowRight',
  ok: 'Enter',
  back: 'Escape',
  red: 'F1',
  green: 'F2',
  yellow: 'F3',
  blue: 'F4',
  channelUp: 'PageUp',
  channelDown: 'PageDown',
  play: 'Space',
};

const SAMPLE = { id: 'pltest', name: 'Sample' };
const SCREENSHOTS = join(tmpdir(), 'orvu-screenshots');
const PATIENCE = 30_000;

export type Place = 'preview' | 'full screen';

/** Runs in the page: true when the picture has gone on since the last question and stands in its place. */
const isPlaying = (place: Place | undefined) => {
  const video = document.querySelector('video') as HTMLVideoElement & { earlier?: [number, number] };
  const { earlier, currentTime, readyState, videoWidth } = video;
  const { width } = video.getBoundingClientRect();
  video.earlier = [currentTime, width];
  if (!earlier || currentTime <= earlier[0] || readyState < 3 || videoWidth === 0) return false;
  return width === earlier[1] && (place === undefined || (width === 1920) === (place === 'full screen'));
};

/** A profile that already watches this playlist, past the Welcome screen; with more settings when the test needs them. */
export function withPlaylist(url: string, more: OpenOptions['stored'] = {}): Pick<OpenOptions, 'stored'> {
  return withSource({ ...SAMPLE, url, source: 'url' }, more);
}

/** The same with the provider's account, which has films and series, too. */
export function withAccount(
  account: Provider['account'],
  more: OpenOptions['stored'] = {},
): Pick<OpenOptions, 'stored'> {
  return withSource(accountSource(account), more);
}

/** The account as the application stores it. */
export function accountSource({ server: url, ...xtream }: Provider['account']): object {
  return { ...SAMPLE, url, source: 'xtream', xtream };
}

function withSource(source: object, more: OpenOptions['stored']): Pick<OpenOptions, 'stored'> {
  return { stored: { playlists: [source], first_run_setup_done: true, ...more } };
}

export async function openApp(options: OpenOptions = {}): Promise<App> {
  const folder = resolve(options.page ?? process.env.ORVU_APP_DIR ?? 'dist/app');
  const server = await startAppServer(folder);
  const profile = mkdtempSync(join(tmpdir(), 'orvu-profile-'));
  const app = new App(server, profile, options);
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') await app.explain(task.name);
    await app.close();
    server.close();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });
  await app.start();
  return app;
}

export class App {
  /** `page log ...`, `worker error ...`: everything that was written to a console. */
  console: string[] = [];
  page!: Page;
  private context: BrowserContext | null = null;

  constructor(
    private readonly server: AppServer,
    private readonly profile: string,
    private readonly options: OpenOptions,
  ) {}

  async start(): Promise<void> {
    const { before, stored } = this.options;
    this.context = await chromium.launchPersistentContext(this.profile, {
      executablePath: findBrowser() ?? undefined,
      args: [...PAGE_SWITCHES, this.server.resolverSwitch],
      viewport: { width: 1920, height: 1080 },
    });
    this.context.setDefaultTimeout(PATIENCE);
    this.page = this.context.pages()[0] ?? (await this.context.newPage());
    this.page.on('console', (message) => {
      const place = message.worker() ? 'worker' : 'page';
      this.console.push(`${place} ${message.type()} ${message.text()}`);
    });
    this.page.on('pageerror', (error) => this.console.push(`page error ${error.stack ?? error.message}`));
    // A page that was navigated to can't close itself; the desktop window can.
    await this.page.exposeBinding('close', ({ page }) => page.close());
    if (before) await this.page.addInitScript(before);
    if (stored) {
      await this.page.addInitScript((values) => {
        for (const [key, value] of Object.entries(values)) {
          if (localStorage.getItem(`iptv_${key}`) === null) {
            localStorage.setItem(`iptv_${key}`, JSON.stringify(value));
          }
        }
      }, stored);
    }
    await this.page.goto(`${BROWSER_ORIGIN}/index.html`);
  }

  /** Ends the browser and opens the application again with everything it stored. */
  async restart(): Promise<void> {
    await this.close();
    await this.start();
  }

  /** Ends the browser as a power cut does: what it had not written is lost. */
  async kill(): Promise<void> {
    const session = await this.context!.browser()!.newBrowserCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    const closed = this.context!.waitForEvent('close');
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL');
    await closed;
    this.context = null;
  }

  async close(): Promise<void> {
    await this.context?.close();
    this.context = null;
  }

  /** Presses keys one after another: the remote's names above, any other name as the keyboard knows it. */
  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(KEYS[key] ?? key);
  }

  async type(text: string): Promise<void> {
    await this.page.keyboard.type(text);
  }

  /** Waits until a text, or the element of a selector (`#id`, `.class`), is visible. */
  async see(
    what: string,
    { count, within = PATIENCE }: { count?: number; within?: number } = {},
  ): Promise<void> {
    const found = /^[#.[]/.test(what) ? this.page.locator(what) : this.page.getByText(what);
    const visible = found.filter({ visible: true });
    if (count === undefined) await visible.first().waitFor({ timeout: within });
    else await this.until(`${count} of ${what}`, async () => (await visible.count()) === count, within);
  }

  /** Answers which of the texts have stood in an element since, in their order, however short. */
  async messagesIn(selector: string, texts: string[]): Promise<() => Promise<string[]>> {
    const said = await this.page.evaluateHandle(
      ([place, wanted]) => {
        const seen: string[] = [];
        new MutationObserver(() => {
          const shown = document.querySelector(place)?.textContent ?? '';
          const text = wanted.find((one) => shown.includes(one));
          if (text && !seen.includes(text)) seen.push(text);
        }).observe(document.body, { subtree: true, childList: true, characterData: true });
        return seen;
      },
      [selector, texts] as const,
    );
    return () => said.jsonValue();
  }

  /** Waits until a question asked in the page is answered with yes. */
  async waitFor(what: string, question: () => unknown, within = PATIENCE): Promise<void> {
    await this.until(what, async () => Boolean(await this.page.evaluate(question)), within);
  }

  /** Text of the element with the focus mark, or its label; empty when nothing has the focus. */
  focused(): Promise<string> {
    return this.page.evaluate(() => {
      const marked = [...document.querySelectorAll('.focused')].filter((element) =>
        element.checkVisibility(),
      );
      const element = marked.at(-1) ?? document.activeElement;
      if (!element || element === document.body) return '';
      const text = element.textContent?.replace(/\s+/g, ' ').trim();
      return text || element.getAttribute('aria-label') || '';
    });
  }

  /** Waits until a picture moves, in the preview or on the whole screen when it matters. */
  async playing(place?: Place, within = PATIENCE): Promise<{ width: number; fullScreen: boolean }> {
    const asked = () => this.page.evaluate(isPlaying, place);
    await this.until(`a moving picture${place ? ` in ${place}` : ''}`, asked, within);
    return this.page.evaluate(() => {
      const video = document.querySelector('video') as HTMLVideoElement;
      return { width: video.videoWidth, fullScreen: video.getBoundingClientRect().width === 1920 };
    });
  }

  /** A picture of the whole screen; its path is returned. */
  async screenshot(name: string): Promise<string> {
    mkdirSync(SCREENSHOTS, { recursive: true });
    const path = join(SCREENSHOTS, `${name}.png`);
    await this.page.screenshot({ path });
    return path;
  }

  /** What a failed test leaves for its reader: the last lines of the consoles, and the screen. */
  async explain(test: string): Promise<void> {
    const picture = await this.screenshot(`failed ${test.slice(0, 60).replace(/\W+/g, ' ')}`).catch(
      () => 'gone',
    );
    console.log([`The screen: ${picture}`, ...this.console.slice(-30)].join('\n'));
  }

  /** Lines that say something went wrong. */
  errors(): string[] {
    return this.console.filter((line) => /^\w+ error /.test(line));
  }

  private async until(what: string, answer: () => Promise<boolean>, within: number): Promise<void> {
    const end = Date.now() + within;
    while (!(await answer())) {
      if (Date.now() > end) throw new Error(`Waited ${within} ms in vain for ${what}`);
      await this.page.waitForTimeout(50);
    }
  }
}
