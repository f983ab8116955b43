/** A dialog with rows to choose from: arrows and pointer move the focus, OK and a click choose. */

import type { SafeMarkup } from './html';
import type { KeyAction } from './key-action';
import { isBesideDialog, OverlayElement } from './overlay-element';

/** A row that can have the focus; headings between them can't. */
const ROW = '.channel-version-option';

export interface ChoiceDialogHandlers {
  /** @param row its position among the rows that can have the focus */
  onChoose(row: number): void;
  onBack(): void;
  /** A click beside the dialog, where that means something else than Back. */
  onBeside?(): void;
}

export class ChoiceDialog {
  private focused = 0;
  private element: HTMLElement | null = null;
  private readonly overlay: OverlayElement;

  constructor(
    className: string,
    private readonly handlers: ChoiceDialogHandlers,
  ) {
    this.overlay = new OverlayElement(
      `channel-version-picker ${className}`.trim(),
      (target) => this.click(target),
      (target) => this.focus(this.rowAt(target)),
    );
  }

  get visible(): boolean {
    return this.overlay.visible;
  }

  /** @param focused the row that has the focus at first */
  show(markup: SafeMarkup, focused = 0): HTMLElement {
    this.focused = focused;
    this.element = this.overlay.show();
    this.element.querySelector('.channel-version-list')?.scrollTo({ top: 0, behavior: 'instant' });
    this.draw(markup);
    this.overlay.revealFocused();
    return this.element;
  }

  draw(markup: SafeMarkup): void {
    this.overlay.draw(markup);
    this.rows[this.focused]?.classList.add('focused');
  }

  hide(): void {
    this.overlay.hide();
  }

  /** True while the dialog is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'up') this.moveFocus(-1);
    else if (action === 'down') this.moveFocus(1);
    else if (action === 'select') this.handlers.onChoose(this.focused);
    else if (action === 'back') this.handlers.onBack();
    return true;
  }

  /** The focus goes to a row, which comes into sight. */
  reveal(row: number): void {
    this.focus(row);
    this.overlay.revealFocused();
  }

  private get rows(): Element[] {
    return [...(this.element?.querySelectorAll(ROW) ?? [])];
  }

  private rowAt(target: Element): number {
    const row = target.closest(ROW);
    return row ? this.rows.indexOf(row) : -1;
  }

  private click(target: Element): void {
    const { onChoose, onBeside, onBack } = this.handlers;
    const row = this.rowAt(target);
    if (row >= 0) {
      this.focus(row);
      onChoose(row);
    } else if (isBesideDialog(target)) {
      (onBeside ?? onBack)();
    }
  }

  private moveFocus(by: -1 | 1): void {
    const { length } = this.rows;
    this.reveal((this.focused + by + length) % length);
  }

  /** Moves the mark only: drawing hundreds of rows for each key would be slow. */
  private focus(row: number): void {
    const { rows } = this;
    if (row === this.focused || !rows[row]) return;
    rows[this.focused]?.classList.remove('focused');
    rows[row].classList.add('focused');
    this.focused = row;
  }
}
