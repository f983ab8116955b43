/*
 * Runs HomeRows on made-up catalogues with StorageService behind it, and checks which rows come
 * out, in what order and with which titles. The storage is the state that the tests share: it is
 * emptied before each of them, and they then write settings, resume points or history into it.
 * arrange() reads these on each call, so a test can change a filter and ask the same home again.
 * Rows made of what was watched are found asynchronously, so their test has to wait. The last
 * cases need no home: they turn ticked languages into a choice.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { CatalogIndexEntry, CatalogIndexRecord } from '../../../services/catalog/catalog-entry';
import { type CatalogRow, ROWS } from '../../../services/catalog/rows/catalog-row';
import type { TitleGroup } from '../../../services/catalog/title-group';
import { StorageService } from '../../../services/storage/storage-service';
import { FILMS } from '../../movies/films';
import { HomeRows } from './home-rows';
import { languageChoiceFromPicks } from './language-filter';
import type { ViewerTaste } from './viewer-taste';

/**
 * The cast lets this stand in with two members; a further one that the rows came to read would be
 * undefined without a type error.
 */
const TASTE = {
  context: { recommended: new Map(), opinions: {}, languages: [], otherKind: [] },
  shapingTitles: () => [],
} as unknown as ViewerTaste;

beforeAll(() => StorageService.init());

// English as the only audio language brings no language row, so such rows appear only where a test
// sets other languages.
beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  StorageService.setAudioLanguages(['en']);
});

const films = (originalLanguage: string, count: number, copy = 'Film'): TitleGroup[] =>
  Array.from({ length: count }, (_, index) => {
    // The copy shares the id of its title, so watch('en1') finds the film en1. Popularity grows
    // with the index. The empty tmdbId matters, too: with one, a title without a canonicalName
    // would be left out of language rows.
    const id = `${originalLanguage}${index}`;
    return {
      ...{ key: `id:${id}`, tmdbId: '', displayName: id, canonicalName: '', genres: [], keywords: [] },
      ...{ backdrop: '', poster: '', overview: '', popularity: index, voteAverage: 0, voteCount: 0 },
      ...{ year: 2020, releaseDate: 0, addedAt: 0, originalLanguage },
      versions: [{ id, name: copy, categoryId: '1' } as CatalogIndexEntry],
    };
  });

const row = (id: number, titles: readonly TitleGroup[]): CatalogRow => ({ id, name: String(id), titles });

function homeOf(
  rows: CatalogRow[],
  onOtherRows = () => {},
  index: CatalogIndexRecord | null = null,
): HomeRows {
  // A title may stand in several rows but belongs to the groups once.
  const groups = [...new Set(rows.flatMap(({ titles }) => titles))];
  const catalog = { kind: 'movies' as const, rows, groups, resolvedCount: 0, tmdbIds: [] };
  return new HomeRows(catalog, 'a', FILMS, { index, categories: [] }, TASTE, { onOtherRows });
}

/** Each row's id with the number of its titles. */
const shown = (home: HomeRows) =>
  home.arrange(false).catalog.rows.map(({ id, titles }) => [id, titles.length]);

function watch(itemId: string): void {
  // All points have the same updatedAt, so a test with several of them should not count on their
  // order.
  StorageService.setResume({
    ...{ accountId: 'a', kind: 'vod', itemId, name: itemId, poster: '', ext: 'mp4' },
    ...{ position: 600, duration: 6000, updatedAt: 1 },
  });
}

test('what is popular comes first, then what the viewer began, then rows for this viewer, then the rest', () => {
  StorageService.setAudioLanguages(['de', 'fr', 'en']);
  watch('de3');
  const [german, french] = [films('de', 10), films('fr', 9)]; // a language needs ten for a row
  // Popular titles are handed over last, so coming first is the work of arrange(). German reaches
  // the ten titles for a row, French with nine does not.
  const home = homeOf([row(ROWS.recentlyAdded, [...french, ...german]), row(ROWS.popularNow, german)]);
  expect(shown(home)).toEqual([
    [ROWS.popularNow, 10],
    [ROWS.continueWatching, 1],
    [ROWS.language, 10],
    [ROWS.recentlyAdded, 19],
  ]);
});

// Neither de-copy nor adult belongs to a title of the catalogue, so lockedAmong() decides on both.
// Without an index it locks both; with one, only the copy in category 1, 'Adults 18+'.
test('a film that was begun in a copy which is hidden by now stays, unless the parental lock hides it', () => {
  watch('en1');
  watch('de-copy');
  watch('adult');
  const titles = films('en', 8);
  const names = (index: CatalogIndexRecord | null) =>
    homeOf([row(18, titles)], undefined, index)
      .arrange(false)
      .catalog.rows[0]!.titles.map(({ displayName }) => displayName)
      .sort();
  expect(names(null)).toEqual(['en1']); // nobody knows yet
  const categories = ['Drama', 'Adults 18+'].map((name, id) => ({
    id: String(id),
    name,
    ruleId: '',
    count: 1,
  }));
  const entries = [
    { id: 'de-copy', categoryId: '0' },
    { id: 'adult', categoryId: '1' },
  ] as CatalogIndexEntry[];
  const index = { kind: 'movies', categories, entries, syncedAt: 0, rulesVersion: 6 } as const;
  expect(names(index)).toEqual(['de-copy', 'en1']);
});

test('filters narrow all rows but the one of what the viewer began, and say so when nothing is left', () => {
  watch('en1');
  // Each row meets the filters differently: English falls to the language choice, the unknown
  // language passes an except but has no 4K copy, and Japanese passes both.
  const [english, unknown, uhd] = [films('en', 8), films('', 8), films('ja', 8, 'Film 4K')];
  const home = homeOf([row(18, english), row(35, unknown), row(16, uhd)]);

  StorageService.setCatalogLanguages({ except: ['en'] });
  expect(shown(home)).toEqual([
    [ROWS.continueWatching, 1],
    [35, 8],
    [16, 8],
  ]);
  StorageService.setCatalogResolutionFilter('4k');
  expect(shown(home)).toEqual([
    [ROWS.continueWatching, 1],
    [16, 8],
  ]);
  expect(home.arrange(false).notice).toBe('');
  // No film is both English and 4K. The row of what was begun remains, and the notice appears
  // because no other row does.
  StorageService.setCatalogLanguages({ only: ['en'] });
  expect(shown(home)).toEqual([[ROWS.continueWatching, 1]]);
  expect(home.arrange(false).notice).toBe('No titles with a 4K copy yet.');
  StorageService.setCatalogResolutionFilter('all');
  StorageService.setCatalogLanguages(null);
  expect(shown(home)).toHaveLength(4);
});

test('rows made of what was watched are there from the start; those of before stay until there are others', async () => {
  const watchAgain = (itemId: string, watchedAt: number) =>
    StorageService.recordWatchHistory({
      ...{ accountId: 'a', kind: 'movies', itemId, name: itemId, progress: 1, plays: 1, watchedAt },
    });
  // Copies with a genre and votes, which the titles from films() lack.
  const dramas = films('en', 20).map((title) => ({ ...title, genres: [18], voteCount: 100 }));
  watchAgain('en0', 1);
  let home!: HomeRows;
  // A promise runs its executor at once, so home is set before prepare() is called on it.
  const isOther = new Promise<void>((resolve) => {
    home = homeOf([row(18, dramas)], resolve);
  });
  const names = () => home.arrange(false).catalog.rows.map(({ name }) => name);
  await home.prepare();
  expect(names()).toEqual(['Because you watched en0', '18']);
  watchAgain('en1', 2);
  // This call starts the new search itself but does not wait for it, so the old row still shows.
  // isOther resolves once onOtherRows() reports the result.
  expect(names()).toEqual(['Because you watched en0', '18']);
  await isOther;
  expect(names()).toEqual(['Because you watched en1', '18']);
});

test('collections take turns from day to day, but not while the viewer looks on', () => {
  const titles = films('en', 48).map((title, index) => {
    // Four titles each make twelve collections: indexes 0 to 3 are Series 1, 44 to 47 are Series
    // 12.
    const collection = 1 + Math.floor(index / 4);
    return { ...title, collection, collectionName: `Series ${collection}` };
  });
  const home = homeOf([row(18, titles)]);
  const names = (rows: readonly CatalogRow[]) =>
    rows.filter(({ id }) => id <= ROWS.collection).map(({ name }) => name);
  const shownNames = () => names(home.arrange(false).catalog.rows);
  const ofToday = shownNames();
  // Today's names depend on the date, so they are not written out here. Two others are taken as
  // those of the last start.
  const ofLastStart = ['Series 1', 'Series 2', 'Series 3', 'Series 4']
    .filter((name) => !ofToday.includes(name))
    .slice(0, 2);
  home.shownCollections = ofLastStart;
  expect(shownNames()).toEqual(ofLastStart);
  // Asked twice, because arrange() writes the names it has shown back to shownCollections.
  expect(shownNames()).toEqual(ofLastStart);
  // The snapshot is made without the shown names, so it holds the choice of the day.
  expect(names(home.forSnapshot().personalRows)).toEqual(ofToday);
});

test('a title that shows with its 4K copies only gets its late name', () => {
  StorageService.setCatalogResolutionFilter('4k');
  const titles = films('fr', 6, 'Film 4K');
  const dune = titles[0]!;
  dune.versions.push({ id: 'hd', name: 'EN - Film', categoryId: '1' } as CatalogIndexEntry);
  const home = homeOf([row(16, titles)]);
  const first = () => home.arrange(false).catalog.rows[0]!.titles[0]!;
  expect(first()).toMatchObject({ displayName: 'fr0', versions: [{ id: 'fr0' }] });
  dune.displayName = 'Dune';
  // The narrowed titles are kept from the first call. titlesChanged() makes a new narrowing from
  // the same copies, and with it new rows that carry the late name.
  home.titlesChanged();
  expect(first()).toMatchObject({ displayName: 'Dune', versions: [{ id: 'fr0' }] });
});

test('new titles in the languages of the viewer stand before the others', () => {
  StorageService.setAudioLanguages(['fr']);
  // With two French titles there is no language row; only the order within the new releases
  // changes, while popular titles keep theirs.
  const titles = [...films('en', 2), ...films('fr', 2), ...films('de', 1)];
  const home = homeOf([row(ROWS.newReleases, titles), row(ROWS.popularNow, titles)]);
  const names = home.arrange(false).catalog.rows.map((one) => one.titles.map((title) => title.displayName));
  expect(names).toEqual([
    ['en0', 'en1', 'fr0', 'fr1', 'de0'],
    ['fr0', 'fr1', 'en0', 'en1', 'de0'],
  ]);
});

const OFFERED = [...'abcdefghij'];

// Ticking none or all means no filter. Seven of ten are stored as the three exceptions; at five
// against five the ticked ones are stored.
test.each([
  ['none', [], null],
  ['all', OFFERED, null],
  ['most', OFFERED.slice(3), { except: ['a', 'b', 'c'] }],
  ['half', OFFERED.slice(5), { only: ['f', 'g', 'h', 'i', 'j'] }],
])('of ten languages %s are ticked', (_case, picked, choice) => {
  expect(languageChoiceFromPicks(picked, OFFERED)).toEqual(choice);
});
