/** What somebody in front of the screen would notice, asked in the page. */

import type { App } from '../e2e/app.ts';
import { PLACES } from './places.ts';

export interface Screen {
  view: string;
  /** Names of `PLACES` that show. */
  places: string[];
  /** A visible focus, or a picture on the whole screen, or nothing but a word to wait. */
  hasFocus: boolean;
  /** There is nothing to choose yet but the tabs. */
  isWaiting: boolean;
  /** A text that says to wait; empty without one. */
  loading: string;
  /** Changes with everything that a press can change. */
  content: string;
}

export function lookAt(app: App): Promise<Screen> {
  return app.page.evaluate((places) => {
    const isOnScreen = (element: Element | null): boolean => {
      if (!element?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false;
      const { left, right, top, width, height } = element.getBoundingClientRect();
      // A long programme may begin at the window's edge: what counts is the part that shows.
      const [from, to] = [Math.max(left, 0), Math.min(right, innerWidth)];
      const [x, y] = [(from + to) / 2, top + height / 2];
      const isInWindow = width > 0 && height > 0 && to - from >= Math.min(width / 2, 100);
      return isInWindow && y > 0 && y < innerHeight && !isCovered(element, x, y);
    };
    const isCovered = (element: Element, x: number, y: number): boolean => {
      const top = document.elementFromPoint(x, y);
      const own = element.closest('.view') ?? element; // within a view, lines may lie over its rows
      return top !== null && !own.contains(top) && !top.contains(element);
    };
    const shown = [...document.querySelectorAll('.view:not(.hidden)')];
    const view = shown.map(({ id }) => id).join('+');
    const active = document.activeElement === document.body ? null : document.activeElement;
    const focused = [...document.querySelectorAll('.focused'), active].filter(isOnScreen);
    const video = document.querySelector('video')!;
    // biome-ignore lint/performance/useDomNodeTextContent: without what is hidden
    const texts = document.body.innerText;
    const marks = [...document.querySelectorAll('.focused, .active, .selected')].map((element) => {
      const { left, top } = element.getBoundingClientRect();
      return `${element.className} ${Math.round(left)} ${Math.round(top)}`;
    });
    const isWaiting =
      [...document.querySelectorAll('.catalog-loading, #view-loading')].some(isOnScreen) ||
      [...document.querySelectorAll('.quiet-page')].some(
        (page) => isOnScreen(page) && page.textContent?.includes('Loading'),
      );
    return {
      view,
      places: Object.entries(places)
        .filter(([, selector]) =>
          [...document.querySelectorAll(selector)].some((one) => one.checkVisibility()),
        )
        .map(([name]) => name),
      hasFocus:
        focused.length > 0 ||
        view.includes('view-player') ||
        isWaiting ||
        [...document.querySelectorAll('iframe')].some(isOnScreen),
      isWaiting,
      loading:
        /^.*(?:Loading|Reconnecting|Connecting|Buffering|Getting your library).*$/m.exec(texts)?.[0] ?? '',
      content: [
        view,
        texts,
        marks.join(),
        (active as HTMLInputElement | null)?.value,
        video.currentTime,
      ].join('\n'),
    };
  }, PLACES);
}
