/** Numeric codes of the keys that keyboards and remote controls send. */

export const KEY_CODES = {
  UP: 38,
  DOWN: 40,
  LEFT: 37,
  RIGHT: 39,
  ENTER: 13,
  /** A television remote's Back; keyboards have the next two. */
  BACK: 461,
  ESC: 27,
  BACKSPACE: 8,
  RED: 403,
  GREEN: 404,
  YELLOW: 405,
  BLUE: 406,
  /** The colour keys on a keyboard, red to blue. */
  F1: 112,
  F2: 113,
  F3: 114,
  F4: 115,
  /** Page Up and Page Down. */
  CH_UP: 33,
  CH_DOWN: 34,
  PLAY: 415,
  PAUSE: 19,
  /** The Space bar. */
  PLAY_PAUSE: 32,
  STOP: 413,
  REWIND: 412,
  FORWARD: 417,
  /** The digits are the codes from here to `NUM_9`. */
  NUM_0: 48,
  NUM_9: 57,
};

export type KeyCodes = Readonly<Record<keyof typeof KEY_CODES, number>>;
