/** Turns points in time into the clock and date values that the viewer reads: device time or the guide feed's. */

import { DAY, MINUTE } from '../../config/durations';
import { translate } from '../../i18n/translate';
import { clamp } from '../clamp';

export type GuideClockMode = 'device' | 'feed';

export interface GuideClockParts {
  year: number;
  /** 0 for January. */
  month: number;
  day: number;
  /** 0 for Sunday. */
  weekday: number;
  hours: number;
  minutes: number;
}

/** In milliseconds, or a `Date`. */
export type GuideTime = number | Date;

/** Minutes east of UTC while the feed's time is shown; null means the device's own time zone. */
let shownOffset: number | null = null;

export function setGuideClockMode(mode: GuideClockMode, feedOffset: number | null): void {
  shownOffset = mode === 'feed' ? feedOffset : null;
}

export function guideClockParts(time: GuideTime): GuideClockParts {
  if (shownOffset === null) {
    const date = new Date(time);
    return {
      year: date.getFullYear(),
      month: date.getMonth(),
      day: date.getDate(),
      weekday: date.getDay(),
      hours: date.getHours(),
      minutes: date.getMinutes(),
    };
  }
  const date = new Date(Number(time) + shownOffset * MINUTE);
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth(),
    day: date.getUTCDate(),
    weekday: date.getUTCDay(),
    hours: date.getUTCHours(),
    minutes: date.getUTCMinutes(),
  };
}

export function formatClock(time: GuideTime): string {
  const { hours, minutes } = guideClockParts(time);
  return `${twoDigits(hours)}:${twoDigits(minutes)}`;
}

export function formatWeekdayDate(time: GuideTime): { weekday: string; date: string } {
  const { weekday, month, day } = guideClockParts(time);
  return {
    weekday: translate(`weekday.${weekday as 0 | 1 | 2 | 3 | 4 | 5 | 6}`),
    date: translate('date.monthDay', { month: twoDigits(month + 1), day: twoDigits(day) }),
  };
}

export function formatIsoDay(time: GuideTime): string {
  const { year, month, day } = guideClockParts(time);
  return `${year}-${twoDigits(month + 1)}-${twoDigits(day)}`;
}

/** The first moment of the shown day that contains the time. */
export function startOfGuideDay(time: GuideTime): number {
  if (shownOffset === null) return new Date(time).setHours(0, 0, 0, 0);
  const shift = shownOffset * MINUTE;
  return Math.floor((Number(time) + shift) / DAY) * DAY - shift;
}

/** The same time of day n days later; a device day across a clock change lasts 23 or 25 hours. */
export function addGuideDays(time: number, n: number): number {
  if (shownOffset !== null) return time + n * DAY;
  const date = new Date(time);
  const later = date.setDate(date.getDate() + n);
  // Where the clocks skip midnight, that day starts at one, and the next one at midnight again.
  return startOfGuideDay(time) === time ? startOfGuideDay(later) : later;
}

/** Another text when days are counted in another time zone. */
export function guideZone(): string {
  return shownOffset === null ? `device ${new Date().getTimezoneOffset()}` : `feed ${shownOffset}`;
}

export function formatPlaybackTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const rest = twoDigits(whole % 60);
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${rest}` : `${minutes}:${rest}`;
}

export function formatDuration(ms: number): string {
  const minutes = Math.floor(ms / MINUTE);
  return minutes >= 60
    ? translate('duration.hoursMinutes', { hours: Math.floor(minutes / 60), minutes: minutes % 60 })
    : translate('duration.minutes', { minutes });
}

/** "12m remaining" of what is on. The minute that has begun counts, so that nobody reads "0m" of a running programme. */
export function formatRemaining(stop: number, now = Date.now()): string {
  return translate('player.remaining', { duration: formatDuration(Math.max(0, stop - now) + MINUTE - 1) });
}

/** The elapsed share of a programme, 0 to 1. */
export function programmeProgress(start: number, stop: number, now = Date.now()): number {
  if (stop <= start) return 0;
  return clamp((now - start) / (stop - start), 0, 1);
}

export function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
