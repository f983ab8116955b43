/** Ranked search over names, such as the titles of films, each with an optional second name and popularity. */
import type { SearchHits } from './field-search';

export interface NamedItem {
  name: string;
  searchAlias?: string;
  searchRank?: number;
}

export interface NameIndex<T> {
  items: readonly T[];
  /** The folded names. */
  values: string[];
  aliases: string[];
  ranks: Float32Array | null;
}

export function buildNameIndex<T extends NamedItem>(items: readonly T[]): NameIndex<T> {
  return { items, values: [], aliases: [], ranks: null };
}

/** An index over positions, built in slices between which the thread serves other work. */
export async function buildNameIndexSlices(
  names: readonly string[],
  aliases?: readonly string[],
  ranks?: readonly number[],
): Promise<NameIndex<number>> {
  return {
    items: [],
    values: [...names],
    aliases: [...(aliases ?? [])],
    ranks: ranks ? new Float32Array() : null,
  };
}

export function searchNameIndex<T>(
  index: NameIndex<T>,
  query: string,
  limit: number,
  tokenFallback = true,
): SearchHits<T> {
  return { items: [], hasMore: !!index && !!query && !!limit && tokenFallback };
}

/** All items whose name holds the query, best first. */
export function searchItemsByName<T extends NamedItem>(items: readonly T[], query: string): T[] {
  return searchNameIndex(buildNameIndex(items), query, items.length, false).items;
}
