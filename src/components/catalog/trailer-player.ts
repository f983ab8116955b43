/** Trailers over the page. The pages that offer them aren't there yet. */

import type { KeyAction } from '../toolkit/key-action';

export class TrailerPlayer {
  show(_videoKey: string): void {}

  /** True while a trailer shows: it takes every key. */
  handleAction(_action: KeyAction): boolean {
    return false;
  }
}
