/** The sample provider's titles, episodes and people, all invented. The text files beside say what each is. */

import { readFileSync } from 'node:fs';

export interface Title {
  /** In the film database. */
  id: string;
  /** Its place among the titles of its kind: what is not written down follows from it. */
  order: number;
  name: string;
  germanName: string;
  /** Two letters. */
  language: string;
  /** In the title's own language. */
  originalName: string;
  /** `2019-09-14` */
  date: string;
  year: number;
  genres: readonly string[];
  plot: string;
  keywords: readonly string[];
  collection: string;
  /** 0 to 10. */
  rating: number;
  votes: number;
  popularity: number;
}

export interface Person {
  id: number;
  name: string;
  isDirector: boolean;
  birthday: string;
  place: string;
  biography: string;
}

const DAY = 24 * 3600_000;

export const FILM_TITLES: readonly Title[] = readTitles('films', 51_001);
export const SERIES_TITLES: readonly Title[] = readTitles('series', 61_001);

/** Name and plot of episodes; every series takes its own way through them. */
export const EPISODES: readonly (readonly [name: string, plot: string])[] = lines('episodes').map((line) => {
  const [name = '', plot = ''] = line.split(' | ');
  return [name, plot];
});

export const PEOPLE: readonly Person[] = lines('people').flatMap((line, index, all) => {
  const [name, role, birthday, place] = line.split(' | ');
  if (!name || !birthday || !place) return [];
  const biography = `${name} was born in ${place}. ${all[index + 1]}`;
  return [{ id: 7001 + index / 2, name, isDirector: role === 'director', birthday, place, biography }];
});

/** The same number from 0 to 1 for the same words. */
export function chance(...words: (string | number)[]): number {
  let hash = 2_166_136_261;
  for (const sign of words.join(' ')) hash = Math.imul(hash ^ sign.charCodeAt(0), 16_777_619);
  hash = Math.imul(hash ^ (hash >>> 15), 2_246_822_507);
  return ((hash ^ (hash >>> 13)) >>> 0) / 2 ** 32;
}

/** Directors first, then the cast; who made one film often made another of its genre. */
export function peopleOf({ name, genres, order }: Title): Person[] {
  const directors = PEOPLE.filter(({ isDirector }) => isDirector);
  const cast = PEOPLE.filter(({ isDirector }) => !isDirector);
  const director = directors[Math.floor(chance(genres[0] ?? '', order % 3) * directors.length)]!;
  const ranked = cast.map((person) => ({ person, rank: chance(name, person.name) }));
  ranked.sort((a, b) => a.rank - b.rank);
  return [director, ...ranked.slice(0, 7 + (order % 6)).map(({ person }) => person)];
}

/** Eleven signs, as the addresses of videos have them. */
export function trailerKey({ id }: Title): string {
  return `sample${id}`;
}

function lines(file: string): string[] {
  return readFileSync(new URL(`titles/${file}.txt`, import.meta.url), 'utf8')
    .trim()
    .split('\n');
}

function readTitles(file: string, firstId: number): Title[] {
  let newTitles = 0;
  return lines(file)
    .join('\n')
    .split('\n\n')
    .map((block, order) => {
      const [heading = '', plot = '', ...notes] = block.split('\n');
      const [name = '', when = '', genres = ''] = heading.split(' | ');
      const note = (word: string) =>
        notes.find((line) => line.startsWith(`${word}: `))?.slice(word.length + 2) ?? '';
      const [, language = 'en', originalName = name] = /^(\w\w) (.+)/.exec(note('original')) ?? [];
      const date = when === 'new' ? recentDate(newTitles++) : `${when}-${monthAndDay(order)}`;
      const year = Number(date.slice(0, 4));
      return {
        ...{ id: String(firstId + order), order, name, germanName: note('german'), language, originalName },
        ...{ date, year, genres: genres.split(', '), plot, collection: note('collection') },
        keywords: note('keywords').split(', ').filter(Boolean),
        ...standing(name, order, year, file === 'films', genres.startsWith('Animation')),
      };
    });
}

/** New titles came out during the last months, whenever somebody looks. */
function recentDate(index: number): string {
  return new Date(Date.now() - (6 + index * 13) * DAY).toISOString().slice(0, 10);
}

function monthAndDay(order: number): string {
  const [month, day] = [1 + ((order * 7 + 8) % 12), 1 + ((order * 11 + 13) % 28)];
  return `${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`;
}

/** Some are loved by many, some by few, and some by nobody; of old ones the good are remembered. */
function standing(name: string, order: number, year: number, isFilm: boolean, isDrawn: boolean) {
  const age = new Date().getFullYear() - year;
  const isClassic = age >= (isFilm ? 25 : 12);
  const isLiked = isDrawn ? !isFilm || order % 2 === 0 : order % (isFilm ? 4 : 7) !== 2;
  const isKnown = isDrawn || (isClassic ? order % 5 > 0 : order % 2 === 0);
  const rating = (isLiked ? 7 : 5) + chance('rating', name) * 1.5 + (isClassic || isDrawn ? 0.5 : 0);
  const votes = (isKnown ? 1100 : 160) * (1 + chance('votes', name) * 4.5) * (isClassic ? 2 : 1);
  return {
    rating: Math.round(rating * 10) / 10,
    votes: Math.round(votes),
    popularity: Math.round((900 * (0.2 + chance('popular', name))) / (6 + age)) / 10,
  };
}
