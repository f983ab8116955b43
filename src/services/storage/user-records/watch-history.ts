/** The films and series that were watched, for continuing and for recommendations. */

import { CONFIG } from '../../../config/config';
import { copyValue } from '../copy-value';
import type { UserData } from '../user-data';
import { itemKey, type WatchHistoryEntry } from '../user-data-records';
import { entriesOfKind } from './entries-of-kind';

export function watchHistoryRecords(data: UserData) {
  return {
    /** Newest first. */
    getWatchHistory: (accountId: string, kind: WatchHistoryEntry['kind']): WatchHistoryEntry[] =>
      entriesOfKind(data.entries('watchHistory'), accountId, kind, (entry) => entry.watchedAt).map(
        ([, entry]) => copyValue(entry),
      ),

    /** Adds to what is known of the title. */
    recordWatchHistory(entry: WatchHistoryEntry): void {
      const key = itemKey(entry);
      const known = data.entries('watchHistory').get(key);
      // The new entry wins except where it would lose something: progress never falls and plays
      // are added, so 0.5 and one play followed by 0.2 and one play give 0.5 and two.
      const merged: WatchHistoryEntry = {
        ...entry,
        progress: Math.max(entry.progress, known?.progress ?? 0),
        plays: (known?.plays ?? 0) + entry.plays,
        name: entry.name || known?.name || '',
      };
      // Carried over when the new entry names none; without either, the field is left out.
      const lastEpisode = entry.lastEpisode ?? known?.lastEpisode;
      if (lastEpisode) merged.lastEpisode = lastEpisode;

      // A copy that already holds the new entry, so that it counts towards the limit while the
      // stored map stays untouched.
      const entries = new Map(data.entries('watchHistory')).set(key, merged);
      // Newest first within this account and kind, so what lies past the limit is the oldest.
      const surplus = entriesOfKind(entries, entry.accountId, entry.kind, ({ watchedAt }) => watchedAt)
        .slice(CONFIG.XTREAM.HISTORY_MAX_ITEMS)
        .map(([oldKey]) => oldKey);
      data.change('watchHistory', [[key, merged]], surplus);
    },
  };
}
