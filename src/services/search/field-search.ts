/** Ranked search over items with several fields, such as a channel with name and group. */
import { UNCATEGORIZED_GROUP } from '../playlist/channel';
import { mayHaveMore, type SearchHits, substringTier, TopKHeap } from './search-hits';
import { createFoldCache, foldText } from './text-fold';
import { queryTokens } from './token-match';
import { buildWordTable, findWordMatches, type PackedTexts, type WordTable } from './word-table';

export type { SearchHits };

export interface FieldDocument<T> {
  item: T;
  /** The folded fields, empty ones left out. */
  values: string[];
}

/** The folded fields of many items. */
export interface PackedIndex extends PackedTexts {
  count: number;
  /** Made by the first query that needs it. */
  words: WordTable | null;
}

/** Matches by single words come behind those that hold the whole query. */
const WORD_MATCH_SCORE = 10_000;
/** What a match loses for each field before its own. */
const LATER_FIELD_COST = 10;

const packedDocuments = new WeakMap<readonly FieldDocument<unknown>[], PackedIndex>();

export function buildFieldDocuments<T>(
  items: readonly T[],
  fields: (item: T) => readonly string[],
): FieldDocument<T>[] {
  const fold = createFoldCache();
  return items.map((item) => ({ item, values: foldFields(fields(item), fold) }));
}

export function buildPackedIndex(items: readonly (readonly string[])[]): PackedIndex {
  const fold = createFoldCache();
  return packValues(items.map((fields) => foldFields(fields, fold)));
}

/** @param tokenFallback also match word by word when fewer than `limit` items hold the whole query */
export function searchFieldIndex<T>(
  documents: readonly FieldDocument<T>[],
  query: string,
  limit: number,
  tokenFallback = true,
): SearchHits<T> {
  let index = packedDocuments.get(documents);
  if (!index) {
    index = packValues(documents.map(({ values }) => values));
    packedDocuments.set(documents, index);
  }
  const { items, hasMore } = searchPackedIndex(index, query, limit, tokenFallback);
  return { items: items.map((position) => documents[position]!.item), hasMore };
}

/** The same over a packed index; the items are positions. */
export function searchPackedIndex(
  index: PackedIndex,
  query: string,
  limit: number,
  tokenFallback = true,
): SearchHits<number> {
  const folded = foldText(query.trim());
  const tokens = queryTokens(query);
  if (!folded || !tokens.length || limit <= 0) return { items: [], hasMore: false };
  const best = new TopKHeap(Math.min(limit, index.count));
  const matched = new Uint8Array(index.count);
  let matches = addSubstringMatches(index, folded, best, matched);
  if (tokenFallback && matches < limit) {
    index.words ??= buildWordTable(index);
    matches += findWordMatches(index.words, tokens, LATER_FIELD_COST, matched, (score, item) =>
      best.add(WORD_MATCH_SCORE + score, item),
    );
  }
  return {
    items: best.sorted(),
    hasMore: mayHaveMore(matches, limit, index.count, tokenFallback),
  };
}

/** All items that match, by the given fields. */
export function searchItemsByFields<T>(
  items: readonly T[],
  fields: (item: T) => readonly string[],
  query: string,
): T[] {
  return searchFieldIndex(buildFieldDocuments(items, fields), query, items.length).items;
}

interface SearchableChannel {
  name: string;
  group: string;
  sourceName?: string;
}

/** The fields by which channels are found everywhere. */
export function channelSearchFields(channel: SearchableChannel): string[] {
  const group = channel.group === UNCATEGORIZED_GROUP ? '' : channel.group;
  return [channel.name, group, channel.sourceName ?? ''];
}

export function searchChannelsLocally<T extends SearchableChannel>(
  channels: readonly T[],
  query: string,
): T[] {
  return searchItemsByFields(channels, channelSearchFields, query);
}

function foldFields(fields: readonly string[], fold: (text: string) => string): string[] {
  return fields.filter((field) => field !== '').map(fold);
}

function packValues(items: readonly (readonly string[])[]): PackedIndex {
  const values: string[] = [];
  const valueStart = new Uint32Array(items.length + 1);
  items.forEach((item, i) => {
    for (const value of item) values.push(value);
    valueStart[i + 1] = values.length;
  });
  return { count: items.length, values, valueStart, words: null };
}

/** Items with a value that holds the whole query; returns how many. */
function addSubstringMatches(
  { count, values, valueStart }: PackedIndex,
  query: string,
  best: TopKHeap,
  matched: Uint8Array,
): number {
  let matches = 0;
  for (let item = 0; item < count; item++) {
    let score = Number.POSITIVE_INFINITY;
    const first = valueStart[item]!;
    for (let i = first; i < valueStart[item + 1]!; i++) {
      const value = values[i]!;
      const at = value.indexOf(query);
      if (at < 0) continue;
      const tier = substringTier(value, query, at);
      score = Math.min(score, tier * 1000 + (i - first) * 100 + at * 10 + value.length);
    }
    if (score === Number.POSITIVE_INFINITY) continue;
    best.add(score, item);
    matched[item] = 1;
    matches++;
  }
  return matches;
}
