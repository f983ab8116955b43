import { lowestIndex } from '../lowest-index';
import type { Programme } from './guide-types';

/** Answers what is on when, for the programmes of one guide channel. Times in ms. */
export class ProgrammeTimeIndex {
  /** By their start. */
  readonly programmes: readonly Programme[];
  private readonly starts: Float64Array;
  /** At each place, the latest end of all programmes up to there: long ones may overlap others. */
  private readonly maxStops: Float64Array;

  constructor(list: readonly Programme[]) {
    const isOrdered = list.every(({ start }, i) => i === 0 || list[i - 1]!.start <= start);
    this.programmes = isOrdered ? list : list.toSorted((a, b) => a.start - b.start);
    this.starts = Float64Array.from(this.programmes, ({ start }) => start);
    let latest = Number.NEGATIVE_INFINITY;
    this.maxStops = Float64Array.from(this.programmes, ({ stop }) => {
      latest = Math.max(latest, stop);
      return latest;
    });
  }

  /** Of several at the same time, the one that began first. */
  currentAt(time: number): Programme | null {
    for (let at = firstAbove(this.maxStops, time); at < this.starts.length; at++) {
      if (this.starts[at]! > time) return null;
      if (this.programmes[at]!.stop > time) return this.programmes[at]!;
    }
    return null;
  }

  /** Those that begin from `from` on and before `to`. */
  startingInRange(from: number, to: number): Programme[] {
    return to <= from ? [] : this.programmes.slice(firstFrom(this.starts, from), firstFrom(this.starts, to));
  }

  /** Those that are on at some moment between the two. */
  intersectingRange(from: number, to: number): Programme[] {
    if (to <= from) return [];
    const found = this.programmes.slice(firstAbove(this.maxStops, from), firstFrom(this.starts, to));
    return found.filter(({ stop }) => stop > from);
  }

  upcomingAfter(time: number, count: number): Programme[] {
    const first = firstAbove(this.starts, time);
    return this.programmes.slice(first, first + Math.max(0, count));
  }

  atStart(time: number): Programme | null {
    const at = firstFrom(this.starts, time);
    return this.starts[at] === time ? this.programmes[at]! : null;
  }
}

/** The first place of a rising list whose value is at least that large. */
function firstFrom(values: Float64Array, value: number): number {
  return lowestIndex(values.length, (index) => values[index]! >= value);
}

/** As `firstFrom`, but larger. */
function firstAbove(values: Float64Array, value: number): number {
  return lowestIndex(values.length, (index) => values[index]! > value);
}
