/** Long loops, cut into pieces so short that the page loses no frame to them and the worker keeps no question waiting. */
import { nextTurn } from './waiting';

const SLICE_MS = 12;
/** Items between two looks at the clock. */
const TURN_ITEMS = 500;

/** Handles every item, and yields every few hundred of them. */
export function* eachInTurns<Item>(
  items: ArrayLike<Item>,
  handle: (item: Item, position: number) => void,
): Generator<void, void> {
  for (let position = 0; position < items.length; position++) {
    if (position % TURN_ITEMS === 0) yield;
    handle(items[position]!, position);
  }
}

/**
 * Runs such work to its end, and gives the thread a turn whenever a slice of time is used up. Unlike an input yield it
 * never waits for the viewer, who is waiting for the channels.
 */
export async function runInTurns<Result>(work: Generator<void, Result>): Promise<Result> {
  let start = performance.now();
  let step = work.next();
  while (!step.done) {
    if (performance.now() - start >= SLICE_MS) {
      await nextTurn();
      start = performance.now();
    }
    step = work.next();
  }
  return step.value;
}

/** Runs it to its end at once. */
export function runGeneratorSync<Result>(steps: Generator<unknown, Result, unknown>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}
