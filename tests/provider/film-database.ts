/**
 * What is known of the sample films and series: the metadata server (`/v1/titles`, `/v1/local-titles`, `/v1/sync`) and
 * the film database, which takes the viewer's key `sample-key` and which the server also passes on, under `/tmdb`.
 */

import { backdrop, poster } from './artwork.ts';
import { FILMS, SERIES } from './library.ts';
import type { Reply } from './reply.ts';

type Kind = 'movies' | 'series';

interface Facts {
  id: string;
  title: string;
  year: number;
  genres: readonly number[];
  /** Its place in the library: figures follow from it. */
  order: number;
}

const GENRES = {
  12: 'Adventure',
  18: 'Drama',
  35: 'Comedy',
  53: 'Thriller',
  9648: 'Mystery',
  10751: 'Family',
};
const FILM_GENRES = [[18], [12, 18], [10751, 35], [53, 9648], [18, 35]];
const GERMAN = new Map([
  ['The Long Tide', 'Die lange Flut'],
  ['Paper Lanterns', 'Papierlaternen'],
  ['Salt and Ember', 'Salz und Glut'],
  ['Nine Winters', 'Neun Winter'],
  ['Harbour Street', 'Hafenstraße'],
]);

const TITLES: Readonly<Record<Kind, ReadonlyMap<string, Facts>>> = {
  movies: collect(FILMS),
  series: collect(SERIES),
};

export class FilmDatabase {
  /** Milliseconds by subtitle file and copy of a film. */
  private readonly timings = new Map<string, number>();

  /** Undefined for what is none of its business. */
  answer(method: string, { pathname, searchParams }: URL, body: unknown): Reply | undefined {
    if (pathname === '/v1/sync') return this.sync(method, searchParams, body);
    const [, titles, kind] = /^\/v1\/(titles|local-titles)\/(movies|series)$/.exec(pathname) ?? [];
    if (titles) {
      const ids = (searchParams.get('ids') ?? '').split(',');
      const known = TITLES[kind as Kind];
      if (titles === 'titles') {
        const rows = ids.map((id) => [id, record(kind as Kind, known.get(id))]);
        return json({ records: Object.fromEntries(rows), pending: [] });
      }
      const isGerman = searchParams.get('lang') === 'de-DE';
      const rows = ids.map((id) => [id, (isGerman && GERMAN.get(known.get(id)?.title ?? '')) || '']);
      return json({ titles: Object.fromEntries(rows), pending: [] });
    }
    const [, size, name, id = ''] = /^\/t\/p\/(\w+)\/(poster|backdrop)-(\d+)\.svg$/.exec(pathname) ?? [];
    if (size) {
      const facts = TITLES.movies.get(id) ?? TITLES.series.get(id);
      return facts && { type: 'image/svg+xml', body: (name === 'poster' ? poster : backdrop)(facts.title) };
    }
    if (!pathname.startsWith('/tmdb/')) return undefined;
    const key = searchParams.get('api_key');
    if (key && key !== 'sample-key') return { ...json({ status_message: 'Invalid API key' }), status: 401 };
    return database(pathname.slice('/tmdb/'.length), searchParams);
  }

  private sync(method: string, query: URLSearchParams, body: unknown): Reply {
    if (method === 'POST') {
      const { file, copy, offsetMs } = body as { file: string; copy: string; offsetMs: number };
      this.timings.set(`${file} ${copy}`, offsetMs);
      return json({});
    }
    const offsetMs = this.timings.get(`${query.get('file')} ${query.get('copy')}`);
    return json(offsetMs === undefined ? { reports: 0 } : { offsetMs, reports: 1 });
  }
}

function database(path: string, query: URLSearchParams): Reply {
  const [, type, id = ''] = /^(movie|tv)\/(\d+)$/.exec(path) ?? [];
  if (type) {
    const facts = TITLES[type === 'movie' ? 'movies' : 'series'].get(id);
    return facts ? json(details(facts, type === 'movie')) : { ...json({}), status: 404 };
  }
  const [, searched] = /^search\/(movie|tv)$/.exec(path) ?? [];
  if (!searched) return { ...json({}), status: 404 };
  const words = (query.get('query') ?? '').toLowerCase();
  const found = [...TITLES[searched === 'movie' ? 'movies' : 'series'].values()]
    .filter(({ title }) => title.toLowerCase().includes(words))
    .map((facts) => details(facts, searched === 'movie'));
  return json({ page: 1, results: found, total_results: found.length });
}

/** As the metadata server writes it; null for a title that the database doesn't have. */
function record(kind: Kind, facts: Facts | undefined): unknown {
  if (!facts) return null;
  const { id, title, year, genres, order } = facts;
  return {
    ...{ title, genres, year, releaseDate: year * 10_000 + 914, originalLanguage: 'en' },
    ...{ backdrop: `/backdrop-${id}.svg`, poster: `/poster-${id}.svg`, overview: overview(title) },
    ...{ popularity: 90 - order, voteAverage: 6 + (order % 30) / 10, voteCount: 400 + order * 31 },
    ...{
      keywords: ['coast', order % 2 ? 'letter' : 'friendship'],
      discoveryVersion: kind === 'movies' ? 4 : 3,
    },
    ...(order < 4 && kind === 'movies'
      ? { collection: 900, collectionName: 'Alder Bay Collection' }
      : { collection: 0, collectionName: '' }),
  };
}

/** As the database itself writes it. */
function details({ id, title, year, genres, order }: Facts, isFilm: boolean): unknown {
  return {
    id: Number(id),
    ...(isFilm ? { title, release_date: `${year}-09-14` } : { name: title, first_air_date: `${year}-09-14` }),
    genres: genres.map((genre) => ({ id: genre, name: GENRES[genre as keyof typeof GENRES] })),
    backdrop_path: `/backdrop-${id}.svg`,
    poster_path: `/poster-${id}.svg`,
    overview: overview(title),
    popularity: 90 - order,
    vote_average: 6 + (order % 30) / 10,
    vote_count: 400 + order * 31,
    original_language: 'en',
    keywords: { [isFilm ? 'keywords' : 'results']: [{ id: 1, name: 'coast' }] },
  };
}

function overview(title: string): string {
  return `${title}: a letter arrives forty years late, and a small town on the coast has to remember what it chose to forget.`;
}

/** Copies of a film share its number. */
function collect(library: readonly { tmdbId: string; title: string; year: number }[]): Map<string, Facts> {
  const titles = new Map<string, Facts>();
  for (const { tmdbId, title, year } of library) {
    if (titles.has(tmdbId)) continue;
    const order = titles.size;
    const plain = title.replace(/ \(\d+\)$/, '');
    titles.set(tmdbId, {
      id: tmdbId,
      title: plain,
      year,
      order,
      genres: FILM_GENRES[order % FILM_GENRES.length]!,
    });
  }
  return titles;
}

function json(value: unknown): Reply {
  return { type: 'application/json', body: JSON.stringify(value) };
}
