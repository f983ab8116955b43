const CLOCK_CORRECTION_MS = 60_000;

/** Milliseconds since a stored time. Endless when that lies ahead: the clock was wrong then, and nobody knows. */
export function ageOf(time: number, now = Date.now()): number {
  return time > now + CLOCK_CORRECTION_MS ? Number.POSITIVE_INFINITY : now - time;
}
