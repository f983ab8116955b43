import { query, queryAll } from '../toolkit/elements';
import type { FocusHolder } from '../toolkit/long-list';

/** The focus inside a list whose items say by a class which of them has it. */
export class MarkedItem implements FocusHolder {
  /**
   * @param selector of the item that has it, ending in its mark: ".option.focused"
   * @param onFocus the item has it from now on
   * @param isHere false while the focus is outside the list
   */
  constructor(
    private readonly container: HTMLElement,
    private readonly selector: string,
    private readonly onFocus: (item: HTMLElement) => void,
    private readonly isHere: () => boolean = () => true,
  ) {}

  get focused(): HTMLElement | null {
    return this.isHere() ? query(this.selector, this.container) : null;
  }

  focus(item: HTMLElement | null): void {
    if (!item) return; // scrolled out of the drawing: it is marked again when it is back
    const mark = this.selector.slice(this.selector.lastIndexOf('.') + 1);
    for (const other of queryAll(this.selector, this.container)) other.classList.remove(mark);
    item.classList.add(mark);
    this.onFocus(item);
  }
}
