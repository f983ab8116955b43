/** Titles on the viewer's watchlist. It names one copy of each, and counts for the title whichever copy that is. */

import { StorageService } from '../../services/storage/storage-service';
import type { WatchlistEntry } from '../../services/storage/user-data-records';

type Copies = readonly { id: string }[];

/** The ids by which the list has a title. */
export function listedCopies(
  { accountId, kind, itemId }: Pick<WatchlistEntry, 'accountId' | 'kind' | 'itemId'>,
  copies: Copies = [],
): string[] {
  const ids = new Set([itemId, ...copies.map(({ id }) => id)]);
  return [...ids].filter((id) => StorageService.isWatchlisted(accountId, kind, id));
}

/** Takes a title off the list, or adds it as this entry; true when it is on the list now. */
export function toggleListed(entry: WatchlistEntry, copies: Copies = []): boolean {
  const { accountId, kind } = entry;
  const listed = listedCopies(entry, copies);
  for (const id of listed) StorageService.removeWatchlist(accountId, kind, id);
  return listed.length === 0 && StorageService.toggleWatchlist(entry);
}

/**
 * The player takes off what was watched, so from now on the list names the copy that plays.
 *
 * @param played as the list would name it
 */
export function listPlayedCopy(played: WatchlistEntry, copies: Copies = []): void {
  const { accountId, kind, itemId } = played;
  const listed = listedCopies(played, copies);
  if (listed.length === 0 || listed.includes(itemId)) return;
  const former = StorageService.getWatchlist(accountId, kind).find((entry) => listed.includes(entry.itemId));
  if (!former) return;
  StorageService.removeWatchlist(accountId, kind, former.itemId);
  const { poster, rating, addedAt } = former;
  StorageService.toggleWatchlist({ ...played, poster, rating, addedAt });
}
