/** How old stored things are. A time that lies ahead says that the clock was wrong then: nobody knows their age. */

/** Clocks may be set back by this much without having been wrong. */
const CLOCK_CORRECTION_MS = 60_000;

export function isInFuture(time: number, now: number): boolean {
  return time > now + CLOCK_CORRECTION_MS;
}

/** Milliseconds since a stored time; endless when that lies ahead. */
export function ageOf(time: number, now = Date.now()): number {
  return isInFuture(time, now) ? Number.POSITIVE_INFINITY : now - time;
}
