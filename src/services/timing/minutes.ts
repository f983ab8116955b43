/** Tells when the clock shows another minute, also after the computer has slept: a timer for its rest would have slept, too. */

import { MINUTE } from '../../config/durations';
import { Changes } from '../changes';

const LOOK_MS = 1000;

const changes = new Changes();
export const onMinute = changes.onChange;

let shown = minuteNow();
setInterval(() => {
  const minute = minuteNow();
  if (minute === shown) return;
  shown = minute;
  changes.tell();
}, LOOK_MS);

function minuteNow(): number {
  return Math.floor(Date.now() / MINUTE);
}
