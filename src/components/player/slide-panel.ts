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

  /** Settles when the panel stands still; false when it was closed meanwhile. */
  async slideIn(): Promise<boolean> {
    const { element } = this;
    this.open = true;
    if (!element) return true;
    showElement(element);
    element.getBoundingClientRect(); // laid out off the screen first, or it would just be there
    element.classList.add('visible');
    markBox(element, true);
    await slideEnd(element);
    return this.open;
  }

  async slideOut(): Promise<void> {
    const { element } = this;
    this.open = false;
    if (!element) return;
    element.classList.remove('visible');
    markBox(element, false);
    await slideEnd(element);
    if (!this.open) hideElement(element);
  }
}

/** Also settles where nothing moves, as with reduced motion, and when another movement takes over. */
async function slideEnd(element: HTMLElement): Promise<void> {
  await Promise.allSettled(element.getAnimations().map(({ finished }) => finished));
}
