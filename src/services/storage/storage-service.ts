/**
 * The one place for what the viewer chose and stored: settings in the string store, records in the database (or,
 * without one, beside the settings).
 */

import { freeCacheSpace } from '../cache/cache-storage';
import { clearStreamMimeCache, migrateLegacyStreamMimes } from '../cache/category-caches';
import { clearPlaylistCache } from '../cache/playlist-cache';
import { createLogger } from '../log/logger';
import { type KeyValueStore, keyValueStore } from './key-value-store';
import { openPersistenceDb } from './persistence-db';
import { titleChoices } from './settings/catalog-settings';
import { preferredVersions } from './settings/live-settings';
import { readSetting, type Setting, settingAccess, writeSetting } from './settings/setting';
import { SETTINGS } from './settings/settings';
import { sourceList } from './settings/source-settings';
import { SettingsCopy } from './settings-copy';
import { type EvictionCause, SettingsStore, WriteFailureNotice } from './settings-store';
import { UserData } from './user-data';
import { UserDataStore } from './user-data-store';
import { catchupRecords } from './user-records/catchup-progress';
import { channelRecords, favoriteRecords, recentlyWatchedRecords } from './user-records/channel-records';
import { movedRecords } from './user-records/moved-records';
import { movedTitles } from './user-records/moved-titles';
import { preferenceRecords } from './user-records/preferences';
import { resumeRecords, watchHistoryRecords, watchlistRecords } from './user-records/title-records';

/** Bytes of cached data that go when the disk is full and a record must be written. */
const ROOM_FOR_RECORDS = 16 * 1024 * 1024;

const log = createLogger('StorageService');

export function createStorageService(
  openDb: () => Promise<IDBDatabase | null> = openPersistenceDb,
  store: KeyValueStore = keyValueStore,
) {
  const notice = new WriteFailureNotice();
  const makeRoom = (): Promise<void> => freeCacheSpace(ROOM_FOR_RECORDS);
  const copy = new SettingsCopy(store, openDb, makeRoom, {
    onStored: () => notice.succeeded('settings copy'),
    onFailed: () => notice.failed('settings copy'),
  });
  const settings = new SettingsStore({
    store,
    evictDerivedCaches,
    onChange: (key) => copy.changed(key),
    notice,
    log,
  });
  const data = new UserData(new UserDataStore(openDb, makeRoom), settings, notice);

  return {
    /** At start, before anything is read. Never fails: without a database the string store holds all. */
    async init(): Promise<void> {
      await Promise.all([copy.restore(), data.init()]);
      await migrateLegacyStreamMimes();
      settings.remove('online_subtitles');
    },

    /** Completes when every record is stored; fails when that can't be had. */
    async flush(): Promise<void> {
      await copy.flush(); // at an orderly end the string store is safe by itself
      await data.flush();
    },

    /** Deletes the viewer's records and the copy of the settings. The settings themselves go with `clearAll`. */
    async clearUserData(): Promise<void> {
      await data.clear();
      await copy.forget();
    },

    /** Called once for each run of failing writes. A later call replaces the handler. */
    setWriteFailureHandler: (handler: () => void): void => notice.setHandler(handler),

    /** Plain access for settings that other modules own: the value, or the fallback. Never fails. */
    get: <T>(key: string, fallback: T): T => settings.get(key, fallback),
    /** False when the value could not be stored. */
    set: (key: string, value: unknown): boolean => settings.set(key, value),
    remove: (key: string): void => settings.remove(key),
    /** Empties the whole string store. */
    clearAll: (): void => settings.clearAll(),

    ...settingAccess(settings, SETTINGS),
    /** Any setting by its description, as the settings page needs it. */
    readSetting: <T>(setting: Setting<T>): T => readSetting(settings, setting),
    writeSetting: <T>(setting: Setting<T>, value: T): boolean => writeSetting(settings, setting, value),
    ...sourceList(settings),
    ...preferredVersions(settings),
    ...titleChoices(settings),

    ...favoriteRecords(data, settings),
    ...channelRecords(data),
    ...recentlyWatchedRecords(data),
    ...preferenceRecords(data),
    ...resumeRecords(data),
    ...watchHistoryRecords(data),
    ...watchlistRecords(data),
    ...catchupRecords(data),
    ...movedRecords(data, settings),
    ...movedTitles(data),
  };
}

export type StorageService = ReturnType<typeof createStorageService>;
export const StorageService: StorageService = createStorageService();

/** Frees the space of what can be fetched again. The database follows without being waited for. */
function evictDerivedCaches(cause: EvictionCause): void {
  keyValueStore.remove('cached_playlist');
  keyValueStore.remove('stream_mimes');
  const clear = async (name: string, category: string, work: () => Promise<void>): Promise<void> => {
    try {
      await work();
    } catch (error) {
      log.warn(
        `${name} cache eviction failed`,
        'event=persistence.cache.eviction.failed',
        'operation=evict',
        `category=${category}`,
        `trigger=${cause}`,
        error,
      );
    }
  };
  void clear('Playlist', 'playlist', clearPlaylistCache);
  void clear('Stream MIME', 'catalog', clearStreamMimeCache);
}
