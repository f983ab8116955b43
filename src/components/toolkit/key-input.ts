/** The one place where keys, pointer and wheel become key actions. */

import { CONFIG } from '../../config/config';
import { platform } from '../../platform/platform';
import type { PlatformProfile } from '../../platform/profiles';
import { createLogger } from '../../services/log/logger';
import { focusableAt } from './elements';
import {
  type KeyAction,
  type KeyHandler,
  keyActions,
  REPEATING_ACTIONS,
  textFieldPassKeys,
} from './key-action';
import { wheelDeltaPixels } from './wheel-notches';

export type { KeyAction, KeyDetail, KeyHandler } from './key-action';

/** Detail of "nav:wheel": the values of the wheel event, as the host gives them. */
export interface WheelTurn {
  deltaX: number;
  deltaY: number;
  deltaMode: number;
}

declare global {
  interface HTMLElementEventMap {
    /** The pointer is on this focusable element now. Bubbles. */
    'nav:hover': CustomEvent<null>;
    /** The pointer has left this focusable element. Bubbles. */
    'nav:unhover': CustomEvent<null>;
    /** The wheel turned over this element; a listener that cancels the event has taken the turn. Bubbles. */
    'nav:wheel': CustomEvent<WheelTurn>;
  }
}

const log = createLogger('Key');

/** After this long without wheel input, the next turn only wakes the wheel. */
const WHEEL_IDLE_MS = 5000;

export class KeyInput {
  private handler: KeyHandler | null = null;
  private channelCount: (() => number) | null = null;
  private hovered: Element | null = null;
  /** Since the pointer last moved: lists scroll beneath it because the viewer wants it so. */
  private isWheelInUse = false;
  private wheelArmed = true;
  private wheelTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly actions: ReadonlyMap<number, KeyAction>;
  private readonly textFieldPassKeys: ReadonlySet<number>;
  private readonly digits = new DigitEntry(
    () => this.handler,
    () => this.channelCount?.() ?? 0,
  );

  constructor(private readonly host: PlatformProfile = platform) {
    this.actions = keyActions(host);
    this.textFieldPassKeys = textFieldPassKeys(host);
  }

  /** Starts listening. The application listens for as long as the page lives; the answer ends it. */
  init(): () => void {
    const listening = new AbortController();
    const { signal } = listening;
    const root = document.documentElement;
    document.addEventListener('keydown', (event) => this.noteKey(event), { signal, capture: true });
    document.addEventListener('keydown', (event) => this.dispatchKey(event), { signal });
    document.addEventListener('pointerover', (event) => this.onPointerOver(event), { signal });
    document.addEventListener('mousemove', (event) => this.onMouseMove(event), { signal });
    root.addEventListener('pointerleave', () => this.hover(null), { signal });
    document.addEventListener('click', (event) => this.onClick(event), { signal });
    document.addEventListener('wheel', () => this.noteWheel(), { signal, capture: true, passive: true });
    document.addEventListener('wheel', (event) => this.onWheel(event), { signal, passive: false });
    return () => listening.abort();
  }

  /** Sets the one consumer of all actions. */
  setHandler(handler: KeyHandler): void {
    this.handler = handler;
  }

  /** Sets where the number of channels comes from: it limits how many digits a channel number has. */
  setChannelCount(source: () => number): void {
    this.channelCount = source;
  }

  private report(action: KeyAction): void {
    this.handler?.(action);
  }

  private actionOf(code: number): KeyAction | null {
    if (code !== this.host.keys.PLAY_PAUSE) return this.actions.get(code) ?? null;
    const video = document.querySelector('video');
    return video && !video.paused ? 'pause' : 'play';
  }

  private isDigit(code: number): boolean {
    return code >= this.host.keys.NUM_0 && code <= this.host.keys.NUM_9;
  }

  /** Runs before any element sees the key. What is typed into a text field must not reach the log. */
  private noteKey(event: KeyboardEvent): void {
    if (isShortcut(event)) return;
    const code = event.keyCode;
    const inTextField = isTextField(event.target);
    const isTyped = inTextField && !this.actions.has(code) && !this.textFieldPassKeys.has(code);
    const action = isTyped ? null : this.actionOf(code);
    log.debug(
      'Key down',
      'event=key.down',
      `code=${isTyped ? 'hidden' : code}`,
      `action=${this.isDigit(code) ? 'number' : (action ?? 'unmapped')}`,
      `target=${inTextField ? 'text_input' : 'app'}`,
    );
    if (action === null) return;
    const { classList } = document.documentElement;
    classList.add('keys-active');
    classList.toggle('key-held', event.repeat);
    this.isWheelInUse = false;
  }

  private dispatchKey(event: KeyboardEvent): void {
    const code = event.keyCode;
    if (event.key === 'Tab') event.preventDefault(); // the browser's own focus isn't the one on the screen
    if (isShortcut(event)) return;
    if (isTextField(event.target) && !this.textFieldPassKeys.has(code)) {
      log.debug('Key ignored', 'event=key.ignored', 'reason=text_input');
      return;
    }
    if (this.isDigit(code)) {
      event.preventDefault();
      if (!event.repeat) this.digits.add(String(code - this.host.keys.NUM_0));
      return;
    }
    const action = this.actionOf(code);
    if (action !== null) event.preventDefault();
    if (event.repeat && (action === null || !REPEATING_ACTIONS.has(action))) return;
    this.digits.cancel();
    if (action !== null) this.report(action);
  }

  private onMouseMove(event: MouseEvent): void {
    const { classList } = document.documentElement;
    const wereKeysActive = classList.contains('keys-active');
    classList.remove('keys-active');
    this.isWheelInUse = false;
    const element = focusableAt(event.target);
    if (element !== this.hovered) this.hover(element);
    else if (element && wereKeysActive) sendTo(element, 'nav:hover'); // the keys have moved the focus away
  }

  /** What comes to lie under a resting pointer, after a key or a click, must not take the focus. */
  private onPointerOver(event: PointerEvent): void {
    if (this.isWheelInUse) this.hover(focusableAt(event.target));
  }

  private hover(element: Element | null): void {
    if (element === this.hovered) return;
    const left = this.hovered;
    this.hovered = element;
    if (left) sendTo(left, 'nav:unhover');
    if (element) sendTo(element, 'nav:hover');
  }

  private onClick(event: MouseEvent): void {
    const target = event.target as Element;
    this.isWheelInUse = false;
    if (!target.isConnected || target.closest('[data-self-activate]')) return;
    const focusable = focusableAt(target);
    if (!focusable || !this.handler) return;
    sendTo(focusable, 'nav:hover');
    setTimeout(() => this.report('select')); // one turn later, when the focus has moved there
  }

  /** Some panels keep their wheel turns to themselves. */
  private noteWheel(): void {
    this.isWheelInUse = true;
  }

  private onWheel(event: WheelEvent): void {
    const target = event.target as Element;
    const { deltaX, deltaY, deltaMode } = event;
    const turn = new CustomEvent<WheelTurn>('nav:wheel', {
      bubbles: true,
      cancelable: true,
      detail: { deltaX, deltaY, deltaMode },
    });
    if (!target.dispatchEvent(turn)) {
      event.preventDefault();
      return;
    }
    if (scrollAreaAt(target, 'y')) return;
    const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
    const row = this.host.pointer ? scrollAreaAt(target, 'x') : null;
    if (row && isSideways) return;
    event.preventDefault();
    if (!this.host.pointer) this.switchChannel(deltaY);
    else row?.scrollBy({ left: wheelDeltaPixels(deltaY, deltaMode, row.clientWidth) }); // most mice turn one way only
  }

  private switchChannel(deltaY: number): void {
    clearTimeout(this.wheelTimer);
    this.wheelTimer = setTimeout(() => {
      this.wheelArmed = false;
    }, WHEEL_IDLE_MS);
    if (!this.wheelArmed) this.wheelArmed = true;
    else if (deltaY < 0) this.report('channel_up');
    else if (deltaY > 0) this.report('channel_down');
  }
}

/** The pointer rests then: what it enters and leaves has moved by itself, or was covered by a question. */
export function areKeysInUse(): boolean {
  return document.documentElement.classList.contains('keys-active');
}

/** The key that is being answered has been down for a while: what it has just opened must not close again by it. */
export function isKeyHeld(): boolean {
  return document.documentElement.classList.contains('key-held');
}

/** Keys pressed together with these are the browser's or the system's: Alt+Left isn't "left". */
function isShortcut({ ctrlKey, altKey, metaKey }: KeyboardEvent): boolean {
  return ctrlKey || altKey || metaKey;
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

function sendTo(element: Element, name: 'nav:hover' | 'nav:unhover'): void {
  element.dispatchEvent(new CustomEvent(name, { bubbles: true }));
}

/** The nearest element from the target upwards that the wheel can scroll in this direction. */
function scrollAreaAt(target: Element, axis: 'x' | 'y'): Element | null {
  for (let element: Element | null = target; element && element !== document.body; ) {
    const isLonger =
      axis === 'y' ? element.scrollHeight > element.clientHeight : element.scrollWidth > element.clientWidth;
    if (isLonger) {
      const { overflowX, overflowY } = getComputedStyle(element);
      if (['auto', 'scroll'].includes(axis === 'y' ? overflowY : overflowX)) return element;
    }
    element = element.parentElement;
  }
  return null;
}

/** Collects typed digits into a channel number, which is committed after a short wait. */
class DigitEntry {
  private typed = '';
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    /** Asked at every report, as the consumer may change. */
    private readonly handler: () => KeyHandler | null,
    private readonly channelCount: () => number,
  ) {}

  /** Adds a digit, unless there are already as many as the highest channel number has. */
  add(digit: string): void {
    if (this.typed.length >= this.maxDigits()) {
      log.debug('Number entry at cap', 'event=key.number.capped', `digits=${this.typed.length}`);
      return;
    }
    this.typed += digit;
    clearTimeout(this.timer);
    this.handler()?.('number_input', { number: Number(this.typed), digits: this.typed });
    this.timer = setTimeout(() => this.commit(), CONFIG.PLAYER.CHANNEL_NUMBER_TIMEOUT);
  }

  /** Drops what was typed. */
  cancel(): void {
    if (this.typed === '') return;
    clearTimeout(this.timer);
    log.debug('Number entry cancelled', 'event=key.number.cancelled', `digits=${this.typed.length}`);
    this.typed = '';
    this.handler()?.('number_cancel');
  }

  private commit(): void {
    const number = Number(this.typed);
    this.typed = '';
    const handler = this.handler();
    log.debug('Number entry', 'event=key.number', `number=${number}`, `handler=${handler ? 'set' : 'none'}`);
    handler?.('number', { number });
  }

  private maxDigits(): number {
    const count = this.channelCount();
    return count > 0 ? String(count).length : CONFIG.PLAYER.CHANNEL_NUMBER_MAX_DIGITS;
  }
}
