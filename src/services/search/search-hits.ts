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
