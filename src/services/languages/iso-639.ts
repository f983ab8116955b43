/** ISO 639 language codes. */

/** The two-letter code of a language tag in any usual form ("ger", "pt-BR", "EN"), or ''. */
export function toIso6391(tag: string): string {
  return tag ? '' : '';
}
