/**
 * The sample provider's films and series as such providers list them: copies in several languages and qualities, some
 * in two categories, some without their number in the film database and one with a wrong one. They share a few small
 * files.
 */

import { EPISODES, FILM_TITLES, SERIES_TITLES, type Title } from './titles.ts';

export interface Category {
  id: string;
  name: string;
}

export interface Film {
  id: string;
  /** Its number in the film database as the provider has it, or empty. */
  tmdbId: string;
  /** With the provider's codes and the year. */
  title: string;
  categoryIds: readonly string[];
  /** The file's container, which is also the ending of its address. */
  container: 'mp4' | 'mkv';
  about: Title;
}

export interface Episode {
  id: string;
  /** 0 for specials. */
  season: number;
  number: number;
  title: string;
  plot: string;
}

export interface Series {
  id: string;
  tmdbId: string;
  title: string;
  categoryIds: readonly string[];
  container: Film['container'];
  episodes: readonly Episode[];
  about: Title;
}

/** Length of every film and episode file. */
export const FILM_SECONDS = 360;

export const FILM_CATEGORIES: readonly Category[] = [
  { id: '505', name: 'EN | New Releases' },
  { id: '501', name: 'EN | Drama' },
  { id: '502', name: 'EN | Adventure' },
  { id: '503', name: 'EN | Family' },
  { id: '504', name: 'EN | Thriller 4K' },
  { id: '506', name: 'EN | Action' },
  { id: '507', name: 'EN | Comedy' },
  { id: '508', name: 'EN | Horror' },
  { id: '509', name: 'EN | Sci-Fi & Fantasy' },
  { id: '510', name: 'EN | Documentary' },
  { id: '511', name: 'EN | Western & War' },
  { id: '512', name: 'ANIME | Movies' },
  { id: '513', name: 'IMDB TOP 250' },
  { id: '514', name: '4K | UHD Movies' },
  { id: '521', name: 'DE | Filme' },
  { id: '522', name: 'DE | Neu im Programm' },
  { id: '531', name: 'FR | Films' },
  { id: '541', name: 'ES | Películas' },
  { id: '551', name: 'MULTI | Movies' },
  { id: '591', name: 'SOCCER - Replays' },
];

export const SERIES_CATEGORIES: readonly Category[] = [
  { id: '601', name: 'EN | Drama Series' },
  { id: '602', name: 'EN | Comedy Series' },
  { id: '603', name: 'EN | Crime Series' },
  { id: '604', name: 'EN | Sci-Fi & Fantasy Series' },
  { id: '605', name: 'ANIME | Series' },
  { id: '611', name: 'DE | Serien' },
  { id: '612', name: '4K | UHD Series' },
];

const FILM_CATEGORY_OF: Readonly<Record<string, string>> = {
  ...{ Adventure: '502', History: '502', Family: '503', Thriller: '504', Crime: '504', Mystery: '504' },
  ...{ Action: '506', Comedy: '507', Horror: '508', 'Science Fiction': '509', Fantasy: '509' },
  ...{ Documentary: '510', Western: '511', War: '511', Animation: '512' },
};
const SERIES_CATEGORY_OF: Readonly<Record<string, string>> = {
  ...{ Comedy: '602', Crime: '603', 'Sci-Fi & Fantasy': '604', Animation: '605' },
};

/** The film with the most copies. */
const MOST_COPIED = ['EN', '4K-EN', 'DE', '4K-DE', 'FR', 'ES', 'IT', 'NL'];

/** Of these the library has the first without its number, the second with it. */
const WRONG_NUMBERS: Readonly<Record<string, string>> = {
  'The Tulip Ledger': 'Blue Hour',
  'The Umbrella Robbery': 'Moth Season',
};

const CATEGORY_OF_LANGUAGE: Readonly<Record<string, string>> = { DE: '521', FR: '531', ES: '541' };

export const FILMS: readonly Film[] = [...firstCopies(), ...furtherCopies(), ...bestOfAll(), ...matches()];

export const SERIES: readonly Series[] = [
  // Every third is listed with nameless episodes, and once more with their names.
  ...SERIES_TITLES.map((about) =>
    series(
      about,
      3001 + about.order,
      'EN',
      SERIES_CATEGORY_OF[about.genres[0]!] ?? '601',
      about.order % 3 > 0,
    ),
  ),
  ...SERIES_TITLES.filter(({ order }) => order % 3 === 0).map((about, index) =>
    series(about, 3101 + index, '4K-EN', '612', true),
  ),
  ...SERIES_TITLES.filter(({ germanName }) => germanName).map((about, index) =>
    series(about, 3201 + index, 'DE', '611', false),
  ),
];

function firstCopies(): Film[] {
  return FILM_TITLES.map((about) => {
    const category = FILM_CATEGORY_OF[about.genres[0]!] ?? '501';
    const code = about.order % 9 === 5 ? '' : 'EN';
    // New ones stand in a second category too.
    return film(about, 2001 + about.order, code, isNew(about) ? [category, '505'] : [category]);
  });
}

function furtherCopies(): Film[] {
  const copies = FILM_TITLES.flatMap((about): [about: Title, code: string][] => {
    const { order, germanName, language } = about;
    if (order === 0) return MOST_COPIED.slice(1).map((code) => [about, code]);
    const codes = [
      ...(order % 4 === 0 ? ['4K-EN'] : []),
      ...(germanName ? ['DE'] : []),
      ...(germanName && order % 3 === 0 ? ['4K-DE'] : []),
      ...(order % 10 === 3 ? ['FR'] : []),
      ...(order % 11 === 4 ? ['ES'] : []),
      ...(language !== 'en' ? [`${language.toUpperCase()}-SUB`] : []),
    ];
    return codes.map((code) => [about, code]);
  });
  return copies.map(([about, code], index) => {
    const language = code.replace('4K-', '');
    const isNewGerman = language === 'DE' && isNew(about);
    const category = isNewGerman ? '522' : (CATEGORY_OF_LANGUAGE[language] ?? '551');
    return film(about, 5001 + index, code, [code.startsWith('4K') ? '514' : category]);
  });
}

/** The provider's list of the best; its names begin with their places. */
function bestOfAll(): Film[] {
  const known = FILM_TITLES.filter(({ order, votes }) => order > 0 && votes > 1000);
  known.sort((a, b) => b.rating - a.rating || b.votes - a.votes);
  return known.slice(0, 60).map((about, index) => ({
    ...film(about, 6001 + index, '', ['513']),
    title: `TOP ${index + 1}. ${about.name} (${about.year})`,
  }));
}

/** Providers put football among the films. */
function matches(): Film[] {
  const names = ['Rovers - Harbour United', 'Port Selby - Vandrey', 'Brenn - Alder Bay'];
  return names.map((title, index) => ({
    ...{ id: String(6901 + index), tmdbId: '', title, categoryIds: ['591'], container: 'mp4' },
    about: { ...FILM_TITLES[0]!, name: title, plot: 'The whole match.', genres: [] },
  }));
}

function film(about: Title, id: number, code: string, categoryIds: readonly string[]): Film {
  const { order, year } = about;
  return {
    ...{ id: String(id), tmdbId: tmdbIdOf(about), title: nameOf(about, code, year), categoryIds, about },
    container: order % 3 === 1 ? 'mkv' : 'mp4',
  };
}

function series(about: Title, id: number, code: string, category: string, hasNames: boolean): Series {
  const title = nameOf(about, code, about.year);
  const seasons = Array.from({ length: 2 + (about.order % 3) }, (_, index) => index + 1);
  if (about.order % 8 === 3) seasons.unshift(0);
  const shown = code.includes('DE') && about.germanName ? about.germanName : about.name;
  const episodes = seasons.flatMap((season) => {
    const count = season === 0 ? 2 : 6 + ((about.order + season) % 4);
    return Array.from({ length: count }, (_, index): Episode => {
      const [name, plot] = EPISODES[(about.order * 17 + season * 11 + index) % EPISODES.length]!;
      const place = `S${twoDigits(season)}E${twoDigits(index + 1)}`;
      return {
        id: String(40_000 + (id - 3001) * 100 + season * 10 + index),
        ...{ season, number: index + 1, plot: hasNames ? plot : '' },
        title: hasNames ? `${shown} - ${place} - ${name}` : `${shown} - ${place}`,
      };
    });
  });
  const container = about.language === 'en' ? 'mp4' : 'mkv';
  return {
    id: String(id),
    tmdbId: tmdbIdOf(about),
    title,
    categoryIds: [category],
    container,
    episodes,
    about,
  };
}

function nameOf({ name, germanName }: Title, code: string, year: number): string {
  const title = code.includes('DE') && germanName ? germanName : name;
  return `${code && `${code} - `}${title} (${year})`;
}

/** As with real providers, some titles come without their number, and two with that of a much later film. */
function tmdbIdOf({ id, order, name }: Title): string {
  const wrong = WRONG_NUMBERS[name];
  if (wrong) return FILM_TITLES.find(({ name: other }) => other === wrong)!.id;
  return order % 25 === 19 ? '' : id;
}

function isNew({ date }: Title): boolean {
  return Date.parse(date) > Date.now() - 365 * 24 * 3600_000;
}

function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}
