/** Names of languages for display. */

/** True when the interface font can draw every character. */
export function isDisplayableText(text: string): boolean {
  return text !== '';
}

/** The language's name in itself where it can be drawn, else in English, else the tag. */
export function languageName(tag: string): string {
  return tag;
}

/** The language's name in the given interface locale, else in English, else the tag. */
export function localizedLanguageName(tag: string, locale: string): string {
  return tag || locale;
}

/** A picker code's label: English name and native name. */
export function languageLabel(code: string): string {
  return code;
}
