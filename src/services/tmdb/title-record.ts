/** What the film database says of one title, as it is read, checked and kept. */

import type { CatalogKind } from '../catalog/catalog-entry';
import { asRecord, asText, isFiniteNumber, isRecord, isText, recordsOf } from '../json-values';

/** What a record hands on to the title with its copies. */
export interface TitleFacts {
  /** By the database's numbers. */
  genres: readonly number[];
  /** Image paths, or empty. */
  backdrop: string;
  poster: string;
  /** Empty once the overviews of its kind have a place of their own. */
  overview: string;
  popularity: number;
  /** 0 to 10. */
  voteAverage: number;
  voteCount: number;
  keywords: readonly string[];
  year: number;
  /** YYYYMMDD, or 0. */
  releaseDate: number;
  /** Two letters, or empty. */
  originalLanguage: string;
  /** 0 for none. */
  collection: number;
  collectionName: string;
}

export interface TmdbTitleRecord extends TitleFacts {
  /** In English; never empty. */
  title: string;
  /** Which lookup made the record; older ones know less. */
  discoveryVersion: number;
}

/** Null says that the database has no such title; a bare text is the title alone, which earlier versions kept. */
export type TitleCacheEntry = TmdbTitleRecord | null | string;

const DISCOVERY_VERSIONS: Readonly<Record<CatalogKind, number>> = { movies: 4, series: 3 };

const EMPTY: TmdbTitleRecord = {
  ...{ title: '', genres: [], backdrop: '', poster: '', overview: '', popularity: 0, voteAverage: 0 },
  ...{ voteCount: 0, keywords: [], discoveryVersion: 0, year: 0, releaseDate: 0, originalLanguage: '' },
  ...{ collection: 0, collectionName: '' },
};

/** An answer of the film database about one title; "absent" without a title. */
export function parseTmdbTitle(kind: CatalogKind, answer: unknown): TmdbTitleRecord | 'absent' {
  const details = asRecord(answer);
  const title = asText(details.title) || asText(details.name);
  if (!title) return 'absent';
  const words = asRecord(details.keywords);
  const series = asRecord(details.belongs_to_collection);
  const collectionName = asText(series.name).trim();
  const hasCollection = isFiniteNumber(series.id) && series.id > 0 && collectionName !== '';
  const language = asText(details.original_language);
  return {
    title,
    genres: distinct(recordsOf(details.genres).map(({ id }) => id)).filter(isFiniteNumber),
    backdrop: asText(details.backdrop_path),
    poster: asText(details.poster_path),
    overview: asText(details.overview),
    popularity: numberOr0(details.popularity),
    voteAverage: numberOr0(details.vote_average),
    voteCount: numberOr0(details.vote_count),
    keywords: distinct(recordsOf(words.keywords ?? words.results).map(({ name }) => name)).filter(isText),
    discoveryVersion: DISCOVERY_VERSIONS[kind],
    ...parseDate(kind === 'movies' ? details.release_date : details.first_air_date),
    originalLanguage: /^[a-z]{2}$/.test(language) ? language : '',
    collection: hasCollection ? Number(series.id) : 0,
    collectionName: hasCollection ? collectionName : '',
  };
}

/** A record as the metadata server or an earlier version wrote it; undefined for anything that is none. */
export function readTitleRecord(value: unknown): TmdbTitleRecord | undefined {
  if (!isRecord(value) || !isText(value.title)) return undefined;
  const fields = Object.entries(EMPTY).map(([key, empty]) => {
    const field = value[key];
    const fits = typeof field === typeof empty && Array.isArray(field) === Array.isArray(empty);
    return [key, fits ? field : empty];
  });
  const record = Object.fromEntries(fields) as TmdbTitleRecord;
  return {
    ...record,
    genres: record.genres.filter(isFiniteNumber),
    keywords: record.keywords.filter(isText),
  };
}

/** An incomplete record is used as it is, and looked up again. */
export function normalizeTitleRecord(
  entry: TitleCacheEntry,
  kind: CatalogKind,
): { record: TmdbTitleRecord | null; complete: boolean } {
  if (entry === null) return { record: null, complete: true };
  if (typeof entry === 'string')
    return { record: entry ? { ...EMPTY, title: entry } : null, complete: false };
  return { record: entry, complete: entry.discoveryVersion >= DISCOVERY_VERSIONS[kind] };
}

function parseDate(value: unknown): Pick<TmdbTitleRecord, 'year' | 'releaseDate'> {
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(asText(value)) ?? [];
  return year ? { year: Number(year), releaseDate: Number(year + month + day) } : { year: 0, releaseDate: 0 };
}

function distinct<T>(values: readonly T[]): T[] {
  return [...new Set(values)];
}

function numberOr0(value: unknown): number {
  return isFiniteNumber(value) ? value : 0;
}
