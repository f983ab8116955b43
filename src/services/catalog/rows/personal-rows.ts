/**
 * The home's rows that follow from what the viewer watches and likes. They bear their names already. Where all titles
 * are gone through for them, a generator lets keys get through.
 */

import { CONFIG } from '../../../config/config';
import { currentLocale, translate } from '../../../i18n/translate';
import { type ResumePoint, titleIdOf, type WatchHistoryEntry } from '../../storage/user-data-records';
import { groupTitlesSync, type TitleGroup, titlesByVersionId } from '../title-group';
import { type CatalogRow, ROWS } from './catalog-row';
import {
  affinitiesTo,
  hasTaste,
  keysWithOpinion,
  type RecommendationContext,
  tasteSources,
  topTitles,
} from './recommendations';

const { TMDB } = CONFIG;
/** A title that is liked counts as one that was watched twice to its end. */
const LIKED = { progress: 1, plays: 2, watchedAt: 0 };
const MAX_PLAYS = 5;
/** After so many titles, one counts half as much as the newest. */
const HALF_WEIGHT_AFTER = 4;

/** Null while too little was watched or too little fits. */
export function* pickedForYouRow(
  history: readonly WatchHistoryEntry[],
  groups: readonly TitleGroup[],
  context: RecommendationContext,
): Generator<void, CatalogRow | null> {
  const { opinions, otherKind } = context;
  const watched = tasteSources(history, groups, opinions);
  const own = new Set(watched.map(({ group }) => group.key));
  const likedKeys = keysWithOpinion(opinions, 1);
  const liked = groups
    .filter((group) => likedKeys.has(group.key) && !own.has(group.key) && hasTaste(group))
    .map((group) => ({ group, entry: LIKED }));
  for (const { group } of liked) own.add(group.key);
  const sources = [...watched.slice(0, TMDB.TASTE_HISTORY_ITEMS), ...liked, ...otherKind];
  if (sources.length < TMDB.PICKED_MIN_SOURCES) return null;

  const weights = sources.map(({ entry: { progress, plays }, group }, index) => {
    const recency = 1 / (1 + index / HALF_WEIGHT_AFTER);
    const opinion = likedKeys.has(group.key) ? 2 : 1;
    return recency * (0.5 + 0.5 * progress) * Math.min(plays, MAX_PLAYS) * opinion;
  });
  const weight = weights.reduce((sum, one) => sum + one, 0);
  if (weight <= 0) return null;
  const affinities = affinitiesTo(
    sources.map(({ group }) => group),
    context,
  );
  const score = (title: TitleGroup) =>
    own.has(title.key)
      ? 0
      : affinities(title).reduce((sum, affinity, index) => sum + affinity * weights[index]!, 0) / weight;
  const titles = yield* topTitles(groups, score, groups, context);
  if (titles.length < TMDB.MIN_ROW_TITLES) return null;
  return { id: ROWS.pickedForYou, name: translate('genre.pickedForYou'), titles };
}

/** Up to two. `excludedKeys` are the titles that the viewer sees already. */
export function* becauseYouWatchedRows(
  history: readonly WatchHistoryEntry[],
  groups: readonly TitleGroup[],
  excludedKeys: ReadonlySet<string>,
  context: RecommendationContext,
): Generator<void, CatalogRow[]> {
  const sources = tasteSources(history, groups, context.opinions);
  const excluded = new Set([...excludedKeys, ...sources.map(({ group }) => group.key)]);
  const rows: CatalogRow[] = [];
  for (const { group } of sources) {
    const affinity = affinitiesTo([group], context);
    const score = (title: TitleGroup) => (excluded.has(title.key) ? 0 : affinity(title)[0]!);
    const titles = yield* topTitles(groups, score, groups, context);
    if (titles.length < TMDB.MIN_ROW_TITLES) continue;
    const id = rows.length === 0 ? ROWS.becauseYouWatched : ROWS.becauseYouWatchedToo;
    rows.push({ id, name: translate('genre.becauseYouWatched', { title: group.displayName }), titles });
    if (rows.length === TMDB.BECAUSE_YOU_WATCHED_ROWS) break;
    for (const { key } of titles) excluded.add(key);
  }
  return rows;
}

/**
 * What the viewer began, the latest first. Null when there is nothing.
 * @param points of one account and kind, the newest first
 * @param lockedIds what the parental lock hides of the titles that the catalogue lacks
 */
export function continueWatchingRow(
  points: readonly ResumePoint[],
  groups: readonly TitleGroup[],
  lockedIds: ReadonlySet<string>,
): CatalogRow | null {
  const known = titlesByVersionId(groups);
  const unknown = new Map<string, TitleGroup>();
  const titles = new Map<string, TitleGroup>();
  const resumeEntries = new Map<string, ResumePoint[]>();
  for (const point of points) {
    const id = titleIdOf(point);
    const group = known.get(id) ?? unknown.get(id) ?? (lockedIds.has(id) ? null : titleOf(point, id));
    if (!group) continue;
    if (!known.has(id)) unknown.set(id, group);
    titles.set(group.key, group);
    const entries = resumeEntries.get(group.key);
    if (entries) entries.push(point);
    else resumeEntries.set(group.key, [point]);
  }
  if (titles.size === 0) return null;
  return {
    ...{ id: ROWS.continueWatching, name: translate('catalog.continueWatching') },
    ...{ titles: [...titles.values()], titleLimit: titles.size, resumeEntries },
  };
}

/** A title of its own for what the catalogue doesn't have, or not yet. */
function titleOf({ kind, name, poster, ext }: ResumePoint, id: string): TitleGroup {
  const title = kind === 'episode' ? name.split(' · ')[0]! : name;
  return groupTitlesSync([
    {
      ...{ id, name: title, categoryId: '', tmdbId: '', dedupKey: `resume:${kind}:${id}`, icon: poster },
      ...{ ext: kind === 'vod' ? ext : '', addedAt: 0 },
    },
  ])[0]!;
}

/** The history's rows have to be built anew when this changes. `recommendedIds` are the titles they ask about. */
export function personalRowsKey(
  history: readonly WatchHistoryEntry[],
  { recommended, opinions, languages, otherKind }: RecommendationContext,
  recommendedIds: readonly string[],
): string {
  const countOf = (tmdbId: string) => recommended.get(tmdbId)?.length ?? -1;
  return [
    ...history.map(
      ({ itemId, progress, plays, watchedAt, lastEpisode }) =>
        `${itemId}:${progress}:${plays}:${watchedAt}:${lastEpisode?.season ?? ''}`,
    ),
    ...Object.entries(opinions).map(
      ([key, opinion]) => `o${key}:${opinion}:${countOf(key.replace('tmdb:', ''))}`,
    ),
    `l${currentLocale()}:${languages}`,
    ...otherKind.map(({ entry }) => `k${entry.itemId}:${entry.watchedAt}`),
    ...recommendedIds.map((id) => `r${id}:${countOf(id)}`),
  ].join('|');
}
