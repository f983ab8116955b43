/** The words of many items, each distinct word kept and compared once. */
import { eachInTurns } from '../timing/page-turns';
import type { PackedTexts } from './packed-texts';
import { searchTokens } from './text-fold';
import { NO_MATCH, type QueryWord, tokenMatchScore, withSynonyms } from './token-match';

export interface WordTable {
  /** Of each item, as they were packed. */
  values: Uint32Array;
  valueStart: Uint32Array;
  /** The distinct words, and their first and last characters, which rule out most of them at a glance. */
  words: string[];
  initials: Uint16Array;
  finals: Uint16Array;
  /** The words of all distinct texts in order, as positions in `words`, and where those of a text begin. */
  ids: Uint32Array;
  idStart: Uint32Array;
  /** The items that hold each word, word by word, and where those of a word begin. */
  holders: Uint32Array;
  holderStart: Uint32Array;
}

export function* wordTableSteps({ texts, values, valueStart }: PackedTexts): Generator<void, WordTable> {
  const known = new Map<string, number>();
  const ids: number[] = [];
  const idStart = new Uint32Array(texts.length + 1);
  yield* eachInTurns(texts, (text, position) => {
    for (const word of searchTokens(text)) {
      let id = known.get(word);
      if (id === undefined) {
        id = known.size;
        known.set(word, id);
      }
      ids.push(id);
    }
    idStart[position + 1] = ids.length;
  });
  const words = [...known.keys()];
  const initials = Uint16Array.from(words, (word) => word.charCodeAt(0));
  const finals = Uint16Array.from(words, (word) => word.charCodeAt(word.length - 1));
  yield;
  const lists = { values, valueStart, ids: Uint32Array.from(ids), idStart };
  return { ...lists, words, initials, finals, ...(yield* listHolders(lists, words.length)) };
}

/**
 * Finds the items that answer every word of a query, those already marked left out.
 * @param laterCost added to a word's score for each value of the item before the one that answers it
 * @returns how many there are
 */
export function findWordMatches(
  table: WordTable,
  query: readonly string[],
  laterCost: number,
  marked: Uint8Array,
  add: (score: number, item: number) => void,
): number {
  const answers = query.map((token) => scoreWords(table, withSynonyms(token)));
  const rarest = answers.reduce((a, b) => (b.holders < a.holders ? b : a));
  if (!rarest.holders) return 0;
  let matches = 0;
  for (const word of rarest.matching) {
    for (let i = table.holderStart[word]!; i < table.holderStart[word + 1]!; i++) {
      const item = table.holders[i]!;
      if (marked[item]) continue;
      marked[item] = 1;
      const score = scoreItem(table, answers, item, laterCost);
      if (score === null) continue;
      add(score, item);
      matches++;
    }
  }
  return matches;
}

/** How the words of the table answer one word of a query. */
interface WordAnswers {
  scores: Uint8Array;
  matching: number[];
  /** How often the matching words occur. */
  holders: number;
}

function scoreWords({ words, initials, finals, holderStart }: WordTable, queryWord: QueryWord): WordAnswers {
  const answers: WordAnswers = {
    scores: new Uint8Array(words.length).fill(NO_MATCH),
    matching: [],
    holders: 0,
  };
  const possibleInitials = new Uint8Array(2 ** 16);
  for (const text of [queryWord.text, ...queryWord.synonyms]) possibleInitials[text.charCodeAt(0)] = 1;
  // One edit can't change both ends of a word.
  const final = queryWord.text.charCodeAt(queryWord.text.length - 1);
  for (let i = 0; i < words.length; i++) {
    if (!possibleInitials[initials[i]!] && finals[i] !== final) continue;
    const score = tokenMatchScore(queryWord, words[i]!);
    if (score === NO_MATCH) continue;
    answers.scores[i] = score;
    answers.matching.push(i);
    answers.holders += holderStart[i + 1]! - holderStart[i]!;
  }
  return answers;
}

/** The sum of the best scores for each word of the query; null when one is missing. */
function scoreItem(
  { values, valueStart, ids, idStart }: WordTable,
  answers: readonly WordAnswers[],
  item: number,
  laterCost: number,
): number | null {
  let sum = 0;
  for (const { scores } of answers) {
    let best = NO_MATCH;
    for (let value = valueStart[item]!, cost = 0; value < valueStart[item + 1]!; value++, cost += laterCost) {
      const text = values[value]!;
      for (let i = idStart[text]!; i < idStart[text + 1]!; i++) {
        const score = scores[ids[i]!]!;
        if (score !== NO_MATCH && score + cost < best) best = score + cost;
      }
    }
    if (best === NO_MATCH) return null;
    sum += best;
  }
  return sum;
}

function* listHolders(
  { values, valueStart, ids, idStart }: Pick<WordTable, 'values' | 'valueStart' | 'ids' | 'idStart'>,
  wordCount: number,
): Generator<void, Pick<WordTable, 'holders' | 'holderStart'>> {
  const holderStart = new Uint32Array(wordCount + 1);
  yield* eachInTurns(values, (text) => {
    for (let i = idStart[text]!; i < idStart[text + 1]!; i++) holderStart[ids[i]! + 1]!++;
  });
  for (let word = 0; word < wordCount; word++) holderStart[word + 1]! += holderStart[word]!;
  const next = holderStart.slice();
  const holders = new Uint32Array(holderStart[wordCount]!);
  yield* eachInTurns(valueStart.subarray(1), (end, item) => {
    for (let value = valueStart[item]!; value < end; value++) {
      const text = values[value]!;
      for (let i = idStart[text]!; i < idStart[text + 1]!; i++) holders[next[ids[i]!]!++] = item;
    }
  });
  return { holders, holderStart };
}
