/** The element that an overlay draws itself into: made on first use, then only hidden and shown. */

import { closeBoxButton } from './close-box';
import { html, type SafeMarkup } from './html';
import { morph } from './morph';

export class OverlayElement {
  private element: HTMLElement | null = null;

  /**
   * @param onClick gets what was clicked; clicks in an overlay are its own and never become "select"
   * @param onPoint gets what the pointer moves over, but not where it happens to rest when the overlay appears
   */
  constructor(
    private readonly className: string,
    private readonly onClick: (target: Element) => void,
    private readonly onPoint?: (target: Element) => void,
  ) {}

  get visible(): boolean {
    return this.element !== null && !this.element.classList.contains('hidden');
  }

  show(): HTMLElement {
    this.element ??= this.create();
    this.element.classList.remove('hidden');
    // A text field that kept the keyboard would swallow the arrows and OK.
    const field = document.activeElement;
    if (field instanceof HTMLElement && field.matches('input, textarea')) field.blur();
    return this.element;
  }

  hide(): void {
    this.element?.classList.add('hidden');
  }

  draw(markup: SafeMarkup): void {
    if (this.element) morph(this.element, markup);
  }

  /** Scrolls the element that has the highlight into view by the least movement. */
  revealFocused(): void {
    this.element?.querySelector('.focused')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  private create(): HTMLElement {
    const element = document.createElement('div');
    element.className = this.className;
    element.setAttribute('data-self-activate', '');
    element.addEventListener('click', ({ target }) => {
      if (target instanceof Element) this.onClick(target);
    });
    element.addEventListener('pointermove', ({ target }) => {
      if (target instanceof Element) this.onPoint?.(target);
    });
    document.body.append(element);
    return element;
  }
}

/** A dialog with a title, as menus and pickers have it. */
export function dialogMarkup(title: string | SafeMarkup, content: SafeMarkup, look = ''): SafeMarkup {
  return html`<div class="channel-version-dialog ${look}" data-box role="dialog">
    ${closeBoxButton()}
    <h2 class="channel-version-title"><bdi>${title}</bdi></h2>
    ${content}
  </div>`;
}

/** Whether a click in an overlay missed its dialog. */
export function isBesideDialog(target: Element): boolean {
  return target.closest('[data-box]') === null;
}
