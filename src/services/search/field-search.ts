/** Ranked search over items with several fields, such as a channel with name and group. */
import { UNCATEGORIZED_GROUP } from '../playlist/channel';
import { runGeneratorSync } from '../timing/page-turns';
import { type PackedTexts, packTexts } from './packed-texts';
import { mayHaveMore, type SearchHits, substringTier, TopKHeap } from './search-hits';
import { createFoldCache, foldText } from './text-fold';
import { queryTokens } from './token-match';
import { findWordMatches, type WordTable, wordTableSteps } from './word-table';

export type { SearchHits };

export interface FieldDocument<T> {
  item: T;
  /** The folded fields. */
  values: string[];
}

/** The folded fields of many items. */
export interface PackedIndex extends PackedTexts {
  /** Else made by the first query that needs it. */
  words: WordTable | null;
}

/** Matches by single words come behind those that hold the whole query. */
const WORD_MATCH_SCORE = 10_000;
/** What a match loses for each field before its own. */
const LATER_FIELD_COST = 10;

const NOT_THERE = 2 ** 31 - 1;

const packedDocuments = new WeakMap<readonly FieldDocument<unknown>[], PackedIndex>();

export function buildFieldDocuments<T>(
  items: readonly T[],
  fields: (item: T) => readonly string[],
): FieldDocument<T>[] {
  const fold = createFoldCache();
  return items.map((item) => ({ item, values: fields(item).map(fold) }));
}

export function buildPackedIndex(items: readonly (readonly string[])[]): PackedIndex {
  return { ...runGeneratorSync(packTexts(items, (fields) => fields)), words: null };
}

/** The same with its words, in steps that leave room for questions. */
export function* packedIndexSteps(items: readonly (readonly string[])[]): Generator<void, PackedIndex> {
  const packed = yield* packTexts(items, (fields) => fields);
  return { ...packed, words: yield* wordTableSteps(packed) };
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
    index = buildPackedIndex(documents.map(({ values }) => values));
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
  const count = index.valueStart.length - 1;
  const best = new TopKHeap(Math.min(limit, count));
  const matched = new Uint8Array(count);
  let matches = addSubstringMatches(index, folded, best, matched);
  if (tokenFallback && matches < limit) {
    index.words ??= runGeneratorSync(wordTableSteps(index));
    matches += findWordMatches(index.words, tokens, LATER_FIELD_COST, matched, (score, item) =>
      best.add(WORD_MATCH_SCORE + score, item),
    );
  }
  return {
    items: best.sorted(),
    hasMore: mayHaveMore(matches, limit, count, tokenFallback),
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

/** Items with a text that holds the whole query; returns how many. */
function addSubstringMatches(
  { texts, values, valueStart }: PackedIndex,
  query: string,
  best: TopKHeap,
  matched: Uint8Array,
): number {
  const scores = new Int32Array(texts.length);
  for (let i = 0; i < texts.length; i++) {
    const text = texts[i]!;
    const at = text.indexOf(query);
    scores[i] = at < 0 ? NOT_THERE : substringTier(text, query, at) * 1000 + at * 10 + text.length;
  }
  let matches = 0;
  for (let item = 0; item < matched.length; item++) {
    let score = NOT_THERE;
    const first = valueStart[item]!;
    for (let i = first; i < valueStart[item + 1]!; i++) {
      const own = scores[values[i]!]!;
      if (own !== NOT_THERE) score = Math.min(score, own + (i - first) * 100);
    }
    if (score === NOT_THERE) continue;
    best.add(score, item);
    matched[item] = 1;
    matches++;
  }
  return matches;
}
