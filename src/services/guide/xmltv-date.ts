/** Times as XMLTV guides write them. */

import { HOUR, MINUTE } from '../../config/durations';
import { skipSpace } from './xml-scanner';

export interface XmltvDate {
  time: number;
  /** East of UTC; null when the guide doesn't say. */
  offsetMinutes: number | null;
}

/** "20260228063000 +0100"; without an offset it is UTC. */
export function parseXmltvDate(value: string | undefined): XmltvDate | null {
  const text = value?.trim() ?? '';
  // A character that is missing or no digit makes its part NaN, and NaN survives the sum, so the
  // one check at the end covers date, clock and offset.
  const date = dayStart(digits(text, 0, 4), digits(text, 4, 2), digits(text, 6, 2));
  const clock = sinceMidnight(digits(text, 8, 2), digits(text, 10, 2), digits(text, 12, 2));
  const zoneAt = skipSpace(text, 14);
  const offsetMinutes = zoneAt < text.length ? readOffset(text, zoneAt) : null;
  // Local time less its offset is UTC: 12:00 at +60 minutes is 11:00.
  const time = date + clock - (offsetMinutes ?? 0) * MINUTE;
  return Number.isNaN(time) ? null : { time, offsetMinutes };
}

/** NaN when there is anything but digits. */
function digits(text: string, from: number, count: number): number {
  let value = 0;
  for (let at = from; at < from + count; at++) {
    const digit = text.charCodeAt(at) - 48;
    // Once NaN, the value stays NaN whatever digits follow.
    value = digit >= 0 && digit <= 9 ? value * 10 + digit : Number.NaN;
  }
  return value;
}

function dayStart(year: number, month: number, day: number): number {
  // Asked in the negative so that NaN ends here, too. `Date.UTC` would turn 30 February into a day
  // in March.
  if (!(month >= 1 && month <= 12 && day >= 1 && day <= daysInMonth(year, month))) return Number.NaN;
  return Date.UTC(year, month - 1, day);
}

function daysInMonth(year: number, month: number): number {
  if (month === 2) return year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0) ? 29 : 28;
  return month === 4 || month === 6 || month === 9 || month === 11 ? 30 : 31;
}

function sinceMidnight(hours: number, minutes: number, seconds: number): number {
  return hours < 24 && minutes < 60 && seconds < 60 ? hours * HOUR + minutes * MINUTE + seconds * 1000 : NaN;
}

/** "+0130" in minutes, positive east of UTC. */
function readOffset(text: string, at: number): number {
  const sign = text.charAt(at);
  const minutes = sinceMidnight(digits(text, at + 1, 2), digits(text, at + 3, 2), 0) / MINUTE;
  // Exactly five characters must be left: "+01:00" has six and fails.
  if (text.length !== at + 5 || (sign !== '+' && sign !== '-')) return Number.NaN;
  // Subtracting gives 0 for "-0000", where a plain minus would give -0.
  return sign === '-' ? 0 - minutes : minutes;
}
