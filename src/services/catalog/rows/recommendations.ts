/** How much a title is to the viewer's taste, judged by what was watched, liked and disliked. */

import type { PlaylistSource } from '../../sources/playlist-source';
import type { TitleOpinions } from '../../storage/settings/catalog-settings';
import type { WatchHistoryEntry } from '../../storage/user-data-records';
import type { CatalogKind } from '../catalog-index';
import type { TitleGroup } from '../title-group';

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

/** Newest first, each title once, without those that the viewer dislikes or nothing is known about. */
export function tasteSources(
  _history: readonly WatchHistoryEntry[],
  _groups: readonly TitleGroup[],
  _opinions: TitleOpinions,
): TasteSource[] {
  return [];
}

/**
 * The titles most like one, the best first. Those that the film database recommends join the `former` answer, which
 * was found without them.
 */
export function similarTitles(
  _group: TitleGroup,
  _groups: readonly TitleGroup[],
  _context: RecommendationContext,
  _former?: readonly TitleGroup[],
): TitleGroup[] {
  return [];
}

/** The numbers of titles that the film database recommends to who likes this one. Never fails. */
export async function fetchTitleRecommendations(
  _kind: CatalogKind,
  _tmdbId: string,
  _signal?: AbortSignal,
): Promise<readonly string[]> {
  return [];
}

/** What was watched last of the other kind, as sources for titles of `kind`. */
export async function otherKindTasteSources(
  _account: PlaylistSource,
  _kind: CatalogKind,
  _signal?: AbortSignal,
): Promise<TasteSource[]> {
  return [];
}
