/** The search field of the tab bar: it grows out of the search icon and keeps its text while the bar is redrawn. */

import { translate } from '../../i18n/translate';
import { clamp } from '../../services/clamp';
import { SEARCH_ICON } from '../toolkit/glyphs';
import { html, raw } from '../toolkit/html';
import { morph } from '../toolkit/morph';

export interface SearchBoxHandlers {
  onQuery(text: string): void;
  /** From the field down into the results. */
  onLeave(): void;
  onClose(): void;
  /** Something else has taken the keyboard, as a question does that comes up in the middle of a word. */
  onBlur(): void;
}

export interface SearchBoxLook {
  fieldFocused: boolean;
  iconFocused: boolean;
  active: boolean;
}

export const SEARCH_BOX_MAX_WIDTH = 600;
const MIN_WIDTH = 160;
/** Between the field and the last tab. */
const GAP = 24;
/** Within the field, beside its text. */
const PADDING = 32;

export class SearchBox {
  private readonly field: HTMLInputElement;
  private readonly icon: HTMLButtonElement;

  constructor(slot: HTMLElement, handlers: SearchBoxHandlers) {
    morph(
      slot,
      html`<input type="text" class="tab-search-field" autocomplete="off" spellcheck="false"><button type="button"
        class="tab-icon" data-key="search" data-section="search" tabindex="-1">${raw(SEARCH_ICON)}</button>`,
    );
    this.field = slot.querySelector('input')!;
    this.icon = slot.querySelector('button')!;
    this.field.addEventListener('input', () => handlers.onQuery(this.field.value));
    this.field.addEventListener('blur', () => handlers.onBlur());
    this.field.addEventListener('keydown', (event) => {
      if (event.isComposing) return; // the key chooses among characters
      const act = { Enter: handlers.onLeave, ArrowDown: handlers.onLeave, Escape: handlers.onClose }[
        event.key
      ];
      if (!act) return;
      event.preventDefault();
      event.stopPropagation(); // the field loses the keyboard now, and the key must not act a second time
      act();
    });
    document.addEventListener('keydown', (event) => this.typeOn(event), true);
  }

  get text(): string {
    return this.field.value;
  }

  get hasKeyboard(): boolean {
    return document.activeElement === this.field;
  }

  update({ fieldFocused, iconFocused, active }: SearchBoxLook): void {
    const label = translate('common.search');
    this.field.setAttribute('aria-label', label);
    this.field.classList.toggle('focused', fieldFocused && !this.hasKeyboard);
    this.icon.setAttribute('aria-label', label);
    this.icon.classList.toggle('focused', iconFocused);
    this.icon.classList.toggle('active', active);
  }

  /**
   * @param hint what can be searched
   * @param leftLimit right edge of what stands before the field, in page pixels
   */
  open(text: string, hint: string, leftLimit: number): void {
    this.field.value = text;
    const room = Math.round(this.icon.getBoundingClientRect().left - leftLimit - GAP);
    const width = clamp(room, MIN_WIDTH, SEARCH_BOX_MAX_WIDTH);
    this.field.style.width = `${width}px`;
    // A field with the keyboard would cut a longer hint off in the middle of a word.
    const hasRoom = this.widthOf(hint) <= width - 2 * PADDING;
    this.field.placeholder = hasRoom ? hint : translate('common.search');
  }

  /** Gives the field the keyboard, behind what is written. */
  type(): void {
    this.field.focus();
    this.field.classList.remove('focused');
    this.field.setSelectionRange(this.text.length, this.text.length);
  }

  private widthOf(text: string): number {
    const context = document.createElement('canvas').getContext('2d')!;
    context.font = getComputedStyle(this.field).font;
    return context.measureText(text).width;
  }

  /** Who corrects a text that found nothing is back in the field with the first letter. */
  private typeOn(event: KeyboardEvent): void {
    const { key, ctrlKey, altKey, metaKey } = event;
    const isTyped = (key.length === 1 || key === 'Backspace') && !ctrlKey && !altKey && !metaKey;
    if (!isTyped || !this.field.classList.contains('focused')) return;
    event.stopPropagation(); // no other part of the application may take it for a command
    this.type();
  }

  stopTyping(): void {
    this.field.blur();
  }

  close(): void {
    this.field.value = '';
    this.field.style.width = '';
    this.field.blur();
  }
}
