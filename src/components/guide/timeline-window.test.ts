/*
 * Checks the arithmetic of the timeline: rounding to half hours, the window and the wider range
 * that is drawn, the window for a neighbouring programme, and the focus within a row. Clock texts
 * become local times through at and span, so cases read like a programme guide.
 */
import { afterEach, expect, test } from 'vitest';
import { setGuideClockMode } from '../../services/guide/guide-clock';
import {
  alignToStep,
  defaultWindowStart,
  focusIndexAt,
  isNarrowCell,
  leadBeforeWindow,
  renderRange,
  windowEnd,
  windowStartFor,
} from './timeline-window';

/** "20:47" on some day; "+01:00" an hour into the next one. */
function at(clock: string): number {
  const [hours = 0, minutes = 0] = clock.replace('+', '').split(':').map(Number);
  return new Date(2026, 2, clock.startsWith('+') ? 2 : 1, hours, minutes).getTime();
}

/**
 * "21:00 22:00" becomes a start and a stop, all that these functions need of a programme.
 */
const span = (text: string) => {
  const [start = '', stop = ''] = text.split(' ');
  return { start: at(start), stop: at(stop) };
};

// The clock mode is shared by the whole module and would otherwise carry over into the next test.
afterEach(() => setGuideClockMode('device', null));

test('in Nepal half hours begin a quarter later than elsewhere', () => {
  // 345 minutes are 5:45 hours, so 15:02 UTC is 20:47 there, and its half hour began at 20:30, or
  // 14:45 UTC.
  setGuideClockMode('feed', 345);
  expect(alignToStep(Date.UTC(2026, 2, 1, 15, 2))).toBe(Date.UTC(2026, 2, 1, 14, 45));
});

test('a moment is shown with the half hour before its own, and two more hours are drawn on each side', () => {
  const start = defaultWindowStart(at('20:47'));
  expect([start, windowEnd(start)]).toEqual([at('20:00'), at('22:45')]);
  expect(renderRange(start)).toEqual({ from: at('18:00'), to: at('+00:45') });
});

test.each([
  ['in the window, before its last half hour', '21:00 22:00', '20:00', '20:00'],
  ['in its last half hour', '22:20 23:00', '20:00', '21:30'],
  ['of an hour, before the window', '19:10 20:00', '20:00', '18:00'],
  ['of an hour and a half, before the window', '18:30 20:00', '20:00', '18:00'],
  ['of five hours, before the window', '15:10 20:00', '20:00', '15:00'],
])('a neighbour %s', (_, programme, shown, expected) => {
  expect(windowStartFor(span(programme), at(shown))).toBe(at(expected));
});

test.each([
  ['20:10', 0],
  ['20:30', 1], // one ends, the next begins
  ['21:10', 2], // a gap: the next one
  ['23:00', 2], // after the last
  ['19:00', 0],
])('at %s the focus is on programme %i', (time, expected) => {
  const programmes = ['20:00 20:30', '20:30 21:00', '21:30 22:00'].map(span);
  expect(focusIndexAt(programmes, at(time))).toBe(expected);
  expect(focusIndexAt([], at(time))).toBe(-1);
});

test('what is left of a programme at the edge of the window', () => {
  // Five minutes remain after 20:00, fewer than the seven that text needs; after 19:30 there are
  // 35.
  const programme = span('19:00 20:05');
  expect(leadBeforeWindow(programme, at('20:00'))).toBe(at('20:00') - at('19:00'));
  expect(isNarrowCell(programme, at('20:00'))).toBe(true);
  expect(isNarrowCell(programme, at('19:30'))).toBe(false);
});
