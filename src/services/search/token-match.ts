/** Matching word by word: prefixes, synonyms and slips of the finger. */
import { foldText, searchTokens } from './text-fold';

/** Said to a search field, but not looked for. */
const SEARCH_STOP_WORDS = new Set([
  'find',
  'me',
  'show',
  'watch',
  'for',
  'please',
  'channel',
  'channels',
  'program',
  'programs',
]);

const SEARCH_SYNONYMS = [
  ['sports', 'sport', 'footy', 'football', 'soccer', 'athletics'],
  ['kids', 'kid', 'children', 'child', 'cartoons', 'cartoon', 'animation', 'animated'],
  ['news', 'headlines', 'current affairs'],
  ['movies', 'movie', 'films', 'film', 'cinema'],
  ['music', 'songs', 'song', 'concerts', 'concert'],
  ['documentaries', 'documentary', 'docs', 'history', 'nature'],
];

/** The score of a word that doesn't match. Of the others the lowest is the best. */
export const NO_MATCH = 255;

const SCORE_EQUAL = 0;
const SCORE_PREFIX = 1;
const SCORE_ONE_EDIT = 2;
/** Added for a synonym. */
const SYNONYM = 4;
/** In shorter words one edit makes another word. */
const MIN_EDIT_LENGTH = 4;

/** The words of a query worth looking for; all of them when there are only stop words. */
export function queryTokens(query: string): string[] {
  const tokens = searchTokens(foldText(query));
  const telling = tokens.filter((token) => !SEARCH_STOP_WORDS.has(token));
  return telling.length ? telling : tokens;
}

/** True for equal texts and for one insertion, deletion, substitution or swap of neighbours. */
export function isOneEditApart(a: string, b: string): boolean {
  if (a.length > b.length) return isOneEditApart(b, a);
  const extra = b.length - a.length;
  if (extra > 1) return false;
  let at = 0;
  while (at < a.length && a.charCodeAt(at) === b.charCodeAt(at)) at++;
  if (extra) return a.endsWith(b.slice(at + 1));
  const swapped = at + 1 < a.length && a[at] === b[at + 1] && a[at + 1] === b[at];
  return a.slice(at + (swapped ? 2 : 1)) === b.slice(at + (swapped ? 2 : 1));
}

/** A word of the query, and others that mean the same. */
export interface QueryWord {
  text: string;
  synonyms: readonly string[];
}

export function withSynonyms(token: string): QueryWord {
  const group = SEARCH_SYNONYMS.find((words) => words.includes(token)) ?? [];
  return { text: token, synonyms: group.filter((word) => word !== token) };
}

/** How well a word of the index answers a word of the query. */
export function tokenMatchScore({ text, synonyms }: QueryWord, word: string): number {
  if (word.startsWith(text)) return word.length === text.length ? SCORE_EQUAL : SCORE_PREFIX;
  if (text.length >= MIN_EDIT_LENGTH && isOneEditApart(text, word)) return SCORE_ONE_EDIT;
  let best = NO_MATCH;
  for (const synonym of synonyms) {
    if (word === synonym) return SYNONYM + SCORE_EQUAL;
    if (word.startsWith(synonym)) best = SYNONYM + SCORE_PREFIX;
  }
  return best;
}
