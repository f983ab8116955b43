/** The films and series that the viewer wants to watch. */

import { CONFIG } from '../../../config/config';
import { copyValue } from '../copy-value';
import type { UserData } from '../user-data';
import { itemKey, type WatchlistEntry } from '../user-data-records';
import { entriesOfKind } from './entries-of-kind';

type Kind = WatchlistEntry['kind'];

export function watchlistRecords(data: UserData) {
  // Reading and trimming share this order, so the entries cut off are the last ones that
  // getWatchlist would show.
  const ofKind = (entries: ReadonlyMap<string, WatchlistEntry>, accountId: string, kind: Kind) =>
    entriesOfKind(entries, accountId, kind, (entry) => entry.addedAt);
  const isWatchlisted = (accountId: string, kind: Kind, itemId: string): boolean =>
    data.entries('watchlist').has(itemKey({ accountId, kind, itemId }));

  return {
    /** Newest first. */
    getWatchlist: (accountId: string, kind: Kind): WatchlistEntry[] =>
      ofKind(data.entries('watchlist'), accountId, kind).map(([, entry]) => copyValue(entry)),

    isWatchlisted,

    /** True when the title was added, false when it was taken off. */
    toggleWatchlist(entry: WatchlistEntry): boolean {
      const key = itemKey(entry);
      // The stored state decides, not the caller's: a second call with the same title takes it off
      // again and adds nothing.
      if (isWatchlisted(entry.accountId, entry.kind, entry.itemId)) {
        data.change('watchlist', [], [key]);
        return false;
      }
      // Works on a copy with the new entry in it, because the limit has to count that entry before
      // anything is written.
      const entries = new Map(data.entries('watchlist')).set(key, entry);
      // Usually empty or one entry. A new title dated before all the others lands here itself and
      // then stands in both lists of the change below.
      const surplus = ofKind(entries, entry.accountId, entry.kind).slice(CONFIG.XTREAM.WATCHLIST_MAX_ITEMS);
      data.change(
        'watchlist',
        [[key, entry]],
        surplus.map(([oldKey]) => oldKey),
      );
      return true;
    },

    removeWatchlist(accountId: string, kind: Kind, itemId: string): void {
      data.change('watchlist', [], [itemKey({ accountId, kind, itemId })]);
    },

    /** Of all kinds. */
    clearWatchlist(accountId: string): void {
      // Filters by account alone, so the entries of other accounts stay.
      const own = [...data.entries('watchlist')].filter(([, entry]) => entry.accountId === accountId);
      data.change(
        'watchlist',
        [],
        own.map(([key]) => key),
      );
    },
  };
}
