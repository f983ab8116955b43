/** Scores below it and places below this share one number without loss. */
const PLACES = 2 ** 24;

/**
 * Keeps the best of many matches, each a whole-number score (the lower, the better) and a place in the list,
 * which decides between equal scores. Both are held in one number: that orders tens of thousands of matches in
 * a few milliseconds.
 */
export class TopKHeap {
  /** A heap with the worst match on top, once it is full. */
  private readonly kept: Float64Array;
  private count = 0;

  constructor(private readonly limit: number) {
    this.kept = new Float64Array(limit);
  }

  add(score: number, place: number): void {
    const { kept, limit } = this;
    const match = score * PLACES + place;
    if (this.count < limit) {
      kept[this.count++] = match;
      if (this.count === limit) for (let i = limit >> 1; i >= 0; i--) this.sink(i);
    } else if (match < kept[0]!) {
      kept[0] = match;
      this.sink(0);
    }
  }

  /** The places of the kept matches, best first. */
  sorted(): number[] {
    const matches = this.kept.slice(0, this.count).sort();
    const places = new Array<number>(matches.length);
    for (let i = 0; i < matches.length; i++) places[i] = matches[i]! & (PLACES - 1);
    return places;
  }

  private sink(from: number): void {
    const { kept, limit } = this;
    const match = kept[from]!;
    let at = from;
    for (let child = 2 * at + 1; child < limit; child = 2 * at + 1) {
      if (child + 1 < limit && kept[child + 1]! > kept[child]!) child++;
      if (kept[child]! <= match) break;
      kept[at] = kept[child]!;
      at = child;
    }
    kept[at] = match;
  }
}
