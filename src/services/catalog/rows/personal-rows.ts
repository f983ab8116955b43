/** The home's rows that follow from what the viewer watches and likes. They bear their names already. */

import type { ResumePoint, WatchHistoryEntry } from '../../storage/user-data-records';
import type { TitleGroup } from '../title-group';
import type { CatalogRow } from './catalog-row';
import type { RecommendationContext } from './recommendations';

/** Null while too little was watched or too little fits. */
export function pickedForYouRow(
  _history: readonly WatchHistoryEntry[],
  _groups: readonly TitleGroup[],
  _context: RecommendationContext,
): CatalogRow | null {
  return null;
}

/** Up to two. `excludedKeys` are the titles that the viewer sees already. */
export function becauseYouWatchedRows(
  _history: readonly WatchHistoryEntry[],
  _groups: readonly TitleGroup[],
  _excludedKeys: ReadonlySet<string>,
  _context: RecommendationContext,
): CatalogRow[] {
  return [];
}

/**
 * What the viewer began, the latest first. Null when there is nothing.
 * @param points of one account and kind, the newest first
 * @param isLockHiding the parental lock may hide some titles: those that the catalogue lacks are left out then
 */
export function continueWatchingRow(
  _points: readonly ResumePoint[],
  _groups: readonly TitleGroup[],
  _isLockHiding: boolean,
): CatalogRow | null {
  return null;
}

/** The history's rows have to be built anew when this changes. `recommendedIds` are the titles they ask about. */
export function personalRowsKey(
  _history: readonly WatchHistoryEntry[],
  _context: RecommendationContext,
  _recommendedIds: readonly string[],
): string {
  return '';
}
