/** All of the viewer's records in memory, as they are read at start and written back after a failure. */

import { USER_STORES, type UserStoreName } from './persistence-db';
import {
  DATASET_NAMES,
  type DatasetEntries,
  type DatasetName,
  datasetOf,
  recordsOf,
  type UserDataRecord,
} from './user-datasets';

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
    stored[datasetOf(name).store]!.push(...recordsOf(name, entries));
  };
  DATASET_NAMES.forEach(add);
  return stored as StoredUserRecords;
}
