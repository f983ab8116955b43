/*
 * Checks on a fake clock how loops take turns with the viewer's keys. Time passes only when a test
 * advances it, so each pause has an exact length that can be compared. The moment of the last key
 * is module state that outlives a test, which is why the setup lets time pass first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createInputYield, runGeneratorAsync, runInFrames, waitForInputIdle } from './input-yield';

/**
 * Counts only once `createInputYield` or `waitForInputIdle` has put its listener on the window, so
 * a test makes its loop before it presses.
 */
const pressKey = (): boolean => document.body.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true }));

/** How long a pause takes, or null when there is none. */
async function lengthOf(pause: Promise<void> | undefined, press?: { after: number }): Promise<number | null> {
  if (!pause) return null;
  const start = performance.now();
  let length = 0;
  // Noted when the pause settles; a pause of 0 thus differs from null, no pause.
  void pause.then(() => {
    length = performance.now() - start;
  });
  if (press) {
    await vi.advanceTimersByTimeAsync(press.after);
    pressKey();
  }
  await vi.runAllTimersAsync();
  return length;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.advanceTimersByTime(1000); // the keys of the test before are long quiet
});

afterEach(() => {
  vi.useRealTimers();
});

test('without keys a loop pauses once for each slice', async () => {
  const check = createInputYield();
  vi.advanceTimersByTime(39);
  expect(check()).toBeUndefined();
  vi.advanceTimersByTime(1);
  expect(await lengthOf(check())).toBe(0);
  expect(check()).toBeUndefined();
});

test('while keys are pressed a loop waits until they have been quiet', async () => {
  const check = createInputYield();
  pressKey();
  vi.advanceTimersByTime(100);
  // 100 of the 400 quiet milliseconds have already passed.
  expect(await lengthOf(check())).toBe(300);
  pressKey();
  // The first wait ends at 400, finds the key pressed at 250 and goes on for another 250.
  expect(await lengthOf(check(), { after: 250 })).toBe(650);
  expect(waitForInputIdle()).toBeUndefined();
  // The last key is 400 ms old by now, so 600 of the 1000 remain.
  expect(await lengthOf(waitForInputIdle(1000))).toBe(600);
});

test('a generator runs on between its pauses', async () => {
  function* sum(): Generator<void, number> {
    let total = 0;
    for (let index = 1; index <= 4; index++) {
      // Two steps of 25 ms use up a slice of 40, so the pauses come after the second and the
      // fourth.
      vi.advanceTimersByTime(25);
      total += index;
      yield;
    }
    return total;
  }
  const running = runGeneratorAsync(sum(), createInputYield());
  await vi.runAllTimersAsync();
  expect(await running).toBe(10);
});

test('work in frames stops when nobody wants it any more', async () => {
  let steps = 0;
  const countTo = (wanted: number, isStopped: () => boolean): Promise<boolean> => {
    steps = 0;
    const step = (): boolean => {
      steps += 1;
      // With 3 ms a step and a budget of 6, a frame holds two steps: five take three frames.
      vi.advanceTimersByTime(3);
      return steps === wanted;
    };
    return runInFrames(step, isStopped, 6);
  };
  const finished = countTo(5, () => false);
  expect(steps).toBe(0); // not before the next frame
  await vi.runAllTimersAsync();
  expect([await finished, steps]).toEqual([true, 5]);
  // `isStopped` is asked before each step, so the fourth never runs.
  const stopped = countTo(5, () => steps === 3);
  await vi.runAllTimersAsync();
  expect([await stopped, steps]).toEqual([false, 3]);
});
