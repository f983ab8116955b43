/** A panel at the edge of the picture: it slides in, and leaves the page's layout once it has slid out. */

import { markBox } from '../toolkit/close-box';
import { hideElement, showElement } from '../toolkit/elements';

export class SlidePanel {
  private open = false;

  /** The element may be missing; then nothing shows. */
  constructor(private readonly find: () => HTMLElement | null) {}

  get element(): HTMLElement | null {
    return this.find();
  }

  get isOpen(): boolean {
    return this.open;
  }

  get isUnderPointer(): boolean {
    return this.element?.matches(':hover') === true;
  }

  /** Settles when the panel stands still; false when it was closed meanwhile. */
  slideIn(): Promise<boolean> {
    const { element } = this;
    this.open = true;
    showElement(element);
    element?.classList.add('visible'); // its starting style puts it off the screen
    markBox(element, true);
    return this.comeToRest();
  }

  async slideOut(): Promise<void> {
    const { element } = this;
    this.open = false;
    element?.classList.remove('visible');
    markBox(element, false);
    if (!(await this.comeToRest())) hideElement(element);
  }

  /** Called when the panel has begun to move; true when it is open at the end. */
  async comeToRest(): Promise<boolean> {
    const { element } = this;
    element?.classList.remove('at-rest'); // what is costly to move, such as blurred glass, comes back then
    await null; // asking for the movement lays the panel out: once is enough, with all that is drawn in this turn
    // Also ends where nothing moves, as with reduced motion, and when another movement takes over.
    await Promise.allSettled(element?.getAnimations().map(({ finished }) => finished) ?? []);
    if (this.open) element?.classList.add('at-rest');
    return this.open;
  }
}
