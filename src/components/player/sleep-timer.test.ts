/*
 * Runs the sleep timer on a fake clock and watches two outcomes: calls to the mocked stop handler
 * and the text of the visible toast. Each test gets a new timer, built once the fake clock is in
 * place. They cover the round of choices, the warning a minute before the stop, and what takes
 * that warning back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { SleepTimer } from './sleep-timer';

const MINUTE = 60_000;

let timer: SleepTimer;
const stop = vi.fn();
const notice = () => document.querySelector('.toast.visible')?.textContent;

beforeEach(() => {
  vi.useFakeTimers();
  stop.mockClear();
  timer = new SleepTimer();
  timer.setHandler(stop);
  return () => vi.useRealTimers();
});

test.each([
  [false, [30, 60, 90, 120, 0]],
  [true, [30, 60, 90, 120, 'end', 0]],
])('the choices go round; the end of the title is one of them: %s', (hasEnd, ring) => {
  expect(ring.map(() => timer.cycle(hasEnd))).toEqual(ring);
});

test('"end of title" chosen during a film goes off on a channel, and with the title', () => {
  timer.set('end');
  // Without the end in the ring, the lookup of 'end' gives -1, and that means off, not the first
  // choice of 30.
  expect(timer.cycle(false)).toBe(0);
  timer.set('end');
  timer.titleEnded();
  expect(timer.choice).toBe(0);
});

test('warns a minute before, and then stops', () => {
  timer.set(60);
  expect(timer.minutesLeft()).toBe(60);
  vi.advanceTimersByTime(59 * MINUTE - 1);
  expect(timer.noteInput()).toBe(false); // a key before the last minute is the player's
  vi.advanceTimersByTime(1);
  expect(notice()).toBe('Stopping in a minute. Press any key to keep watching.');
  vi.advanceTimersByTime(MINUTE - 1);
  expect([timer.minutesLeft(), stop.mock.calls.length]).toEqual([1, 0]);
  vi.advanceTimersByTime(1);
  expect([timer.choice, stop.mock.calls.length]).toEqual([0, 1]);
});

test('a computer that slept over the end still warns before it stops', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  // The constructor keeps the Date.now it finds, so the timer from beforeEach would go on reading
  // the earlier fake clock.
  timer = new SleepTimer();
  timer.setHandler(stop);
  timer.set(30);
  // Moves the clock past the 30 minutes without running the timeouts, so only the timer's catch-up
  // can raise the warning.
  vi.setSystemTime(Date.now() + 8 * 60 * MINUTE);
  await expect.poll(notice).toBe('Stopping in a minute. Press any key to keep watching.');
  expect(stop).not.toHaveBeenCalled();
  vi.advanceTimersByTime(MINUTE);
  expect(stop).toHaveBeenCalledOnce();
});

test('a new choice takes the warning back', () => {
  timer.set(30);
  vi.advanceTimersByTime(29.5 * MINUTE);
  timer.set(60);
  vi.advanceTimersByTime(MINUTE);
  expect([notice(), stop.mock.calls.length]).toEqual([undefined, 0]);
});

test('any key in the last minute switches it off, and does nothing else', () => {
  timer.set(30);
  vi.advanceTimersByTime(29.5 * MINUTE);
  expect([timer.noteInput(), timer.noteInput()]).toEqual([true, false]);
  expect(notice()).toBe('Sleep timer off');
  vi.advanceTimersByTime(60 * MINUTE);
  expect(stop).not.toHaveBeenCalled();
});
