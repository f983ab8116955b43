/** The small menu beside a title that goes on: play on, look at its page, or forget it. */

import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import { closeBoxButton } from '../../toolkit/close-box';
import { html } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';
import { isBesideDialog, OverlayElement } from '../../toolkit/overlay-element';

export interface ResumeChoice {
  /** What the menu stands beside; null puts it into the middle. */
  anchor: Box | null;
  /** Says where it goes on, instead of the plain "Resume". */
  resumeLabel?: string | undefined;
  onResume(): void;
  onDetails(): void;
  onRemove(): void;
}

type Box = Pick<DOMRect, 'left' | 'right' | 'top'>;

interface Size {
  width: number;
  height: number;
}

const RESUME_MENU_ENTRIES = 4;
/** Between the menu and what it stands beside. */
const RESUME_MENU_GAP = 12;
/** Kept to every edge of the window. */
const RESUME_MENU_MARGIN = 24;

export class ResumeChoiceMenu {
  private choice: ResumeChoice | null = null;
  private focusIdx = 0;
  private element: HTMLElement | null = null;
  private readonly overlay = new OverlayElement(
    'channel-version-picker resume-choice-menu',
    (target) => {
      const entry = entryAt(target);
      if (entry !== null) this.activate(entry);
      else if (isBesideDialog(target)) this.hide();
    },
    (target) => this.focus(entryAt(target) ?? this.focusIdx),
  );

  get visible(): boolean {
    return this.overlay.visible;
  }

  show(choice: ResumeChoice): void {
    this.choice = choice;
    this.focusIdx = 0;
    this.element = this.overlay.show();
    this.render();
  }

  hide(): void {
    this.overlay.hide();
    this.choice = null;
  }

  /** True while the menu is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    if (!this.visible) return false;
    if (action === 'up') this.focus((this.focusIdx + RESUME_MENU_ENTRIES - 1) % RESUME_MENU_ENTRIES);
    else if (action === 'down') this.focus((this.focusIdx + 1) % RESUME_MENU_ENTRIES);
    else if (action === 'select') this.activate(this.focusIdx);
    else if (action === 'back') this.hide();
    return true;
  }

  private activate(entry: number): void {
    const { choice } = this;
    this.hide();
    if (entry === 0) choice?.onResume();
    else if (entry === 1) choice?.onDetails();
    else if (entry === 2) choice?.onRemove();
  }

  private focus(entry: number): void {
    if (entry === this.focusIdx) return;
    this.focusIdx = entry;
    this.render();
  }

  private render(): void {
    const { choice, element } = this;
    if (!choice || !element) return;
    const labels = [
      choice.resumeLabel ?? translate('common.resume'),
      translate('catalog.viewDetails'),
      translate('catalog.removeContinue'),
      translate('common.close'),
    ];
    const entries = labels.map(
      (label, index) => html`<button type="button" data-index="${index}"
        class="channel-version-option resume-choice-option ${index === this.focusIdx ? 'focused' : ''}"><span
        class="channel-version-label">${label}</span></button>`,
    );
    const close = entries.pop();
    this.overlay.draw(html`<div class="channel-version-dialog resume-choice-panel" data-box role="dialog">
      ${closeBoxButton()}${entries}<hr class="resume-choice-line">${close}
    </div>`);
    const panel = element.querySelector<HTMLElement>('.resume-choice-panel')!;
    const { left, top } = menuPlace(
      choice.anchor,
      { width: panel.offsetWidth, height: panel.offsetHeight },
      { width: window.innerWidth, height: window.innerHeight },
    );
    panel.style.left = `${left}px`;
    panel.style.top = `${top}px`;
  }
}

/** To the right of what it belongs to, else to its left, and always within the window. */
export function menuPlace(anchor: Box | null, menu: Size, window: Size): { left: number; top: number } {
  const room = { left: window.width - menu.width, top: window.height - menu.height };
  const least = RESUME_MENU_MARGIN;
  if (!anchor) return { left: Math.max(least, room.left / 2), top: Math.max(least, room.top / 2) };
  const beside = anchor.right + RESUME_MENU_GAP;
  const left = beside > room.left - least ? anchor.left - menu.width - RESUME_MENU_GAP : beside;
  return {
    left: clamp(left, least, room.left - least),
    top: clamp(anchor.top, least, room.top - least),
  };
}

function entryAt(target: Element): number | null {
  const index = target.closest('[data-index]')?.getAttribute('data-index');
  return index ? Number(index) : null;
}
