/**
 * Runs in the window around the page. The page always measures 1920x1080; here it is drawn as large as the
 * window allows, in the middle, with black bands where the window has another shape.
 */

import {
  BROWSER_ORIGIN,
  ELECTRON_ORIGIN,
  fitScale,
  hostKey,
  isBrowserKey,
  PAGE_HEIGHT,
  PAGE_WIDTH,
} from './window-rules.ts';

/** What the page asks of the desktop. Absent where the window sees keys and links itself. */
export type HostRequest = { open: string } | { toggle: 'full-screen' };

declare global {
  interface Window {
    askOrvuHost?: (request: string) => void;
    /** Tells the page in the frame that it runs in the desktop window. */
    orvuHost?: unknown;
  }
}

const frame = document.querySelector('iframe') as HTMLIFrameElement;

function ask(request: HostRequest): void {
  window.askOrvuHost?.(JSON.stringify(request));
}

function fitPage(): void {
  const { innerWidth, innerHeight, devicePixelRatio } = window;
  const scale = fitScale(innerWidth, innerHeight);
  if (scale === null) return;
  // On whole pixels of the screen: else what lies over the page would leave a bright line at its edge.
  const toPixel = (place: number) => `${Math.round(place * devicePixelRatio) / devicePixelRatio}px`;
  frame.style.left = toPixel((innerWidth - PAGE_WIDTH * scale) / 2);
  frame.style.top = toPixel((innerHeight - PAGE_HEIGHT * scale) / 2);
  frame.style.scale = String(scale);
}

function focusPage(): void {
  frame.contentWindow?.focus();
}

/** Leaving closes this window, not the frame. */
function adopt(page: Window): void {
  page.close = () => window.close();
  if (!window.askOrvuHost) return;
  guardKeys(page);
  guardLinks(page);
}

/** An ordinary browser would search, print or open windows of its own; a television doesn't. */
function guardKeys(page: Window): void {
  const isMac = navigator.platform.startsWith('Mac');
  const onKey = (event: KeyboardEvent) => {
    const { key, ctrlKey: control, metaKey: meta, shiftKey: shift, altKey: alt } = event;
    const pressed = { key, control, meta, shift, alt };
    const use = hostKey(pressed, { isMac, isPackaged: false });
    if (use === null) {
      const inTextField = (event.target as Element).matches?.('input, textarea') ?? false;
      if (isBrowserKey(pressed, { isMac, inTextField })) event.preventDefault();
      return;
    }
    event.stopImmediatePropagation();
    // The browser has its own use for F12; only full screen is asked for.
    if (use === 'developer-tools') return;
    event.preventDefault();
    if (event.type === 'keydown' && !event.repeat) ask({ toggle: use });
  };
  const onWheel = (event: WheelEvent) => {
    if (event.ctrlKey) event.preventDefault(); // would zoom
  };
  page.addEventListener('keydown', onKey, true);
  page.addEventListener('wheel', onWheel, { capture: true, passive: false });
}

/** Links and new windows go to the system's browser. */
function guardLinks(page: Window): void {
  page.addEventListener('contextmenu', (event) => event.preventDefault());
  page.addEventListener(
    'click',
    (event) => {
      const link = (event.target as Element | null)?.closest?.('a[target]');
      if (!link) return;
      event.preventDefault();
      ask({ open: (link as HTMLAnchorElement).href });
    },
    true,
  );
  page.open = (url) => {
    ask({ open: new URL(String(url ?? ''), page.location.href).href });
    return null;
  };
}

window.addEventListener('resize', fitPage);
window.addEventListener('focus', focusPage);
window.addEventListener('pointerdown', (event) => {
  event.preventDefault(); // a click on a black band must not take the keys away from the page
  focusPage();
});
frame.addEventListener('load', () => {
  if (frame.contentWindow) adopt(frame.contentWindow);
  focusPage();
});
if (window.askOrvuHost) guardKeys(window); // until the page has the keys
fitPage();
// Where no window could open, an ordinary browser shows the same frame.
window.orvuHost = [BROWSER_ORIGIN, ELECTRON_ORIGIN].includes(window.origin);
frame.src = '../index.html';
