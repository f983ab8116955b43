/** The sidebar's search field: when it has the keyboard, and the keys that leave it. */

import { fieldExit, onScreenKeyboard } from '../../toolkit/panel-field';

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
    onScreenKeyboard((visible) => this.setTyping(visible));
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
    const exit = fieldExit(event);
    if (exit === 'back') this.context.find()?.blur();
    else if (exit) this.context.onLeave();
  }
}
