/*
 * Checks how programme times become a list of day starts, and which of those counts as today. The
 * table feeds `daysOf` directly and passes its result to `todayIndex`; the later tests change the
 * browser's time zone first, and the last one goes through `guideDays` with a mocked store.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { epgStore } from '../../services/guide/epg-store';
import { setGuideClockMode, startOfGuideDay } from '../../services/guide/guide-clock';
import type { Programme } from '../../services/guide/guide-types';
import { daysOf, guideDays, todayIndex } from './guide-days';

const HOUR = 3_600_000;
/**
 * Months count from 0, so this is noon on 10 May in local time.
 */
const now = new Date(2026, 4, 10, 12).getTime();
const midnight = new Date(2026, 4, 10).getTime();

/**
 * Without a `stop` the length of a programme is NaN, which is not above a day, so `daysOf` goes by
 * `start` alone.
 */
const list = (...starts: number[]) => starts.map((start) => ({ start }) as Programme);

// The columns are the lists, the number of days and the index of today. Thirty days ahead would be
// 31 entries, cut to 21; a guide that ended yesterday gives its last index, 2.
test.each([
  ['yesterday to the day after tomorrow', [list(now - 24 * HOUR, now), list(now, now + 48 * HOUR)], 4, 1],
  ['tomorrow on', [list(now + 24 * HOUR)], 1, 0],
  ['until yesterday', [list(now - 72 * HOUR, now - 24 * HOUR)], 3, 2],
  ['thirty days', [list(now, now + 30 * 24 * HOUR)], 21, 0],
  ['a first time that is none', [list(Number.NaN, now)], 1, 0],
  ['nothing', [[]], 0, 0],
])('programmes of %s', (_, lists, count, today) => {
  const days = daysOf(lists);
  expect(days).toHaveLength(count);
  expect(todayIndex(days, now)).toBe(today);
  if (days.includes(midnight)) expect(days.indexOf(midnight)).toBe(today);
});

async function moveTo(timezoneId: string): Promise<void> {
  const browser = cdp() as unknown as { send(command: string, options: object): Promise<unknown> };
  const send = (id: string) => browser.send('Emulation.setTimezoneOverride', { timezoneId: id });
  await send(timezoneId);
  onTestFinished(() => send('') as Promise<void>);
}

test('each day is found again where the clocks skip a midnight', async () => {
  await moveTo('Africa/Cairo');
  const evening = Date.parse('2026-04-22T20:00+02:00'); // the clocks change in the night to the 24th
  const days = daysOf([list(evening, evening + 72 * HOUR)]);
  const found = [0, 24, 48, 72].map((hours) => days.indexOf(startOfGuideDay(evening + hours * HOUR)));
  expect(found).toEqual([0, 1, 2, 3]);
});

test('the days follow the time zone that the viewer chose', async () => {
  await moveTo('Europe/London');
  const evening = Date.parse('2026-01-10T20:00Z');
  vi.spyOn(epgStore, 'programmes', 'get').mockReturnValue({ news: list(evening) });
  onTestFinished(() => setGuideClockMode('device', null));
  expect(guideDays()).toEqual([Date.parse('2026-01-10T00:00Z')]);
  // An hour ahead of UTC, 10 January begins at 23:00Z on the 9th. The programmes are unchanged, so
  // the remembered days must give way to the new zone.
  setGuideClockMode('feed', 60);
  expect(guideDays()).toEqual([Date.parse('2026-01-09T23:00Z')]);
});
