/**
 * Overlay boxes and the pointer: an open box (an element with `data-box`) closes by its X button or by a click
 * beside it. The value of `data-box` names who closes it; without a name the click acts as Back.
 */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { createLogger } from '../../services/log/logger';
import { html, SafeMarkup } from './html';

const log = createLogger('CloseBox');

const closers = new Map<string, () => void>();

/** The X button of a box; nothing on a host without a pointer. */
export function closeBoxButton(): SafeMarkup {
  if (!platform.pointer) return new SafeMarkup('');
  const label = translate('common.close');
  return html`<button type="button" class="box-close" data-key="box-close" data-box-close tabindex="-1"
    aria-label="${label}" title="${label}"><svg viewBox="0 0 24 24" aria-hidden="true" fill="none"
    stroke="currentColor" stroke-width="2.4" stroke-linecap="round"><path d="M6 6l12 12M18 6L6 18"/></svg></button>`;
}

/** Marks an element as an open box, or no longer. */
export function markBox(element: Element | null | undefined, open: boolean): void {
  if (open) element?.setAttribute('data-box', '');
  else element?.removeAttribute('data-box');
}

/** Says how boxes whose `data-box` is this name are closed. */
export function registerBoxCloser(name: string, close: () => void): void {
  closers.set(name, close);
}

/** Starts the pointer handling of boxes, if the host has a pointer; the answer ends it. */
export function installBoxClosing(fallback: () => void): () => void {
  if (!platform.pointer) return () => {};
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const clicks = new BoxClicks(fallback);
  for (const name of ['pointerdown', 'mousedown'] as const) {
    window.addEventListener(name, (event) => clicks.press(event), options);
  }
  for (const name of ['pointerup', 'mouseup'] as const) {
    window.addEventListener(name, (event) => clicks.release(event), options);
  }
  window.addEventListener('click', (event) => clicks.click(event), options);
  return () => listening.abort();
}

/** One press, release and click at a time; a press beside a box reaches nobody else. */
class BoxClicks {
  private pressedAt: 'none' | 'inside' | 'outside' = 'none';

  constructor(private readonly fallback: () => void) {}

  press(event: MouseEvent): void {
    if (event.button !== 0) return;
    const isMouse = event.type === 'mousedown';
    if (isMouse && closeButtonAt(event.target)) event.preventDefault(); // the keyboard focus stays
    const boxes = openBoxes();
    if (boxes.length === 0) {
      this.pressedAt = 'none';
    } else if (isInside(boxes, event.target)) {
      this.pressedAt = 'inside';
    } else {
      this.pressedAt = 'outside';
      event.stopPropagation();
      if (isMouse) event.preventDefault();
    }
  }

  release(event: MouseEvent): void {
    if (event.button !== 0 || this.pressedAt !== 'outside') return;
    event.stopPropagation();
    if (event.type === 'mouseup') event.preventDefault();
  }

  click(event: MouseEvent): void {
    if (event.button !== 0) return;
    const { pressedAt } = this;
    this.pressedAt = 'none';
    const boxes = openBoxes();
    const button = closeButtonAt(event.target);
    if (button) {
      swallow(event);
      log.debug('Box closed', 'event=box.close', 'via=x');
      this.close(button.closest('[data-box]') ?? boxes[0]);
      return;
    }
    if (pressedAt === 'none' || boxes.length === 0 || isInside(boxes, event.target)) return;
    swallow(event);
    if (pressedAt !== 'outside') return;
    log.debug('Box closed', 'event=box.close', 'via=outside');
    this.close(boxes.at(-1));
  }

  private close(box: Element | undefined): void {
    const close = closers.get(box?.getAttribute('data-box') ?? '') ?? this.fallback;
    close();
  }
}

/** The boxes on the screen that hold no other open box; the last one is on top. */
function openBoxes(): Element[] {
  const shown = [...document.querySelectorAll('[data-box]')].filter(isRendered);
  return shown.filter((box) => !shown.some((other) => other !== box && box.contains(other)));
}

function isRendered(element: Element): boolean {
  return element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden';
}

function isInside(boxes: readonly Element[], target: EventTarget | null): boolean {
  return target instanceof Node && boxes.some((box) => box.contains(target));
}

function closeButtonAt(target: EventTarget | null): Element | null {
  const button = target instanceof Element ? target.closest('[data-box-close]') : null;
  return button && isRendered(button) ? button : null;
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
