/** Turns text into the form in which it is compared, and splits it into words. */

const ASCII = /^[\0-\x7f]*$/;
const WORDS = /[\p{L}\p{N}]+/gu;
const WORDS_WITH_PLUS = /[\p{L}\p{N}+]+/gu;
const WORD_CHAR = /^[\p{L}\p{N}]/u;
const PLAIN_WORD = /^[\p{L}\p{N}]+$/u;
/** The last three are Arabic marks outside the property. */
const ALL_MARKS = /[\p{Diacritic}\u0653\u0654\u0655]+/gu;
const HAN_OR_ARABIC = /[\p{Script=Han}\p{Script=Arabic}]/u;

/** Without Latin accents and in lower case. */
export function foldText(text: string): string {
  if (ASCII.test(text)) return text.toLowerCase();
  return text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]+/g, '')
    .toLowerCase();
}

/** The words of a folded text: its runs of letters and digits. */
export function searchTokens(folded: string): string[] {
  return folded.match(WORDS) ?? [];
}

/** The same with "+" as a letter, as in "18+". */
export function searchWordsWithPlus(folded: string): string[] {
  return folded.match(WORDS_WITH_PLUS) ?? [];
}

/** Asked for hundreds of thousands of texts at once, and nearly always about a blank. */
export function isWordChar(character: string): boolean {
  return character !== ' ' && WORD_CHAR.test(character);
}

/** True for a text of letters and digits only. */
export function isPlainWord(text: string): boolean {
  return PLAIN_WORD.test(text);
}

/** Removes the marks of every script, also those that `foldText` keeps. */
export function stripAllMarks(decomposed: string): string {
  return decomposed.replace(ALL_MARKS, '');
}

export function hasHanOrArabic(text: string): boolean {
  return HAN_OR_ARABIC.test(text);
}

/** Folds each distinct text of one index once. */
export function createFoldCache(): (text: string) => string {
  const folded = new Map<string, string>();
  return (text) => {
    let result = folded.get(text);
    if (result === undefined) {
      result = foldText(text);
      folded.set(text, result);
    }
    return result;
  };
}
