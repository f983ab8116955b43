/** Titles that belong together: the parts of a film series, or everything of one universe. */

import type { WatchHistoryEntry } from '../../storage/user-data-records';
import type { TitleGroup } from '../title-group';

export interface TitleCollection {
  /** "c:" and the film database's number, or "u:" and the keyword of a universe. */
  key: string;
  name: string;
  /** The oldest first. */
  titles: readonly TitleGroup[];
  popularity: number;
}

/** All with two titles or more, the most popular first. Made once for each list. */
export function buildCollections(_groups: readonly TitleGroup[]): readonly TitleCollection[] {
  return [];
}

/** Those with so many titles, without what another one holds nearly all of. Made once for each list. */
export function prunedCollections(
  groups: readonly TitleGroup[],
  minTitles: number,
): readonly TitleCollection[] {
  return buildCollections(groups).filter(({ titles }) => titles.length >= minTitles);
}

/** Film series first, then universes. */
export function collectionsContaining(
  group: TitleGroup,
  groups: readonly TitleGroup[],
): readonly TitleCollection[] {
  return buildCollections(groups).filter(({ titles }) => titles.includes(group));
}

/**
 * For the home: what the viewer has watched something of, then popular ones that take turns.
 * @param day since 1970
 */
export function pickCollectionRows(
  _groups: readonly TitleGroup[],
  _history: readonly WatchHistoryEntry[],
  _day: number,
): readonly TitleCollection[] {
  return [];
}

/** For sorting by name: "The Matrix" stands under M. */
export function withoutArticle(name: string): string {
  return name.replace(/^(?:the|a|an)\s+/i, '');
}
