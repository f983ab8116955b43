/** The days that the loaded guides cover. */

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
  return memo.get([programmes, programmesRevision, guideZone()], () => daysOf(Object.values(programmes)));
}

export function daysOf(lists: readonly (readonly Programme[])[]): number[] {
  let first = Number.POSITIVE_INFINITY;
  let last = Number.NEGATIVE_INFINITY;
  for (const list of lists) {
    const ends = [list[0]?.start, list.at(-1)?.start].filter((time) => Number.isFinite(time)) as number[];
    first = Math.min(first, ...ends);
    last = Math.max(last, ...ends);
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

/** Today, else the end of the list that is nearer. */
export function todayIndex(days: readonly number[], now = Date.now()): number {
  const position = days.indexOf(startOfGuideDay(now));
  if (position >= 0) return position;
  return days.length === 0 || now < days[0]! ? 0 : days.length - 1;
}
