/** A long text that shows its first lines, and all of it once it is pressed. What fits takes no focus. */

import { clampTextToHeight, heightOfLines, textSize } from '../../toolkit/clamp-text';
import { html, type SafeMarkup } from '../../toolkit/html';

const LINES = 5;

export class FoldedText {
  private text = '';
  /** What fits of it; null before it was measured. */
  private folded: string | null = null;
  private isOpen = false;
  private size = '';

  /**
   * @param key of the element that takes the focus
   * @param maxHeight in pixels: fewer lines show where they are taller
   */
  constructor(
    private readonly key: string,
    private readonly maxHeight = Infinity,
  ) {}

  forget(): void {
    this.text = '';
    this.folded = null;
    this.isOpen = false;
  }

  /** Null for an empty text. */
  markup(text: string): SafeMarkup | null {
    const size = textSize();
    if (text !== this.text || size !== this.size) this.forget();
    this.text = text;
    this.size = size;
    if (!text) return null;
    const { key, folded, isOpen } = this;
    const isCut = folded !== null && folded !== text;
    return html`<div class="folded-text" data-key="${key}" ${isCut ? html`data-focusable` : null}>
      <p>${isOpen ? text : (folded ?? text)}</p>
    </div>`;
  }

  /** After each drawing, before it can be seen. */
  fit(container: HTMLElement): void {
    const element = container.querySelector<HTMLElement>(`.folded-text[data-key="${this.key}"]`);
    const paragraph = element?.querySelector('p');
    if (this.folded !== null || !element || !paragraph?.clientHeight) return;
    const height = Math.min(heightOfLines(paragraph, LINES), this.maxHeight);
    this.folded = clampTextToHeight(paragraph, this.text, height);
    element.toggleAttribute('data-focusable', this.folded !== this.text); // as it is drawn from now on
  }

  toggle(): void {
    this.isOpen = !this.isOpen;
  }
}
