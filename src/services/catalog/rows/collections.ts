/** Titles that belong together: the parts of a film series, or everything that plays in one universe. */

import { CONFIG } from '../../../config/config';
import type { WatchHistoryEntry } from '../../storage/user-data-records';
import { YIELD_BATCH } from '../../timing/input-yield';
import { runGeneratorSync } from '../../timing/page-turns';
import { type TitleGroup, titlesByVersionId } from '../title-group';
import { releaseKey } from './special-rows';

export interface TitleCollection {
  /** "c:" and the film database's number, or "u:" and the keyword of a universe. */
  key: string;
  name: string;
  /** The oldest first. */
  titles: readonly TitleGroup[];
  popularity: number;
}

const { TMDB } = CONFIG;
const UNIVERSE = /^([a-z0-9' -]+ universe) \(([a-z]{2,6})\)$/;
/** A collection with so much of it in a larger one tells nothing new. */
const SAME_SHARE = 0.8;
const SHOWN_SHARE = 0.5;

const built = new WeakMap<readonly TitleGroup[], readonly TitleCollection[]>();
const pruned = new WeakMap<readonly TitleGroup[], Map<number, readonly TitleCollection[]>>();

/** All with two titles or more, the most popular first. Made once for each list. */
export function buildCollections(groups: readonly TitleGroup[]): readonly TitleCollection[] {
  return runGeneratorSync(collectionSteps(groups));
}

/** The same for long lists, so that keys get through. */
export function* collectionSteps(groups: readonly TitleGroup[]): Generator<void, readonly TitleCollection[]> {
  const collections = built.get(groups) ?? (yield* findCollections(groups));
  built.set(groups, collections);
  return collections;
}

/** Those with so many titles, without what a larger one holds nearly all of. Made once for each list. */
export function prunedCollections(
  groups: readonly TitleGroup[],
  minTitles: number,
): readonly TitleCollection[] {
  const known = pruned.get(groups) ?? new Map<number, readonly TitleCollection[]>();
  pruned.set(groups, known);
  let collections = known.get(minTitles);
  if (!collections) {
    collections = prune(buildCollections(groups).filter(({ titles }) => titles.length >= minTitles));
    known.set(minTitles, collections);
  }
  return collections;
}

/** Film series first, then universes. */
export function collectionsContaining(
  group: TitleGroup,
  groups: readonly TitleGroup[],
): readonly TitleCollection[] {
  return seriesFirst(
    buildCollections(groups).filter(({ titles }) => titles.some(({ key }) => key === group.key)),
  );
}

/**
 * For the home: what the viewer has watched something of, then popular ones that take turns.
 * @param history the newest first
 * @param day since 1970
 * @param former names of those that the viewer sees already: they stay, whatever day begins
 */
export function pickCollectionRows(
  groups: readonly TitleGroup[],
  history: readonly WatchHistoryEntry[],
  day: number,
  former: readonly string[] = [],
): readonly TitleCollection[] {
  const collections = prunedCollections(groups, TMDB.COLLECTION_ROW_MIN_TITLES);
  const picked: TitleCollection[] = [];
  const shown = new Set<TitleGroup>();
  const pick = (collection: TitleCollection | undefined): void => {
    if (!collection || picked.length >= TMDB.COLLECTION_ROWS || picked.includes(collection)) return;
    const { titles } = collection;
    if (titles.filter((title) => shown.has(title)).length >= titles.length * SHOWN_SHARE) return;
    picked.push(collection);
    for (const title of titles) shown.add(title);
  };

  const byVersion = titlesByVersionId(groups);
  const preferred = seriesFirst(collections);
  for (const { itemId } of history) {
    if (picked.length === TMDB.COLLECTION_ROWS) break;
    const watched = byVersion.get(itemId);
    if (watched) pick(preferred.find(({ titles }) => titles.includes(watched)));
  }
  for (const name of former) pick(collections.find((collection) => collection.name === name));
  const others = collections
    .filter((collection) => !picked.includes(collection))
    .slice(0, TMDB.COLLECTION_ROTATE_AMONG);
  const start = others.length && day % others.length;
  for (const collection of [...others.slice(start), ...others.slice(0, start)]) pick(collection);
  return picked;
}

/** For sorting by name: "The Matrix" stands under M. */
export function withoutArticle(name: string): string {
  return name.replace(/^(?:the|a|an)\s+/i, '');
}

function* findCollections(groups: readonly TitleGroup[]): Generator<void, TitleCollection[]> {
  const found = new Map<string, { name: string; titles: TitleGroup[] }>();
  const add = (key: string, name: string, title: TitleGroup): void => {
    const collection = found.get(key);
    if (collection) collection.titles.push(title);
    else found.set(key, { name, titles: [title] });
  };
  for (const [index, title] of groups.entries()) {
    if (index % YIELD_BATCH === 0) yield;
    if (title.unreleased) continue;
    if (title.collection) add(`c:${title.collection}`, title.collectionName ?? '', title);
    for (const keyword of title.keywords) {
      const universe = keyword.includes('verse') && universeName(keyword);
      if (universe) add(`u:${keyword}`, universe, title);
    }
  }
  const collections: TitleCollection[] = [];
  for (const [key, { name, titles }] of found) {
    if (titles.length < 2) continue;
    collections.push({ key, name, titles: oldestFirst(titles), popularity: fame(titles) });
    if (collections.length % 200 === 0) yield;
  }
  return collections.sort((a, b) => b.popularity - a.popularity || (a.key < b.key ? -1 : 1));
}

/** "dc extended universe (dceu)" is "DC Extended Universe"; empty for keywords that name none. */
function universeName(keyword: string): string {
  const [, words = keyword === 'monsterverse' ? keyword : '', code = ''] = UNIVERSE.exec(keyword) ?? [];
  const [first = ''] = words.split(' ');
  const isCode = first !== '' && first.length < code.length && code.startsWith(first);
  const name = isCode ? first.toUpperCase() + words.slice(first.length) : words;
  return name.replace(/(?<![a-z0-9'])[a-z]/gi, (letter) => letter.toUpperCase());
}

function oldestFirst(titles: readonly TitleGroup[]): TitleGroup[] {
  const date = (title: TitleGroup) => releaseKey(title) || Number.POSITIVE_INFINITY;
  return titles.toSorted((a, b) => {
    const [first, second] = [date(a), date(b)];
    return first === second ? (a.key < b.key ? -1 : 1) : first - second;
  });
}

/** A long series isn't more popular than a short one. */
function fame(titles: readonly TitleGroup[]): number {
  const [a = 0, b = 0, c = 0] = titles.map(({ popularity }) => popularity).sort((a, b) => b - a);
  return a + b + c;
}

function prune(collections: readonly TitleCollection[]): TitleCollection[] {
  const byTitle = new Map<TitleGroup, TitleCollection[]>();
  for (const collection of collections) {
    for (const title of collection.titles) byTitle.set(title, [...(byTitle.get(title) ?? []), collection]);
  }
  return collections.filter(({ titles }) => {
    const shared = new Map<TitleCollection, number>();
    for (const other of titles.flatMap((title) => byTitle.get(title)!)) {
      shared.set(other, (shared.get(other) ?? 0) + 1);
    }
    return ![...shared].some(
      ([other, count]) => other.titles.length > titles.length && count >= titles.length * SAME_SHARE,
    );
  });
}

function seriesFirst(collections: readonly TitleCollection[]): TitleCollection[] {
  const isSeries = ({ key }: TitleCollection) => key.startsWith('c:');
  return [...collections.filter(isSeries), ...collections.filter((collection) => !isSeries(collection))];
}
