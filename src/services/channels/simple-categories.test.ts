/*
 * Builds the simple category tree from provider group names and checks its order, its members and
 * the region given to each group. The country helpers that the tree rests on are checked directly
 * at the end.
 */
import { expect, test } from 'vitest';
import { UNCATEGORIZED_GROUP } from '../playlist/channel';
import { alpha2FromAlpha3, countriesInText, countryFromLocale } from './countries';
import { regionLabel } from './group-label';
import { buildSimpleCategories, eventsParentId, groupRegions } from './simple-categories';

const GERMAN = ['DE | ALLGEMEIN', 'DE | DEUTSCHLAND', 'DE | SPORT', 'DE | SKY SPORT'];
/**
 * Shows the tree as text, two spaces for each level. Message keys stay untranslated, so the
 * expectations hold in any language.
 */
const outline = (groups: string[], home = '') =>
  buildSimpleCategories(groups, home).map(
    ({ depth, labelKey, label }) => '  '.repeat(depth) + (labelKey ?? label),
  );

test('sorts groups into regions and kinds, with general channels first and events last', () => {
  const groups = [
    'Radio',
    ...GERMAN,
    'DE | PPV EVENTS',
    'DE | BOXING PPV',
    'DE | MOVIES 24/7',
    'FR | SPORT',
    'FR | SPORT HD',
    'Music HD',
    'Music FHD',
  ];
  // France has one kind of channel and so no children. ALLGEMEIN and DEUTSCHLAND share the general
  // entry, and the 24/7 group appears nowhere.
  expect(outline(groups)).toEqual([
    'Radio',
    'MUSIC',
    'France',
    'Germany',
    '  live.tvChannels',
    '  SPORT',
    '  live.eventsPpv',
    '    BOXING',
    '    live.otherEvents',
  ]);
  const categories = buildSimpleCategories(groups);
  expect(categories.find(({ label }) => label === 'SPORT')?.members).toEqual([
    'DE | SPORT',
    'DE | SKY SPORT',
  ]);
  // Event groups without a kind sort last, so the first entry at this depth is BOXING.
  const [boxing] = categories.filter(({ depth }) => depth === 2);
  expect(eventsParentId(boxing!.id)).toBe('simple:DE~events');
});

test('a group named after another country moves there, whatever its region is called', () => {
  const groups = [
    ...GERMAN,
    'DE | FRANCE',
    'FR | CANADA QUEBEC',
    'FR | CANADA',
    'FR | BELGIQUE X',
    'FR+ | ONE',
  ];
  // Two of the three FR groups name Canada, and 2 * 2 > 3 makes FR a Canadian region. "DE |
  // FRANCE" then needs a new key: FR and FR+ are taken, which leaves FR++.
  const regions = groupRegions(groups);
  expect(regions.get('DE | FRANCE')).toBe('FR++');
  expect(regions.get('FR | CANADA QUEBEC')).toBe('FR');
  expect(regions.get('FR+ | ONE')).toBe('FR+');
});

// Spain's groups name no country, so its code counts only because there are two of them. VIP is no
// country code and ranks behind.
test('the home region comes first, then countries, then the rest', () => {
  const groups = ['VIP | ONE', 'VIP | TWO', 'ES | DEPORTES', 'ES | CINE', ...GERMAN];
  const tops = (home: string) => outline(groups, home).filter((line) => !line.startsWith(' '));
  expect(tops('')).toEqual(['Germany', 'Spain', 'VIP']);
  expect(tops('es')).toEqual(['Spain', 'Germany', 'VIP']);
});

// The tree skips 24/7 groups, so their region comes from the prefix alone; a group without one is
// absent from the map.
test('groups outside the tree still have a region', () => {
  expect(groupRegions(['DE | FILME 24/7', 'Radio'])).toEqual(new Map([['DE | FILME 24/7', 'DE']]));
});

test('countries by name, locale and code', () => {
  expect(countriesInText('NEW ZEALAND & UK+USA SPORT')).toEqual(['NZ', 'US', 'GB']);
  expect(['pt-PT', 'pt_BR', 'da', 'zh-Hant-TW', 'eo', ''].map(countryFromLocale)).toEqual([
    'PT',
    'BR',
    'DK',
    'TW',
    '',
    '',
  ]);
  expect(['DEU', 'deu', 'XXX', ''].map(alpha2FromAlpha3)).toEqual(['DE', 'DE', '', '']);
});

test('channels without a group stand under a name that the viewer can read', () => {
  expect(buildSimpleCategories([UNCATEGORIZED_GROUP]).map(regionLabel)).toEqual(['Uncategorized']);
});
