import { COUNTRY_NAMES } from '../../config/country-names';
import { countriesInText } from './countries';

/** Region prefixes that are no country codes. */
const REGION_CODE_ALIASES: Readonly<Record<string, string>> = { UK: 'GB', USA: 'US' };

/**
 * The country of a region, judged by its groups: "AR" may be Argentina or everything in Arabic.
 * @param bases the names of its groups without the region
 * @param eventGroups how many of them hold events, whose names speak of many countries
 * @returns an alpha-2 code, or '' for a region of many countries
 */
export function countGroupCountries(region: string, bases: readonly string[], eventGroups: number): string {
  const own = REGION_CODE_ALIASES[region] ?? region;
  const counts = new Map<string, number>();
  let foreign = 0;
  for (const base of bases) {
    const countries = countriesInText(base);
    for (const country of countries) counts.set(country, (counts.get(country) ?? 0) + 1);
    if (countries.some((country) => country !== own)) foreign++;
  }
  const ownCount = counts.get(own) ?? 0;
  if (ownCount * 60 >= bases.length) return own;

  const plainGroups = bases.length - eventGroups;
  let mostNamed = '';
  for (const [country, count] of counts) if (count > (counts.get(mostNamed) ?? 0)) mostNamed = country;
  if ((counts.get(mostNamed) ?? 0) * 2 > plainGroups) return mostNamed;

  const speaksOfItself = ownCount === 0 && foreign * 10 < bases.length && Object.hasOwn(COUNTRY_NAMES, own);
  return speaksOfItself && plainGroups >= 2 ? own : '';
}
