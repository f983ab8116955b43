/*
 * Pins how a language tag becomes a code, a name, a label and a picker row, from the parser up to
 * the cached list. Only `translateWithLanguage` reads the shared interface locale, so its test
 * sets that first and `afterEach` puts English back for the next test.
 */
import { afterEach, expect, test } from 'vitest';
import { setLocale } from '../../i18n/translate';
import { toIso6391 } from './iso-639';
import { languageLabel, languageName, localizedLanguageName, translateWithLanguage } from './language-names';
import { cachedLanguagePickerOptions, languagePickerOptions } from './language-picker';

afterEach(() => setLocale('en'));

// Three letters need an entry in the table, so "und" gives nothing, while two letters pass
// unchecked, as "xx" shows.
test.each([
  ['ENG', 'en'],
  ['ger', 'de'],
  ['deu', 'de'],
  ['pt_BR', 'pt'],
  ['zh-Hant-TW', 'zh'],
  [' de ', 'de'],
  ['bih', 'bh'],
  ['xx', 'xx'],
  ['und', ''],
  ['', ''],
  ['x', ''],
  ['germ', ''],
])('the tag "%s" means "%s"', (tag, code) => {
  expect(toIso6391(tag)).toBe(code);
});

test.each([
  ['fre', 'Français'],
  ['ja', '日本語'],
  ['ka', 'Georgian'], // the font has no Georgian letters
  ['und', 'und'],
  ['bih', 'bih'],
])('%s is called %s', (tag, name) => {
  expect(languageName(tag)).toBe(name);
});

test('names in an interface locale begin with a capital and drop the region', () => {
  expect(localizedLanguageName('pt-BR', 'fr')).toBe('Portugais');
  // `Intl.DisplayNames` throws on this malformed locale; the failure is cached as null and the
  // library's English name steps in.
  expect(localizedLanguageName('en', 'not a locale')).toBe('English');
  expect(localizedLanguageName('und', 'de')).toBe('und');
});

test.each([
  ['es', 'en', 'Películas en inglés'],
  ['de', 'en', 'Filme auf Englisch'],
  ['en', 'de', 'German films'],
] as const)('in %s, films in %s are "%s"', async (locale, language, text) => {
  await setLocale(locale);
  expect(translateWithLanguage('genre.languageMovies', language)).toBe(text);
});

test('labels hold both names only where they differ and can be drawn', () => {
  expect(['de', 'en', 'hi', 'zh-TW'].map(languageLabel)).toEqual([
    'German / Deutsch',
    'English',
    'Hindi',
    'Chinese (Traditional) / 繁體中文',
  ]);
});

test('the picker lists the popular languages, then all by letter', () => {
  const rows = languagePickerOptions({ top: 'Popular', az: 'All' });
  expect(rows[0]).toEqual({ section: 'Popular' });
  // One heading and twelve popular languages fill rows 0 to 12.
  expect(rows[13]).toEqual({ section: 'All' });
  const all = rows.slice(14);
  const codes = all.flatMap((row) => ('value' in row ? row.value : []));
  // The library's codes less the thirteen excluded, plus two Chinese variants; a library update
  // can move this number.
  expect(codes).toHaveLength(172);
  expect(codes).toContain('no');
  expect(codes).not.toContain('zh');
  const letterOfChinese = all.slice(
    0,
    all.findIndex((row) => 'value' in row && row.value === 'zh-CN'),
  );
  // Sorting goes by English name, so "zh-CN" stands under C, not Z.
  expect(letterOfChinese.findLast((row) => 'section' in row)).toEqual({ section: 'C' });
});

test('the cached rows are rebuilt for other titles only', () => {
  const rows = cachedLanguagePickerOptions({ top: 'a', az: 'b' });
  // `toBe` compares identity: equal titles in a new object must return the same array.
  expect(cachedLanguagePickerOptions({ top: 'a', az: 'b' })).toBe(rows);
  expect(cachedLanguagePickerOptions({ top: 'a', az: 'c' })).not.toBe(rows);
});
