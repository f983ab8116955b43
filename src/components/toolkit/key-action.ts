/** The vocabulary of the remote control, and which key of a host says which word. */

import { KEY_CODES } from '../../platform/key-codes';
import type { PlatformProfile } from '../../platform/profiles';

export type KeyAction =
  | 'up'
  | 'down'
  | 'left'
  | 'right'
  | 'select'
  | 'back'
  | 'red'
  | 'green'
  | 'yellow'
  | 'blue'
  | 'channel_up'
  | 'channel_down'
  | 'play'
  | 'pause'
  | 'stop'
  | 'rewind'
  | 'fast_forward'
  | 'number'
  | 'number_input'
  | 'number_cancel';

export type ColourKey = 'red' | 'green' | 'yellow' | 'blue';

/** "Red button", for hosts whose remote has them. */
export const COLOUR_KEY_NAMES = {
  red: 'live.redButton',
  green: 'live.greenButton',
  yellow: 'live.yellowButton',
  blue: 'live.blueButton',
} as const;

/** Comes with "number_input" (the digits so far) and "number" (the entry as it was committed). */
export interface KeyDetail {
  number: number;
  /** The digits as typed, leading zeros included; only with "number_input". */
  digits?: string;
}

export type KeyHandler = (action: KeyAction, detail?: KeyDetail) => void;

/** What goes on while its key is held. Everything else happens once for each press. */
export const REPEATING_ACTIONS: ReadonlySet<KeyAction> = new Set([
  'up',
  'down',
  'left',
  'right',
  'channel_up',
  'channel_down',
  'rewind',
  'fast_forward',
]);

/** Every key that always means the same; play/pause depends on what plays. */
export function keyActions({ keys }: PlatformProfile): ReadonlyMap<number, KeyAction> {
  return new Map([
    [keys.UP, 'up'],
    [keys.DOWN, 'down'],
    [keys.LEFT, 'left'],
    [keys.RIGHT, 'right'],
    [keys.ENTER, 'select'],
    [keys.BACK, 'back'],
    [keys.ESC, 'back'],
    [keys.BACKSPACE, 'back'],
    [keys.RED, 'red'],
    [keys.GREEN, 'green'],
    [keys.YELLOW, 'yellow'],
    [keys.BLUE, 'blue'],
    [keys.F1, 'red'],
    [keys.F2, 'green'],
    [keys.F3, 'yellow'],
    [keys.F4, 'blue'],
    [keys.CH_UP, 'channel_up'],
    [keys.CH_DOWN, 'channel_down'],
    [keys.PLAY, 'play'],
    [keys.PAUSE, 'pause'],
    [keys.STOP, 'stop'],
    [keys.REWIND, 'rewind'],
    [keys.FORWARD, 'fast_forward'],
  ]);
}

/** Keys that act even while a text field has the keyboard: those of a remote that write nothing. */
export function textFieldPassKeys({ keys }: PlatformProfile): ReadonlySet<number> {
  const codes = [keys.BACK, keys.RED, keys.GREEN, keys.YELLOW, keys.BLUE, keys.CH_UP, keys.CH_DOWN];
  codes.push(keys.PLAY, keys.PAUSE, keys.STOP, keys.REWIND, keys.FORWARD);
  if (keys.PLAY_PAUSE !== KEY_CODES.PLAY_PAUSE) codes.push(keys.PLAY_PAUSE); // else it writes a space
  return new Set(codes);
}
