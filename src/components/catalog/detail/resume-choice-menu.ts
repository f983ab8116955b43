/** The small menu beside a title that goes on: play on, look at its page, or forget it. */

import { translate } from '../../../i18n/translate';
import { clamp } from '../../../services/clamp';
import { ChoiceDialog } from '../../toolkit/choice-dialog';
import { closeBoxButton } from '../../toolkit/close-box';
import { html, type SafeMarkup } from '../../toolkit/html';
import type { KeyAction } from '../../toolkit/key-action';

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

/** The last one closes the menu. */
const RESUME_MENU_ENTRIES = 4;
/** Between the menu and what it stands beside. */
const RESUME_MENU_GAP = 12;
/** Kept to every edge of the window. */
const RESUME_MENU_MARGIN = 24;

export class ResumeChoiceMenu {
  private choice: ResumeChoice | null = null;
  private readonly dialog = new ChoiceDialog('resume-choice-menu', {
    onChoose: (entry) => this.activate(entry),
    onBack: () => this.hide(),
  });

  get visible(): boolean {
    return this.dialog.visible;
  }

  show(choice: ResumeChoice): void {
    this.choice = choice;
    const element = this.dialog.show(menuMarkup(choice));
    const panel = element.querySelector<HTMLElement>('.resume-choice-panel')!;
    const { left, top } = menuPlace(
      choice.anchor,
      { width: panel.offsetWidth, height: panel.offsetHeight },
      { width: window.innerWidth, height: window.innerHeight },
    );
    panel.style.left = `${left}px`;
    panel.style.top = `${top}px`;
  }

  hide(): void {
    this.dialog.hide();
    this.choice = null;
  }

  /** True while the menu is open: it takes every action. */
  handleAction(action: KeyAction): boolean {
    return this.dialog.handleAction(action);
  }

  private activate(entry: number): void {
    const { choice } = this;
    this.hide();
    if (entry === 0) choice?.onResume();
    else if (entry === 1) choice?.onDetails();
    else if (entry === 2) choice?.onRemove();
  }
}

function menuMarkup({ resumeLabel }: ResumeChoice): SafeMarkup {
  const labels = [
    resumeLabel ?? translate('common.resume'),
    translate('catalog.viewDetails'),
    translate('catalog.removeContinue'),
    translate('common.close'),
  ];
  const entries = labels.map(
    (label, index) => html`<button type="button" data-index="${index}"
      class="channel-version-option resume-choice-option"><span class="channel-version-label">${label}</span></button>`,
  );
  return html`<div class="channel-version-dialog resume-choice-panel" data-box role="dialog">
    ${closeBoxButton()}${entries.slice(0, RESUME_MENU_ENTRIES - 1)}<hr class="resume-choice-line">${entries.at(-1)}
  </div>`;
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
