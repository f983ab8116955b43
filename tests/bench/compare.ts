/**
 * Compares ways to do the same work, in turns within one run, so that a busy machine slows all alike.
 * A benchmark stands beside its module as `name.bench.ts` and runs with `npm run bench` (or
 * `npm run bench -- name`) in the installed browser:
 *
 *   import { test } from 'vitest';
 *   import { compare } from '../../../tests/bench/compare';
 *
 *   test('reading 100,000 names', () =>
 *     compare({
 *       'one plain pass': () => names.filter((name) => name.includes('sport')),   // the measure: 1.00
 *       'search index': () => index.query('sport'),
 *     }));
 *
 * The first contender is the measure for the others; a promise that one returns is awaited. `atMost` makes
 * the run fail when a ratio grows beyond it.
 */

export interface CompareOptions {
  /** Turns that count; two more come first, to warm up. */
  rounds?: number;
  /** Highest ratio of medians that still passes, for each named contender. */
  atMost?: Record<string, number>;
  /** Longest hold that still passes, in ms, for each named contender. */
  heldAtMost?: Record<string, number>;
}

export interface Timing {
  median: number;
  p95: number;
  /** Longest time that the thread was held without a pause, in the best turn: others hold it, too. */
  longestHold: number;
}

export async function compare(
  contenders: Record<string, () => unknown>,
  { rounds = 15, atMost = {}, heldAtMost = {} }: CompareOptions = {},
): Promise<Record<string, Timing>> {
  const times = new Map(Object.keys(contenders).map((name) => [name, [] as number[]]));
  const holds = new Map(Object.keys(contenders).map((name) => [name, [] as number[]]));
  for (let round = -2; round < rounds; round++) {
    for (const [name, work] of Object.entries(contenders)) {
      const { elapsed, longestHold } = await timed(work);
      if (round < 0) continue;
      times.get(name)?.push(elapsed);
      holds.get(name)?.push(longestHold);
    }
  }
  const timings = Object.fromEntries(
    [...times].map(([name, list]) => {
      const longestHold = Math.min(...(holds.get(name) ?? []));
      return [name, { median: quantile(list, 0.5), p95: quantile(list, 0.95), longestHold }];
    }),
  );
  report(timings);
  for (const [name, limit] of Object.entries(atMost)) {
    const ratio = ratioOf(timings, name);
    if (!(ratio <= limit))
      throw new Error(`"${name}" takes ${ratio.toFixed(2)} times as long; at most ${limit} is fine`);
  }
  for (const [name, limit] of Object.entries(heldAtMost)) {
    const hold = timings[name]?.longestHold ?? Number.NaN;
    if (!(hold <= limit))
      throw new Error(`"${name}" holds the page for ${hold} ms; at most ${limit} is fine`);
  }
  return timings;
}

const TICK = 4;

/** A timer that is due all the time shows how long the work kept it waiting. */
async function timed(work: () => unknown): Promise<{ elapsed: number; longestHold: number }> {
  let last = performance.now();
  let longestHold = 0;
  const tick = () => {
    const now = performance.now();
    longestHold = Math.max(longestHold, now - last);
    last = now;
  };
  const timer = setInterval(tick, TICK);
  const start = last;
  await work();
  tick();
  clearInterval(timer);
  return { elapsed: last - start, longestHold };
}

function quantile(values: readonly number[], part: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * part))] ?? 0;
}

function ratioOf(timings: Record<string, Timing>, name: string): number {
  const [first] = Object.values(timings);
  return (timings[name]?.median ?? Number.NaN) / (first?.median ?? Number.NaN);
}

function report(timings: Record<string, Timing>): void {
  const width = Math.max(...Object.keys(timings).map((name) => name.length));
  const milliseconds = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ms`.padStart(9);
  const lines = Object.entries(timings).map(([name, { median, p95, longestHold }]) => {
    const ratio = `${ratioOf(timings, name).toFixed(2)}x`.padStart(8);
    return `  ${name.padEnd(width)}${ratio}   median${milliseconds(median)}   p95${milliseconds(p95)}   held${milliseconds(longestHold)}`;
  });
  console.log(lines.join('\n'));
}
