/** Asks how to play a programme from the archive that the viewer has left unfinished. */

import { translate } from '../../i18n/translate';
import { formatPlaybackTime } from '../../services/guide/guide-clock';
import { closeBoxButton } from '../toolkit/close-box';
import { html } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { OverlayElement } from '../toolkit/overlay-element';

export interface ResumeAnswers {
  onResume(): void;
  onStartOver(): void;
  onCancel(): void;
}

const BUTTONS = [
  { action: 'resume', label: 'common.resume', answer: 'onResume' },
  { action: 'start-over', label: 'prompt.startOver', answer: 'onStartOver' },
  { action: 'cancel', label: 'common.cancel', answer: 'onCancel' },
] as const;
const CANCEL = 2;

export class CatchupResumePrompt {
  private handlers: ResumeAnswers | null = null;
  private focusIdx = 0;
  private title = '';
  /** In seconds. */
  private position = 0;
  private el: HTMLElement | null = null;
  private readonly overlay = new OverlayElement('confirmation-prompt catchup-resume-prompt', (target) => {
    const button = buttonAt(target);
    if (button >= 0) this.answer(button);
  });

  get visible(): boolean {
    return this.overlay.visible;
  }

  /** A question that is still open is replaced and never answered. */
  show(title: string, position: number, answers: ResumeAnswers): void {
    this.handlers = answers;
    this.title = title;
    this.position = position;
    this.focusIdx = 0;
    const element = this.overlay.show();
    if (this.el !== element) {
      this.el = element;
      element.addEventListener('pointermove', ({ target }) => {
        const button = target instanceof Element ? buttonAt(target) : -1;
        if (button >= 0) this.focus(button);
      });
    }
    this.render();
  }

  /** Ends the question without an answer. */
  hide(): void {
    this.overlay.hide();
    this.handlers = null;
  }

  /** The open prompt takes every key. */
  handleAction(action: KeyAction): void {
    if (!this.visible) return;
    if (action === 'left') this.focus(this.focusIdx - 1);
    else if (action === 'right') this.focus(this.focusIdx + 1);
    else if (action === 'select') this.answer(this.focusIdx);
    else if (action === 'back') this.answer(CANCEL);
  }

  /** Hides first, so that the answer may ask the next question. */
  private answer(button: number): void {
    const { handlers } = this;
    this.hide();
    handlers?.[BUTTONS[button]!.answer]();
  }

  private focus(button: number): void {
    if (button === this.focusIdx || !BUTTONS[button]) return;
    this.focusIdx = button;
    this.render();
  }

  private render(): void {
    const { title, focusIdx } = this;
    const position = formatPlaybackTime(this.position);
    const buttons = BUTTONS.map(
      ({ action, label }, button) => html`<button type="button" data-key="${action}" data-action="${action}"
        class="confirmation-btn ${button === focusIdx ? 'focused' : ''}">${translate(label)}</button>`,
    );
    this.overlay.draw(html`<div class="confirmation-dialog catchup-resume-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="confirmation-title">${translate('prompt.resume', { title, position })}</h2>
      <div class="confirmation-buttons">${buttons}</div>
    </div>`);
  }
}

function buttonAt(target: Element): number {
  const action = target.closest('[data-action]')?.getAttribute('data-action');
  return BUTTONS.findIndex((button) => button.action === action);
}
