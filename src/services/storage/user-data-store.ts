/**
 * The viewer's records in the database. One queue holds all writes until they are stored, so that they take effect
 * in the order of the changes. Every failure is logged here and handed on.
 */

import { createLogger } from '../log/logger';
import { TaskQueue } from '../timing/task-queue';
import {
  awaitRequest,
  keysWithPrefix,
  runTransaction,
  USER_META_STORE,
  USER_STORES,
  type UserStoreName,
  writeWithRoom,
} from './persistence-db';
import type { StoredUserRecords, UserDataRecord } from './user-datasets';

/** One set on its way from the string store into the database. */
export interface MigrationDataset {
  legacyKey: string;
  store: UserStoreName;
  prefix: string;
  records: UserDataRecord[];
  /** Whether stored records of the set go, or stay where no new one has their key. */
  replaceExisting: boolean;
}

interface Operation {
  /** As log fields. */
  fields: string[];
  /** Logged when it fails. */
  failure: string;
  event: string;
}

const MARKER_PREFIX = 'migration:';
const log = createLogger('UserDataStorage');

export class UserDataStore {
  private readonly queue = new TaskQueue();
  /** The last failed write that nobody was told of. */
  private pendingFailure: { error: unknown } | null = null;
  /** The keys of the changes that failed, until they are stored. */
  private readonly refused = new Map<UserStoreName, Set<string>>();
  /** Each begins a write at once that isn't stored yet; in the order of the changes. */
  private readonly unstored = new Set<() => void>();
  /** The connection to the database that holds everything in memory. */
  private known: IDBDatabase | null = null;

  constructor(
    private readonly openDb: () => Promise<IDBDatabase | null>,
    /** Called when a record finds no room, before it is written once more. */
    private readonly makeRoom: () => Promise<void>,
  ) {
    addEventListener('pagehide', () => {
      for (const begin of this.unstored) begin();
    });
  }

  /** Completes when all queued writes have ended; fails once if one of them failed. */
  async awaitUserWrites(): Promise<void> {
    await this.queue.idle();
    const failure = this.pendingFailure;
    this.pendingFailure = null;
    if (failure) throw failure.error;
  }

  async readAllUserStores(): Promise<StoredUserRecords> {
    await this.queue.idle();
    const operation = {
      fields: ['operation=read_all'],
      failure: 'User data read failed',
      event: 'read.failed',
    };
    return this.withDb(operation, async (db) => {
      const transaction = db.transaction(USER_STORES, 'readonly');
      const lists = await Promise.all(
        USER_STORES.map((store) => awaitRequest<UserDataRecord[]>(transaction.objectStore(store).getAll())),
      );
      this.known = db;
      return Object.fromEntries(USER_STORES.map((store, i) => [store, lists[i]])) as StoredUserRecords;
    });
  }

  /** The legacy keys of the sets that were moved into the database. */
  readMigrationMarkers(): Promise<Set<string>> {
    const operation = {
      fields: ['operation=read_markers'],
      failure: 'Migration markers read failed',
      event: 'migration.failed',
    };
    return this.withDb(operation, async (db) => {
      const markers = db.transaction(USER_META_STORE, 'readonly').objectStore(USER_META_STORE);
      const keys = await awaitRequest(markers.getAllKeys(keysWithPrefix(MARKER_PREFIX)));
      return new Set(keys.map((key) => String(key).slice(MARKER_PREFIX.length)));
    });
  }

  /** Writes all sets and their markers, or nothing. */
  async migrateUserDatasets(datasets: readonly MigrationDataset[]): Promise<void> {
    if (!datasets.length) return;
    const operation = {
      fields: ['operation=migrate', `keys=${datasets.map((dataset) => dataset.legacyKey).join(',')}`],
      failure: 'User data migration failed',
      event: 'migration.failed',
    };
    const stores = [...new Set(datasets.map((dataset) => dataset.store)), USER_META_STORE];
    await this.enqueue(operation, (db) =>
      runTransaction(db, stores, 'readwrite', (transaction) => {
        for (const { store, prefix, replaceExisting } of datasets) {
          if (replaceExisting) transaction.objectStore(store).delete(keysWithPrefix(prefix));
        }
        for (const { legacyKey, store, records } of datasets) {
          for (const record of records) transaction.objectStore(store).put(record);
          const marker = { key: MARKER_PREFIX + legacyKey, migratedAt: Date.now() };
          transaction.objectStore(USER_META_STORE).put(marker);
        }
      }),
    );
    log.info(
      'User data migration completed',
      'event=persistence.user.migration.completed',
      `datasets=${datasets.length}`,
      `records=${datasets.reduce((sum, dataset) => sum + dataset.records.length, 0)}`,
    );
  }

  /**
   * Begins at once where no other is under way: the page may end the next moment. Those of a held key wait for their
   * turn, or for the page to be closed. The database keeps the order by itself. What was refused before follows, as it
   * is by then. A key both deleted and put ends up present.
   */
  async writeUserRecords(
    store: UserStoreName,
    puts: readonly UserDataRecord[],
    deletes: readonly string[],
    everything: () => StoredUserRecords,
  ): Promise<void> {
    const operation = {
      fields: ['operation=write', `store=${store}`],
      failure: 'User data write failed',
      event: 'write.failed',
    };
    const keys = new Set([...deletes, ...puts.map(({ key }) => key)]);
    const refuse = () => {
      this.refused.set(store, new Set([...(this.refused.get(store) ?? []), ...keys]));
    };
    const { known } = this;
    let begun: Promise<void> | null = null;
    const begin = () => {
      begun ??=
        known &&
        runTransaction(known, store, 'readwrite', (transaction) => {
          replaceRecords(transaction.objectStore(store), keys, puts);
        });
      begun?.catch(() => {}); // its turn tells
    };
    if (this.unstored.size === 0) begin();
    this.unstored.add(begin);
    let isRepeated = false;
    const writeChange = async (db: IDBDatabase): Promise<void> => {
      if (!isRepeated && db === known) {
        isRepeated = true;
        begin();
        await begun;
      } else refuse();
      if (this.refused.size) await this.writeRefused(db, everything());
    };
    await this.enqueue(operation, writeChange, refuse).finally(() => this.unstored.delete(begin));
  }

  /** Writes what was refused, as it now is. */
  recoverUserRecords(everything: () => StoredUserRecords): Promise<void> {
    const operation = {
      fields: ['operation=recover'],
      failure: 'User data recovery write failed',
      event: 'write.failed',
    };
    return this.enqueue(operation, (db) => this.writeRefused(db, everything()));
  }

  async clearUserStores(): Promise<void> {
    const operation = {
      fields: ['operation=clear', 'scope=all'],
      failure: 'User data clear failed',
      event: 'clear.failed',
    };
    const stores = [...USER_STORES, USER_META_STORE];
    await this.enqueue(operation, (db) =>
      runTransaction(db, stores, 'readwrite', (transaction) => {
        for (const store of stores) transaction.objectStore(store).clear();
      }),
    );
    this.forgetFailures();
    log.info('User data clear completed', 'event=persistence.user.clear.completed', ...operation.fields);
  }

  /** After the writes queued before. */
  private enqueue(
    operation: Operation,
    write: (db: IDBDatabase) => Promise<void>,
    onFailure = () => {},
  ): Promise<void> {
    return this.queue.run(async () => {
      try {
        await this.withDb(operation, (db) => writeWithRoom(() => write(db), this.makeRoom));
      } catch (error) {
        this.pendingFailure = { error };
        onFailure();
        throw error;
      }
    });
  }

  /** Whether this is another database than the one last known: it then lacks the markers. */
  private async isReplaced(db: IDBDatabase): Promise<boolean> {
    if (db === this.known) return false;
    const markers = db.transaction(USER_META_STORE, 'readonly').objectStore(USER_META_STORE);
    if ((await awaitRequest(markers.count(keysWithPrefix(MARKER_PREFIX)))) === 0) return true;
    this.known = db;
    return false;
  }

  /**
   * Only the keys of the changes that failed: another window may have stored more meanwhile. Should the database have
   * been lost and replaced by an empty one since the start, everything.
   */
  private async writeRefused(db: IDBDatabase, stored: StoredUserRecords): Promise<void> {
    if (await this.isReplaced(db)) await this.rewriteUserStores(db, stored);
    else {
      await runTransaction(db, USER_STORES, 'readwrite', (transaction) => {
        for (const [store, keys] of this.refused) {
          const present = stored[store].filter(({ key }) => keys.has(key));
          replaceRecords(transaction.objectStore(store), keys, present);
        }
      });
    }
    this.forgetFailures();
  }

  private async rewriteUserStores(db: IDBDatabase, stored: StoredUserRecords): Promise<void> {
    await runTransaction(db, USER_STORES, 'readwrite', (transaction) => {
      for (const name of USER_STORES) {
        const store = transaction.objectStore(name);
        store.clear();
        for (const record of stored[name]) store.put(record);
      }
    });
    this.known = db;
  }

  private forgetFailures(): void {
    this.refused.clear();
    this.pendingFailure = null;
  }

  /** Without a database this fails: what can't be read must never look like an empty store. */
  private async withDb<T>(operation: Operation, work: (db: IDBDatabase) => Promise<T>): Promise<T> {
    const db = await this.openDb();
    if (!db) {
      log.warn('User data storage is unavailable', 'event=persistence.user.unavailable', ...operation.fields);
      throw new Error('IndexedDB unavailable');
    }
    try {
      return await work(db);
    } catch (error) {
      log.error(operation.failure, `event=persistence.user.${operation.event}`, ...operation.fields, error);
      throw error;
    }
  }
}

function replaceRecords(
  store: IDBObjectStore,
  keys: Iterable<string>,
  present: readonly UserDataRecord[],
): void {
  for (const key of keys) store.delete(key);
  for (const record of present) store.put(record);
}
