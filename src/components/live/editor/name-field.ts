/** Where the viewer types a name: in place of the old one in the list, or in a box of its own. */

import { query } from '../../toolkit/elements';
import { textFieldMarkup } from '../../toolkit/form-controls';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { dialogMarkup, isBesideDialog, OverlayElement } from '../../toolkit/overlay-element';

export function nameFieldMarkup(key: string, value: string, placeholder = ''): SafeMarkup {
  return textFieldMarkup(html`data-key="${key}" data-name-field`, {
    value,
    placeholder,
    name: placeholder || value,
  });
}

export function nameFieldIn(root: ParentNode): HTMLInputElement | null {
  return query<HTMLInputElement>('[data-name-field]', root);
}

/** Gives the field the keyboard, once: a later drawing doesn't take up the text that is being typed. */
export function focusNameField(root: ParentNode): void {
  const field = nameFieldIn(root);
  if (!field || field === document.activeElement) return;
  field.focus({ preventScroll: true });
  field.select();
}

export interface NameFieldHandlers {
  onConfirm(): void;
  onCancel(): void;
}

/** Enter confirms, Escape is Back; every other key belongs to the field. */
export function bindNameField(root: HTMLElement, { onConfirm, onCancel }: NameFieldHandlers): void {
  root.addEventListener('keydown', (event) => {
    const { target: field, key, isComposing } = event;
    if (!(field instanceof HTMLInputElement) || !field.matches('[data-name-field]') || isComposing) return;
    if (key !== 'Enter' && key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (key === 'Enter') onConfirm();
    else onCancel();
  });
}

export interface NamePromptHandlers {
  /** False keeps the box open. */
  onName(name: string): boolean;
  onCancel(): void;
}

/** Asks for the name of something new. */
export class NamePrompt {
  private element: HTMLElement | null = null;
  private handlers: NamePromptHandlers | null = null;
  private readonly overlay = new OverlayElement('channel-version-picker', (target) => {
    if (isBesideDialog(target)) this.cancel();
    else if (this.element) nameFieldIn(this.element)?.focus(); // nothing else there takes the keys
  });

  show(title: string, placeholder: string, handlers: NamePromptHandlers): void {
    const element = this.overlay.show();
    if (!this.element) {
      bindNameField(element, { onConfirm: () => this.confirm(), onCancel: () => this.cancel() });
    }
    this.element = element;
    this.handlers = handlers;
    element.replaceChildren(); // the text typed last time
    const field = nameFieldMarkup('new-group', '', placeholder);
    this.overlay.draw(dialogMarkup(title, field, 'name-prompt-dialog'));
    nameFieldIn(element)?.classList.add('focused');
    focusNameField(element);
  }

  hide(): void {
    if (this.element) nameFieldIn(this.element)?.blur();
    this.overlay.hide();
  }

  /** True while the box is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.overlay.visible) return false;
    if (action === 'select') this.confirm();
    else if (action === 'back') this.cancel();
    return true;
  }

  private confirm(): void {
    const name = this.element && nameFieldIn(this.element)?.value;
    if (this.handlers?.onName(name ?? '')) this.hide();
  }

  private cancel(): void {
    this.hide();
    this.handlers?.onCancel();
  }
}
