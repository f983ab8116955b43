import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AppExit } from './leave-app';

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
  const exit = new AppExit(async () => isStored, leave);
  exit.backToExit();
  vi.advanceTimersByTime(pause);
  exit.backToExit();
  await Promise.resolve();
  expect(leave).toHaveBeenCalledTimes(exits);
  if (isStored) return;

  expect(document.querySelector('.toast')?.textContent).toContain('Unable to save');
  exit.backToExit(); // counts as the first again
  await Promise.resolve();
  expect(document.querySelector('.toast')?.textContent).toContain('again to exit');
});
