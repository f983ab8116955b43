/** The start of the viewer's records: moves what the string store still holds into the database, then reads all. */

import { mergeCustomization, splitCustomization } from './customization-parts';
import type { SettingsStore } from './settings-store';
import { recordsToSnapshot, type UserDataSnapshot } from './user-data-snapshot';
import type { MigrationDataset, UserDataStore } from './user-data-store';
import { type DatasetName, datasetOf, recordsOf } from './user-datasets';

/** The sets that earlier versions kept in the string store. What a stream measured is measured again instead. */
const LEGACY_USER_DATASETS = [
  'favorites',
  'reminders',
  'channelCustomization',
  'audioPrefs',
  'subtitlePrefs',
  'subtitleOffsets',
  'resume',
  'watchlist',
  'onlineSubPicks',
  'catchupProgress',
  'recentlyWatchedLive',
  'watchHistory',
] as const satisfies DatasetName[];

/** Fails when the database can't be used; the string store then still holds all it held. */
export async function migrateLegacyUserData(
  store: UserDataStore,
  settings: SettingsStore,
): Promise<UserDataSnapshot> {
  const markers = await store.readMigrationMarkers();
  const datasets: MigrationDataset[] = [];
  for (const name of LEGACY_USER_DATASETS) {
    const { legacyKey } = datasetOf(name);
    const isMarked = markers.has(legacyKey);
    const isPresent = settings.text(legacyKey) !== null;
    // Marked and present: written in a run without a database, so it adds to what is stored.
    if (isPresent || !isMarked) datasets.push(await legacyDataset(name, store, settings, isMarked));
  }
  await store.migrateUserDatasets(datasets);
  const snapshot = recordsToSnapshot(await store.readAllUserStores());
  // Only now: until the records were read back, the string store is the safe copy.
  for (const name of LEGACY_USER_DATASETS) settings.remove(datasetOf(name).legacyKey);
  return snapshot;
}

async function legacyDataset<Name extends DatasetName>(
  name: Name,
  store: UserDataStore,
  settings: SettingsStore,
  isMarked: boolean,
): Promise<MigrationDataset> {
  const dataset = datasetOf(name);
  const stored = settings.get<unknown>(dataset.legacyKey, null);
  let records = recordsOf(name, dataset.decode(stored));
  if (isMarked && name === 'channelCustomization') {
    const before = recordsToSnapshot(await store.readAllUserStores()).channelCustomization;
    records = recordsOf('channelCustomization', mergeCustomization(before, splitCustomization(stored)));
  }
  return {
    legacyKey: dataset.legacyKey,
    store: dataset.store,
    prefix: dataset.prefix,
    records,
    replaceExisting: !isMarked && stored !== null,
  };
}
