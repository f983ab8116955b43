/*
 * Checks how 4K copies are recognised, which copies of a title the 4K filter keeps, how its
 * original language is looked for, and what a filter leaves of the rows. Entries from copy share
 * one dedupKey, so they form a single title, and measured stands for facts read from a file. The
 * filter's map goes on into narrowedGroupMapper, as the two must agree on keys and counts.
 */
import { expect, test } from 'vitest';
import type { VersionFactsRecord } from '../storage/user-data-records';
import type { CatalogIndexEntry } from './catalog-entry';
import type { CatalogRow } from './rows/catalog-row';
import { groupTitlesSync, type TitleGroup } from './title-group';
import {
  audioLanguageMatch,
  filterRails,
  fourKTitleVersions,
  isUhdName,
  narrowedGroupMapper,
} from './version-filters';

const CATEGORIES = [
  { id: 'uhd', name: '4K Movies' },
  { id: 'new', name: 'New' },
];

const copy = (id: string, name: string, categoryId = 'new'): CatalogIndexEntry => ({
  ...{ id, name, categoryId, tmdbId: '438', dedupKey: 'tmdb:438', icon: '', ext: 'mkv', addedAt: 1 },
});

const measured = (width: number, ...audioLanguages: string[]) =>
  ({ width, height: (width * 9) / 16, audioLanguages }) as VersionFactsRecord;

// "4Kids" and "Film24K" fail on the letter or digit that touches the mark. "Movie²" has a raised
// sign, so it is tested again as "Movie2", still without a match.
test.each([
  ['Movie 4K HDR', true],
  ['Movie.UHD.x265', true],
  ['Movie [2160p]', true],
  ['Movie ⁴ᴷ', true],
  ['ᵁᴴᴰ Movies', true],
  ['Movie 4Kids', false],
  ['Film24K', false],
  ['Movie²', false],
])('%s is 4K: %s', (name, isUhd) => expect(isUhdName(name)).toBe(isUhd));

test.each<[string, CatalogIndexEntry[], Record<string, VersionFactsRecord>, string[]]>([
  ['by name and category', [copy('a', '4K-FR - Dune'), copy('b', 'FR - Dune', 'uhd')], {}, ['a', 'b']],
  ['measured is what counts', [copy('a', '4K - Dune', 'uhd')], { a: measured(1920, 'fre') }, []],
  ['with the original language', [copy('a', 'FR - Dune'), copy('b', '4K-EN - Dune')], {}, ['b', 'a']],
  [
    'a 4K copy that has it',
    [copy('a', 'FR - Dune'), copy('b', 'EN - Dune')],
    { b: measured(3840, 'eng', 'fra') },
    ['b'],
  ],
])('the 4K filter keeps copies: %s', (_case, versions, facts, kept) => {
  const group: TitleGroup = { ...groupTitlesSync(versions)[0]!, originalLanguage: 'fr' };
  const found = fourKTitleVersions([group], CATEGORIES, ({ id }) => facts[id] ?? null);
  expect(found.get(group.key)?.map(({ id }) => id) ?? []).toEqual(kept);
  const narrow = narrowedGroupMapper(found);
  // A title without 4K copies isn't in the map, and the mapper gives it back with all its
  // versions.
  const shown = kept.length > 0 ? kept.length : versions.length;
  expect(narrow(group).versions).toHaveLength(shown);
  // Only the last case makes a narrowed object, with one copy of two; there the mapper must return
  // the one it stored.
  expect(narrow(group)).toBe(narrow(group));
});

// One copy with the language is enough for "match", but "none" needs measured sound from every
// copy, so a single null leaves "unknown". "chi" meets "cn" because both sides go through
// canonicalLanguage.
test.each([
  ['cn', [['eng'], ['chi']], 'match'],
  ['cn', [['eng'], null], 'unknown'],
  ['cn', [['eng'], ['ger']], 'none'],
  ['', [['eng']], 'unknown'],
] as const)('original language %s among %j: %s', (original, heard, answer) => {
  const versions = heard.map((_, index) => copy(String(index), 'Dune'));
  const factsOf = ({ id }: CatalogIndexEntry) => {
    const languages = heard[Number(id)];
    return languages ? measured(1920, ...languages) : null;
  };
  expect(audioLanguageMatch(original, versions, factsOf)).toBe(answer);
});

test('rows keep the titles of a filter; a row with too few goes, unless it ranks them or they go on', () => {
  const titles = Array.from({ length: 8 }, (_, index) => ({ key: `t${index}` }) as TitleGroup);
  const row = (id: number, more: Partial<CatalogRow> = {}): CatalogRow => ({ id, name: '', titles, ...more });
  const rows = [
    row(1, { titleLimit: 30, titleCount: 99 }),
    row(2, { prefixes: titles.map((_, index) => `${index + 1}.`) }),
    row(3, { resumeEntries: new Map() }),
  ];
  // Keeps the last titles: with 6, places 2 to 7 stay, and with them the prefixes "3." to "8.".
  const keep = (count: number) =>
    filterRails(rows, (title) => titles.indexOf(title) >= 8 - count).map(({ id, titles: kept, ...more }) => [
      id,
      kept.length,
      more.prefixes,
    ]);
  expect(keep(6)).toEqual([
    [1, 6, undefined],
    [2, 6, ['3.', '4.', '5.', '6.', '7.', '8.']],
    [3, 6, undefined],
  ]);
  expect(keep(2)).toEqual([
    [2, 2, ['7.', '8.']],
    [3, 2, undefined],
  ]);
  // Ranked and resumed rows still need one title.
  expect(keep(0)).toEqual([]);
});
