/** The provider keeps its own local time, and names past programmes in it. */

export const ZONE = 'Europe/Berlin';

const format = new Intl.DateTimeFormat('sv-SE', {
  timeZone: ZONE,
  dateStyle: 'short',
  timeStyle: 'medium',
});

/** `2026-03-05 08:07:00` */
export function toWallClock(at: number): string {
  return format.format(at);
}

/** The moment that `2026-03-05:08-07` names, or NaN. */
export function fromWallClock(text: string): number {
  const [, date, hour, minute] = /^(\d{4}-\d\d-\d\d):(\d\d)-(\d\d)$/.exec(text) ?? [];
  const asUtc = Date.parse(`${date}T${hour}:${minute}:00Z`);
  const offset = Date.parse(`${toWallClock(asUtc).replace(' ', 'T')}Z`) - asUtc;
  return asUtc - offset;
}
