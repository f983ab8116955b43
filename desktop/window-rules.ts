/** What holds for the application's one window, whoever draws it: Electron, or a browser that is installed anyway. */

import { ENDPOINTS } from '../src/config/endpoints.ts';

export interface AppWindow {
  /** Brings the window to the front, also from the task bar. */
  raise(): void;
  close(): void;
  readonly closed: Promise<void>;
}

/** No window can open here. The message says why, in a sentence for the person who started the application. */
export class NoWindowError extends Error {
  override readonly name = 'NoWindowError';
}

/** The page's origin in Electron. */
export const ELECTRON_ORIGIN = 'app://orvu';
/**
 * The page's origin in a browser's window. The browser is told to find this name at the server's port, so the
 * origin, and with it everything the page has stored, stays the same whatever port is free. `.localhost` counts
 * as secure.
 */
export const BROWSER_ORIGIN = 'http://orvu.localhost';
/** The page stands in a frame of its own; this is the document around it. */
export const WINDOW_PATH = '/desktop/window.html';

export const PAGE_WIDTH = 1920;
export const PAGE_HEIGHT = 1080;

/** How large the fixed page is drawn in a window; null for a window without a size. */
export function fitScale(width: number, height: number): number | null {
  const scale = Math.min(width / PAGE_WIDTH, height / PAGE_HEIGHT);
  return scale > 0 && Number.isFinite(scale) ? scale : null;
}

export interface PressedKey {
  /** As keyboard events name it: `F11`, `f`. */
  key: string;
  control: boolean;
  meta: boolean;
  shift: boolean;
  alt: boolean;
}

/** What the window does with a key before the page sees it; null leaves the key to the page. */
export function hostKey(
  { key, control, meta, shift, alt }: PressedKey,
  { isMac, isPackaged }: { isMac: boolean; isPackaged: boolean },
): 'full-screen' | 'developer-tools' | null {
  if (key === 'F11') return 'full-screen';
  if (key === 'F12') return isPackaged ? null : 'developer-tools';
  const controlF = control && key.toLowerCase() === 'f' && !meta && !shift && !alt;
  return controlF && !isMac ? 'full-screen' : null;
}

/**
 * True for the keys with which a browser would search, print, zoom, go back or open windows of its own. What edits
 * a text field and what closes the window stays.
 */
export function isBrowserKey(
  { key, control, meta, shift, alt }: PressedKey,
  { isMac, inTextField }: { isMac: boolean; inTextField: boolean },
): boolean {
  if (/^(F\d+|Browser\w+|Launch\w+)$/.test(key)) return !(alt && key === 'F4');
  if (!control && !meta && !alt) return shift && key === 'Escape';
  const command = isMac ? meta && !control : control && !meta;
  // Pasting opens the field that is only marked as yet.
  if (command && !alt && (isMac ? /^[hmqvw]$/i : /^[vw]$/i).test(key)) return false;
  if (!inTextField) return true;
  // Characters and moves that need Option; characters that need AltGr, which some systems tell as Control and Alt.
  if (isMac ? !meta : control && alt && key.length === 1) return false;
  const edits = shift
    ? /^([vz]|Arrow\w+|Home|End)$/i
    : /^([acvxyz]|Arrow\w+|Home|End|Backspace|Delete|Insert)$/i;
  return !(command && !alt && edits.test(key));
}

/** The window and its page never leave their origin; what the page embeds is a trailer. */
export function mayNavigate(url: string, origin: string, isEmbedded = false): boolean {
  return url.startsWith(`${origin}/`) || (isEmbedded && url.startsWith(`${ENDPOINTS.trailerUrl}/`));
}

/** The address to open in the system's browser; null for everything that is no web page. */
export function externalLink(url: string): string | null {
  try {
    const { protocol, href } = new URL(url);
    return protocol === 'http:' || protocol === 'https:' ? href : null;
  } catch {
    return null;
  }
}

const MARK = 'x-orvu-user-agent';

/**
 * A playlist may ask for a user agent of its own, which no page can set. The page names it in a header of ours;
 * here it becomes the real one, and the provider never sees the mark. Null when the request bears no mark.
 */
export function withOwnUserAgent(headers: Readonly<Record<string, string>>): Record<string, string> | null {
  const entries = Object.entries(headers);
  const wanted = entries.find(([name]) => name.toLowerCase() === MARK)?.[1];
  if (wanted === undefined) return null;
  const kept = entries.filter(([name]) => ![MARK, 'user-agent'].includes(name.toLowerCase()));
  return Object.fromEntries([...kept, ['User-Agent', wanted]]);
}

/** A media element can't bring an account along: it is lent the one that the page last used with the same server. */
export class MediaAccounts {
  private readonly byServer = new Map<string, string>();

  /** Sees every request of the page. Null when the request stays as it is. */
  lend(
    url: string,
    isMedia: boolean,
    headers: Readonly<Record<string, string>>,
  ): Record<string, string> | null {
    const { origin } = new URL(url);
    const own = Object.entries(headers).find(([name]) => name.toLowerCase() === 'authorization')?.[1];
    if (own !== undefined) this.byServer.set(origin, own);
    const account = this.byServer.get(origin);
    return isMedia && own === undefined && account !== undefined
      ? { ...headers, Authorization: account }
      : null;
  }
}
