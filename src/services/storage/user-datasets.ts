/**
 * The sets of the viewer's records: where each is kept in the database, and how it stands in the string store,
 * which holds it whole where there is no database (as it did in earlier versions).
 */

import { asRecord, isFiniteNumber, isRecord, isString, isText } from '../json-values';
import type { ProgrammeReminder } from '../reminders/reminder-store';
import { joinCustomization, splitCustomization } from './customization-parts';
import { USER_STORES, type UserStoreName } from './persistence-db';
import {
  type AudioPreference,
  type CatchupProgress,
  itemKey,
  type OnlineSubtitlePick,
  programmeKey,
  type RecentLiveEntry,
  type ResumePoint,
  type SeenChannel,
  type StreamResolution,
  type SubtitlePreference,
  type VersionFactsRecord,
  type WatchHistoryEntry,
  type WatchlistEntry,
} from './user-data-records';

/** Fields beside a record's value that the stores' indexes cover. */
interface IndexedFields {
  updatedAt?: number;
  expiresAt?: number;
  scope?: string;
}

/** One record of a user store. */
export interface UserDataRecord extends IndexedFields {
  key: string;
  value: unknown;
}

interface DatasetPlace<T> {
  /** Key in the string store. */
  legacyKey: string;
  store: UserStoreName;
  /** Every record key of the set begins with this; the entry's own key follows. */
  prefix: string;
  /** Whether a stored value can be worked with. One that can't is left out, and stays where it is. */
  isSound: (value: unknown) => boolean;
  indexed?: (value: T) => IndexedFields;
}

export interface UserDataset<T> extends DatasetPlace<T> {
  /** From the JSON of the string store, whatever it holds. Entries that can't be read are left out. */
  decode: (stored: unknown) => Map<string, T>;
  encode: (entries: ReadonlyMap<string, T>) => unknown;
}

/** Progress as it is stored: until its programme leaves the archive. */
export type StoredCatchupProgress = CatchupProgress & { expiresAt: number };

const USER_DATASETS = {
  favorites: listSet<string>((channelKey) => channelKey, {
    legacyKey: 'favorites',
    store: 'favorites',
    prefix: 'favorite:',
    isSound: isText,
  }),
  reminders: listSet<ProgrammeReminder>((reminder) => programmeKey(reminder.channelKey, reminder.startMs), {
    legacyKey: 'reminders',
    store: 'reminders',
    prefix: 'reminder:',
    isSound: hasFields(['channelKey'], ['startMs']),
    indexed: (reminder) => ({ updatedAt: reminder.startMs }),
  }),
  channelCustomization: {
    legacyKey: 'channel_custom',
    store: 'channel-state',
    prefix: 'custom:',
    isSound: isRecord,
    decode: splitCustomization,
    encode: joinCustomization,
  } as UserDataset<object>,
  audioPrefs: mapSet<AudioPreference>(null, {
    legacyKey: 'audio_prefs',
    store: 'channel-state',
    prefix: 'audio:',
    isSound: isRecord,
  }),
  subtitlePrefs: mapSet<SubtitlePreference>(null, {
    legacyKey: 'subtitle_prefs',
    store: 'channel-state',
    prefix: 'subtitle:',
    isSound: isRecord,
  }),
  /** Seconds. */
  subtitleOffsets: mapSet<number>(null, {
    legacyKey: 'subtitle_offsets',
    store: 'channel-state',
    prefix: 'offset:',
    isSound: isFiniteNumber,
  }),
  resume: mapSet<ResumePoint>(itemKey, {
    legacyKey: 'resume',
    store: 'playback-progress',
    prefix: 'resume:',
    isSound: isOfTitle(['position', 'duration', 'updatedAt']),
    indexed: ({ updatedAt }) => ({ updatedAt }),
  }),
  watchlist: mapSet<WatchlistEntry>(itemKey, {
    legacyKey: 'watchlist',
    store: 'watchlist',
    prefix: 'watch:',
    isSound: isOfTitle(['addedAt']),
    indexed: (entry) => ({ scope: `${entry.accountId}|${entry.kind}`, updatedAt: entry.addedAt }),
  }),
  onlineSubPicks: mapSet<OnlineSubtitlePick>(null, {
    legacyKey: 'online_sub_picks',
    store: 'online-sub-picks',
    prefix: 'pick:',
    isSound: isRecord,
  }),
  catchupProgress: mapSet<StoredCatchupProgress>(
    (progress) => programmeKey(progress.channelKey, progress.progStart),
    {
      legacyKey: 'catchup_progress',
      store: 'playback-progress',
      prefix: 'catchup:',
      isSound: hasFields(['channelKey'], ['progStart', 'progEnd', 'position', 'updatedAt', 'expiresAt']),
      indexed: ({ updatedAt, expiresAt }) => ({ updatedAt, expiresAt }),
    },
  ),
  recentlyWatchedLive: listSet<RecentLiveEntry>((entry) => entry.channelKey, {
    legacyKey: 'recently_watched_live',
    store: 'recently-watched',
    prefix: 'live:',
    isSound: hasFields(['channelKey'], ['updatedAt']),
    indexed: ({ updatedAt }) => ({ updatedAt }),
  }),
  watchHistory: mapSet<WatchHistoryEntry>(itemKey, {
    legacyKey: 'watch_history',
    store: 'recently-watched',
    prefix: 'history:',
    isSound: isOfTitle(['watchedAt']),
    indexed: (entry) => ({ updatedAt: entry.watchedAt }),
  }),
  seenChannels: mapSet<SeenChannel>(null, {
    legacyKey: 'seen_channels',
    store: 'channel-state',
    prefix: 'seen:',
    isSound: (value) => isRecord(value) && isText(value.name) && Array.isArray(value.playlistIds),
  }),
  streamResolutions: mapSet<StreamResolution>(null, {
    legacyKey: 'stream_resolutions',
    store: 'channel-state',
    prefix: 'resolution:',
    isSound: hasFields([], ['width', 'height']),
  }),
  versionFacts: mapSet<VersionFactsRecord>(null, {
    legacyKey: 'version_facts',
    store: 'channel-state',
    prefix: 'version-facts:',
    isSound: isRecord,
  }),
};

export type DatasetName = keyof typeof USER_DATASETS;
export type DatasetValue<Name extends DatasetName> =
  (typeof USER_DATASETS)[Name] extends UserDataset<infer T> ? T : never;
export type DatasetEntries<Name extends DatasetName> = Map<string, DatasetValue<Name>>;

export const DATASET_NAMES = Object.keys(USER_DATASETS) as DatasetName[];

/** The records of one set as the database holds them. */
export function datasetRecords<Name extends DatasetName>(
  name: Name,
  entries: ReadonlyMap<string, DatasetValue<Name>>,
): UserDataRecord[] {
  const { prefix, indexed } = datasetOf(name);
  return Array.from(entries, ([key, value]) => ({ key: prefix + key, value, ...indexed?.(value) }));
}

export function datasetOf<Name extends DatasetName>(name: Name): UserDataset<DatasetValue<Name>> {
  return USER_DATASETS[name] as unknown as UserDataset<DatasetValue<Name>>;
}

/** Stands as a list of values. */
function listSet<T>(keyOf: (value: T) => string, place: DatasetPlace<T>): UserDataset<T> {
  return {
    ...place,
    decode: (stored) =>
      new Map(
        (Array.isArray(stored) ? (stored as T[]) : [])
          .filter(place.isSound)
          .map((value) => [keyOf(value), value]),
      ),
    encode: (entries) => [...entries.values()],
  };
}

/** Stands as a record by key; where the values tell their key themselves, theirs counts. */
function mapSet<T>(keyOf: ((value: T) => string) | null, place: DatasetPlace<T>): UserDataset<T> {
  return {
    ...place,
    decode: (stored) =>
      new Map(
        (Object.entries(asRecord(stored)) as [string, T][])
          .filter(([, value]) => place.isSound(value))
          .map(([key, value]) => [keyOf ? keyOf(value) : key, value]),
      ),
    encode: (entries) => Object.fromEntries(entries),
  };
}

/** A record with what makes an item key, a name, which may be empty, and these numbers. */
function isOfTitle(numbers: readonly string[]): (value: unknown) => boolean {
  const hasOthers = hasFields(['accountId', 'kind', 'itemId'], numbers);
  return (value) => hasOthers(value) && isString(asRecord(value).name);
}

/** A record with these texts and numbers. */
function hasFields(texts: readonly string[], numbers: readonly string[]): (value: unknown) => boolean {
  return (value) =>
    isRecord(value) &&
    texts.every((name) => isText(value[name])) &&
    numbers.every((name) => isFiniteNumber(value[name]));
}

export type UserDataSnapshot = { [Name in DatasetName]: DatasetEntries<Name> };
export type StoredUserRecords = Record<UserStoreName, UserDataRecord[]>;

/** Records of a kind that this version doesn't know are left out. */
export function recordsToSnapshot(stored: StoredUserRecords): UserDataSnapshot {
  const entries = DATASET_NAMES.map((name) => {
    const { store, prefix, isSound } = datasetOf(name);
    const own = stored[store].filter((record) => record.key.startsWith(prefix) && isSound(record.value));
    return [name, new Map(own.map((record) => [record.key.slice(prefix.length), record.value]))];
  });
  return Object.fromEntries(entries) as UserDataSnapshot;
}

export function snapshotToRecords(snapshot: UserDataSnapshot): StoredUserRecords {
  const stored = Object.fromEntries(USER_STORES.map((store) => [store, [] as UserDataRecord[]]));
  const add = <Name extends DatasetName>(name: Name): void => {
    const entries: DatasetEntries<Name> = snapshot[name];
    stored[datasetOf(name).store]!.push(...datasetRecords(name, entries));
  };
  DATASET_NAMES.forEach(add);
  return stored as StoredUserRecords;
}
