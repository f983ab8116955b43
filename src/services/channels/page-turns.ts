/** Long loops on the page, cut into pieces so short that no frame is lost to them. */
import { runGeneratorAsync } from '../timing/input-yield';
import { nextTurn } from '../timing/next-turn';

const SLICE_MS = 12;
/** Items between two looks at the clock. */
const TURN_ITEMS = 500;

/** Handles every item, and yields every few hundred of them. */
export function* eachInTurns<Item>(
  items: readonly Item[],
  handle: (item: Item, position: number) => void,
): Generator<void, void> {
  for (let position = 0; position < items.length; position++) {
    if (position % TURN_ITEMS === 0) yield;
    handle(items[position]!, position);
  }
}

/**
 * Runs such work to its end, and gives the page a turn whenever a slice of time is used up. Unlike an input yield it
 * never waits for the viewer, who is waiting for the channels.
 */
export function runInTurns<Result>(work: Generator<void, Result>): Promise<Result> {
  let start = performance.now();
  return runGeneratorAsync(work, () => {
    if (performance.now() - start < SLICE_MS) return undefined;
    return nextTurn().then(() => {
      start = performance.now();
    });
  });
}
