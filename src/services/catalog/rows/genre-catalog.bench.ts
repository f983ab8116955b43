/*
 * Measures how long a very large library takes to be grouped into titles, arranged in rows,
 * searched for what the viewer may like and searched for collections. Entries and records are
 * computed from their index, so each run works on the same data. The facts come from a map in
 * memory, which keeps network time out of the figures. Each measurement stands beside a plain pass
 * over the same names.
 */
import { test } from 'vitest';
import { compare } from '../../../../tests/bench/compare';
import { createInputYield, runGeneratorAsync } from '../../timing/input-yield';
import type { TitleFactsProvider } from '../../tmdb/title-facts';
import type { TmdbTitleRecord } from '../../tmdb/title-record';
import { type CatalogIndexEntry, titleKey } from '../catalog-entry';
import { groupTitles } from '../title-group';
import { buildCollections } from './collections';
import { buildGenreCatalog } from './genre-catalog';
import { pickedForYouRow } from './personal-rows';

const LANGUAGES = ['EN', 'DE', '4K-FR', 'ES', 'PL'];
const GENRES = [28, 12, 16, 35, 80, 99, 18, 10751, 14, 36, 27, 9648, 10749, 878, 53];
const KEYWORDS = [
  'based on novel or book',
  'superhero',
  'anime',
  'biography',
  'revenge',
  'space',
  'new york city',
];

/** 200,000 films, of which the provider has some in several languages; one in three without a number. */
const entries = Array.from({ length: 200_000 }, (_, index): CatalogIndexEntry => {
  // 7919 shares no factor with 120,000, so the first 120,000 entries name each film once and the
  // other 80,000 repeat films: entries 0 and 120,000 are both film 0.
  const film = (index * 7919) % 120_000;
  const name = `${LANGUAGES[index % 5]} - The ${film % 977} Nights of ${film.toString(36)} (${1950 + (film % 77)})`;
  const tmdbId = film % 3 ? String(film) : '';
  return {
    ...{ id: String(index), name, categoryId: String(index % 90), tmdbId, icon: '', ext: 'mkv' },
    ...{ dedupKey: titleKey(tmdbId, name, String(index)), addedAt: 1_700_000_000 + ((index * 31) % 900_000) },
  };
});

/**
 * Numbers derived from `film` spread the titles over genres, votes and years. From the fourth
 * keyword on the place is appended, such as "anime3", so that many different keywords occur. Films
 * 1, 9001 and 18001 share collection 1, which gives a collection 13 or 14 films; each fifth film
 * has none.
 */
const record = (film: number): TmdbTitleRecord => ({
  ...{
    title: `The ${film % 977} Nights`,
    year: 1950 + (film % 77),
    releaseDate: (1950 + (film % 77)) * 10_000 + 101,
  },
  ...{ genres: [GENRES[film % 15]!, GENRES[film % 7]!], popularity: (film * 13) % 997, discoveryVersion: 4 },
  ...{
    voteAverage: 4 + (film % 50) / 10,
    voteCount: (film * 17) % 5000,
    originalLanguage: film % 4 ? 'en' : 'ja',
  },
  ...{ keywords: Array.from({ length: 8 }, (_, at) => KEYWORDS[(film + at * at) % 7]! + (at > 2 ? at : '')) },
  ...{
    backdrop: '',
    poster: '',
    overview: '',
    collection: film % 5 ? 0 : film % 9000,
    collectionName: 'Nights',
  },
});

/**
 * Every ninetieth entry is in category 7, so this list has over 2,000 copies to go through.
 */
const TOP_250 = [{ id: '7', name: 'IMDB TOP 250' }];
const facts: TitleFactsProvider = {
  kind: 'movies',
  // `records` is declared further down; that works because it is read only when the function is
  // called. The whole map is returned, whichever numbers are asked for.
  resolve: async () => records,
  missing: async () => 0,
  originalTitles: async () => new Map(),
};
const records = new Map(Array.from({ length: 120_000 }, (_, film) => [String(film), record(film)]));

test('200,000 films become titles and rows, and keys get through', () =>
  compare(
    {
      'one plain pass over the names': () => entries.map(({ name }) => name.toLowerCase().normalize('NFD')),
      'grouping them into titles': () => runGeneratorAsync(groupTitles(entries), createInputYield()),
      'arranging them in rows': () => buildGenreCatalog(entries, 'movies', facts, TOP_250),
    },
    { rounds: 7, heldAtMost: { 'grouping them into titles': 100, 'arranging them in rows': 100 } },
  ));

test('120,000 titles are gone through for what the viewer may like, and keys get through', async () => {
  // The catalog is built before the comparison starts, so its time isn't counted.
  const { groups } = await buildGenreCatalog(entries, 'movies', facts, []);
  const history = Array.from({ length: 20 }, (_, index) => ({
    ...{ accountId: 'a', kind: 'movies' as const, itemId: String(index * 1777), name: '' },
    ...{ progress: 1, plays: 1, watchedAt: index },
  }));
  const context = { recommended: new Map(), opinions: {}, languages: ['en'], otherKind: [] };
  // A generator runs through once, so each round needs a new one.
  const picked = () => runGeneratorAsync(pickedForYouRow(history, groups, context), createInputYield());
  await compare(
    {
      'one plain pass over the names': () => groups.map(({ displayName }) => displayName.toLowerCase()),
      'picking titles for the viewer': picked,
    },
    { rounds: 7, heldAtMost: { 'picking titles for the viewer': 100 } },
  );
});

test('the collections among 120,000 titles', async () => {
  const { groups } = await buildGenreCatalog(entries, 'movies', facts, []);
  await compare({
    'one plain pass over the names': () => groups.map(({ displayName }) => displayName.toLowerCase()),
    'finding collections': () => buildCollections([...groups]),
  });
});
