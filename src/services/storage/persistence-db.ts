/**
 * The page's one indexed database: its stores, their upgrade, and the one shared connection. Caches and the
 * viewer's own records live in stores of their own.
 */

import { createLogger } from '../log/logger';

const DB_NAME = 'iptv';
const DB_VERSION = 5;

/** What can be fetched again. */
export const CACHE_STORES = [
  'epg-cache',
  'catalog-cache',
  'subtitle-cache',
  'playlist-cache',
  'stream-mime-cache',
  'channel-health-cache',
] as const;
export type CacheStoreName = (typeof CACHE_STORES)[number];

/** What only the viewer can give. */
export const USER_STORES = [
  'favorites',
  'reminders',
  'channel-state',
  'watchlist',
  'playback-progress',
  'recently-watched',
  'online-sub-picks',
] as const;
export type UserStoreName = (typeof USER_STORES)[number];

/** Sizes of what the caches hold. */
export const CACHE_META_STORE = 'cache-meta';
/** Which older data sets were moved into the user stores, and a copy of the settings. */
export const USER_META_STORE = 'user-meta';

const CACHE_INDEXES = ['expiresAt', 'lastAccessedAt'] as const;
const USER_INDEXES: Partial<Record<UserStoreName, readonly string[]>> = {
  watchlist: ['scope'],
  'playback-progress': ['expiresAt', 'updatedAt'],
  'recently-watched': ['updatedAt'],
};

const log = createLogger('PersistenceDB');

/** The field that holds the key of a cached record. */
export function cacheKeyPath(store: CacheStoreName): 'url' | 'key' {
  return store === 'epg-cache' ? 'url' : 'key';
}

export interface DatabaseOptions {
  /** Asked at every attempt; nothing where the browser has no indexed database. */
  facility?: () => IDBFactory | undefined;
  name?: string;
}

/** A connection that is opened at the first call, shared by all, and opened again after it was lost. */
export class PersistenceDb {
  private connection: Promise<IDBDatabase | null> | null = null;
  private readonly facility: () => IDBFactory | undefined;
  private readonly name: string;

  constructor({ facility = () => globalThis.indexedDB, name = DB_NAME }: DatabaseOptions = {}) {
    this.facility = facility;
    this.name = name;
  }

  /** Null when the database can't be used now. Never fails. */
  open(): Promise<IDBDatabase | null> {
    this.connection ??= this.connect();
    return this.connection;
  }

  private connect(): Promise<IDBDatabase | null> {
    const facility = this.facility();
    if (!facility) {
      log.warn('Indexed database is unavailable', 'event=persistence.db.unavailable', 'operation=open');
      return Promise.resolve(null);
    }
    return new Promise((resolve) => {
      /** The next call tries again. */
      const giveUp = (message: string, event: string, ...details: unknown[]): void => {
        log.warn(message, `event=persistence.db.${event}`, 'operation=open', ...details);
        this.connection = null;
        resolve(null);
      };

      let request: IDBOpenDBRequest;
      try {
        request = facility.open(this.name, DB_VERSION);
      } catch (error) {
        // Where storage is forbidden. Later, as there is no remembered attempt to forget before this returns.
        queueMicrotask(() => giveUp('Open failed', 'open.failed', error));
        return;
      }
      let blocked = false;
      request.onupgradeneeded = ({ oldVersion }) => upgrade(request, oldVersion);
      request.onerror = () => {
        if (!blocked) giveUp('Open failed', 'open.failed', request.error);
      };
      request.onblocked = () => {
        blocked = true;
        giveUp('Open blocked', 'open.blocked');
      };
      request.onsuccess = () => {
        // Nobody waits for it any more, and left open it would block others in turn.
        if (blocked) request.result.close();
        else resolve(this.watch(request.result));
      };
    });
  }

  private watch(db: IDBDatabase): IDBDatabase {
    db.onversionchange = () => {
      db.close();
      this.connection = null;
    };
    db.onclose = () => {
      log.warn('Connection closed unexpectedly', 'event=persistence.db.closed.unexpected', 'operation=open');
      this.connection = null;
    };
    return db;
  }
}

const persistenceDb = new PersistenceDb();

/** The shared connection, or null when the database can't be used now. Never fails. */
export function openPersistenceDb(): Promise<IDBDatabase | null> {
  return persistenceDb.open();
}

/** Completes when the transaction is committed. */
export function awaitTransaction(transaction: IDBTransaction): Promise<void> {
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    // A failed request aborts its transaction, which only then carries the error.
    transaction.onabort = () => {
      reject(transaction.error ?? new Error('The database transaction was aborted'));
    };
  });
}

export function awaitRequest<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error ?? new Error('The database request failed'));
  });
}

export function keysWithPrefix(prefix: string): IDBKeyRange {
  return IDBKeyRange.bound(prefix, `${prefix}\uffff`);
}

/** Whether a write failed for lack of room. */
export function isQuotaError(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'QuotaExceededError';
}

/** Writes once more, after room was made, when there was none. */
export async function writeWithRoom(
  write: () => Promise<void>,
  makeRoom: () => Promise<void>,
): Promise<void> {
  try {
    await write();
  } catch (error) {
    if (!isQuotaError(error)) throw error;
    await makeRoom();
    await write();
  }
}

/**
 * Runs requests in one transaction, which commits as a whole or leaves everything as it was. It commits even when
 * the page is busy, or closed, right after its last request.
 */
export async function runTransaction<T>(
  db: IDBDatabase,
  stores: string | readonly string[],
  mode: IDBTransactionMode,
  work: (transaction: IDBTransaction) => Promise<T> | T,
): Promise<T> {
  const transaction = db.transaction(stores, mode);
  const committed = awaitTransaction(transaction);
  const working = async (): Promise<T> => {
    try {
      const result = await work(transaction);
      if (mode === 'readwrite') commit(transaction);
      return result;
    } catch (error) {
      // Requests that were still waiting when the browser aborted only say that it did, not why.
      const cause = transaction.error ?? error;
      abort(transaction);
      throw cause;
    }
  };
  const [result] = await Promise.all([working(), committed]);
  return result;
}

/** Without this the database would wait until the page has taken every answer. */
function commit(transaction: IDBTransaction): void {
  try {
    transaction.commit();
  } catch {
    // Already committed: the work went on after its last request.
  }
}

function abort(transaction: IDBTransaction): void {
  try {
    transaction.abort();
  } catch {
    // Already aborted by the request that failed.
  }
}

/** One step for every older version: it only ever creates what is missing. */
function upgrade(request: IDBOpenDBRequest, oldVersion: number): void {
  log.info(
    'Upgrading persistence database',
    'event=persistence.db.upgrade',
    `from=${oldVersion}`,
    `to=${DB_VERSION}`,
  );
  const db = request.result;
  const exists = (store: string): boolean => db.objectStoreNames.contains(store);

  for (const name of CACHE_STORES) {
    const store = exists(name)
      ? request.transaction!.objectStore(name)
      : db.createObjectStore(name, { keyPath: cacheKeyPath(name) });
    for (const index of CACHE_INDEXES) {
      if (!store.indexNames.contains(index)) store.createIndex(index, index);
    }
  }
  if (!exists(CACHE_META_STORE)) db.createObjectStore(CACHE_META_STORE, { keyPath: 'category' });
  for (const name of USER_STORES) {
    if (exists(name)) continue;
    const store = db.createObjectStore(name, { keyPath: 'key' });
    for (const index of USER_INDEXES[name] ?? []) store.createIndex(index, index);
  }
  if (!exists(USER_META_STORE)) db.createObjectStore(USER_META_STORE, { keyPath: 'key' });
}
