/**
 * What is known of the sample films and series: the metadata server (`/v1/titles`, `/v1/local-titles`, `/v1/sync`) and
 * the film database, which takes the viewer's key `sample-key` and which the server also passes on, under `/tmdb`.
 */

import { backdrop, face, poster, titleLogo } from './artwork/title-pictures.ts';
import type { Reply } from './reply.ts';
import {
  chance,
  FILM_TITLES,
  PEOPLE,
  type Person,
  peopleOf,
  SERIES_TITLES,
  type Title,
  trailerKey,
} from './titles.ts';

/**
 * Answers requests for titles, people and pictures from the sample data, in the shapes of two
 * services. FilmDatabase.answer picks the service by path: one group of paths gets compact records
 * by id, while those under /tmdb/ go on to database() for details, people and searches. Picture
 * paths written into those replies come back to answer as requests, and picture() draws them. All
 * of this is derived from fixed lists; only the subtitle timings change while it runs.
 */
type Kind = 'movies' | 'series';

/**
 * Covers the genres of films and of series. A name missing here gives undefined, which JSON writes
 * as null in a list and leaves out of an object.
 */
const GENRES: Readonly<Record<string, number>> = {
  ...{
    Adventure: 12,
    Fantasy: 14,
    Animation: 16,
    Drama: 18,
    Horror: 27,
    Action: 28,
    Comedy: 35,
    History: 36,
  },
  ...{ Western: 37, Thriller: 53, Crime: 80, Documentary: 99, 'Science Fiction': 878, Mystery: 9648 },
  ...{ Music: 10402, Romance: 10749, Family: 10751, War: 10752 },
  ...{ 'Action & Adventure': 10759, 'Sci-Fi & Fantasy': 10765 },
};

const TITLES: Readonly<Record<Kind, ReadonlyMap<string, Title>>> = {
  movies: new Map(FILM_TITLES.map((title) => [title.id, title])),
  series: new Map(SERIES_TITLES.map((title) => [title.id, title])),
};

/**
 * Distinct names in the order of the films. collectionId counts positions in this list, so a new
 * collection in the middle changes the ids of those after it.
 */
const COLLECTIONS = [...new Set(FILM_TITLES.map(({ collection }) => collection))].filter(Boolean);

/**
 * Built while the module loads, which works because json is a function declaration and therefore
 * hoisted.
 */
const UNKNOWN: Reply = { ...json({ status_message: 'The resource could not be found.' }), status: 404 };

export class FilmDatabase {
  /** Milliseconds by subtitle file and copy of a film. */
  private readonly timings = new Map<string, number>();

  /** Undefined for what is none of its business. */
  answer(method: string, { pathname, searchParams }: URL, body: unknown): Reply | undefined {
    if (pathname === '/v1/sync') return this.sync(method, searchParams, body);
    const [, titles, kind] = /^\/v1\/(titles|local-titles)\/(movies|series)$/.exec(pathname) ?? [];
    if (titles) {
      // Without ids this is a list of one empty id, which gets the reply for an unknown title.
      const ids = (searchParams.get('ids') ?? '').split(',');
      const known = TITLES[kind as Kind];
      if (titles === 'titles') {
        // An id that isn't known still gets its row, with null, so the caller can tell it from one
        // that was left out.
        const rows = ids.map((id) => [id, record(kind as Kind, known.get(id))]);
        return json({ records: Object.fromEntries(rows), pending: [] });
      }
      const language = searchParams.get('lang') ?? '';
      const rows = ids.map((id) => [id, nameIn(language, known.get(id))]);
      return json({ titles: Object.fromEntries(rows), pending: [] });
    }
    // The size in the path is accepted but ignored, as SVG scales. The names match the paths that
    // record, summary, details and credit write.
    const [, what, number] = /^\/t\/p\/\w+\/(poster|backdrop|logo|face)-(\d+)\.svg$/.exec(pathname) ?? [];
    if (what && number) return picture(what, number);
    if (!pathname.startsWith('/tmdb/')) return undefined;
    const key = searchParams.get('api_key');
    // A request without a key passes, since the metadata server hands requests on too; only a
    // wrong key is refused.
    if (key && key !== 'sample-key') return { ...json({ status_message: 'Invalid API key' }), status: 401 };
    return database(pathname.slice('/tmdb/'.length), searchParams);
  }

  private sync(method: string, query: URLSearchParams, body: unknown): Reply {
    if (method === 'POST') {
      const { file, copy, offsetMs } = body as { file: string; copy: string; offsetMs: number };
      // A later report for the same file and copy replaces the earlier one.
      this.timings.set(`${file} ${copy}`, offsetMs);
      return json({});
    }
    const offsetMs = this.timings.get(`${query.get('file')} ${query.get('copy')}`);
    // Compared with undefined because an offset of 0 is a valid report. `reports` is therefore 0
    // or 1, however often one was sent.
    return json(offsetMs === undefined ? { reports: 0 } : { offsetMs, reports: 1 });
  }
}

function picture(what: string, id: string): Reply {
  const title = TITLES.movies.get(id) ?? TITLES.series.get(id);
  const person = PEOPLE.find((one) => String(one.id) === id);
  // There is no drawing function for "face", so a number shared by a title and a person still
  // leads to the person's face.
  const draw = { poster, backdrop, logo: titleLogo }[what];
  const body = title && draw ? draw(title) : person && what === 'face' ? face(person) : '';
  return body ? { type: 'image/svg+xml', body } : UNKNOWN;
}

function database(path: string, query: URLSearchParams): Reply {
  const [, type, id = '', more = ''] = /^(movie|tv|person)\/(\d+)(?:\/(.+))?$/.exec(path) ?? [];
  if (type === 'person') {
    const person = PEOPLE.find((one) => one.id === Number(id));
    if (!person) return UNKNOWN;
    // Anything but combined_credits, even an unknown part, gets the person's details.
    return json(more === 'combined_credits' ? filmography(person) : personDetails(person));
  }
  if (type) {
    const title = TITLES[type === 'movie' ? 'movies' : 'series'].get(id);
    if (!title) return UNKNOWN;
    // Gives a trailer for each title, including the series whose details list none; a client finds
    // it by asking for the first season.
    if (more === 'season/1/videos') return json({ id: 1, results: [video(title)] });
    return more ? UNKNOWN : json(details(title, type === 'movie', query));
  }
  const [, searched] = /^search\/(movie|tv)$/.exec(path) ?? [];
  if (!searched) return UNKNOWN;
  // An empty search matches every title, as each name includes the empty string. Only `name` is
  // searched, not the original or German one.
  const words = (query.get('query') ?? '').toLowerCase();
  const found = [...TITLES[searched === 'movie' ? 'movies' : 'series'].values()]
    .filter(({ name }) => name.toLowerCase().includes(words))
    .map((title) => summary(title, searched === 'movie'));
  return json({ page: 1, results: found, total_results: found.length });
}

/** As the metadata server writes it; null for a title that the database doesn't have. */
function record(kind: Kind, title: Title | undefined): unknown {
  if (!title) return null;
  // An empty collection name becomes id 0 below, and the date becomes a number: 2019-03-08 turns
  // into 20190308.
  const { id, collection } = title;
  return {
    ...{ title: title.name, genres: genreIds(title), year: title.year, originalLanguage: title.language },
    releaseDate: Number(title.date.replaceAll('-', '')),
    ...{ backdrop: `/backdrop-${id}.svg`, poster: `/poster-${id}.svg`, overview: title.plot },
    ...{ popularity: title.popularity, voteAverage: title.rating, voteCount: title.votes },
    ...{ keywords: title.keywords, discoveryVersion: kind === 'movies' ? 4 : 3 },
    ...{ collection: collectionId(collection), collectionName: collection },
  };
}

/** As the database itself writes it in lists. */
function summary(title: Title, isFilm: boolean) {
  // Title ids are strings here but numbers in the reply. Films and series differ in the names of
  // three fields: title, original title and date.
  const { id, name, originalName, date } = title;
  return {
    id: Number(id),
    ...(isFilm
      ? { title: name, original_title: originalName, release_date: date }
      : { name, original_name: originalName, first_air_date: date }),
    media_type: isFilm ? 'movie' : 'tv',
    backdrop_path: `/backdrop-${id}.svg`,
    poster_path: `/poster-${id}.svg`,
    overview: title.plot,
    popularity: title.popularity,
    vote_average: title.rating,
    vote_count: title.votes,
    original_language: title.language,
  };
}

/** One title, with what the request wants besides. */
function details(title: Title, isFilm: boolean, query: URLSearchParams): unknown {
  const { id, genres, collection, keywords } = title;
  // False or empty unless German is asked for and known; then it replaces the name from summary,
  // while the original name stays.
  const german = query.get('language') === 'de-DE' && nameIn('de-DE', title);
  // Title 42 gets keyword ids 420, 421 and so on, which stay distinct between titles up to ten
  // keywords each.
  const words = keywords.map((name, index) => ({ id: Number(id) * 10 + index, name }));
  // Relies on the order of peopleOf: the director comes first and must exist, the rest are the
  // cast.
  const [director, ...cast] = peopleOf(title);
  // Some series have a trailer for their first season only.
  const videos = isFilm || title.order % 4 !== 1 ? [video(title)] : [];
  const parts: Record<string, unknown> = {
    keywords: { [isFilm ? 'keywords' : 'results']: words },
    videos: { results: videos },
    images: {
      logos: [{ file_path: `/logo-${id}.svg`, iso_639_1: 'en', vote_average: 5.3 }],
    },
    credits: {
      cast: cast.map((person, order) => ({ ...credit(person), order })),
      crew: [{ ...credit(director!), job: 'Director' }],
    },
    aggregate_credits: {
      cast: cast.map((person, order) => ({ ...credit(person), order })),
      crew: [{ ...credit(director!), jobs: [{ job: 'Director', episode_count: 6 }] }],
    },
    recommendations: { page: 1, results: related(title, isFilm).map((one) => summary(one, isFilm)) },
  };
  // Unknown parts are dropped without an error, as is the empty string left by a missing
  // parameter.
  const wanted = (query.get('append_to_response') ?? '').split(',').filter((part) => part in parts);
  // Order matters: the German name must follow the summary to override its name.
  return {
    ...summary(title, isFilm),
    ...(german ? { [isFilm ? 'title' : 'name']: german } : {}),
    genres: genres.map((name) => ({ id: GENRES[name], name })),
    belongs_to_collection: collection ? { id: collectionId(collection), name: collection } : null,
    ...Object.fromEntries(wanted.map((part) => [part, parts[part]])),
  };
}

/** Those that share most with a title. */
function related(title: Title, isFilm: boolean): Title[] {
  // Two shared genres and one shared keyword make 2 * 2 + 3 = 7. Chance is there to order equals,
  // and as it is given both names it doesn't depend on when the sort asks.
  const likeness = (other: Title) =>
    other.genres.filter((genre) => title.genres.includes(genre)).length * 2 +
    other.keywords.filter((word) => title.keywords.includes(word)).length * 3 +
    (title.collection && other.collection === title.collection ? 5 : 0) +
    chance(title.name, other.name);
  // filter() makes a new array, so sorting leaves the shared list in its order. There is no least
  // likeness: unlike titles fill the 20 places too.
  return (isFilm ? FILM_TITLES : SERIES_TITLES)
    .filter((other) => other !== title)
    .sort((a, b) => likeness(b) - likeness(a))
    .slice(0, 20);
}

function video(title: Title) {
  return {
    key: trailerKey(title),
    site: 'YouTube',
    type: 'Trailer',
    official: true,
    name: 'Official Trailer',
  };
}

function credit({ id, name, isDirector }: Person) {
  return {
    ...{ id, name, profile_path: `/face-${id}.svg` },
    known_for_department: isDirector ? 'Directing' : 'Acting',
  };
}

function personDetails(person: Person) {
  const { biography, birthday, place } = person;
  return { ...credit(person), biography, birthday, place_of_birth: place };
}

function filmography(person: Person) {
  // Compares people by identity, so peopleOf must return the very objects that PEOPLE holds.
  const works = [
    ...FILM_TITLES.map((title) => ({ title, isFilm: true })),
    ...SERIES_TITLES.map((title) => ({ title, isFilm: false })),
  ].filter(({ title }) => peopleOf(title).includes(person));
  const rows = works.map(({ title, isFilm }) => summary(title, isFilm));
  // A person's works stand wholly under crew or wholly under cast, by the isDirector flag.
  return person.isDirector
    ? { cast: [], crew: rows.map((row) => ({ ...row, job: 'Director' })) }
    : { cast: rows, crew: [] };
}

/**
 * Returns an empty string for an unknown title, a missing German name or another language, never
 * null.
 */
function nameIn(language: string, title: Title | undefined): string {
  if (language === 'original') return title?.originalName ?? '';
  return (language === 'de-DE' && title?.germanName) || '';
}

function genreIds({ genres }: Title): (number | undefined)[] {
  return genres.map((name) => GENRES[name]);
}

/**
 * The first collection is 901, the second 902; 0 stands for none.
 */
function collectionId(name: string): number {
  return name ? 901 + COLLECTIONS.indexOf(name) : 0;
}

function json(value: unknown): Reply {
  return { type: 'application/json', body: JSON.stringify(value) };
}
