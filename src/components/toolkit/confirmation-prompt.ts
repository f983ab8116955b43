/** A question with two or three answers; it opens on the harmless one, which mostly is to cancel. */

import { closeBoxButton } from './close-box';
import { html } from './html';
import type { KeyAction } from './key-action';
import { OverlayElement } from './overlay-element';

export interface ConfirmationOptions {
  title: string;
  message: string;
  confirmLabel: string;
  cancelLabel: string;
  /**
   * Without it the prompt starts on 'cancel'. 'other' fits only together with `other`, as its
   * button isn't drawn otherwise.
   */
  startsOn?: Answer;
  onConfirm: () => void;
  /** Another way to say yes, between the two. */
  other?: { label: string; onChoose: () => void };
  /**
   * Also runs for Back; closing with `hide()` alone runs none of the callbacks.
   */
  onCancel: () => void;
}

/**
 * The same words stand in `data-confirm-action` of the buttons, which is how an element leads back
 * to its answer.
 */
type Answer = 'confirm' | 'other' | 'cancel';

export class ConfirmationPrompt {
  private options: ConfirmationOptions | null = null;
  private focused: Answer = 'cancel';
  private readonly overlay: OverlayElement;

  constructor(extraClass = '') {
    // Turns an answer's handler into one for elements: a target outside the answer buttons, such
    // as the title, does nothing.
    const onAnswer = (act: (answer: Answer) => void) => (target: Element) => {
      const answer = answerAt(target);
      if (answer) act(answer);
    };
    this.overlay = new OverlayElement(
      `confirmation-prompt ${extraClass}`.trim(),
      onAnswer((answer) => this.answer(answer)),
      onAnswer((answer) => this.focus(answer)),
    );
  }

  get visible(): boolean {
    return this.overlay.visible;
  }

  /**
   * Options and focus are set before `render`, which reads both. Showing again while open swaps
   * the question and calls nothing of the former one.
   */
  show(options: ConfirmationOptions): void {
    this.options = options;
    this.focused = options.startsOn ?? 'cancel';
    this.overlay.show();
    this.render();
  }

  hide(): void {
    this.overlay.hide();
    this.options = null;
  }

  /** True while the prompt is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'left') this.moveFocus(-1);
    else if (action === 'right') this.moveFocus(1);
    else if (action === 'select') this.answer(this.focused);
    else if (action === 'back') this.cancel();
    return true;
  }

  confirm(): void {
    this.answer('confirm');
  }

  cancel(): void {
    this.answer('cancel');
  }

  /** Hides first, so that the callback may ask the next question. */
  private answer(answer: Answer): void {
    // Taken before `hide()` sets the field to null; read afterwards, no callback would run.
    const { options } = this;
    this.hide();
    if (answer === 'confirm') options?.onConfirm();
    else if (answer === 'other') options?.other?.onChoose();
    else options?.onCancel();
  }

  private get answers(): readonly Answer[] {
    return this.options?.other ? ['confirm', 'other', 'cancel'] : ['confirm', 'cancel'];
  }

  private moveFocus(by: -1 | 1): void {
    const { answers, focused } = this;
    // Stops at both ends: right from 'cancel', the last, finds no entry and stays there. With
    // three answers, left from 'cancel' goes from index 2 to 1, 'other'.
    this.focus(answers[answers.indexOf(focused) + by] ?? focused);
  }

  private focus(answer: Answer): void {
    if (answer === this.focused) return;
    this.focused = answer;
    this.render();
  }

  private render(): void {
    if (!this.options) return;
    const { title, message, confirmLabel, other, cancelLabel } = this.options;
    // `other` may be undefined here, but `answers` then leaves that button out.
    const labels = { confirm: confirmLabel, other: other?.label, cancel: cancelLabel };
    const buttons = this.answers.map((answer) => {
      const states = [answer === 'confirm' ? 'danger' : '', answer === this.focused ? 'focused' : ''];
      return html`<button type="button" class="confirmation-btn ${states.join(' ')}" data-key="${answer}"
        data-confirm-action="${answer}">${labels[answer]}</button>`;
    });
    this.overlay.draw(html`<div class="confirmation-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="confirmation-title">${title}</h2>
      <p class="confirmation-message">${message}</p>
      <div class="confirmation-buttons">${buttons}</div>
    </div>`);
  }
}

/**
 * Looks upwards from the target, so that an element within a button counts as the button. The cast
 * relies on `render` writing nothing but answers into the attribute.
 */
function answerAt(target: Element): Answer | null {
  const action = target.closest('[data-confirm-action]')?.getAttribute('data-confirm-action');
  return (action ?? null) as Answer | null;
}
