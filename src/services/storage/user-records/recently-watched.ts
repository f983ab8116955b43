/** The live channels watched last. */

import { CONFIG } from '../../../config/config';
import type { UserData } from '../user-data';
import type { RecentLiveEntry } from '../user-data-records';

export function recentlyWatchedRecords(data: UserData) {
  // Entries without a key or a finite time are left out, as a NaN would upset the sort. The rest
  // are handed out as shallow copies, so a caller that changes one leaves the stored entry alone.
  const getRecentlyWatchedLive = (): RecentLiveEntry[] =>
    [...data.entries('recentlyWatchedLive').values()]
      .filter((entry) => entry.channelKey && Number.isFinite(entry.updatedAt))
      .map((entry) => ({ ...entry }))
      .sort((a, b) => b.updatedAt - a.updatedAt);

  return {
    /** One entry a channel, newest first. */
    getRecentlyWatchedLive,

    touchRecentlyWatchedLive(channelKey: string, now = Date.now()): void {
      if (!channelKey) return;
      const others = getRecentlyWatchedLive().filter((entry) => entry.channelKey !== channelKey);
      // The new entry goes first without another sort, and the cut below takes from the end. With
      // room for three and A, B, C stored, touching D leaves D, A, B.
      const entries = [{ channelKey, updatedAt: now }, ...others];
      data.replace(
        'recentlyWatchedLive',
        entries.slice(0, CONFIG.RECENTLY_WATCHED.MAX_LIVE_ENTRIES).map((entry) => [entry.channelKey, entry]),
      );
    },

    /** Live channels, films, series and catch-up programmes. Resume points and the watchlist stay. */
    clearRecentlyWatched(): void {
      // These three go for all accounts at once.
      data.replace('recentlyWatchedLive', []);
      data.replace('watchHistory', []);
      data.replace('catchupProgress', []);
    },
  };
}
