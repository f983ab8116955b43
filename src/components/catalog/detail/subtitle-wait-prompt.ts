/** Asks what to do when Play is pressed while subtitles are still being read out of the film. */

import { translate } from '../../../i18n/translate';
import { closeBoxButton } from '../../toolkit/close-box';
import { html } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { OverlayElement } from '../../toolkit/overlay-element';
import type { Overlay } from '../catalog-host';

/**
 * What the prompt's owner does on each answer; the prompt itself only tracks focus and waiting,
 * then calls one of these.
 */
export interface SubtitleWaitAnswers {
  /** The prompt stays open, so that the viewer can still change their mind. */
  onWait(): void;
  onPlayNow(): void;
  onCancel(): void;
}

export class SubtitleWaitPrompt implements Overlay {
  private answers: SubtitleWaitAnswers | null = null;
  private waiting = false;
  /**
   * Index of the button: 0 plays now, 1 waits or, once waiting, cancels.
   */
  private focus: 0 | 1 = 0;
  private progress = '';
  private element: HTMLElement | null = null;
  /**
   * A target outside both buttons chooses nothing; as a focus target it falls back to the present
   * focus, which `focusButton` ignores.
   */
  private readonly overlay = new OverlayElement(
    'confirmation-prompt subtitle-wait-prompt',
    (target) => {
      const button = buttonAt(target);
      if (button !== null) this.choose(button);
    },
    (target) => this.focusButton(buttonAt(target) ?? this.focus),
  );

  get visible(): boolean {
    return this.overlay.visible;
  }

  get isWaiting(): boolean {
    return this.visible && this.waiting;
  }

  /**
   * Resets what an earlier showing left behind, as the same prompt can be shown again.
   */
  show(answers: SubtitleWaitAnswers, progressText: string): void {
    this.answers = answers;
    this.waiting = false;
    this.focus = 0;
    this.progress = progressText;
    this.element = this.overlay.show();
    this.render();
  }

  /**
   * Changes only the text of the line, without drawing the buttons anew. The text is also kept, so
   * that the next `render` doesn't bring back an older one.
   */
  setProgress(text: string): void {
    this.progress = text;
    const line = this.element?.querySelector('.confirmation-message');
    if (line) line.textContent = text;
  }

  /**
   * Calls no answer: closing from outside is not a cancel.
   */
  hide(): void {
    this.overlay.hide();
    this.answers = null;
    this.waiting = false;
  }

  /** True while it is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'left' || action === 'right') {
      this.focusButton(action === 'left' ? 0 : 1);
    } else if (action === 'select') this.choose(this.focus);
    else if (action === 'back') this.finish('onCancel');
    return true;
  }

  private focusButton(button: 0 | 1): void {
    if (button === this.focus) return;
    this.focus = button;
    this.render();
  }

  /**
   * Button 1 has two meanings: the first press starts waiting and leaves the prompt open, the next
   * one cancels. Button 0 plays in either state.
   */
  private choose(button: 0 | 1): void {
    if (button === 0) this.finish('onPlayNow');
    else if (this.waiting) this.finish('onCancel');
    else {
      this.waiting = true;
      // Button 1 has just turned into cancel; a second press of select would otherwise end the
      // wait at once.
      this.focus = 0;
      this.render();
      this.answers?.onWait();
    }
  }

  /** Hides first: the answer may show the next thing. */
  private finish(answer: 'onPlayNow' | 'onCancel'): void {
    // Taken out before `hide`, which sets the field to null.
    const { answers } = this;
    this.hide();
    answers?.[answer]();
  }

  private render(): void {
    const labels = [
      translate('catalog.subtitlesPlayNow'),
      translate(this.waiting ? 'common.cancel' : 'catalog.subtitlesWaitButton'),
    ];
    // The index written here is what `buttonAt` reads back, so the order of the labels must match
    // the numbers in `choose`.
    const buttons = labels.map(
      (label, index) => html`<button type="button" data-key="wait-${index}" data-wait-answer="${index}"
        class="confirmation-btn ${index === this.focus ? 'focused' : ''}">${label}</button>`,
    );
    this.overlay.draw(html`<div class="confirmation-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="confirmation-title">${translate(this.waiting ? 'catalog.subtitlesWaiting' : 'catalog.subtitlesWaitTitle')}</h2>
      <p class="confirmation-message">${this.progress}</p>
      <div class="confirmation-buttons">${buttons}</div>
    </div>`);
  }
}

/**
 * Climbs from whatever was hit, such as text inside a button. "0" is a non-empty string and so
 * counts as an answer.
 */
function buttonAt(target: Element): 0 | 1 | null {
  const answer = target.closest('[data-wait-answer]')?.getAttribute('data-wait-answer');
  return answer ? (answer === '0' ? 0 : 1) : null;
}
