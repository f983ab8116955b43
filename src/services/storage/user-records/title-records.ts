/** What the viewer's lists know of films and series: where they go on, what was watched, what is wanted. */

import { CONFIG } from '../../../config/config';
import { isPlaybackFinished } from '../../catalog/playback-finished';
import { copyValue, type UserData } from '../user-data';
import { itemKey, type ResumePoint, type WatchHistoryEntry, type WatchlistEntry } from '../user-data-records';
import { surplusKeys } from './newest-entries';

/**
 * A series that goes on asks its provider for all episodes. These are for when it doesn't answer: hundreds, stored every
 * few seconds and read at each start, would cost more than they are worth.
 */
const MAX_QUEUED_EPISODES = 20;

/** Versions of one title are items of their own, but share one point. */
export function resumeRecords(data: UserData) {
  const siblingsOf = (point: ResumePoint): string[] =>
    [...data.entries('resume')].filter(([, other]) => isSameTitle(point, other)).map(([key]) => key);

  return {
    getResume: (accountId: string, kind: ResumePoint['kind'], itemId: string): ResumePoint | null =>
      copyValue(data.entries('resume').get(itemKey({ accountId, kind, itemId })) ?? null),

    /** Of all kinds, newest first. The episodes to come are not copied: a long series has hundreds of them. */
    getResumeList(accountId: string): ResumePoint[] {
      const own = [...data.entries('resume').values()].filter((point) => point.accountId === accountId);
      return own.sort((a, b) => b.updatedAt - a.updatedAt).map((point) => ({ ...point }));
    },

    /** A title that has hardly begun or is finished keeps no point. */
    setResume(point: ResumePoint): void {
      const isFinished = isPlaybackFinished(point.position, point.duration, point.kind);
      const isBegun = point.position >= CONFIG.XTREAM.RESUME_MIN_SECS;
      const key = itemKey(point);
      // A look into another version must not cost the place where the first one stopped.
      const siblings = isFinished || isBegun ? siblingsOf(point) : [];
      const episodeQueue = point.episodeQueue?.slice(0, MAX_QUEUED_EPISODES);
      if (isBegun && !isFinished) data.change('resume', [[key, { ...point, episodeQueue }]], siblings);
      else data.change('resume', [], [key, ...siblings]);
    },

    clearResume(accountId: string, kind: ResumePoint['kind'], itemId: string): void {
      const key = itemKey({ accountId, kind, itemId });
      const point = data.entries('resume').get(key);
      if (point) data.change('resume', [], [key, ...siblingsOf(point)]);
    },

    clearResumeList(accountId: string, kind: ResumePoint['kind']): void {
      const own = [...data.entries('resume')].filter(
        ([, point]) => point.accountId === accountId && point.kind === kind,
      );
      data.change(
        'resume',
        [],
        own.map(([key]) => key),
      );
    },
  };
}

/**
 * Whether the other point is of another version of the same title. An episode bears its series' id, so without a
 * number of its own it can't be told from the others.
 */
function isSameTitle(point: ResumePoint, other: ResumePoint): boolean {
  const [title, otherTitle] = [point.searchMeta, other.searchMeta];
  if (!title?.tmdbId || (point.kind === 'episode' && !title.episode)) return false;
  return (
    other.accountId === point.accountId &&
    other.kind === point.kind &&
    other.itemId !== point.itemId &&
    otherTitle?.tmdbId === title.tmdbId &&
    otherTitle.season === title.season &&
    otherTitle.episode === title.episode
  );
}

/** For continuing and for recommendations. */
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
      const merged: WatchHistoryEntry = {
        ...entry,
        progress: Math.max(entry.progress, known?.progress ?? 0),
        plays: (known?.plays ?? 0) + entry.plays,
        name: entry.name || known?.name || '',
      };
      const lastEpisode = entry.lastEpisode ?? known?.lastEpisode;
      if (lastEpisode) merged.lastEpisode = lastEpisode;

      const timeOf = ({ watchedAt }: WatchHistoryEntry) => watchedAt;
      const watched = new Map(
        entriesOfKind(data.entries('watchHistory'), entry.accountId, entry.kind, timeOf),
      );
      const surplus = surplusKeys(watched, key, CONFIG.XTREAM.HISTORY_MAX_ITEMS, timeOf);
      data.change('watchHistory', [[key, merged]], surplus);
    },
  };
}

type Kind = WatchlistEntry['kind'];

export function watchlistRecords(data: UserData) {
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
      if (isWatchlisted(entry.accountId, entry.kind, entry.itemId)) {
        data.change('watchlist', [], [key]);
        return false;
      }
      const listed = new Map(ofKind(data.entries('watchlist'), entry.accountId, entry.kind));
      const surplus = surplusKeys(listed, key, CONFIG.XTREAM.WATCHLIST_MAX_ITEMS, ({ addedAt }) => addedAt);
      data.change('watchlist', [[key, entry]], surplus);
      return true;
    },

    removeWatchlist(accountId: string, kind: Kind, itemId: string): void {
      data.change('watchlist', [], [itemKey({ accountId, kind, itemId })]);
    },

    /** Of all kinds. */
    clearWatchlist(accountId: string): void {
      const own = [...data.entries('watchlist')].filter(([, entry]) => entry.accountId === accountId);
      data.change(
        'watchlist',
        [],
        own.map(([key]) => key),
      );
    },
  };
}

/** The titles of one account and kind with their keys, newest first. The lists are bounded by kind. */
function entriesOfKind<T extends { accountId: string; kind: string }>(
  entries: ReadonlyMap<string, T>,
  accountId: string,
  kind: string,
  timeOf: (entry: T) => number,
): [string, T][] {
  return [...entries]
    .filter(([, entry]) => entry.accountId === accountId && entry.kind === kind)
    .sort(([, a], [, b]) => timeOf(b) - timeOf(a));
}
