/** Asks for a four-digit PIN with a keypad. */

import { translate } from '../../i18n/translate';
import { platform } from '../../platform/platform';
import { closeBoxButton } from './close-box';
import { BACKSPACE_ICON } from './glyphs';
import { html, raw, type SafeMarkup } from './html';
import { OverlayElement } from './overlay-element';

export const PIN_LENGTH = 4;
/**
 * In reading order, three to a row, so that adding 3 to an index leads to the key below: "5" at
 * index 4 is above "8" at index 7.
 */
export const PIN_KEYPAD = ['1', '2', '3', '4', '5', '6', '7', '8', '9', 'delete', '0', 'cancel'] as const;
export const PIN_KEYPAD_COLUMNS = 3;

export interface PinRequest {
  title: string;
  message?: string;
  /** Shown after a refused PIN instead of "Wrong PIN". */
  refusedMessage?: string;
  /**
   * Must answer at once with a boolean. Without it, any four digits are passed to `onDone`.
   */
  check?: (pin: string) => boolean;
  onDone: (pin: string) => void;
  onCancel?: () => void;
}

type KeypadKey = (typeof PIN_KEYPAD)[number];

/**
 * The prompt is open exactly while `request` is set. Keys come through a listener on the window,
 * clicks and pointer moves through the overlay, and both work on the same digits and focus, which
 * `render` then draws.
 */
export class PinPrompt {
  private request: PinRequest | null = null;
  private digits = '';
  private focusIdx = 0;
  private refused = false;
  private readonly overlay = new OverlayElement(
    'confirmation-prompt pin-prompt',
    (target) => {
      const index = keyAt(target);
      if (index === null) return;
      // Set without drawing, because `press` redraws the keypad or closes the prompt.
      this.focusIdx = index;
      this.press(PIN_KEYPAD[index]!);
    },
    (target) => this.focus(keyAt(target) ?? this.focusIdx),
  );

  get visible(): boolean {
    return this.request !== null;
  }

  /**
   * Begins with no digits and the focus on "1". A call while the prompt is open replaces the
   * request without calling the old `onCancel`; the listener isn't added twice, as it is the same
   * function.
   */
  show(request: PinRequest): void {
    this.request = request;
    this.digits = '';
    this.focusIdx = 0;
    this.refused = false;
    // The overlay has to create its element before `render`, since drawing does nothing without
    // one.
    this.overlay.show();
    // Ahead of everything else: typed digits must reach neither another handler nor the log.
    window.addEventListener('keydown', this.onKeyDown, { capture: true });
    this.render();
  }

  /**
   * Closes without answering: neither `onDone` nor `onCancel` is called from here.
   */
  hide(): void {
    window.removeEventListener('keydown', this.onKeyDown, { capture: true });
    this.overlay.hide();
    this.request = null;
  }

  /** What the keypad's cancel does; owners call it when "back" reaches them. */
  cancel(): void {
    // Held in a local because `hide` clears the field before `onCancel` is called.
    const { request } = this;
    if (!request) return;
    this.hide();
    request.onCancel?.();
  }

  /**
   * An arrow function in a field, so that adding and removing the listener use the same bound
   * function. Keys without a meaning here are swallowed as well.
   */
  private readonly onKeyDown = (event: KeyboardEvent): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
    const { keys } = platform;
    const code = event.keyCode;
    const isArrow = [keys.UP, keys.DOWN, keys.LEFT, keys.RIGHT].includes(code);
    // A held arrow keeps moving, but a held digit counts once; otherwise one long press on 1 could
    // enter 1111.
    if (event.repeat && !isArrow) return;
    const digit = digitOf(code);
    if (digit !== null) this.type(digit);
    else if (code === keys.UP) this.moveFocus(-PIN_KEYPAD_COLUMNS);
    else if (code === keys.DOWN) this.moveFocus(PIN_KEYPAD_COLUMNS);
    else if (code === keys.LEFT) this.moveFocus(-1);
    else if (code === keys.RIGHT) this.moveFocus(1);
    else if (code === keys.ENTER) this.press(PIN_KEYPAD[this.focusIdx]!);
    else if (code === keys.BACKSPACE) this.press('delete');
    else if (code === keys.BACK || code === keys.ESC) this.cancel();
  };

  private moveFocus(delta: number): void {
    const next = this.focusIdx + delta;
    // The focus stops at the top and bottom instead of wrapping round.
    if (next < 0 || next >= PIN_KEYPAD.length) return;
    const isSideways = Math.abs(delta) === 1;
    // Right from "3" at index 2 would give index 3, which is "4" in the next row, so the focus
    // stays.
    if (isSideways && rowOf(next) !== rowOf(this.focusIdx)) return;
    this.focus(next);
  }

  private focus(index: number): void {
    // The pointer reports many moves over one key, and none of them needs a redraw.
    if (index === this.focusIdx) return;
    this.focusIdx = index;
    this.render();
  }

  private press(key: KeypadKey): void {
    if (key === 'cancel') {
      this.cancel();
    } else if (key === 'delete') {
      this.digits = this.digits.slice(0, -1);
      this.render();
    } else {
      this.type(key);
    }
  }

  /**
   * Adds one digit. The fourth settles the entry: it closes the prompt and answers, or empties the
   * digits and leaves the prompt open for another try.
   */
  private type(digit: string): void {
    const { request } = this;
    if (!request || this.digits.length >= PIN_LENGTH) return;
    this.digits += digit;
    // The first digit of a new attempt takes the refusal off the screen.
    this.refused = false;
    if (this.digits.length === PIN_LENGTH) {
      const pin = this.digits;
      if (!request.check || request.check(pin)) {
        this.hide(); // before answering: the answer may be the next question
        request.onDone(pin);
        return;
      }
      this.digits = '';
      this.refused = true;
    }
    this.render();
  }

  private render(): void {
    const { request } = this;
    if (!request) return;
    const message = this.refused
      ? (request.refusedMessage ?? translate('parental.wrongPin'))
      : (request.message ?? '');
    const dots = Array.from(
      { length: PIN_LENGTH },
      (_, i) => html`<span class="pin-dot ${i < this.digits.length ? 'is-filled' : ''}"></span>`,
    );
    this.overlay.draw(html`<div class="confirmation-dialog pin-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="confirmation-title">${request.title}</h2>
      <p class="pin-message ${this.refused ? 'is-refused' : ''}">${message}</p>
      <div class="pin-dots" role="group" aria-label="${translate('parental.pin')}">${dots}</div>
      <div class="pin-keypad">${PIN_KEYPAD.map((key, index) => this.renderKey(key, index))}</div>
    </div>`);
  }

  private renderKey(key: KeypadKey, index: number): SafeMarkup {
    const label =
      key === 'delete' ? raw(BACKSPACE_ICON) : key === 'cancel' ? translate('common.cancel') : key;
    // `data-key` lets the button survive a redraw, and `data-pin-key` is what `keyAt` reads back
    // from a click.
    return html`<button type="button" class="confirmation-btn pin-key ${
      index === this.focusIdx ? 'focused' : ''
    }" data-key="pin:${key}" data-pin-key="${key}" ${
      key === 'delete' ? html`aria-label="${translate('parental.delete')}"` : ''
    }>${label}</button>`;
  }
}

function keyAt(target: Element): number | null {
  const name = target.closest('[data-pin-key]')?.getAttribute('data-pin-key');
  // A target outside the keys has no name, which gives -1 here and null for the caller.
  const index = PIN_KEYPAD.indexOf(name as KeypadKey);
  return index < 0 ? null : index;
}

/**
 * Rows count from 0, so "delete" at index 9 is in row 3.
 */
function rowOf(index: number): number {
  return Math.floor(index / PIN_KEYPAD_COLUMNS);
}

/** The digit of a key in the top row or on the keypad. */
function digitOf(code: number): string | null {
  if (code >= 48 && code <= 57) return String(code - 48);
  // Code 101, for example, gives 101 - 96, the digit "5".
  if (code >= 96 && code <= 105) return String(code - 96);
  return null;
}
