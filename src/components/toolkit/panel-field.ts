/** A text field in a panel that keeps the focus by itself: the keys that leave it, and the keyboard on the screen. */

import { platform } from '../../platform/platform';

export type FieldExit = 'enter' | 'down' | 'back';

/** Null while the viewer writes. A key that leaves the field is used up, or the next part would act on it as well. */
export function fieldExit(event: KeyboardEvent): FieldExit | null {
  const { ENTER, DOWN, ESC, BACK } = platform.keys;
  const exits = new Map<number, FieldExit>([
    [ENTER, 'enter'],
    [DOWN, 'down'],
    [ESC, 'back'],
    [BACK, 'back'],
  ]);
  const exit = event.target instanceof HTMLInputElement ? exits.get(event.keyCode) : undefined;
  if (!exit) return null;
  event.preventDefault();
  event.stopPropagation();
  return exit;
}

/** Some hosts show a keyboard on the screen, which covers the lower half. */
export function onScreenKeyboard(listener: (visible: boolean) => void): void {
  document.addEventListener('keyboardStateChange', (event) => {
    const { visibility } = (event as CustomEvent<{ visibility?: unknown } | null>).detail ?? {};
    if (typeof visibility === 'boolean') listener(visibility);
  });
}
