/** Short forms for finding, showing and hiding elements. */

export function query<T extends Element = HTMLElement>(
  selector: string,
  root: ParentNode = document,
): T | null {
  return root.querySelector<T>(selector);
}

export function queryAll<T extends Element = HTMLElement>(
  selector: string,
  root: ParentNode = document,
): T[] {
  return [...root.querySelectorAll<T>(selector)];
}

export function showElement(element: HTMLElement | null | undefined): void {
  if (!element) return;
  element.style.display = '';
  element.classList.remove('hidden');
}

export function hideElement(element: HTMLElement | null | undefined): void {
  if (!element) return;
  element.style.display = 'none';
  element.classList.add('hidden');
}

/** What can take the focus where an event has happened. */
export function focusableAt(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-focusable]') : null;
}

/** An element that the page's own markup holds. */
export function pageElement(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has no element "${id}"`);
  return element;
}
