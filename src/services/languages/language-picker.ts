/** The rows of the language picker: popular languages first, then all of them by letter. */
import { ISO_639_1_CODES } from './iso-639';
import { languageLabel, languageSortName } from './language-names';

export type LanguagePickerRow = { section: string } | { value: string; label: string };

export interface LanguagePickerTitles {
  top: string;
  az: string;
}

export const TOP_LANGUAGES = [
  'en',
  'zh-CN',
  'zh-TW',
  'es',
  'hi',
  'ar',
  'fr',
  'pt',
  'ru',
  'de',
  'ja',
  'ko',
] as const;

/** Constructed, classical and liturgical languages, the two written forms of Norwegian, and plain Chinese. */
const PICKER_EXCLUDED_LANGUAGES = new Set(
  ['eo', 'ia', 'ie', 'io', 'vo', 'cu', 'la', 'pi', 'sa', 'ae', 'nb', 'nn', 'zh'], // Chinese has its two variants
);

let remembered: { titles: LanguagePickerTitles; rows: LanguagePickerRow[] } | null = null;

export function languagePickerOptions(titles: LanguagePickerTitles): LanguagePickerRow[] {
  return [
    { section: titles.top },
    ...TOP_LANGUAGES.map(languageRow),
    { section: titles.az },
    ...rowsByLetter(),
  ];
}

/** The same rows, built once for each pair of titles. Shared by all callers: copy before changing. */
export function cachedLanguagePickerOptions(titles: LanguagePickerTitles): readonly LanguagePickerRow[] {
  if (remembered?.titles.top !== titles.top || remembered.titles.az !== titles.az) {
    remembered = { titles: { ...titles }, rows: languagePickerOptions(titles) };
  }
  return remembered.rows;
}

function rowsByLetter(): LanguagePickerRow[] {
  const languages = ISO_639_1_CODES.filter((code) => !PICKER_EXCLUDED_LANGUAGES.has(code))
    .concat('zh-CN', 'zh-TW')
    .map((code) => ({ code, sortName: languageSortName(code) }))
    .sort((a, b) => a.sortName.localeCompare(b.sortName));
  const rows: LanguagePickerRow[] = [];
  let letter = '';
  for (const { code, sortName } of languages) {
    const first = sortName.charAt(0).toUpperCase();
    if (first !== letter) rows.push({ section: first });
    letter = first;
    rows.push(languageRow(code));
  }
  return rows;
}

function languageRow(code: string): LanguagePickerRow {
  return { value: code, label: languageLabel(code) };
}
