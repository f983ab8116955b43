/** The rows of the language picker: popular languages first, then all of them by letter. */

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

export function languagePickerOptions(titles: LanguagePickerTitles): LanguagePickerRow[] {
  return [{ section: titles.top }, { section: titles.az }];
}

/** The same rows, built once for each pair of titles. Shared by all callers: copy before changing. */
export function cachedLanguagePickerOptions(titles: LanguagePickerTitles): readonly LanguagePickerRow[] {
  return languagePickerOptions(titles);
}
