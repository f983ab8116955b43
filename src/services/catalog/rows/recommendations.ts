/** How much a title is to the viewer's taste, judged by what was watched, liked and disliked. */

import { CONFIG } from '../../../config/config';
import type { TitleOpinions } from '../../storage/settings/catalog-settings';
import type { WatchHistoryEntry } from '../../storage/user-data-records';
import { YIELD_BATCH } from '../../timing/input-yield';
import { type TitleGroup, titlesByVersionId } from '../title-group';
import { weightedRating } from './special-rows';

/** A title that the viewer watched, and how. */
export interface TasteSource {
  entry: WatchHistoryEntry;
  group: TitleGroup;
}

export interface RecommendationContext {
  /** What the film database recommends to who likes a title: by number, the best first. */
  recommended: ReadonlyMap<string, readonly string[]>;
  /** By the titles' keys. */
  opinions: TitleOpinions;
  /** The viewer's, ISO 639-1. */
  languages: readonly string[];
  /** For films what was watched of series, and the other way round. */
  otherKind: readonly TasteSource[];
}

const { TMDB } = CONFIG;

const DOCUMENTARY = 99;
const GENRES_WEIGHT = 3;
const KEYWORDS_WEIGHT = 6;
const RATING_WEIGHT = 2;
const RECOMMENDED_WEIGHT = 12;
const FOREIGN_SHARE = 0.4;
const DISLIKE_SHARE = 0.6;
const SIMILAR_TITLES = 12;

/** Newest first, each title once, without those that the viewer dislikes or nothing is known about. */
export function tasteSources(
  history: readonly WatchHistoryEntry[],
  groups: readonly TitleGroup[],
  opinions: TitleOpinions,
): TasteSource[] {
  const titles = titlesByVersionId(groups);
  const sources = new Map<string, TasteSource>();
  for (const entry of history.toSorted((a, b) => b.watchedAt - a.watchedAt)) {
    const group = titles.get(entry.itemId);
    if (!group || sources.has(group.key) || !hasTaste(group) || opinions[group.key] === -1) continue;
    sources.set(group.key, { entry, group });
  }
  return [...sources.values()];
}

/** It is out, and something is known of what it's about. */
export function hasTaste({ unreleased, genres, keywords }: TitleGroup): boolean {
  return !unreleased && genres.length + keywords.length > 0;
}

/**
 * The titles most like one, the best first. Those that the film database recommends join the `former` answer, which
 * was found without them. A generator, as all titles are gone through.
 */
export function* similarTitles(
  group: TitleGroup,
  groups: readonly TitleGroup[],
  context: RecommendationContext,
  former?: readonly TitleGroup[],
): Generator<void, TitleGroup[]> {
  const recommended = new Set(context.recommended.get(group.tmdbId));
  const candidates = former
    ? new Set([...former, ...groups.filter(({ tmdbId }) => recommended.has(tmdbId))])
    : groups;
  const affinity = affinitiesTo([group], context);
  return yield* topTitles(
    candidates,
    (title) => (title.key === group.key ? 0 : affinity(title)[0]!),
    groups,
    context,
    SIMILAR_TITLES,
  );
}

/**
 * The released titles with the highest score above 0. What resembles a title that the viewer dislikes loses of its
 * score, and that title itself never appears.
 */
export function* topTitles(
  candidates: Iterable<TitleGroup>,
  scoreOf: (title: TitleGroup) => number,
  groups: readonly TitleGroup[],
  context: RecommendationContext,
  limit: number = TMDB.ROW_TITLE_CAP,
): Generator<void, TitleGroup[]> {
  const dislikedKeys = keysWithOpinion(context.opinions, -1);
  const disliked = dislikedKeys.size > 0 ? groups.filter(({ key }) => dislikedKeys.has(key)) : [];
  const dislikes = affinitiesTo(disliked, context);
  const scored: { title: TitleGroup; score: number }[] = [];
  let done = 0;
  for (const title of candidates) {
    if (++done % YIELD_BATCH === 0) yield;
    if (title.unreleased || title.voteCount < TMDB.RECOMMENDED_MIN_VOTES) continue; // most titles end here
    if (dislikedKeys.has(title.key)) continue;
    let score = scoreOf(title);
    if (score > 0 && disliked.length > 0)
      score -= DISLIKE_SHARE * dislikes(title).reduce((most, one) => Math.max(most, one));
    if (score > 0) scored.push({ title, score });
  }
  return scored
    .sort((a, b) => b.score - a.score || (a.title.key < b.title.key ? -1 : 1))
    .slice(0, limit)
    .map(({ title }) => title);
}

export function keysWithOpinion(opinions: TitleOpinions, opinion: 1 | -1): ReadonlySet<string> {
  return new Set(Object.keys(opinions).filter((key) => opinions[key] === opinion));
}

/**
 * Tells how near a title is to each of the sources, in their order; the answer holds until the next call. Tens of
 * thousands of titles are asked about, so what the sources are about is looked up instead of compared.
 */
export function affinitiesTo(
  sources: readonly TitleGroup[],
  { recommended, languages }: Pick<RecommendationContext, 'recommended' | 'languages'>,
): (title: TitleGroup) => Float64Array {
  const byGenre = sourcesBy(sources, ({ genres }) => genres);
  const byKeyword = sourcesBy(sources, ({ keywords }) => keywords);
  const recommendedBy = sourcesBy(sources, ({ tmdbId }) => recommended.get(tmdbId) ?? []);
  const documentaries = sources.map(({ genres }) => genres.includes(DOCUMENTARY));
  const genreCounts = Uint16Array.from(sources, ({ genres }) => genres.length);
  const keywordCounts = Uint16Array.from(sources, ({ keywords }) => keywords.length);
  const affinities = new Float64Array(sources.length);
  const sharedGenres = new Uint16Array(sources.length);
  const sharedKeywords = new Uint16Array(sources.length);

  return (title) => {
    affinities.fill(0);
    if (title.voteCount < TMDB.RECOMMENDED_MIN_VOTES) return affinities;
    const rating = (weightedRating(title) / 10) * RATING_WEIGHT;
    for (const source of recommendedBy.get(title.tmdbId) ?? []) {
      const ids = recommended.get(sources[source]!.tmdbId)!;
      const place = ids.indexOf(title.tmdbId) / (2 * ids.length);
      affinities[source]! += RECOMMENDED_WEIGHT * (1 - place) + rating;
    }
    if (title.voteCount < TMDB.SIMILAR_MIN_VOTES || !hasTaste(title)) return affinities;
    countShared(sharedGenres, byGenre, title.genres);
    countShared(sharedKeywords, byKeyword, title.keywords);
    const isDocumentary = title.genres.includes(DOCUMENTARY);
    const language = title.originalLanguage;
    const isUnderstood = !language || languages.includes(language);
    for (let index = 0; index < sources.length; index++) {
      const shared = sharedGenres[index]! + sharedKeywords[index]!;
      if (shared === 0 || (isDocumentary && !documentaries[index])) continue;
      const genres = jaccard(sharedGenres[index]!, genreCounts[index]!, title.genres.length);
      const keywords = jaccard(sharedKeywords[index]!, keywordCounts[index]!, title.keywords.length);
      const sourceLanguage = isUnderstood ? '' : sources[index]!.originalLanguage;
      const isForeign = sourceLanguage && sourceLanguage !== language;
      const similarity = genres * GENRES_WEIGHT + keywords * KEYWORDS_WEIGHT + rating;
      affinities[index]! += similarity * (isForeign ? FOREIGN_SHARE : 1);
    }
    return affinities;
  };
}

/** The places of the sources that have a value. */
function sourcesBy<Value>(
  sources: readonly TitleGroup[],
  valuesOf: (source: TitleGroup) => readonly Value[],
): ReadonlyMap<Value, readonly number[]> {
  const places = new Map<Value, number[]>();
  for (const [index, source] of sources.entries()) {
    for (const value of valuesOf(source)) {
      const known = places.get(value);
      if (known) known.push(index);
      else places.set(value, [index]);
    }
  }
  return places;
}

function countShared<Value>(
  shared: Uint16Array,
  places: ReadonlyMap<Value, readonly number[]>,
  values: readonly Value[],
): void {
  shared.fill(0);
  for (const value of values) {
    for (const source of places.get(value) ?? []) shared[source]!++;
  }
}

/** Which part of all their values two lists share. */
function jaccard(shared: number, countA: number, countB: number): number {
  return shared && shared / (countA + countB - shared);
}
