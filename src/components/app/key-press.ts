/** One key action on its way to whoever takes it. */

import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { ViewName } from './app-view';

export interface KeyPress {
  readonly action: KeyAction;
  readonly detail?: KeyDetail;
  /** The view on top when the key came. */
  readonly top: ViewName;
}

/** True when the key is taken; then no later rule sees it. */
export type KeyRule<Context> = (context: Context, press: KeyPress) => boolean;

export function takeKey<Context>(
  rules: readonly KeyRule<Context>[],
  context: Context,
  press: KeyPress,
): boolean {
  return rules.some((rule) => rule(context, press));
}
