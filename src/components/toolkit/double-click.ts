/**
 * Who double-clicks means one thing, and the first click may have brought another page or a dialog under the pointer.
 * The second click counts only where the first one did, and never on an element with `data-click-once`, which it
 * would switch back.
 */

const CONTROLS = 'button, a, input, [data-focusable], [data-key]';

interface Clicked {
  readonly control: Element | null;
  readonly place: string;
}

/** Starts watching; the answer ends it. */
export function watchDoubleClicks(): () => void {
  const listening = new AbortController();
  let first: Clicked | null = null;
  const onClick = (event: MouseEvent) => {
    const clicked = clickedAt(event.target as Element);
    if (event.detail < 2) first = clicked;
    else if (!first || !isSame(first, clicked) || clicked.control?.closest('[data-click-once]')) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  window.addEventListener('click', onClick, { capture: true, signal: listening.signal });
  return () => listening.abort();
}

function clickedAt(target: Element): Clicked {
  const control = target.closest(CONTROLS);
  if (!control) return { control, place: '' };
  const { x, y, width, height } = control.getBoundingClientRect();
  return { control, place: [x, y, width, height].map(Math.round).join() };
}

/** A control that was drawn anew stands where the old one stood. */
function isSame(first: Clicked, second: Clicked): boolean {
  return first.control === second.control || first.place === second.place;
}
