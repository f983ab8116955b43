/** What a ranked search answers, and the rules that all of them share. */
import { isWordChar } from './text-fold';

export interface SearchHits<T> {
  /** Best first. */
  items: T[];
  /** More items match than were returned, or may do. */
  hasMore: boolean;
}

export const TIER_WHOLE_TEXT = 0;
export const TIER_TEXT_START = 1;
export const TIER_WORD_START = 2;
const TIER_INSIDE_WORD = 3;

/** How well a query found at some place of a text fits there; the lowest is the best. */
export function substringTier(text: string, query: string, at: number): number {
  if (at === 0) return text.length === query.length ? TIER_WHOLE_TEXT : TIER_TEXT_START;
  return isWordChar(text.charAt(at - 1)) ? TIER_INSIDE_WORD : TIER_WORD_START;
}

/** A full answer may have kept the search from looking for single words. */
export function mayHaveMore(matches: number, limit: number, total: number, tokenFallback: boolean): boolean {
  return matches > limit || (tokenFallback && matches >= limit && total > matches);
}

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
