/** Countries by name, in the language of the interface. */

import { COUNTRY_NAMES } from '../config/country-names';
import { currentLocale } from './translate';

let locale = '';
let regionNames: Intl.DisplayNames | null = null;
const known = new Map<string, string>();

/** The name of a country by its two-letter code; the code itself when nobody knows it. */
export function countryDisplayName(code: string): string {
  if (locale !== currentLocale()) {
    locale = currentLocale();
    regionNames = createRegionNames(locale);
    known.clear();
  }
  const name = known.get(code) ?? regionName(code) ?? COUNTRY_NAMES[code] ?? code;
  known.set(code, name);
  return name;
}

function createRegionNames(language: string): Intl.DisplayNames | null {
  try {
    return new Intl.DisplayNames([language], { type: 'region', fallback: 'none' });
  } catch {
    return null;
  }
}

function regionName(code: string): string | undefined {
  try {
    return regionNames?.of(code);
  } catch {
    return undefined; // not the form of a region code
  }
}
