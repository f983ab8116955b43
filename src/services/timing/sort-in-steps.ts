/** Sorts long lists and lets keys through meanwhile; at once, 200,000 titles would hold the page too long. */

import { YIELD_BATCH } from './input-yield';

/** A new list; equal items stay in their order. */
export function* sortInSteps<Item>(
  items: readonly Item[],
  compare: (a: Item, b: Item) => number,
): Generator<void, Item[]> {
  let runs: Item[][] = [];
  for (let at = 0; at < items.length; at += YIELD_BATCH) {
    runs.push(items.slice(at, at + YIELD_BATCH).sort(compare));
    yield;
  }
  while (runs.length > 1) {
    const longer: Item[][] = [];
    for (let at = 0; at < runs.length; at += 2) {
      longer.push(yield* merge(runs[at]!, runs[at + 1] ?? [], compare));
    }
    runs = longer;
  }
  return runs[0] ?? [];
}

function* merge<Item>(
  first: readonly Item[],
  second: readonly Item[],
  compare: (a: Item, b: Item) => number,
): Generator<void, Item[]> {
  const merged: Item[] = [];
  let at = 0;
  for (const item of first) {
    while (at < second.length && compare(second[at]!, item) < 0) {
      merged.push(second[at++]!);
      if (merged.length % YIELD_BATCH === 0) yield;
    }
    merged.push(item);
    if (merged.length % YIELD_BATCH === 0) yield;
  }
  return merged.concat(second.slice(at));
}
