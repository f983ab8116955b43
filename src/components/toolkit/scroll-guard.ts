/** Tells the viewer's scrolling from the echo of offsets that the program wrote itself. */

export type ScrollAxis = 'vertical' | 'horizontal';

interface ExpectedWrite {
  axis: ScrollAxis;
  offset: number;
}

export class ScrollGuard {
  private readonly expected = new WeakMap<Element, ExpectedWrite>();

  /** Called from the element's scroll event: its offset, or null when the viewer didn't scroll. */
  readUserOffset(element: Element, axis: ScrollAxis): number | null {
    const write = this.expected.get(element);
    if (write?.axis !== axis) return readOffset(element, axis);
    writeOffset(element, axis, write.offset);
    return null;
  }

  /** Scrolls the element to an offset that the program chose. */
  syncOffset(element: Element, axis: ScrollAxis, offset: number): void {
    const target = Math.max(0, offset);
    if (readOffset(element, axis) === target) {
      const write = this.expected.get(element);
      if (write && (write.axis !== axis || write.offset !== target)) this.expected.delete(element);
      return;
    }
    const write: ExpectedWrite = { axis, offset: target };
    this.expected.set(element, write);
    writeOffset(element, axis, target);
    requestAnimationFrame(() => {
      if (this.expected.get(element) !== write) return;
      writeOffset(element, axis, target); // the list may only now be long enough for it
      requestAnimationFrame(() => {
        if (this.expected.get(element) === write) this.expected.delete(element);
      });
    });
  }
}

function readOffset(element: Element, axis: ScrollAxis): number {
  return axis === 'vertical' ? element.scrollTop : element.scrollLeft;
}

function writeOffset(element: Element, axis: ScrollAxis, offset: number): void {
  if (axis === 'vertical') element.scrollTop = offset;
  else element.scrollLeft = offset;
}
