/** A titled list of actions, some with a colour key as a short cut. */

import { platform } from '../../platform/platform';
import { ChoiceDialog } from './choice-dialog';
import { html } from './html';
import type { ColourKey, KeyAction } from './key-action';
import { dialogMarkup } from './overlay-element';

/**
 * One row of the menu. Nothing makes ids unique: when two actions share one, the caller can't tell
 * from the answer which of them was chosen.
 */
export interface MenuAction {
  /** Handed back when the action is chosen. */
  id: string;
  label: string;
  /**
   * Chooses the action at once while the menu is open, whatever row has the focus. If two actions
   * name the same key, the first in the list wins.
   */
  key?: ColourKey;
}

export class ActionMenu {
  private actions: readonly MenuAction[] = [];
  private onChoose: ((id: string) => void) | null = null;
  private onCancel: (() => void) | null = null;
  private readonly dialog = new ChoiceDialog('action-menu', {
    onChoose: (index) => this.choose(index),
    onBack: () => this.cancel(),
  });

  get visible(): boolean {
    return this.dialog.visible;
  }

  show(
    title: string,
    actions: readonly MenuAction[],
    onChoose: (id: string) => void,
    onCancel: () => void = () => {},
  ): void {
    this.actions = actions;
    this.onChoose = onChoose;
    this.onCancel = onCancel;
    // Each action gives exactly one focusable row, so the row number that the dialog reports is
    // also the index into `actions`.
    const options = actions.map(
      (
        { id, label, key },
        index,
      ) => html`<button type="button" class="channel-version-option action-menu-option"
        data-menu-idx="${index}" data-menu-id="${id}"><span class="channel-version-label">${label}</span>${
          key && !platform.pointer ? html`<span class="edit-key key-${key}"></span>` : ''
        }</button>`,
    );
    this.dialog.show(
      dialogMarkup(title, html`<div class="channel-version-list">${options}</div>`, 'action-menu-dialog'),
    );
  }

  hide(): void {
    this.dialog.hide();
    this.onChoose = null;
    this.onCancel = null;
  }

  /** True while the menu is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    // `hide()` leaves the old actions in place, so a closed menu must not search them: with -1 the
    // key goes to the dialog, which refuses it.
    const index = this.visible ? this.actions.findIndex(({ key }) => key === action) : -1;
    if (index < 0) return this.dialog.handleAction(action);
    this.choose(index);
    return true;
  }

  choose(index: number): void {
    // Taken out before `hide()` clears it. Hiding comes first so that the callback can open this
    // menu again without having it closed afterwards.
    const { onChoose } = this;
    const action = this.actions[index];
    if (!action) return;
    this.hide();
    onChoose?.(action.id);
  }

  cancel(): void {
    const { onCancel } = this;
    this.hide();
    onCancel?.();
  }
}
