/**
 * The keyboard in a form whose highlight is moved like a remote's. Typing writes into the highlighted field
 * without opening it first; Enter, Tab and the up and down arrows lead on.
 */

import { queryAll } from './elements';
import type { SpatialNavigator } from './spatial-navigator';

type Move = (direction: 'up' | 'down') => unknown;

/** @param move what an arrow does that leaves a field */
export function bindFormKeys(nav: SpatialNavigator, move: Move = (direction) => nav.move(direction)): void {
  // Before everything else: an opening letter is neither a channel number nor anything to log.
  window.addEventListener('keydown', (event) => onKeyDown(event, nav, move), { capture: true });
}

/** Writing goes on at the end of what stands there; a click has chosen its place already. */
export function openField(field: HTMLInputElement): void {
  if (document.activeElement === field) return;
  field.focus();
  field.setSelectionRange(field.value.length, field.value.length);
}

function onKeyDown(event: KeyboardEvent, nav: SpatialNavigator, move: Move): void {
  const written = document.activeElement;
  // The pointer may have passed other controls since.
  if (written?.matches('input[data-focusable]') && nav.container.contains(written)) {
    nav.focus(written as HTMLInputElement, false);
  }
  const { focused } = nav;
  if (event.isComposing || !focused?.checkVisibility()) return;
  if (document.activeElement !== focused && !focused.classList.contains('focused')) return; // another part has it
  if (event.key === 'Tab') {
    event.preventDefault();
    leave(focused);
    focusNeighbour(nav, focused, event.shiftKey ? -1 : 1);
  } else if (focused instanceof HTMLInputElement) {
    if (document.activeElement === focused) onFieldKey(event, nav, move, focused);
    else if (isWriting(event)) {
      event.stopPropagation();
      openField(focused); // in time for the letter to land there
    }
  }
}

function onFieldKey(event: KeyboardEvent, nav: SpatialNavigator, move: Move, field: HTMLInputElement): void {
  switch (event.key) {
    case 'Enter':
      leave(field);
      focusNeighbour(nav, field, 1);
      break;
    case 'ArrowUp':
    case 'ArrowDown':
      event.preventDefault();
      leave(field);
      move(event.key === 'ArrowUp' ? 'up' : 'down');
      break;
    case 'Escape':
      leave(field);
  }
}

/** A character, or the paste of a link that was copied elsewhere. */
function isWriting({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (ctrlKey || metaKey) return key.toLowerCase() === 'v';
  return key.length === 1 && !altKey;
}

function leave(element: HTMLElement): void {
  if (document.activeElement === element) element.blur();
}

function focusNeighbour(nav: SpatialNavigator, element: HTMLElement, step: 1 | -1): void {
  const all = queryAll('[data-focusable]', nav.container).filter((other) => other.checkVisibility());
  nav.focus(all.at((all.indexOf(element) + step) % all.length) ?? null);
}
