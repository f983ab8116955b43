/** Ranked search over names, such as the titles of films, each with an optional second name and popularity. */
import { eachInTurns, runGeneratorSync, runInTurns } from '../timing/page-turns';
import type { PackedTexts } from './packed-texts';
import {
  mayHaveMore,
  type SearchHits,
  substringTier,
  TIER_TEXT_START,
  TIER_WHOLE_TEXT,
  TIER_WORD_START,
  TopKHeap,
} from './search-hits';
import { createFoldCache, foldText } from './text-fold';
import { queryTokens } from './token-match';
import { findWordMatches, type WordTable, wordTableSteps } from './word-table';

export interface NamedItem {
  name: string;
  searchAlias?: string;
  /** Popularity. */
  searchRank?: number;
}

export interface NameIndex<T> {
  items: readonly T[];
  /** The folded names. */
  values: string[];
  /** The folded second names, '' where there is none; null when no item has one. */
  aliases: string[] | null;
  /** Null when all items are equally popular. */
  ranking: Ranking | null;
  /** The words of each name and, with aliases, of each alias behind it. Else made by the first query that needs it. */
  words: WordTable | null;
}

/** The items by popularity, the most popular first. */
interface Ranking {
  itemAt: Uint32Array;
  placeOf: Uint32Array;
}

/** Joins the names of one title. */
const NAME_SEGMENT_SEPARATOR = ' / ';

/** Behind all tiers of a match of the whole query. */
const TIER_WORDS = 10;
/** Longer texts and later positions count as this. */
const MAX_PART = 2 ** 12 - 1;

export function buildNameIndex<T extends NamedItem>(items: readonly T[]): NameIndex<T> {
  const fold = createFoldCache();
  const ranked = items.some((item) => item.searchRank);
  return nameIndex(
    items,
    items.map((item) => fold(item.name)),
    items.map((item) => fold(item.searchAlias ?? '')),
    ranked ? items.map((item) => item.searchRank ?? 0) : [],
  );
}

/** An index over positions with its words, built in slices between which the thread serves other work. */
export function buildNameIndexSlices(
  names: readonly string[],
  aliases: readonly string[] = [],
  ranks: readonly number[] = [],
): Promise<NameIndex<number>> {
  return runInTurns(nameIndexSteps(names, aliases, ranks));
}

function* nameIndexSteps(
  names: readonly string[],
  aliases: readonly string[],
  ranks: readonly number[],
): Generator<void, NameIndex<number>> {
  const fold = createFoldCache();
  const foldedNames: string[] = [];
  const foldedAliases: string[] = [];
  yield* eachInTurns(names, (name, position) => {
    foldedNames.push(fold(name));
    foldedAliases.push(fold(aliases[position] ?? ''));
  });
  const index = nameIndex([...names.keys()], foldedNames, foldedAliases, ranks);
  yield;
  return { ...index, words: yield* wordTableSteps(packNames(index)) };
}

export function searchNameIndex<T>(
  index: NameIndex<T>,
  query: string,
  limit: number,
  tokenFallback = true,
): SearchHits<T> {
  const folded = foldText(query.trim());
  if (!folded || limit <= 0) return { items: [], hasMore: false };
  const { items, ranking } = index;
  const best = new TopKHeap(Math.min(limit, items.length));
  const matched = new Uint8Array(items.length);
  let matches = addNameMatches(index, folded, best, matched);
  if (tokenFallback && matches < limit) matches += addWordMatches(index, query, best, matched);
  return {
    items: best.sorted().map((place) => items[ranking ? ranking.itemAt[place]! : place]!),
    hasMore: mayHaveMore(matches, limit, items.length, tokenFallback),
  };
}

/** All items whose name holds the query, best first. */
export function searchItemsByName<T extends NamedItem>(items: readonly T[], query: string): T[] {
  return searchNameIndex(buildNameIndex(items), query, items.length, false).items;
}

function nameIndex<T>(
  items: readonly T[],
  values: string[],
  aliases: string[],
  ranks: readonly number[],
): NameIndex<T> {
  return {
    items,
    values,
    aliases: aliases.some((alias) => alias !== '') ? aliases : null,
    ranking: ranks.length === items.length ? rankingOf(Float32Array.from(ranks)) : null,
    words: null,
  };
}

function rankingOf(ranks: Float32Array): Ranking {
  const itemAt = Uint32Array.from(ranks.keys()).sort((a, b) => ranks[b]! - ranks[a]! || a - b);
  const placeOf = new Uint32Array(itemAt.length);
  itemAt.forEach((item, place) => {
    placeOf[item] = place;
  });
  return { itemAt, placeOf };
}

/** Tier first, then position, then length. */
function matchScore(tier: number, position: number, length: number): number {
  return (tier * (MAX_PART + 1) + Math.min(position, MAX_PART)) * (MAX_PART + 1) + Math.min(length, MAX_PART);
}

/** Items whose name or alias holds the whole query; returns how many. */
function addNameMatches<T>(index: NameIndex<T>, query: string, best: TopKHeap, matched: Uint8Array): number {
  const { values, aliases, ranking } = index;
  let matches = 0;
  for (let item = 0; item < values.length; item++) {
    const name = fitInText(values[item]!, query);
    const alias = aliases && fitInText(aliases[item]!, query);
    const fit = !name || (alias && isBetter(alias, name)) ? alias : name;
    if (!fit) continue;
    best.add(matchScore(fit.tier, fit.position, fit.length), ranking ? ranking.placeOf[item]! : item);
    matched[item] = 1;
    matches++;
  }
  return matches;
}

/** How a text holds the query. */
interface TextFit {
  tier: number;
  position: number;
  length: number;
}

function isBetter(a: TextFit, b: TextFit): boolean {
  return a.tier < b.tier || (a.tier === b.tier && a.position < b.position);
}

/** Where a text holds the query; each of several names joined in it counts like a text of its own. */
function fitInText(text: string, query: string): TextFit | null {
  const position = text.indexOf(query);
  if (position < 0) return null;
  const tier = substringTier(text, query, position);
  if (tier === TIER_WORD_START && text.endsWith(NAME_SEGMENT_SEPARATOR, position)) {
    const end = text.indexOf(NAME_SEGMENT_SEPARATOR, position);
    const length = (end < 0 ? text.length : end) - position;
    return { tier: length === query.length ? TIER_WHOLE_TEXT : TIER_TEXT_START, position: 0, length };
  }
  if (tier === TIER_TEXT_START && text.indexOf(NAME_SEGMENT_SEPARATOR) === query.length) {
    return { tier: TIER_WHOLE_TEXT, position, length: query.length };
  }
  return { tier, position, length: text.length };
}

/** Further items that answer every word of the query; returns how many. */
function addWordMatches<T>(index: NameIndex<T>, query: string, best: TopKHeap, matched: Uint8Array): number {
  const { values, ranking } = index;
  const tokens = queryTokens(query);
  if (!tokens.length) return 0;
  index.words ??= runGeneratorSync(wordTableSteps(packNames(index)));
  return findWordMatches(index.words, tokens, 0, matched, (score, item) =>
    best.add(matchScore(TIER_WORDS, score, values[item]!.length), ranking ? ranking.placeOf[item]! : item),
  );
}

/** Each name, with its alias behind it where there are any. */
function packNames<T>({ values, aliases }: NameIndex<T>): PackedTexts {
  const perItem = aliases ? 2 : 1;
  const texts = aliases ? values.flatMap((name, item) => [name, aliases[item]!]) : values;
  return {
    texts,
    values: Uint32Array.from(texts.keys()),
    valueStart: Uint32Array.from({ length: values.length + 1 }, (_, item) => item * perItem),
  };
}
