/**
 * Pauses for loops over tens of thousands of items: they give the page a turn every few dozen milliseconds,
 * and stand back for as long as the viewer presses keys.
 */

import { wait } from './waiting';

/**
 * Called every so often by a loop. Without a promise the loop goes on at once; otherwise it waits, and then
 * looks whether it's still wanted.
 */
export type InputYield = () => Promise<void> | undefined;

/** Loops over titles, copies and the like ask after so many of them whether to pause. */
export const YIELD_BATCH = 2000;

const SLICE_MS = 40;
const KEY_SILENCE_MS = 400;

let lastKeyAt = Number.NEGATIVE_INFINITY;
let listening = false;

/** One for each loop, made when it starts. */
export function createInputYield(sliceMs = SLICE_MS): InputYield {
  listenForKeys();
  let sliceStart = performance.now();
  return () => {
    const now = performance.now();
    if (now - sliceStart < sliceMs && now - lastKeyAt >= KEY_SILENCE_MS) return undefined;
    return pauseUntilQuiet(KEY_SILENCE_MS).then(() => {
      sliceStart = performance.now();
    });
  };
}

/** Nothing when the keys have been quiet for that long, else a promise of that moment. */
export function waitForInputIdle(quietMs = KEY_SILENCE_MS): Promise<void> | undefined {
  listenForKeys();
  return performance.now() - lastKeyAt >= quietMs ? undefined : pauseUntilQuiet(quietMs);
}

/** Visits every item of a long list, with a chance to pause now and then. */
export async function visitAll<Item>(items: Iterable<Item>, visit: (item: Item) => void): Promise<void> {
  const pause = createInputYield();
  let visited = 0;
  for (const item of items) {
    visit(item);
    if (++visited % YIELD_BATCH === 0) await pause();
  }
}

/** Runs a generator to its end, with a chance to pause after each step. */
export async function runGeneratorAsync<Result>(
  steps: Generator<unknown, Result, unknown>,
  inputYield?: InputYield,
): Promise<Result> {
  let step = steps.next();
  while (!step.done) {
    const pause = inputYield?.();
    if (pause) await pause;
    step = steps.next();
  }
  return step.value;
}

/**
 * Repeats a small step, for at most `budgetMs` in each animation frame, until it answers true. Tells whether
 * it got there before `isStopped`.
 */
export async function runInFrames(
  step: () => boolean,
  isStopped: () => boolean,
  budgetMs: number,
): Promise<boolean> {
  for (;;) {
    await nextFrame();
    const start = performance.now();
    do {
      if (isStopped()) return false;
      if (step()) return true;
    } while (performance.now() - start < budgetMs);
  }
}

function nextFrame(): Promise<unknown> {
  return new Promise((resolve) => requestAnimationFrame(resolve));
}

async function pauseUntilQuiet(quietMs: number): Promise<void> {
  await wait(0);
  let remaining = lastKeyAt + quietMs - performance.now();
  while (remaining > 0) {
    await wait(remaining);
    remaining = lastKeyAt + quietMs - performance.now();
  }
}

/** At the window and in the capture phase: no handler can keep a key from it. */
function listenForKeys(): void {
  if (listening || typeof window === 'undefined') return;
  listening = true;
  window.addEventListener(
    'keydown',
    () => {
      lastKeyAt = performance.now();
    },
    { capture: true },
  );
}
