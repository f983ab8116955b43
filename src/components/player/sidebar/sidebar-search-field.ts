/** The sidebar's search field: when it has the keyboard, and the keys that leave it. */

import { platform } from '../../../platform/platform';

export interface SearchFieldContext {
  find(): HTMLInputElement | null;
  isOpen(): boolean;
  onText(text: string): void;
  onTyping(on: boolean): void;
  /** To the results. */
  onLeave(): void;
}

export class SidebarSearchField {
  isTyping = false;

  constructor(private readonly context: SearchFieldContext) {
    // Sent by hosts with a keyboard on the screen.
    document.addEventListener('keyboardStateChange', (event) => {
      const { visibility } = (event as CustomEvent<{ visibility?: unknown } | null>).detail ?? {};
      if (typeof visibility === 'boolean') this.setTyping(visibility);
    });
  }

  /** Listens to the panel that the field is drawn in. */
  listen(panel: HTMLElement): void {
    panel.addEventListener('input', ({ target }) => this.context.onText((target as HTMLInputElement).value));
    panel.addEventListener('focusin', ({ target }) => this.setTyping(target instanceof HTMLInputElement));
    panel.addEventListener('focusout', () => this.setTyping(false));
    panel.addEventListener('keydown', (event) => this.handleKey(event));
  }

  focus(): void {
    const field = this.context.find();
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  }

  /** Gives the keyboard back without a word: whoever calls this knows what comes next. */
  blur(): void {
    this.isTyping = false;
    this.context.find()?.blur();
  }

  write(text: string): void {
    const field = this.context.find();
    if (field && field.value !== text) field.value = text;
  }

  private setTyping(on: boolean): void {
    if (on === this.isTyping || !this.context.isOpen()) return;
    this.isTyping = on;
    this.context.onTyping(on);
  }

  private handleKey(event: KeyboardEvent): void {
    const { ENTER, DOWN, ESC, BACK } = platform.keys;
    const code = event.keyCode;
    if (!(event.target instanceof HTMLInputElement) || ![ENTER, DOWN, ESC, BACK].includes(code)) return;
    event.preventDefault();
    event.stopPropagation(); // or the next key consumer would act on it as well
    if (code === ENTER || code === DOWN) this.context.onLeave();
    else this.context.find()?.blur();
  }
}
