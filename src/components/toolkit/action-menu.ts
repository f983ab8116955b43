/** A titled list of actions, some with a colour key as a short cut. */

import { platform } from '../../platform/platform';
import { closeBoxButton } from './close-box';
import { html } from './html';
import type { ColourKey, KeyAction } from './key-action';
import { isBesideDialog, OverlayElement } from './overlay-element';

export interface MenuAction {
  /** Handed back when the action is chosen. */
  id: string;
  label: string;
  key?: ColourKey;
}

export class ActionMenu {
  private title = '';
  private actions: readonly MenuAction[] = [];
  private focusIdx = 0;
  private onChoose: ((id: string) => void) | null = null;
  private onCancel: (() => void) | null = null;
  private readonly overlay = new OverlayElement(
    'channel-version-picker action-menu',
    (target) => {
      const option = optionAt(target);
      if (option !== null) this.choose(option);
      else if (isBesideDialog(target)) this.cancel();
    },
    (target) => this.focus(optionAt(target) ?? this.focusIdx),
  );

  get visible(): boolean {
    return this.overlay.visible;
  }

  show(
    title: string,
    actions: readonly MenuAction[],
    onChoose: (id: string) => void,
    onCancel: () => void = () => {},
  ): void {
    this.title = title;
    this.actions = actions;
    this.onChoose = onChoose;
    this.onCancel = onCancel;
    this.focusIdx = 0;
    this.overlay.show();
    this.render();
    this.overlay.revealFocused();
  }

  hide(): void {
    this.overlay.hide();
    this.onChoose = null;
    this.onCancel = null;
  }

  /** True while the menu is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    switch (action) {
      case 'up':
        this.moveFocus(-1);
        break;
      case 'down':
        this.moveFocus(1);
        break;
      case 'select':
        this.choose(this.focusIdx);
        break;
      case 'back':
        this.cancel();
        break;
      case 'red':
      case 'green':
      case 'yellow':
      case 'blue': {
        const index = this.actions.findIndex(({ key }) => key === action);
        if (index >= 0) this.choose(index);
      }
    }
    return true;
  }

  choose(index: number): void {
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

  private moveFocus(delta: number): void {
    const count = this.actions.length;
    this.focus((this.focusIdx + delta + count) % count);
    this.overlay.revealFocused();
  }

  private focus(index: number): void {
    if (index === this.focusIdx) return;
    this.focusIdx = index;
    this.render();
  }

  private render(): void {
    const options = this.actions.map(
      ({ id, label, key }, index) => html`<button type="button"
        class="channel-version-option action-menu-option ${index === this.focusIdx ? 'focused' : ''}"
        data-menu-idx="${index}" data-menu-id="${id}"><span class="channel-version-label">${label}</span>${
          key && !platform.pointer ? html`<span class="edit-key key-${key}"></span>` : ''
        }</button>`,
    );
    this.overlay.draw(html`<div class="channel-version-dialog action-menu-dialog" data-box role="dialog">
      ${closeBoxButton()}
      <h2 class="channel-version-title">${this.title}</h2>
      <div class="channel-version-list">${options}</div>
    </div>`);
  }
}

function optionAt(target: Element): number | null {
  const index = target.closest('[data-menu-idx]')?.getAttribute('data-menu-idx');
  return index ? Number(index) : null;
}
