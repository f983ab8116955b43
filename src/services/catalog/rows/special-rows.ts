/** The rows of the home that are no genre's: what is popular, new or praised, and what shares a subject. */

import { CONFIG } from '../../../config/config';
import type { MessageKey } from '../../../i18n/messages/en';
import { translate } from '../../../i18n/translate';
import { YIELD_BATCH } from '../../timing/input-yield';
import { sortInSteps } from '../../timing/sort-in-steps';
import type { CatalogCategory, CatalogKind } from '../catalog-entry';
import type { TitleGroup } from '../title-group';
import { titleYear } from '../title-pictures';
import { type CatalogRow, ROWS } from './catalog-row';

interface RankedRow {
  id: number;
  label: MessageKey;
  titleLimit?: number;
  /** A title that one row about a subject has is in no other. */
  isSubject?: true;
  /** The highest comes first; 0 keeps the title out. */
  rank(title: TitleGroup, today: Today): number;
}

/** What ranks depend on besides the title. */
interface Today {
  year: number;
  /** Years that make a classic. */
  classicAge: number;
}

const { TMDB } = CONFIG;
const CLASSIC_AGE: Readonly<Record<CatalogKind, number>> = { movies: 25, series: 12 };
const ANIMATION = 16;

/** With fewer votes there is no rating. */
const LEAST_VOTES = 50;
/** As if so many had given every title this rating besides: a few votes don't make the best film. */
const USUAL_VOTES = 250;
const USUAL_RATING = 6.5;

const BEFORE_TOP_250: readonly RankedRow[] = [
  {
    id: ROWS.popularNow,
    label: 'genre.popularNow',
    titleLimit: TMDB.POPULAR_TITLE_CAP,
    rank: ({ popularity }) => popularity,
  },
  {
    id: ROWS.newReleases,
    label: 'genre.newReleases',
    rank: (title, today) => ([0, 1].includes(today.year - titleYear(title)) ? releaseKey(title) : 0),
  },
  { id: ROWS.recentlyAdded, label: 'genre.recentlyAdded', rank: ({ addedAt }) => addedAt },
  {
    id: ROWS.highlyRated,
    label: 'genre.highlyRated',
    rank: (title, { year, classicAge }) => {
      const isOld = titleYear(title) > 0 && year - titleYear(title) > classicAge;
      return isOld || isAnime(title) ? 0 : praise(title, 7, 1000);
    },
  },
  {
    id: ROWS.classics,
    label: 'genre.classics',
    rank: (title, { year, classicAge }) => {
      const isOld = titleYear(title) > 0 && year - titleYear(title) >= classicAge;
      return isOld && !isAnime(title) ? praise(title, 7.5, 2000) : 0;
    },
  },
  {
    id: ROWS.underRadar,
    label: 'genre.underRadar',
    rank: (title) => (title.voteCount < 1000 && !isAnime(title) ? praise(title, 7, 150) : 0),
  },
  subjectRow(ROWS.trueStories, 'genre.trueStories', [
    'based on true story',
    'inspired by true events',
    'true story',
    'biography',
    'historical event',
  ]),
  subjectRow(ROWS.basedOnBook, 'genre.basedOnBook', [
    'based on novel or book',
    'based on novel',
    'based on book',
    'based on young adult novel',
    'based on memoir or autobiography',
  ]),
  subjectRow(ROWS.superheroes, 'genre.superheroes', [
    'superhero',
    'masked superhero',
    'superhero team',
    'superhero teamup',
    'teen superhero',
    'marvel cinematic universe (mcu)',
    'dc extended universe (dceu)',
  ]),
];

const AFTER_TOP_250: readonly RankedRow[] = [
  {
    id: ROWS.acclaimedAnime,
    label: 'genre.acclaimedAnime',
    rank: acclaimOfAnime,
  },
  {
    id: ROWS.anime,
    label: 'genre.anime',
    rank: (title) => (isAnime(title) && !acclaimOfAnime(title) ? 1 + title.popularity : 0),
  },
];

/**
 * Titles that aren't out yet are in no row, nor those of which the film database will tell more in a moment.
 * @param tellsAll it will; else they stand there as their provider names them
 */
export function* specialRows(
  groups: readonly TitleGroup[],
  kind: CatalogKind,
  categories: readonly CatalogCategory[],
  now: Date,
  tellsAll: boolean,
): Generator<void, CatalogRow[]> {
  const today: Today = { year: now.getFullYear(), classicAge: CLASSIC_AGE[kind] };
  const known = groups.filter(
    ({ unreleased, tmdbId, canonicalName }) => !unreleased && (!tellsAll || !tmdbId || canonicalName),
  );
  return [
    ...(yield* rankedRows(BEFORE_TOP_250, known, today)),
    ...(yield* imdbTopRow(groups, categories)),
    ...(yield* rankedRows(AFTER_TOP_250, known, today)),
  ];
}

/** 0 to 10; 0 where too few have voted. */
export function weightedRating({ voteAverage, voteCount }: TitleGroup): number {
  if (voteCount < LEAST_VOTES || !voteAverage) return 0;
  return (voteAverage * voteCount + USUAL_RATING * USUAL_VOTES) / (voteCount + USUAL_VOTES);
}

function isAnime({ keywords, originalLanguage, genres }: TitleGroup): boolean {
  return keywords.includes('anime') || (originalLanguage === 'ja' && genres.includes(ANIMATION));
}

/** YYYYMMDD, of which only the year may be known; 0 when nothing is. */
export function releaseKey(title: TitleGroup): number {
  return title.releaseDate || titleYear(title) * 10_000;
}

function* rankedRows(
  rows: readonly RankedRow[],
  titles: readonly TitleGroup[],
  today: Today,
): Generator<void, CatalogRow[]> {
  const found: CatalogRow[] = [];
  const inSubjects = new Set<TitleGroup>();
  for (const { id, label, titleLimit = TMDB.ROW_TITLE_CAP, isSubject, rank } of rows) {
    const ranked: { title: TitleGroup; rank: number }[] = [];
    for (const [index, title] of titles.entries()) {
      if (index % YIELD_BATCH === 0) yield;
      const place = isSubject && inSubjects.has(title) ? 0 : rank(title, today);
      if (place > 0) ranked.push({ title, rank: place });
    }
    if (ranked.length < TMDB.MIN_ROW_TITLES) continue;
    const sorted = yield* sortInSteps(
      ranked,
      (a, b) => b.rank - a.rank || (a.title.key < b.title.key ? -1 : 1),
    );
    const rowTitles = sorted.map(({ title }) => title);
    if (isSubject) for (const title of rowTitles) inSubjects.add(title);
    found.push({ id, name: translate(label), titles: rowTitles, titleLimit });
  }
  return found;
}

/** The provider's own category of the 250 best films, by the numbers in the copies' names. */
function* imdbTopRow(
  groups: readonly TitleGroup[],
  categories: readonly CatalogCategory[],
): Generator<void, CatalogRow[]> {
  const ids = new Set(categories.filter(({ name }) => /imdb top 250/i.test(name)).map(({ id }) => id));
  if (ids.size === 0) return [];
  const ranked: { title: TitleGroup; rank: number }[] = [];
  for (const [index, title] of groups.entries()) {
    if (index % YIELD_BATCH === 0) yield;
    if (title.unreleased) continue;
    const copies = title.versions.filter(({ categoryId }) => ids.has(categoryId));
    const rank = Math.min(...copies.map(({ name }) => imdbRank(name)).filter(Boolean));
    if (rank <= TMDB.IMDB_TITLE_CAP) ranked.push({ title, rank });
  }
  if (ranked.length === 0) return [];
  ranked.sort((a, b) => a.rank - b.rank);
  return [
    {
      id: ROWS.imdbTop,
      name: translate('genre.imdbTop'),
      titles: ranked.map(({ title }) => title),
      prefixes: ranked.map(({ rank }) => `${rank}.`),
      titleLimit: TMDB.IMDB_TITLE_CAP,
    },
  ];
}

/** "TOP 7. Seven" or "7. Seven"; 0 for none. */
function imdbRank(name: string): number {
  return Number((/\btop\s*(\d{1,3})\./i.exec(name) ?? /^\s*(\d{1,3})\./.exec(name))?.[1] ?? 0);
}

/** The weighted rating of a title that so many rated so well; 0 for others. */
function praise(title: TitleGroup, leastAverage: number, leastVotes: number): number {
  return title.voteAverage >= leastAverage && title.voteCount >= leastVotes ? weightedRating(title) : 0;
}

function acclaimOfAnime(title: TitleGroup): number {
  return isAnime(title) ? praise(title, 7.5, 500) : 0;
}

function subjectRow(id: number, label: MessageKey, keywords: readonly string[]): RankedRow {
  const subject: ReadonlySet<string> = new Set(keywords);
  return {
    ...{ id, label, isSubject: true },
    rank: (title) => {
      if (!title.keywords.some((keyword) => subject.has(keyword))) return 0;
      const rating = weightedRating(title);
      return rating && rating * 100 + Math.log(title.popularity + 1);
    },
  };
}
