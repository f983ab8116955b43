/** What a provider's name for a copy says: the title, its year, and the code for language and quality before it. */

import { ISO_639_1_CODES } from '../languages/iso-639';

const LANGUAGES: ReadonlySet<string> = new Set(ISO_639_1_CODES);
/** "EN - ", "4K-DE - ", "TOP10 - ". */
const PREFIX_CODE = /^[A-Z0-9][A-Z0-9+.]*(?:-[A-Z0-9+.]+)*\s+-\s*/;
const LIST_NUMBER = /^\d{1,3}\.\s+/;
/** Lists of the best write their numbers close to the title: "TOP10 - 3.Title". */
const CLOSE_LIST_NUMBER = /^\d{1,3}\.(?=\S)/;
const YEAR_AFTER_DOT = /(?<=\S)\.((?:19|20)\d\d)$/;
const YEAR_IN_BRACKETS = /\s*\(((?:19|20)\d\d)\)$/;

/** The title alone; the whole name when nothing would be left. */
export function cleanTitleName(name: string): string {
  const whole = name.trim();
  const [prefix = ''] = PREFIX_CODE.exec(whole) ?? [];
  let title = whole.slice(prefix.length).replace(LIST_NUMBER, '');
  if (/TOP/i.test(prefix)) title = title.replace(CLOSE_LIST_NUMBER, '');
  title = title.replace(/\.(?:19|20)\d\d$/, '');
  if (!/\s/.test(title) && /[a-z]\.[a-z]/i.test(title)) title = title.replaceAll('.', ' ');
  return (
    title
      .replace(YEAR_IN_BRACKETS, '')
      .replace(/\s{2,}/g, ' ')
      .trim() || whole
  );
}

/** The year at the end of a name, or 0. */
export function yearInName(name: string): number {
  const whole = name.trim();
  return Number((YEAR_IN_BRACKETS.exec(whole) ?? YEAR_AFTER_DOT.exec(whole))?.[1] ?? 0);
}

/** The year in brackets, wherever it stands, or 0. */
export function bracketedYear(name: string): number {
  return Number(/\(((?:19|20)\d\d)\)/.exec(name)?.[1] ?? 0);
}

/** The short text before " - ", or empty. */
export function namePrefix(name: string): string {
  return /^(.{1,18}?)\s+-\s/.exec(name.trim())?.[1]?.trim() ?? '';
}

/** As the viewer's list of hidden versions has it. */
export function versionTag(name: string): string {
  return namePrefix(name).toUpperCase();
}

/** The first language code in the prefix, or empty. */
export function prefixLanguage(name: string): string {
  const parts = namePrefix(name)
    .toLowerCase()
    .split(/[^a-z]+/);
  return parts.find((part) => part.length === 2 && LANGUAGES.has(part)) ?? '';
}

/** Letters and digits in lower case: names that differ only in signs have the same. */
export function compareKey(text: string): string {
  // \p{Lo}: scripts without capitals, such as Arabic or Chinese, or all their titles would be the same.
  return text.toLowerCase().replace(/[^0-9a-z\u00C0-\u024F\u0370-\u03FF\u0400-\u04FF\p{Lo}]+/gu, '');
}

/** The title as the English copy has it, else one without a language, else any; the shortest name of equals. */
export function bestVersionName(versions: readonly { name: string }[]): string {
  const versionLanguageRank = ({ name }: { name: string }): number => {
    const language = versions.length > 1 ? prefixLanguage(name) : 'en';
    return language === 'en' ? 0 : language === '' ? 1 : 2;
  };
  const [best] = versions
    .filter(({ name }) => name !== '')
    .map((version) => ({ name: version.name, rank: versionLanguageRank(version) }))
    .sort((a, b) => a.rank - b.rank || a.name.length - b.name.length);
  return best ? cleanTitleName(best.name) : '';
}
