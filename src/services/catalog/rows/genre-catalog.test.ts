/*
 * Builds whole catalogs from short descriptions of films and checks which rows appear, in what
 * order and with which titles. `rowsOf` turns each description into both a provider's entry and a
 * record of facts, runs the real build, and translates the rows back into indexes of the library.
 * Most tests use groups of twelve, the fewest titles that make a genre row, so one title less
 * shows the limit. The last two tests call the build directly, to vary the provider of facts and
 * the language.
 */
import { expect, test } from 'vitest';
import { setLocale } from '../../../i18n/translate';
import type { TitleFactsProvider } from '../../tmdb/title-facts';
import { readTitleRecord, type TmdbTitleRecord } from '../../tmdb/title-record';
import type { CatalogCategory, CatalogIndexEntry, CatalogKind } from '../catalog-entry';
import { titleKey } from '../catalog-entry';
import { ROWS } from './catalog-row';
import { buildGenreCatalog, cachedGenreCatalog } from './genre-catalog';

/**
 * The build judges age by today's date, so the tests count years from now; fixed ones would slip
 * into other rows as time passes.
 */
const YEAR = new Date().getFullYear();
const [ACTION, COMEDY, DRAMA, CRIME] = [28, 35, 18, 80] as const;

interface Film extends Partial<TmdbTitleRecord> {
  copy?: string;
  categoryId?: string;
  addedAt?: number;
  /** The provider names no number, so that nothing is known but the copy's name. */
  isUnknown?: boolean;
}

/**
 * All places hold the same object, which is fine as long as `rowsOf` only reads it.
 */
const films = (count: number, film: Film): Film[] => Array.from({ length: count }, () => film);

/** The rows of a library, each with the numbers of its films, which count from 0. */
async function rowsOf(library: Film[], kind: CatalogKind = 'movies', categories: CatalogCategory[] = []) {
  // The film's own facts come after the default title and so replace it.
  const records = library.map((film, index) => readTitleRecord({ title: `Film ${index}`, ...film })!);
  const facts: TitleFactsProvider = {
    kind,
    // Numbers start at 1000 so that they differ from the entries' ids: film 3 has id "3" and
    // number "1003", which leads back to record 3.
    resolve: async (ids) => new Map(ids.map((id) => [id, records[Number(id) - 1000]!])),
    missing: async () => 0,
    originalTitles: async () => new Map(),
  };
  const entries = library.map(({ copy, categoryId = '', addedAt = 0, isUnknown }, index) => {
    const [id, name, tmdbId] = [
      String(index),
      copy ?? `Film ${index}`,
      isUnknown ? '' : String(1000 + index),
    ];
    return { id, name, categoryId, tmdbId, icon: '', ext: '', addedAt, dedupKey: titleKey(tmdbId, name, id) };
  });
  const catalog = await buildGenreCatalog(entries, kind, facts, categories);
  // Each build must also leave its catalog behind for the same list, as the very same object.
  expect(cachedGenreCatalog(entries)).toBe(catalog);
  const numbers = catalog.rows.map(
    ({ id, titles }) => [id, titles.map(({ versions }) => Number(versions[0]!.id))] as const,
  );
  return { rows: catalog.rows, numbers: new Map(numbers) };
}

test('a genre has a row from twelve titles on; each title is in one of them, in Drama only when nothing else fits', async () => {
  const { rows, numbers } = await rowsOf([
    ...films(12, { genres: [DRAMA, CRIME] }),
    ...films(12, { genres: [DRAMA] }),
    ...films(11, { genres: [COMEDY, DRAMA] }),
    { genres: [COMEDY], releaseDate: (YEAR + 2) * 10_000 + 101 }, // nobody can see it yet
  ]);
  // Comedy has 11 released titles, one too few, and the unreleased one doesn't count. Its 11 films
  // therefore fall back to Drama, which has 12 of its own: 23 together.
  expect(rows.map(({ name, titles }) => [name, titles.length])).toEqual([
    ['Drama', 23],
    ['Crime', 12],
  ]);
  // Film 0 names Drama first and still goes to Crime, because any other genre with a row is
  // preferred.
  expect(numbers.get(CRIME)).toContain(0);
});

test('praised titles are new or classic, and anime has rows of its own', async () => {
  const praised = { voteAverage: 8, voteCount: 3000 };
  const library = [
    ...films(12, { ...praised, year: YEAR - 5 }),
    ...films(12, { ...praised, year: YEAR - 26 }),
    ...films(12, { ...praised, voteCount: 900, year: YEAR - 40 }),
    ...films(12, { ...praised, originalLanguage: 'ja', genres: [16] }),
    ...films(12, { keywords: ['anime'], popularity: 4 }),
    { ...praised, voteAverage: 9, year: YEAR - 13 },
  ];
  // The groups of twelve lie one after another, so `first(24)` stands for the third group, films
  // 24 to 35. Film 60 is the single one at the end.
  const first = (start: number) => Array.from({ length: 12 }, (_, index) => start + index);
  const { numbers } = await rowsOf(library);
  // Film 60 leads with its rating of 9 against 8. At 13 years it isn't a classic among films yet.
  expect(numbers.get(ROWS.highlyRated)).toEqual([60, ...first(0)]);
  expect(numbers.get(ROWS.classics)).toEqual(first(12));
  // These are 40 years old and just as well rated, but 900 votes instead of 3000 put them here and
  // not among the classics.
  expect(numbers.get(ROWS.underRadar)).toEqual(first(24));
  expect(numbers.get(ROWS.acclaimedAnime)).toEqual(first(36));
  expect(numbers.get(ROWS.anime)).toEqual(first(48));
  const series = (await rowsOf(library, 'series')).numbers;
  expect(series.get(ROWS.classics)).toEqual([60, ...first(12)]); // sooner than films
  expect(series.get(ROWS.highlyRated)).toEqual(first(0));
});

test('a title is in one row about a subject only', async () => {
  const rated = { voteAverage: 7, voteCount: 100 };
  const { numbers } = await rowsOf([
    ...films(12, { ...rated, keywords: ['biography', 'based on novel'] }),
    ...films(12, { ...rated, keywords: ['based on novel'] }),
  ]);
  // The first twelve fit both subjects and are taken by the true stories, which leaves the other
  // twelve for the books.
  expect(numbers.get(ROWS.trueStories)).toHaveLength(12);
  expect(numbers.get(ROWS.basedOnBook)).toHaveLength(12);
});

test('titles of which nothing is known are in the newest rows, and the best 250 in the provider’s order', async () => {
  const { rows, numbers } = await rowsOf(
    [
      ...films(11, { isUnknown: true, addedAt: 5 }).map((film, index) => ({
        ...film,
        copy: `EN - Film ${index} (${YEAR})`,
      })),
      { isUnknown: true, addedAt: 9, copy: `Late (${YEAR - 1})`, genres: [ACTION] },
      { copy: 'TOP 7. Seven', categoryId: '3' },
      { copy: '2. The Father', categoryId: '3' },
      { copy: 'Without a place', categoryId: '3' },
    ],
    'movies',
    [{ id: '3', name: '|EN| imdb top 250' }],
  );
  expect(rows.map(({ id }) => id)).toEqual([ROWS.newReleases, ROWS.recentlyAdded, ROWS.imdbTop]);
  expect([numbers.get(ROWS.newReleases)!.at(-1), numbers.get(ROWS.recentlyAdded)![0]]).toEqual([11, 11]);
  // The ranks are read from the copies' names and sorted, and the copy without a rank gets no
  // prefix. Two titles are enough for this row.
  expect(rows[2]).toMatchObject({ name: 'IMDb Top 250', prefixes: ['2.', '7.'], titleLimit: 250 });
});

/**
 * Finds nothing and reports 12 titles as missing. It has no `tellsAll`, which the build takes as a
 * yes.
 */
const SILENT = {
  resolve: async () => new Map(),
  missing: async () => 12,
  originalTitles: async () => new Map(),
};

// With no provider, or one that says it won't tell all, waiting would be pointless and the row
// appears at once. In the second case facts may still come, so there is no row yet.
test.each([
  [null, [ROWS.recentlyAdded]],
  [SILENT, []],
  [{ ...SILENT, tellsAll: () => false }, [ROWS.recentlyAdded]],
])('the newest titles wait for their facts only where somebody will tell them', async (facts, rows) => {
  const entries = Array.from({ length: 12 }, (_, index) => {
    const [id, name, tmdbId] = [String(index), `Film ${index}`, String(1000 + index)];
    return { ...{ id, name, tmdbId, categoryId: '', icon: '', ext: '' }, addedAt: 1, dedupKey: `tmdb:${id}` };
  });
  const catalog = await buildGenreCatalog(entries, 'movies', facts && { kind: 'movies', ...facts }, []);
  expect(catalog.rows.map(({ id }) => id)).toEqual(rows);
});

test('what was named in another language is of no use any more', async () => {
  // An empty list will do, since catalogs are remembered by the list itself and not by what it
  // holds.
  const entries: CatalogIndexEntry[] = [];
  const catalog = await buildGenreCatalog(entries, 'movies', null, []);
  expect(cachedGenreCatalog(entries)).toBe(catalog);
  await setLocale('de');
  expect(cachedGenreCatalog(entries)).toBeNull();
  // The language is shared by the whole module, so it is put back for whatever runs next.
  await setLocale('en');
});
