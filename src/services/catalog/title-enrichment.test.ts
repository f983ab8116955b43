/*
 * Runs titles through grouping, enrichment and repair against a film database made up in memory,
 * and checks which number, names and copies each title ends with. Corrections live in a variable
 * that stands for the disk: a repair saves into it, and the next grouping reads it. It is emptied
 * before each test, but the memory of past searches in the enrichment module is not, so a test
 * that counts searches needs names and years that no other test looks for.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TitleFactsProvider } from '../tmdb/title-facts';
import { readTitleRecord } from '../tmdb/title-record';
import type { SearchHit } from '../tmdb/tmdb-requests';
import { titleKey } from './catalog-entry';
import { enrichTitles, pickSearchHit, repairRejectedTitles, titleAliases } from './title-enrichment';
import { groupTitlesSync, setTmdbCorrectionsStore, type TmdbCorrections } from './title-group';

let corrections: TmdbCorrections = new Map();
/**
 * Setting the store again drops the corrections held in memory, so the next grouping has to load
 * what was saved. Past searches stay known.
 */
const restart = () =>
  setTmdbCorrectionsStore({
    load: () => corrections,
    save(next) {
      corrections = next;
    },
  });

beforeEach(() => {
  corrections = new Map();
  restart();
});

/** Titles of copies, each with the number that the provider gives them. */
const library = (copies: Record<string, string>) =>
  groupTitlesSync(
    Object.entries(copies).map(([name, tmdbId], index) => ({
      ...{ id: String(index), name, tmdbId, categoryId: '1', icon: '', ext: 'mkv', addedAt: 0 },
      dedupKey: titleKey(tmdbId, name, String(index)),
    })),
  );

/** A film database with "Title (year)" by number. */
function facts(films: Record<string, string>, hits: readonly SearchHit[] = []) {
  const record = (film: string) => {
    const [, title, year] = /^(.*) \((\d+)\)$/.exec(film)!;
    // The release date is 1 January as YYYYMMDD: 1995 gives 19950101.
    return readTitleRecord({ title, year: Number(year), releaseDate: Number(year) * 10_000 + 101 })!;
  };
  return {
    kind: 'movies',
    // Numbers without a film are left out of the map, and enrichment then leaves their titles as
    // they are.
    resolve: async (ids) => new Map(ids.filter((id) => films[id]).map((id) => [id, record(films[id]!)])),
    missing: async () => 0,
    originalTitles: async () => new Map(),
    search: vi.fn(async () => ({ hits: [...hits], cached: false })),
  } satisfies TitleFactsProvider;
}

// A film may be at most one year later than a copy says: 1990 against 1995 passes, while 2021
// against 1999 is 22 years later and passes only under the same name.
test.each([
  ['the same film', 'Heat (1995)', 'Heat (1995)', true],
  ['a year earlier than the copy says', 'Heat (1995)', 'Heat, the First (1990)', true],
  ['much later, but called the same', 'Harbour (1999)', 'Harbour (2021)', true],
  ['much later and called otherwise', 'Harbour (1999)', 'Harbour Lights (2021)', false],
  ['a copy without a year', 'Harbour', 'Harbour Lights (2021)', true],
])('%s: is it the title?', async (_what, copy, film, isAccepted) => {
  const [title] = await enrichTitles(library({ [copy]: '7' }), facts({ 7: film }));
  expect([title!.tmdbId, title!.rejectedTmdbId]).toEqual(isAccepted ? ['7', undefined] : ['', '7']);
});

test('a wrong number is found out and repaired by name, and stays so after a restart', async () => {
  const copies = { 'EN - The Long Tide (1998)': '7', 'DE - The Long Tide (1998)': '7', 'Paper (2001)': '8' };
  // The film of 2020 is too late for copies of 1998, which sets off the search. Hit 71 has the
  // right name but is 21 years off, so 70 is taken.
  const database = facts({ 7: 'Robot Kitchen (2020)', 8: 'Paper (2001)', 70: 'The Long Tide (1998)' }, [
    { id: '71', title: 'The Long Tide', year: 2019 },
    { id: '70', title: 'The Long Tide', year: 1998 },
  ]);
  const [tide, paper] = await enrichTitles(library(copies), database);
  expect([tide!.tmdbId, tide!.canonicalName, tide!.rejectedTmdbId]).toEqual(['70', 'The Long Tide', '7']);
  expect(paper!.canonicalName).toBe('Paper');

  restart();
  const [known] = await enrichTitles(library(copies), database);
  // The correction is applied while grouping, so the title starts out under 70 and has nothing to
  // reject.
  expect([known!.key, known!.versions.length, known!.rejectedTmdbId]).toEqual(['tmdb:70', 2, undefined]);
  expect(database.search).toHaveBeenCalledTimes(1);
});

test('a copy that went to another title by its wrong number comes back to its own', async () => {
  const copies = {
    'Moth Season (2018)': '7',
    'EN - The Umbrella (1968)': '7',
    'DE - Der Schirm (1968)': '7',
  };
  const database = facts({ 7: 'Moth Season (2018)', 70: 'The Umbrella (1968)' }, [
    { id: '70', title: 'The Umbrella', year: 1968 },
  ]);
  const groups = await enrichTitles(library(copies), database);
  // One copy with a fitting year is enough for the whole group to keep number 7, so enrichment
  // alone doesn't part them.
  expect(groups).toHaveLength(1);
  // The repair works on split-off titles and only saves the correction; `groups` stays as it was
  // until the copies are grouped again.
  expect(await repairRejectedTitles(groups, database)).toBe(1);
  restart();
  const titles = await enrichTitles(library(copies), database);
  expect(titles.map(({ displayName, versions }) => [displayName, versions.length])).toEqual([
    ['Moth Season', 1],
    ['The Umbrella', 2],
  ]);
  expect(await repairRejectedTitles(titles, database)).toBe(0);
});

test('25 titles are searched for at once, the shown ones first, and none of them again', async () => {
  const copies = Array.from({ length: 30 }, (_, index) => [`Lost ${index} (1998)`, String(100 + index)]);
  const films = Object.fromEntries(copies.map(([, id]) => [id, `Another ${id} (2020)`]));
  const { search: _none, ...offline } = facts(films);
  // Without a search the titles are rejected but not looked for, which leaves all 30 to the calls
  // below.
  const titles = await enrichTitles(library(Object.fromEntries(copies)), offline);
  const database = facts(films);
  // The failed search counts towards the 25 and is remembered as having found nothing, so the
  // second call adds only the 5 left over.
  database.search.mockRejectedValueOnce(new Error('offline'));
  expect(await repairRejectedTitles(titles, database, new Set([titles[29]!]))).toBe(0);
  expect(database.search).toHaveBeenCalledTimes(25);
  expect(database.search).toHaveBeenNthCalledWith(1, 'Lost 29', 1998);
  await repairRejectedTitles(titles, database);
  expect(database.search).toHaveBeenCalledTimes(30);
});

// A hit must be within a year. The same name wins; otherwise exactly one hit may contain the name
// or be contained in it, with both at least 8 characters long, which "Road" is not.
test.each([
  ['Harbour', 1999, ['Harbour (2021)', 'Harbour (1999)'], 'Harbour (1999)'],
  [
    'Long Road: Part One',
    2003,
    ['The Long Road (2003)', 'The Long Road: Part One (2003)'],
    'The Long Road: Part One (2003)',
  ],
  ['Long Road Home', 2003, ['The Long Road Home (2003)', 'Long Road Home II (2004)'], ''], // which of them?
  ['Road', 2003, ['The Road (2003)'], ''],
  ['???', 2003, ['!!! (2003)'], ''],
])('the hit for %s of %i', (title, year, found, expected) => {
  const hits = found.map((id) => ({ id, title: id.slice(0, -7), year: Number(id.slice(-5, -1)) }));
  expect(pickSearchHit(hits, title, year)).toBe(expected);
});

test('a title goes by its name in the viewer’s language, and is found by all its names', async () => {
  const titles = library({ 'FR - Le Fabuleux Destin (2001)': '194', 'EN - Heat (1995)': '949' });
  const database = facts({ 194: 'Amélie (2001)', 949: 'Heat (1995)' });
  const foreign = {
    ...database,
    resolve: async (ids: readonly string[]) => {
      const records = await database.resolve(ids);
      // Original titles are asked for only where the language is known and not English. The fake
      // has one for any number, so Heat without an original name shows that it wasn't asked for.
      records.get('194')!.originalLanguage = 'fr';
      return records;
    },
    localTitles: async () =>
      new Map([
        ['194', 'Die fabelhafte Welt der Amélie'],
        ['949', 'Heat'],
      ]),
    originalTitles: async (ids: readonly string[]) => new Map(ids.map((id) => [id, 'Le Fabuleux Destin'])),
  };
  const [amelie, heat] = await enrichTitles(titles, foreign);
  expect(amelie!.displayName).toBe('Die fabelhafte Welt der Amélie');
  expect(titleAliases(amelie, amelie!.displayName)).toBe('Amélie / Le Fabuleux Destin');
  expect(titleAliases(heat, 'EN - Heat (1995)')).toBe('Heat');
  expect(titleAliases(heat, 'Heat')).toBe('');
  expect(heat!.originalName).toBeUndefined();

  // The newcomer makes 194 resolve again. Were the facts applied to the filled title too, its
  // shown name would fall back to "Amélie" and stay so, as an unchanged local name isn't set
  // twice.
  await enrichTitles([amelie!, ...library({ 'Amelie 4K': '194' })], foreign); // another title has the same number
  expect(amelie!.displayName).toBe('Die fabelhafte Welt der Amélie');
});
