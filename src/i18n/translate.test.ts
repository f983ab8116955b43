/*
 * Checks the choice of language, the filling of messages, plural forms, the pseudo-locale,
 * punctuation and country names. The current language is state inside `translate`, and the
 * punctuation helpers read it too. Tests that need another language therefore await `setLocale`
 * first, and a hook puts English back after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { countryDisplayName } from './country-names';
import { resolveLocale } from './locales';
import { asksForPseudoLocale, pseudoLocalize } from './pseudo-locale';
import { decimal, inSeconds, listed, percentage } from './punctuation';
import { formatMessage, pluralForm, setLocale, translate, translatePlural } from './translate';

// Letter case doesn't matter, but the hyphen does: "pt_BR" falls back to English.
test.each([
  ['pt-PT', 'pt-BR'],
  ['uk-UA', 'uk'],
  ['zh', 'zh-CN'],
  ['ZH-SG', 'zh-CN'],
  ['zh-Hans-CN', 'zh-CN'],
  ['zh-TW', 'en'],
  ['pt_BR', 'en'],
  ['en-GB', 'en'],
  ['', 'en'],
] as const)('the device language "%s" gives %s', (language, locale) => {
  expect(resolveLocale('system', language)).toBe(locale);
});

test('placeholders are filled once, and unknown ones stay', () => {
  // The value of `step` looks like a placeholder itself. It survives because `replace` doesn't
  // scan inserted text again.
  const params = { step: '{total}', total: 5, unused: 1 };
  expect(formatMessage('Step {step} of {total}: {title}', params)).toBe('Step {total} of 5: {title}');
  expect(translate('setup.step')).toBe('Step {step} of {total}: {title}');
});

test('a plural follows its number, whatever the parameters say', () => {
  expect([0, 1, 3].map((count) => translatePlural('channel.count', count, { count: 7 }))).toEqual([
    '0 channels',
    '1 channel',
    '3 channels',
  ]);
  const french = { one: 'un', other: 'plus' };
  expect(pluralForm(french, new Intl.PluralRules('fr').select(1_000_000))).toBe('plus'); // "many" has no form
});

// The tail is 35 % of a run of letters, rounded up: 7 letters give 2.45, so three tildes, and 2
// letters give 0.7, so one.
test.each([
  ['Loading…', '[!! Ĺöåðîñĝ~~~… !!]'],
  ['{count} channels', '[!! {count} çĥåññéĺš~~~ !!]'],
  ['TV', '[!! ŢV~ !!]'],
])('the pseudo-locale shows "%s" as "%s"', (text, shown) => {
  expect(pseudoLocalize(text)).toBe(shown);
});

test.each([
  ['?pseudo=1', true],
  ['?a=b&pseudo=1&c', true],
  ['?pseudo=10', false],
  ['?nopseudo=1', false],
])('the page address %s asks for the pseudo-locale: %s', (query, asked) => {
  expect(asksForPseudoLocale(query)).toBe(asked);
});

// Russian goes by the last digits: 21 is "one", 22 "few" and 25 "many".
test.each([
  [21, 'Загружен 21 канал'],
  [22, 'Загружено 22 канала'],
  [25, 'Загружено 25 каналов'],
])('%i channels in Russian: %s', async (count, text) => {
  await setLocale('ru');
  expect(translatePlural('app.channelsLoaded', count)).toBe(text);
});

test.each([
  ['en', '50%', '+1.25 s', '1, 2'],
  ['fr', '50\u00a0%', '+1,25 s', '1, 2'],
  ['ru', '50\u00a0%', '+1,25 с', '1, 2'],
  ['zh-CN', '50%', '+1.25秒', '1、2'],
] as const)('%s writes %s, %s and %s', async (locale, half, seconds, list) => {
  await setLocale(locale);
  // `inSeconds` gets finished text here, as a bare number would lose its plus sign.
  expect([percentage(50), inSeconds(`+${decimal(1.25, 2)}`), listed(['1', '2'])]).toEqual([
    half,
    seconds,
    list,
  ]);
});

// Restoring the mocks also gives `Intl.DisplayNames` its own `of` back.
afterEach(async () => {
  await setLocale('en');
  vi.restoreAllMocks();
});

test('countries have a name even where the platform knows none', () => {
  expect(countryDisplayName('DE')).toBe('Germany');
  vi.spyOn(Intl.DisplayNames.prototype, 'of').mockReturnValue(undefined);
  expect(countryDisplayName('FR')).toBe('France');
  expect(countryDisplayName('no code')).toBe('no code');
});
