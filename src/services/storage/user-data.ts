/**
 * The viewer's records during a run. With a database they are held in memory, and each change writes the records
 * it touches; without one, every set is read and written whole in the string store. Which it is, start-up decides
 * for the whole run.
 */

import { createLogger } from '../log/logger';
import { mergeCustomization, splitCustomization } from './customization-parts';
import type { UserStoreName } from './persistence-db';
import type { SettingsStore, WriteFailureNotice } from './settings-store';
import type { MigrationDataset, UserDataStore } from './user-data-store';
import {
  type DatasetEntries,
  type DatasetName,
  type DatasetValue,
  datasetOf,
  datasetRecords,
  recordsToSnapshot,
  snapshotToRecords,
  type UserDataSnapshot,
} from './user-datasets';

type Entries<Name extends DatasetName> = Iterable<readonly [string, DatasetValue<Name>]>;

/** What the notice calls a failure of the database. */
const DATABASE = 'database';
const log = createLogger('StorageService');

export class UserData {
  private userSnapshot: UserDataSnapshot | null = null;
  private starting: Promise<void> | null = null;

  constructor(
    private readonly store: UserDataStore,
    private readonly settings: SettingsStore,
    private readonly notice: WriteFailureNotice,
  ) {}

  /** Never fails: without a database the string store serves. */
  init(): Promise<void> {
    this.starting ??= this.start();
    return this.starting;
  }

  /** Completes when every change is stored, if need be by writing once more what memory holds. */
  async flush(): Promise<void> {
    try {
      await this.store.awaitUserWrites();
    } catch (error) {
      const snapshot = this.userSnapshot;
      if (!snapshot) throw error;
      log.warn(
        'Retrying user data flush from the in-memory snapshot',
        'event=persistence.user.flush.retry',
        'operation=flush',
      );
      await this.store.recoverUserRecords(() => snapshotToRecords(snapshot));
      await this.store.awaitUserWrites();
      log.info(
        'User data flush recovered from the in-memory snapshot',
        'event=persistence.user.flush.recovered',
        'operation=flush',
      );
    }
  }

  /** Deletes every record in the database. Until the next start the string store serves. */
  async clear(): Promise<void> {
    await this.store.clearUserStores();
    this.userSnapshot = null;
    this.starting = null;
  }

  /** The entries of one set, as they are stored: copy what goes out. */
  entries<Name extends DatasetName>(name: Name): ReadonlyMap<string, DatasetValue<Name>> {
    return this.held(name);
  }

  /** Sets, then removes. False when the change could not be stored. */
  change<Name extends DatasetName>(name: Name, puts: Entries<Name>, deletes: Iterable<string> = []): boolean {
    const entries = this.held(name);
    const changed = copies(puts);
    for (const [key, value] of changed) entries.set(key, value);
    const removed = [...deletes].filter((key) => entries.delete(key));
    for (const key of removed) changed.delete(key);
    return this.persist(name, entries, changed, removed);
  }

  /**
   * The whole set anew, in this order. Only what differs is written: a long set costs little, and what another window
   * has stored meanwhile stays. False when it could not be stored.
   */
  replace<Name extends DatasetName>(name: Name, next: Entries<Name>): boolean {
    const entries = copies(next);
    const before = this.held(name);
    const removed = [...before.keys()].filter((key) => !entries.has(key));
    if (!this.userSnapshot) return this.persist(name, entries, entries, removed);
    (this.userSnapshot as Record<Name, DatasetEntries<Name>>)[name] = entries;
    const changed = [...entries].filter(([key, value]) => !isSameData(value, before.get(key)));
    return this.persist(name, entries, new Map(changed) as DatasetEntries<Name>, removed);
  }

  /**
   * Gives entries other keys, or other values. What already stands under a new key stays, unless it moves on itself. True
   * when something has changed.
   */
  rekey<Name extends DatasetName>(
    name: Name,
    next: (key: string, value: DatasetValue<Name>) => readonly [string, DatasetValue<Name>],
  ): boolean {
    const rekeyed = new Map<string, DatasetValue<Name>>();
    const movers: { key: string; value: DatasetValue<Name>; moved: readonly [string, DatasetValue<Name>] }[] =
      [];
    let hasChanged = false;
    for (const [key, value] of this.held(name)) {
      const moved = next(key, value);
      if (moved[0] !== key) movers.push({ key, value, moved });
      else rekeyed.set(...moved);
      hasChanged ||= moved[0] === key && moved[1] !== value;
    }
    const held = movers.filter(({ moved }) => {
      if (rekeyed.has(moved[0])) return true;
      rekeyed.set(...moved);
      return false;
    });
    for (const { key, value } of held) if (!rekeyed.has(key)) rekeyed.set(key, value);
    hasChanged ||= held.length < movers.length;
    if (hasChanged) this.replace(name, rekeyed);
    return hasChanged;
  }

  private async start(): Promise<void> {
    try {
      this.userSnapshot = await migrateLegacyUserData(this.store, this.settings);
      // Otherwise the browser may clear it all when the disk runs short.
      navigator.storage?.persist().catch(() => {});
      log.info('User data initialized', 'event=persistence.user.init.completed', 'operation=init');
    } catch (error) {
      this.starting = null;
      log.error(
        'User data initialization failed; using the key-value store instead',
        'event=persistence.user.init.failed',
        'operation=init',
        error,
      );
      // What failed to move is safe in the string store: no later flush may stop the viewer from leaving.
      await this.store.awaitUserWrites().catch(() => {});
    }
  }

  private held<Name extends DatasetName>(name: Name): DatasetEntries<Name> {
    if (this.userSnapshot) return this.userSnapshot[name];
    const dataset = datasetOf(name);
    return dataset.decode(this.settings.get<unknown>(dataset.legacyKey, null)) as DatasetEntries<Name>;
  }

  private persist<Name extends DatasetName>(
    name: Name,
    entries: DatasetEntries<Name>,
    changed: DatasetEntries<Name>,
    removed: readonly string[],
  ): boolean {
    if (!changed.size && !removed.length) return true;
    const { legacyKey, store, prefix, encode } = datasetOf(name);
    const snapshot = this.userSnapshot;
    if (snapshot) {
      const deletes = removed.map((key) => prefix + key);
      void this.background(store, () =>
        this.store.writeUserRecords(store, datasetRecords(name, changed), deletes, () =>
          snapshotToRecords(snapshot),
        ),
      );
      return true;
    }
    if (entries.size) return this.settings.set(legacyKey, encode(entries));
    this.settings.remove(legacyKey);
    return true;
  }

  private async background(store: UserStoreName, write: () => Promise<void>): Promise<void> {
    try {
      await write();
      this.notice.succeeded(DATABASE);
    } catch (error) {
      log.error(
        'User data persistence failed',
        'event=persistence.user.write.failed',
        'operation=write',
        `store=${store}`,
        error,
      );
      this.notice.failed(DATABASE);
    }
  }
}

function isSameData(a: unknown, b: unknown): boolean {
  return a === b || (typeof a === 'object' && JSON.stringify(a) === JSON.stringify(b));
}

/** So that no caller holds what is stored. */
function copies<Name extends DatasetName>(entries: Entries<Name>): DatasetEntries<Name> {
  return new Map(Array.from(entries, ([key, value]) => [key, copyValue(value)])) as DatasetEntries<Name>;
}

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
  let records = datasetRecords(name, dataset.decode(stored));
  if (isMarked && name === 'channelCustomization') {
    const before = recordsToSnapshot(await store.readAllUserStores()).channelCustomization;
    records = datasetRecords('channelCustomization', mergeCustomization(before, splitCustomization(stored)));
  }
  return {
    legacyKey: dataset.legacyKey,
    store: dataset.store,
    prefix: dataset.prefix,
    records,
    replaceExisting: !isMarked && stored !== null,
  };
}

/**
 * A deep copy of plain data, as stored records go in and out: what JSON can't hold (functions, absent fields) is
 * left out. Field names may come from outside, "__proto__" among them.
 */
export function copyValue<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map(copyValue) as T;
  const fields = Object.entries(value)
    .filter(([, field]) => field !== undefined && typeof field !== 'function')
    .map(([name, field]) => [name, copyValue(field)] as const);
  return Object.fromEntries(fields) as T;
}
