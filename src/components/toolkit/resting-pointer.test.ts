/*
 * Replays small and large mouse movements under a fake clock and collects the places that still
 * reach the document.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ignoreTrembling } from './resting-pointer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a pointer at rest may tremble; the page learns of movements that go somewhere', () => {
  const told: number[] = [];
  const listening = new AbortController();
  const stop = ignoreTrembling();
  document.addEventListener('mousemove', ({ clientX }) => told.push(clientX), { signal: listening.signal });
  const move = (clientX: number, buttons = 0) => {
    for (const name of ['pointermove', 'mousemove']) {
      document.body.dispatchEvent(new PointerEvent(name, { clientX, buttons, bubbles: true }));
    }
  };
  move(100);
  move(103); // to its place
  // Counted from 100, since 103 was too near to become the new resting place: at most 4 pixels.
  for (const x of [102, 101, 103, 100, 104]) {
    vi.advanceTimersByTime(600);
    move(x);
  }
  expect(told).toEqual([100, 103]);
  move(101, 1); // a drag
  // 103 is still 3 from 100 and held back; 105 is 5 away and passes, and 107 follows while
  // settling.
  for (const x of [103, 105, 107]) move(x); // slowly, but away
  expect(told).toEqual([100, 103, 101, 105, 107]);
  stop();
  listening.abort();
});
