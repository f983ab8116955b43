/*
 * Pins down how a copy's name becomes a key, a shown title, a year, a prefix and a language, and
 * how copies then come together. The tables feed single names to the helpers. The grouping tests
 * build entries with copy, which takes dedupKey from titleKey, and compare keys and members in the
 * order of the groups.
 */
import { expect, test } from 'vitest';
import { type CatalogIndexEntry, leadingNumber, normalizeCatalogTitle, titleKey } from './catalog-entry';
import { groupTitlesSync, setTmdbCorrectionsStore, titlesByVersionId } from './title-group';
import { cleanTitleName, namePrefix, prefixLanguage, yearInName } from './title-names';

// A name of nothing but signs leaves an empty title; its key falls back to the id, or all such
// copies would share one.
test.each([
  ['EN - The Movie (2019) (GB)', 'the movie'],
  ['4K-DE - Dune: Part  Two', 'dune part two'],
  ['Spider-Man (2002)', 'spider man'],
  ['Ant-Man (2015)', 'ant man'],
  ['X-Men', 'x men'],
  ['Wall-E', 'wall e'],
  ['東京物語 （1953）', '東京物語 1953'],
  ['- ! -', ''],
])('the key of %s', (name, title) => {
  expect(normalizeCatalogTitle(name)).toBe(title);
  expect(titleKey('', name, '7')).toBe(title ? `title:${title}` : 'id:7');
});

test.each([
  ['0042', '42'],
  [' 007 James', '7'],
  ['000', ''],
  ['12ab', '12'],
  ['tt12', ''],
])('the number in %s', (text, number) => expect(leadingNumber(text)).toBe(number));

// "EN - " is trimmed first: the code takes up all of it, so the whole name comes back, while
// namePrefix finds no space after the dash. "Title .2019" loses its year but yields 0, as
// yearInName wants no space before the dot.
test.each([
  ['EN - Dune (2021)', 'Dune', 2021, 'EN', 'en'],
  ['TOP10 - 3.Title.2019', 'Title', 2019, 'TOP10', ''],
  ['TOP 10 - Title', 'TOP 10 - Title', 0, 'TOP 10', ''],
  ['12. Angry People', 'Angry People', 0, '', ''],
  ['The.Matrix.1999', 'The Matrix', 1999, '', ''],
  ['The - Begins', 'The - Begins', 0, 'The', ''],
  ['4K-FR - Amour', 'Amour', 0, '4K-FR', 'fr'],
  ['EN - ', 'EN -', 0, '', ''],
  ['Title 2019', 'Title 2019', 0, '', ''],
  ['Title .2019', 'Title', 0, '', ''],
])('what %s says', (name, title, year, prefix, language) => {
  expect([cleanTitleName(name), yearInName(name), namePrefix(name), prefixLanguage(name)]).toEqual([
    title,
    year,
    prefix,
    language,
  ]);
});

const copy = (id: string, name: string, tmdbId = ''): CatalogIndexEntry => ({
  ...{ id, name, tmdbId, categoryId: '1', icon: '', ext: 'mkv', addedAt: Number(id) },
  dedupKey: titleKey(tmdbId, name, id),
});

test('copies of one title come together, others stay apart', () => {
  setTmdbCorrectionsStore({
    load: () =>
      new Map([
        [
          '438',
          new Map([
            ['thefly', '9426'],
            ['東京物語', '18148'],
          ]),
        ],
      ]),
    save() {},
  });
  const groups = groupTitlesSync([
    copy('1', 'DE - Der Wüstenplanet (2021)', '438'),
    copy('2', 'EN - Dune (2021)', '438'),
    copy('3', 'EN - The Fly', '438'), // its provider has the number wrong
    copy('4', 'Spider-Man (2002)'),
    copy('5', 'Ant-Man (2015)'),
    copy('6', 'SPIDER-MAN'),
    { ...copy('7', '...'), dedupKey: 'title:' },
    copy('8', '東京物語 (1953)', '438'),
    copy('9', '羅生門', '438'),
  ]);
  expect(groups.map(({ key, displayName, versions }) => [key, displayName, versions.length])).toEqual([
    ['tmdb:438', 'Dune', 3],
    ['tmdb:9426', 'The Fly', 1],
    ['title:spider man', 'SPIDER-MAN', 2],
    ['title:ant man', 'Ant-Man', 1],
    ['id:7', '...', 1],
    ['tmdb:18148', '東京物語', 1],
  ]);
  // Copy 9 is the newest of the three under 438, and the group has its date.
  expect(groups[0]?.addedAt).toBe(9);
  expect(titlesByVersionId(groups).get('6')).toBe(groups[2]);
});

test('a remake is a title of its own, also where the provider names no numbers', () => {
  // 1984 and 1985 fall together while 2021 stays apart; the copy without a year joins the first
  // group. The "4K" after the year stays in the title, so that copy gets another key.
  const names = ['Dune (2021)', 'DE - Dune (1984)', 'EN - Dune', 'FR - Dune (2020) 4K', 'Dune (1985)'];
  const groups = groupTitlesSync(names.map((name, place) => copy(String(place + 1), name)));
  expect(groups.map(({ key, versions }) => [key, versions.map(({ id }) => id)])).toEqual([
    ['title:dune', ['1', '3']],
    ['title:dune|1985', ['2', '5']],
    ['title:dune 4k', ['4']],
  ]);
});
