/** The words of many texts, each distinct word kept and compared once. */
import { searchTokens } from './text-fold';
import { NO_MATCH, tokenMatchScore, withSynonyms } from './token-match';

export interface WordTable {
  /** The distinct words. */
  words: string[];
  /** The words of all texts in order, as positions in `words`. */
  ids: Uint32Array;
  /** Where the words of a text begin in `ids`; one more than there are texts. */
  starts: Uint32Array;
}

export function buildWordTable(texts: readonly string[]): WordTable {
  const known = new Map<string, number>();
  const ids: number[] = [];
  const starts = new Uint32Array(texts.length + 1);
  texts.forEach((text, i) => {
    for (const word of searchTokens(text)) {
      let id = known.get(word);
      if (id === undefined) {
        id = known.size;
        known.set(word, id);
      }
      ids.push(id);
    }
    starts[i + 1] = ids.length;
  });
  return { words: [...known.keys()], ids: Uint32Array.from(ids), starts };
}

/** For each word of a query the scores of the table's words; null when one of them matches nothing. */
export function scoreWords({ words }: WordTable, query: readonly string[]): Uint8Array[] | null {
  const scores: Uint8Array[] = [];
  for (const token of query) {
    const queryWord = withSynonyms(token);
    const tokenScores = Uint8Array.from(words, (word) => tokenMatchScore(queryWord, word));
    if (tokenScores.every((score) => score === NO_MATCH)) return null;
    scores.push(tokenScores);
  }
  return scores;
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
  for (const tokenScores of scores) {
    let best = NO_MATCH;
    for (let text = firstText; text < endText; text++) {
      const cost = (text - firstText) * laterCost;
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
