/*
 * Pins down the guide clock's values at fixed instants, in feed time and device time. The mode is
 * state of the module, so each test that sets it relies on the reset afterwards.
 */
import { afterEach, expect, test } from 'vitest';
import {
  addGuideDays,
  formatClock,
  formatIsoDay,
  formatPlaybackTime,
  formatRemaining,
  programmeProgress,
  setGuideClockMode,
  startOfGuideDay,
} from './guide-clock';

const at = (text: string) => Date.parse(text);

afterEach(() => setGuideClockMode('device', null));

// Each offset crosses midnight: 23:30Z plus 60 minutes is 00:30 the next day, 03:00Z minus 300 is
// 22:00 the day before.
test.each([
  [60, '2026-03-01T23:30Z', '00:30', '2026-03-02', '2026-03-01T23:00Z'],
  [-300, '2026-03-02T03:00Z', '22:00', '2026-03-01', '2026-03-01T05:00Z'],
])('feed time %i minutes from UTC', (offset, time, clock, day, dayStart) => {
  setGuideClockMode('feed', offset);
  expect(formatClock(at(time))).toBe(clock);
  expect(formatIsoDay(at(time))).toBe(day);
  expect(startOfGuideDay(at(time))).toBe(at(dayStart));
  expect(addGuideDays(at(dayStart), 1) - at(dayStart)).toBe(86_400_000);
});

test('without a known feed offset the device time is shown', () => {
  const time = at('2026-03-01T23:30Z');
  // Read before the switch, so the test holds in whatever time zone it runs.
  const device = formatClock(time);
  setGuideClockMode('feed', null);
  expect(formatClock(time)).toBe(device);
});

test.each([
  [3725.9, '1:02:05'],
  [59, '0:59'],
  [-4, '0:00'],
])('position %f s reads %s', (seconds, text) => expect(formatPlaybackTime(seconds)).toBe(text));

// Rounded up: 61 s plus 59,999 ms is 120,999 ms, two whole minutes; 60 s gives 119,999, still one.
test.each([
  [61, '2m remaining'],
  [60, '1m remaining'],
  [1, '1m remaining'],
])('%i seconds before its end a programme has %s', (seconds, text) =>
  expect(formatRemaining(at('2026-03-01T21:00Z'), at('2026-03-01T21:00Z') - seconds * 1000)).toBe(text),
);

test('progress stays between 0 and 1', () => {
  expect([
    programmeProgress(10, 20, 5),
    programmeProgress(10, 20, 15),
    programmeProgress(10, 20, 25),
  ]).toEqual([0, 0.5, 1]);
  // Without length, the division would be 0 / 0, NaN.
  expect(programmeProgress(10, 10, 10)).toBe(0);
});
