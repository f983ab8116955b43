/** Names of languages for display. */
import type { MessageKey } from '../../i18n/messages/en';
import { currentLocale, type MessageParams, translate } from '../../i18n/translate';
import { englishLanguageName, nativeLanguageName, toIso6391 } from './iso-639';

/** The characters that the interface font draws, first and last code point of each range. */
const DISPLAYABLE_RANGES = [
  [0x0020, 0x024f], // Latin
  [0x0300, 0x036f], // combining marks
  [0x1e00, 0x1eff], // Latin with several marks
  [0x0370, 0x03ff], // Greek
  [0x0400, 0x04ff], // Cyrillic
  [0x0590, 0x05ff], // Hebrew
  [0x0600, 0x06ff], // Arabic
  [0x0750, 0x077f],
  [0x0e00, 0x0e7f], // Thai
  [0x1100, 0x11ff], // Hangul
  [0x3040, 0x30ff], // kana
  [0x3400, 0x4dbf], // ideographs
  [0x4e00, 0x9fff],
  [0xac00, 0xd7a3], // Hangul syllables
  [0xf900, 0xfaff], // ideographs
  [0xff00, 0xffef], // full-width forms
] as const;

/** The only picker codes with a region. */
const CHINESE_VARIANTS: Readonly<Record<string, { english: string; native: string }>> = {
  'zh-CN': { english: 'Chinese (Simplified)', native: '简体中文' },
  'zh-TW': { english: 'Chinese (Traditional)', native: '繁體中文' },
};

/** By interface locale; null where the platform has no names for it. */
const languageDisplayNameCache = new Map<string, Intl.DisplayNames | null>();

/** True when the interface font can draw every character. */
export function isDisplayableText(text: string): boolean {
  return text !== '' && [...text].every(isDisplayable);
}

/** The language's name in itself where it can be drawn, else in English, else the tag. */
export function languageName(tag: string): string {
  const code = toIso6391(tag);
  return (code && (displayableNativeName(code) || englishLanguageName(code))) || tag;
}

/** The language's name in the given interface locale, else in English, else the tag. */
export function localizedLanguageName(tag: string, locale: string): string {
  const name = languageNameInText(tag, locale);
  return name === tag ? tag : withCapital(name);
}

/** The same as it stands within a sentence: "français", where French itself is the locale. */
export function languageNameInText(tag: string, locale: string): string {
  const code = toIso6391(tag);
  if (!code) return tag;
  const name = platformLanguageName(code, locale);
  if (name && name !== code && isDisplayableText(name)) return name;
  return englishLanguageName(code) || tag;
}

/** A text with the name of a language in it, which has a capital only where the text begins with it. */
export function translateWithLanguage(key: MessageKey, tag: string, params?: MessageParams): string {
  const language = languageNameInText(tag, currentLocale());
  return withCapital(translate(key, { ...params, language }));
}

/** A picker code's English name, by which the picker is sorted. */
export function languageSortName(code: string): string {
  return CHINESE_VARIANTS[code]?.english ?? (englishLanguageName(code) || code);
}

/** A picker code's name in the language itself, or '' when it can't be drawn. */
function displayableNativeName(code: string): string {
  const name = CHINESE_VARIANTS[code]?.native ?? nativeLanguageName(code);
  return isDisplayableText(name) ? name : '';
}

/** A picker code's label: English and native name, or one of them when both are the same. */
export function languageLabel(code: string): string {
  const english = languageSortName(code);
  const native = displayableNativeName(code);
  return !native || native.toLowerCase() === english.toLowerCase() ? english : `${english} / ${native}`;
}

function withCapital(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

function isDisplayable(character: string): boolean {
  const code = character.codePointAt(0) ?? 0;
  return DISPLAYABLE_RANGES.some(([first, last]) => code >= first && code <= last) || /\s/.test(character);
}

function platformLanguageName(code: string, locale: string): string {
  let names = languageDisplayNameCache.get(locale);
  if (names === undefined) {
    try {
      names = new Intl.DisplayNames([locale], { type: 'language' });
    } catch {
      names = null;
    }
    languageDisplayNameCache.set(locale, names);
  }
  try {
    return names?.of(code) ?? '';
  } catch {
    return '';
  }
}
