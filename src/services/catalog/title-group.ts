/** Brings the copies that a provider has of one film or series together as one title. */

import { YIELD_BATCH } from '../timing/input-yield';
import { runGeneratorSync } from '../timing/page-turns';
import type { TitleFacts } from '../tmdb/title-record';
import type { CatalogIndexEntry } from './catalog-entry';
import { bestVersionName, bracketedYear, cleanTitleName, compareKey } from './title-names';

/** One title with all its copies. What the film database knows of it is empty until somebody fills it in. */
export interface TitleGroup extends Omit<TitleFacts, 'collection' | 'collectionName'> {
  /** Unique among the groups of one catalogue. */
  key: string;
  tmdbId: string;
  displayName: string;
  /** The film database's title. */
  canonicalName: string;
  /** In the viewer's language, and in the title's own; only where they differ from the canonical name. */
  localName?: string;
  originalName?: string;
  collection?: number;
  collectionName?: string;
  unreleased?: true;
  /** The provider's number in the film database, when it turned out to be another title's. */
  rejectedTmdbId?: string;
  /** Seconds since 1970, of the newest copy. */
  addedAt: number;
  versions: CatalogIndexEntry[];
}

/** By the provider's wrong number and the `compareKey` of the title: the right number. */
export type TmdbCorrections = ReadonlyMap<string, ReadonlyMap<string, string>>;

export interface TmdbCorrectionsStore {
  load(): TmdbCorrections;
  save(corrections: TmdbCorrections): void;
}

const NONE: readonly never[] = [];

let store: TmdbCorrectionsStore | null = null;
let knownCorrections: TmdbCorrections | null = null;
const groupsByVersion = new WeakMap<readonly TitleGroup[], ReadonlyMap<string, TitleGroup>>();

/** Forgets the corrections read so far. */
export function setTmdbCorrectionsStore(next: TmdbCorrectionsStore): void {
  store = next;
  knownCorrections = null;
}

/** The right number in the film database for a copy whose provider names a wrong one, or empty. */
function correctedTmdbId(
  { tmdbId, name }: Pick<CatalogIndexEntry, 'tmdbId' | 'name'>,
  corrections: TmdbCorrections,
): string {
  const names = corrections.get(tmdbId);
  return names?.get(compareKey(cleanTitleName(name))) ?? '';
}

/** From now on, and after a restart, these copies belong to the title that has the right number. */
export function saveTmdbCorrection({ rejectedTmdbId, versions }: TitleGroup, rightId: string): void {
  if (!rejectedTmdbId) return;
  const corrections = new Map(readCorrections());
  const names = new Map(corrections.get(rejectedTmdbId));
  for (const { tmdbId, name } of versions) {
    if (tmdbId === rejectedTmdbId) names.set(compareKey(cleanTitleName(name)), rightId);
  }
  knownCorrections = corrections.set(rejectedTmdbId, names);
  store?.save(knownCorrections);
}

/** A title's number in the film database: the catalogue's, else the provider's, unless that is another title's. */
export function tmdbIdOf(title: TitleGroup | null, providerTmdbId: string): string {
  return title?.tmdbId || (providerTmdbId === title?.rejectedTmdbId ? '' : providerTmdbId);
}

/** In the order of each title's first copy. A generator, so that keys get through on long lists. */
export function* groupTitles(entries: readonly CatalogIndexEntry[]): Generator<void, TitleGroup[]> {
  const corrections = readCorrections();
  const groups = new Map<string, TitleGroup>();
  let done = 0;
  for (const entry of entries) {
    const corrected = correctedTmdbId(entry, corrections);
    const key = corrected ? `tmdb:${corrected}` : keyOf(entry);
    let group = groups.get(key);
    if (!group) {
      group = newGroup(key, corrected || entry.tmdbId, entry.name);
      groups.set(key, group);
    }
    group.versions.push(entry);
    if (++done % YIELD_BATCH === 0) yield;
  }
  const titles: TitleGroup[] = [];
  const byVersion = new Map<string, TitleGroup>(); // after the other: while a large map grows, the page waits
  for (const ofOneKey of groups.values()) {
    for (const group of apartByYear(ofOneKey)) {
      for (const { id, addedAt } of group.versions) {
        byVersion.set(id, group);
        group.addedAt = Math.max(group.addedAt, addedAt);
      }
      group.displayName = bestVersionName(group.versions) || group.displayName;
      titles.push(group);
    }
    if (++done % YIELD_BATCH === 0) yield;
  }
  groupsByVersion.set(titles, byVersion);
  return titles;
}

/** A copy that the provider lists in several categories is among a title's versions once for each. */
export function distinctVersions(versions: readonly CatalogIndexEntry[]): CatalogIndexEntry[] {
  return [...new Map(versions.map((version) => [version.id, version])).values()];
}

/** For short lists. */
export function groupTitlesSync(entries: readonly CatalogIndexEntry[]): TitleGroup[] {
  return runGeneratorSync(groupTitles(entries));
}

/** Each copy's title, by the copy's id. */
export function titlesByVersionId(groups: readonly TitleGroup[]): ReadonlyMap<string, TitleGroup> {
  let byVersion = groupsByVersion.get(groups);
  if (!byVersion) {
    byVersion = new Map(groups.flatMap((group) => group.versions.map(({ id }) => [id, group] as const)));
    groupsByVersion.set(groups, byVersion);
  }
  return byVersion;
}

function readCorrections(): TmdbCorrections {
  try {
    knownCorrections ??= store?.load() ?? new Map();
  } catch {
    knownCorrections = new Map();
  }
  return knownCorrections;
}

/** Earlier catalogues stored an empty name's key as it was, which would make one title of all of them. */
function keyOf({ dedupKey, id }: CatalogIndexEntry): string {
  return dedupKey && dedupKey !== 'title:' ? dedupKey : `id:${id}`;
}

/**
 * Titles without a number come together by their name alone, but a remake is another film: its copies name another
 * year. Providers differ by one for the same film. The newest title keeps the key, and the copies that name no year.
 */
function apartByYear(group: TitleGroup): TitleGroup[] {
  const { key, versions } = group;
  if (group.tmdbId || versions.length < 2) return [group];
  const years = [...new Set(versions.map(({ name }) => bracketedYear(name)).filter(Boolean))];
  years.sort((a, b) => b - a);
  const newest = years.filter((year, place) => place === 0 || years[place - 1]! - year > 1);
  if (newest.length < 2) return [group];
  return newest.map((year, place) => {
    const title = newGroup(place === 0 ? key : `${key}|${year}`, '', group.displayName);
    const isOwn = (named: number) => named <= year && named > (newest[place + 1] ?? 0);
    title.versions = versions.filter(({ name }) => isOwn(bracketedYear(name) || newest[0]!));
    return title;
  });
}

/** Written out, and with one empty list for all: there are hundreds of thousands of these. */
function newGroup(key: string, tmdbId: string, name: string): TitleGroup {
  return {
    key,
    tmdbId,
    displayName: name,
    canonicalName: '',
    genres: NONE,
    backdrop: '',
    poster: '',
    overview: '',
    popularity: 0,
    voteAverage: 0,
    voteCount: 0,
    keywords: NONE,
    year: 0,
    releaseDate: 0,
    originalLanguage: '',
    addedAt: 0,
    versions: [],
  };
}
