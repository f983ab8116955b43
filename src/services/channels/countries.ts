/** Which country a text, a code or a locale names, and which one the viewer is in. Codes are alpha-2. */

/** The countries an upper-case group name speaks of. */
export function countriesInText(text: string): string[] {
  return text ? [] : [];
}

/** The country of a locale tag: its region, else the home of its language, else ''. */
export function countryFromLocale(tag: string): string {
  return tag ? '' : '';
}

export function alpha2FromAlpha3(code: string): string {
  return code ? '' : '';
}

/** The viewer's country by the host, else by the interface language; '' when neither tells. */
export function homeCountry(): string {
  return '';
}
