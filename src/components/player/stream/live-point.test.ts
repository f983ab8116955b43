/*
 * Checks LivePoint's delay and lag on a bare EventTarget that stands in for the video element.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { LivePoint } from './live-point';

afterEach(() => void vi.useRealTimers());

test('the live point moves on while a paused stream is not read; what its server sends ahead is no delay', () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  let end = 0;
  const element = Object.assign(new EventTarget(), {
    currentTime: 0,
    buffered: { length: 1, end: () => end },
  });
  const live = new LivePoint(element as unknown as HTMLVideoElement);
  const moveTo = (position: number, newest: number) => {
    element.currentTime = position;
    end = newest;
    element.dispatchEvent(new Event('timeupdate'));
  };
  moveTo(1, 16);
  moveTo(2, 22);
  element.dispatchEvent(new Event('pause'));
  // Leads of 15 and 20 seconds came before the pause; this one of 120 no longer counts.
  moveTo(3, 123);
  expect([live.delay, live.lag()]).toEqual([20, 0]);

  live.noteHeld();
  vi.advanceTimersByTime(60_000);
  // The first hold stays: 123 + 60 - 123 gives 60, and later 183 - 180 gives 3.
  live.noteHeld();
  expect(live.lag()).toBe(60);
  moveTo(10, 180); // the server sends the rest
  expect(live.lag()).toBe(3);
});
