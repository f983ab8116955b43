/** Cuts a text to the words that fit. */

const CUT = ' (...)';

/** What so many lines of an element's text take. */
export function heightOfLines(element: Element, lines: number): number {
  return lines * Number.parseFloat(getComputedStyle(element).lineHeight);
}

/** The viewer's choice: what was cut for one size doesn't fit another. */
export function textSize(): string {
  return document.documentElement.dataset.textSize ?? '';
}

/** Puts as much of the text into the element as fits a height in pixels; returns what stands there now. */
export function clampTextToHeight(element: HTMLElement, text: string, height: number): string {
  const fits = (candidate: string) => {
    element.textContent = candidate;
    return element.scrollHeight <= height + 1;
  };
  if (!(height > 0) || fits(text)) {
    element.textContent = text;
    return text;
  }
  const words = text.split(' ');
  let low = 0;
  let high = words.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (fits(words.slice(0, middle).join(' ') + CUT)) low = middle;
    else high = middle - 1;
  }
  const cut =
    words
      .slice(0, low)
      .join(' ')
      .replace(/[\s,.;:—–-]+$/, '') + CUT;
  element.textContent = cut;
  return cut;
}
