/*
 * Checks leaving by two quick presses of Back and by an answered prompt. `AppExit` runs on a fake
 * clock with a stubbed flush and leave, so the pause and the result of the flush decide each
 * outcome. `ExitGuard` is tested by itself, with times passed in by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppExit, ExitGuard } from './leave-app';

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['quick', 2900, true, 1],
  ['late', 3100, true, 0],
  ['quick, but not everything could be stored', 2900, false, 0],
])('a second Back that is %s', async (_, pause, isStored, exits) => {
  const leave = vi.fn();
  const exit = new AppExit({ flush: async () => isStored, leave });
  exit.backToExit();
  vi.advanceTimersByTime(pause);
  exit.backToExit();
  // One microtask turn is enough: the stubbed flush has resolved already, and `exitApp` began to
  // wait for it before the test did.
  await Promise.resolve();
  expect(leave).toHaveBeenCalledTimes(exits);
  if (isStored) return;

  expect(document.querySelector('.toast')?.textContent).toContain('Unable to save');
  exit.backToExit(); // counts as the first again
  await Promise.resolve();
  expect(document.querySelector('.toast')?.textContent).toContain('again to exit');
});

test('the first press counts for three seconds', () => {
  const exit = vi.fn();
  const guard = new ExitGuard(exit, { confirmExit: false });
  guard.request(10_000);
  guard.request(13_000);
  expect(exit).not.toHaveBeenCalled();
  // At 13_000 the age was exactly 3000, which is too late, so that press became the new first one.
  // Here the age is 2999, and the guard exits.
  guard.request(15_999);
  guard.reset();
  guard.request(16_000);
  expect(exit).toHaveBeenCalledTimes(1);
});

test('hosts that ask take an answer', () => {
  const exit = vi.fn();
  const guard = new ExitGuard(exit, { confirmExit: true });
  expect(guard.handleAction('select')).toBe(false);
  guard.request();
  guard.handleAction('left');
  guard.request(); // changes nothing
  guard.handleAction('select');
  expect(exit).toHaveBeenCalledTimes(1);
});
