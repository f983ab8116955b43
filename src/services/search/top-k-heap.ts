/**
 * Keeps the smallest of many numbers. Searches pack score and position of a match into one number, so that
 * tens of thousands of matches can be ordered without calling back.
 */
export class TopKHeap {
  /** A heap with the largest on top, once it is full. */
  private readonly kept: number[] = [];

  constructor(private readonly limit: number) {}

  add(value: number): void {
    const { kept, limit } = this;
    if (kept.length < limit) {
      kept.push(value);
      if (kept.length === limit) for (let i = limit >> 1; i >= 0; i--) this.sink(i);
    } else if (value < kept[0]!) {
      kept[0] = value;
      this.sink(0);
    }
  }

  /** The kept numbers, smallest first. */
  sorted(): Float64Array {
    return Float64Array.from(this.kept).sort();
  }

  private sink(from: number): void {
    const { kept } = this;
    const value = kept[from]!;
    let at = from;
    for (let child = 2 * at + 1; child < kept.length; child = 2 * at + 1) {
      if (child + 1 < kept.length && kept[child + 1]! > kept[child]!) child++;
      if (kept[child]! <= value) break;
      kept[at] = kept[child]!;
      at = child;
    }
    kept[at] = value;
  }
}
