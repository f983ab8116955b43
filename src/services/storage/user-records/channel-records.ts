/** Channels that the viewer marked, edited, watched last or wants to be reminded of. */

import { CONFIG } from '../../../config/config';
import { Changes } from '../../changes';
import type { ChannelCustomizationRecord } from '../../channels/customization-record';
import type { Channel } from '../../playlist/channel';
import type { ProgrammeReminder } from '../../reminders/reminder-store';
import { streamKey, urlKey } from '../../sources/stream-keys';
import { joinCustomization, splitCustomization } from '../customization-parts';
import type { SettingsStore } from '../settings-store';
import { copyValue, type UserData } from '../user-data';
import { programmeKey, type RecentLiveEntry } from '../user-data-records';

/** Reminders, and the viewer's edits of the channel list. */
export function channelRecords(data: UserData) {
  return {
    getReminders: (): ProgrammeReminder[] => copyValue([...data.entries('reminders').values()]),
    /** Those of programmes that begin then: none for most, so that a guide can ask for each one it draws. */
    getRemindersAt(startMs: number): ProgrammeReminder[] {
      const found: ProgrammeReminder[] = [];
      for (const reminder of data.entries('reminders').values()) {
        if (reminder.startMs === startMs) found.push(copyValue(reminder));
      }
      return found;
    },
    setReminders(reminders: readonly ProgrammeReminder[]): void {
      data.replace(
        'reminders',
        reminders.map((reminder) => [programmeKey(reminder.channelKey, reminder.startMs), reminder]),
      );
    },

    /** Null when there are no edits, or only those of another version. */
    getChannelCustomization(): ChannelCustomizationRecord | null {
      const parts = Array.from(
        data.entries('channelCustomization'),
        ([key, part]) => [key, copyValue(part)] as const,
      );
      const record = joinCustomization(new Map(parts));
      return record?.version === CONFIG.CHANNEL_CUSTOMIZATION_VERSION ? record : null;
    },
    setChannelCustomization(record: ChannelCustomizationRecord): void {
      data.replace('channelCustomization', splitCustomization(record));
    },
    clearChannelCustomization(): void {
      data.replace('channelCustomization', []);
    },
  };
}

/** By `streamKey`, in the order they were added. */
export function favoriteRecords(data: UserData, settings: SettingsStore) {
  const getFavorites = (): string[] => [...data.entries('favorites').keys()];

  const changes = new Changes();

  /** False when the list could not be stored. */
  const setFavorites = (channelKeys: readonly string[]): boolean => {
    const isStored = data.replace(
      'favorites',
      channelKeys.map((key) => [key, key]),
    );
    changes.tell();
    return isStored;
  };

  return {
    onFavoritesChange: changes.onChange,
    getFavorites,
    setFavorites,
    isFavorite: (channelKey: string): boolean => data.entries('favorites').has(channelKey),

    /** True when the channel was added, false when it was taken out. */
    toggleFavorite(channelKey: string): boolean {
      const favorites = getFavorites();
      const added = !favorites.includes(channelKey);
      setFavorites(added ? [...favorites, channelKey] : favorites.filter((key) => key !== channelKey));
      return added;
    },

    /**
     * Moves favourites of earlier versions (by channel id or name, later by `urlKey`) to today's keys. A favourite
     * whose channel isn't in the list, perhaps as its source failed this time, stays and is tried again.
     */
    migrateFavoriteKeys(channels: readonly Channel[]): void {
      if (settings.get<unknown>('fav_stream_keyed', false) === true || !channels.length) return;
      const favorites = getFavorites();
      const missing = new Set(favorites);
      for (const channel of channels) missing.delete(streamKey(channel));
      const formerKey = settings.get<unknown>('fav_url_keyed', false) === true ? urlKey : formerId;
      const found = missing.size ? groupByKey(channels, formerKey, missing) : new Map<string, string[]>();

      if (found.size && !setFavorites(favorites.flatMap((key) => found.get(key) ?? [key]))) return;
      if (found.size < missing.size) return;
      settings.set('fav_url_keyed', true);
      settings.set('fav_stream_keyed', true);
    },
  };
}

function formerId(channel: Channel): string {
  return channel.id || channel.name;
}

/** The stream keys of the channels that had one of the wanted keys. */
function groupByKey(
  channels: readonly Channel[],
  keyOf: (channel: Channel) => string,
  wanted: ReadonlySet<string>,
): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const channel of channels) {
    const key = keyOf(channel);
    if (wanted.has(key)) found.set(key, [...(found.get(key) ?? []), streamKey(channel)]);
  }
  return found;
}

export function recentlyWatchedRecords(data: UserData) {
  const getRecentlyWatchedLive = (): RecentLiveEntry[] =>
    [...data.entries('recentlyWatchedLive').values()]
      .filter((entry) => entry.channelKey && Number.isFinite(entry.updatedAt))
      .map((entry) => ({ ...entry }))
      .sort((a, b) => b.updatedAt - a.updatedAt);

  const changes = new Changes();

  return {
    onRecentlyWatchedChange: changes.onChange,
    /** One entry a channel, newest first. */
    getRecentlyWatchedLive,

    touchRecentlyWatchedLive(channelKey: string, now = Date.now()): void {
      if (!channelKey) return;
      const others = getRecentlyWatchedLive().filter((entry) => entry.channelKey !== channelKey);
      const entries = [{ channelKey, updatedAt: now }, ...others];
      data.replace(
        'recentlyWatchedLive',
        entries.slice(0, CONFIG.RECENTLY_WATCHED.MAX_LIVE_ENTRIES).map((entry) => [entry.channelKey, entry]),
      );
      changes.tell();
    },

    /** Live channels, films, series and catch-up programmes. Resume points and the watchlist stay. */
    clearRecentlyWatched(): void {
      data.replace('recentlyWatchedLive', []);
      data.replace('watchHistory', []);
      data.replace('catchupProgress', []);
    },
  };
}
