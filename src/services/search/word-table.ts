/** The words of many texts, each distinct word kept and compared once. */
import { searchTokens } from './text-fold';
import { NO_MATCH, type QueryWord, tokenMatchScore, withSynonyms } from './token-match';

export interface WordTable {
  /** The distinct words, and their first and last characters, which rule out most of them at a glance. */
  words: string[];
  initials: Uint16Array;
  finals: Uint16Array;
  /** The words of all texts in order, as positions in `words`. */
  ids: Uint32Array;
  /** Where the words of a text begin in `ids`; one more than there are texts. */
  starts: Uint32Array;
}

export function buildWordTable(texts: readonly string[]): WordTable {
  const known = new Map<string, number>();
  const ids: number[] = [];
  const starts = new Uint32Array(texts.length + 1);
  for (let text = 0; text < texts.length; text++) {
    for (const word of searchTokens(texts[text]!)) {
      let id = known.get(word);
      if (id === undefined) {
        id = known.size;
        known.set(word, id);
      }
      ids.push(id);
    }
    starts[text + 1] = ids.length;
  }
  const words = [...known.keys()];
  return {
    words,
    initials: Uint16Array.from(words, (word) => word.charCodeAt(0)),
    finals: Uint16Array.from(words, (word) => word.charCodeAt(word.length - 1)),
    ids: Uint32Array.from(ids),
    starts,
  };
}

/** For each word of a query the scores of the table's words; null when one of them matches nothing. */
export function scoreWords(table: WordTable, query: readonly string[]): Uint8Array[] | null {
  const scores: Uint8Array[] = [];
  for (const token of query) {
    const tokenScores = scoreWordsFor(withSynonyms(token), table);
    if (!tokenScores) return null;
    scores.push(tokenScores);
  }
  return scores;
}

function scoreWordsFor(queryWord: QueryWord, { words, initials, finals }: WordTable): Uint8Array | null {
  const scores = new Uint8Array(words.length).fill(NO_MATCH);
  const possibleInitials = new Uint8Array(2 ** 16);
  for (const text of [queryWord.text, ...queryWord.synonyms]) possibleInitials[text.charCodeAt(0)] = 1;
  // One edit can't change both ends of a word.
  const final = queryWord.text.charCodeAt(queryWord.text.length - 1);
  let found = false;
  for (let i = 0; i < words.length; i++) {
    if (!possibleInitials[initials[i]!] && finals[i] !== final) continue;
    const score = tokenMatchScore(queryWord, words[i]!);
    scores[i] = score;
    if (score !== NO_MATCH) found = true;
  }
  return found ? scores : null;
}

/**
 * How well the texts from one to before another answer a query together; null when a word of it is missing.
 * @param laterCost added for each text that a word's match stands behind
 */
export function wordMatchScore(
  { ids, starts }: WordTable,
  scores: readonly Uint8Array[],
  firstText: number,
  endText: number,
  laterCost: number,
): number | null {
  let sum = 0;
  for (let token = 0; token < scores.length; token++) {
    const tokenScores = scores[token]!;
    let best = NO_MATCH;
    for (let text = firstText, cost = 0; text < endText; text++, cost += laterCost) {
      for (let i = starts[text]!; i < starts[text + 1]!; i++) {
        const score = tokenScores[ids[i]!]!;
        if (score !== NO_MATCH && score + cost < best) best = score + cost;
      }
    }
    if (best === NO_MATCH) return null;
    sum += best;
  }
  return sum;
}
