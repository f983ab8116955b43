/** The days that the loaded guides cover. */

import { DAY } from '../../config/durations';
import { clamp } from '../../services/clamp';
import { epgStore } from '../../services/guide/epg-store';
import { addGuideDays, guideZone, startOfGuideDay } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { createLogger } from '../../services/log/logger';
import { Memo } from '../../services/memo';

const MOST_DAYS = 21;

const log = createLogger('EpgGrid');
const memo = new Memo<readonly number[]>();

/** Where each day starts. */
export function guideDays(): readonly number[] {
  const { programmes, programmesRevision } = epgStore;
  const today = startOfGuideDay(Date.now());
  return memo.get([programmes, programmesRevision, guideZone(), today], () =>
    daysOf(Object.values(programmes)),
  );
}

export function daysOf(lists: readonly (readonly Programme[])[], now = Date.now()): number[] {
  let first = Number.POSITIVE_INFINITY;
  let last = Number.NEGATIVE_INFINITY;
  for (const list of lists) {
    for (const programme of [list[0], list.at(-1)]) {
      const moment = programme ? momentOf(programme, now) : Number.NaN;
      if (!Number.isFinite(moment)) continue;
      first = Math.min(first, moment);
      last = Math.max(last, moment);
    }
  }
  const days: number[] = [];
  if (last < first) return days;
  for (let day = startOfGuideDay(first); day <= last; day = addGuideDays(day, 1)) {
    if (days.length === MOST_DAYS) {
      const until = `lastStart=${new Date(last).toISOString()}`;
      log.warn(
        'EPG day span hit its ceiling; extra days dropped',
        'event=epg.days.capped',
        `cap=${MOST_DAYS}`,
        until,
      );
      break;
    }
    days.push(day);
  }
  return days;
}

/** When a programme begins. One that lasts for days or years, as some channels have, counts for the day that it is now. */
function momentOf({ start, stop }: Programme, now: number): number {
  return stop - start > DAY ? clamp(now, start, stop) : start;
}

/** Today, else the end of the list that is nearer. */
export function todayIndex(days: readonly number[], now = Date.now()): number {
  const position = days.indexOf(startOfGuideDay(now));
  if (position >= 0) return position;
  return days.length === 0 || now < days[0]! ? 0 : days.length - 1;
}
