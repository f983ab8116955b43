/**
 * The store under all caches: values with times and sizes, within a budget of bytes. Reading never fails, a refused
 * write answers false; whoever owns the data fetches it again. All changes run one after another.
 */

import { HOUR } from '../../config/durations';
import { createLogger } from '../log/logger';
import { keyValueStore } from '../storage/key-value-store';
import {
  awaitRequest,
  CACHE_META_STORE,
  CACHE_STORES,
  type CacheStoreName,
  cacheKeyPath,
  keysWithPrefix,
  openPersistenceDb,
  runTransaction,
} from '../storage/persistence-db';
import { TaskQueue } from '../timing/task-queue';
import {
  adjustCounters,
  type CacheCounters,
  emptyCounters,
  ensureCacheAccounting,
  entryRecordKey,
  forgetCacheAccounting,
  readCacheCounters,
  readEntryRecord,
  readEntryRecords,
} from './cache-accounting';
import {
  cacheBudget,
  deleteEntries,
  estimateStorage,
  forgetStorageEstimate,
  pruneCache,
} from './cache-eviction';
import {
  type CacheRecord,
  type CacheValue,
  categoryOf,
  isExpired,
  isNormalized,
  normalizeCacheValue,
} from './cache-record';
import { makeRoom, writeRecord, writeWithRetry } from './cache-write';

export interface CacheUsage extends CacheCounters {
  budgetBytes: number;
  /** Bytes of everything the application stores; null where the browser doesn't tell. */
  originUsageBytes: number | null;
  quotaBytes: number | null;
}

/** The time of last use is written at most this often. */
const TOUCH_INTERVAL_MS = HOUR;

const log = createLogger('CacheStorage');
const queue = new TaskQueue();
const touchedAt = new Map<string, number>();
const beforeClear: (() => void)[] = [];

/** Completes when every change queued so far has ended. */
export function waitForCacheQueue(): Promise<void> {
  return queue.idle();
}

/** True when the value was stored. */
export function cachePut(store: CacheStoreName, value: CacheValue): Promise<boolean> {
  return queue.run(() => putNow(store, value));
}

/** The record under the key, expired or not, or null. */
export async function cacheGet(store: CacheStoreName, key: string): Promise<CacheRecord | null> {
  const value = await readValue(store, key);
  if (!value) return null;
  if (isNormalized(store, value)) {
    void touchEntry(store, key);
    return value;
  }
  void queue.run(() => normalizeStored(store, key));
  return normalizeCacheValue(store, value, Date.now());
}

/** Like `cacheGet`, but doesn't count as a use. */
export async function peekCacheRecord(store: CacheStoreName, key: string): Promise<CacheRecord | null> {
  const value = await readValue(store, key);
  if (!value) return null;
  return isNormalized(store, value) ? value : normalizeCacheValue(store, value, Date.now());
}

/** The keys of a store's values that begin with the prefix. */
export async function listCacheKeys(store: CacheStoreName, prefix = ''): Promise<string[]> {
  const db = await openPersistenceDb();
  if (!db) return [];
  const start = entryRecordKey(store, '');
  const keys = await runTransaction(db, CACHE_META_STORE, 'readonly', (transaction) =>
    awaitRequest(transaction.objectStore(CACHE_META_STORE).getAllKeys(keysWithPrefix(start + prefix))),
  );
  return keys.map((key) => String(key).slice(start.length));
}

export function cacheDelete(store: CacheStoreName, key: string): Promise<void> {
  return queue.run(() => deleteNow(store, key));
}

/** A record written anew in the meantime stays. */
export function deleteIfExpired(store: CacheStoreName, key: string): Promise<void> {
  return queue.run(async () => {
    const record = await peekCacheRecord(store, key);
    if (record && isExpired(record, Date.now())) await deleteNow(store, key);
  });
}

/** Without a database there is nothing to clear. Fails when it can't be cleared. */
export function clearCacheStore(store: CacheStoreName): Promise<void> {
  return queue.run(async () => {
    const db = await openPersistenceDb();
    if (!db) return;
    await ensureCacheAccounting(db);
    await runTransaction(db, [store, CACHE_META_STORE], 'readwrite', async (transaction) => {
      const meta = transaction.objectStore(CACHE_META_STORE);
      const entries = await readEntryRecords(meta, store);
      transaction.objectStore(store).clear();
      for (const entry of entries) meta.delete(entry.category);
      await adjustCounters(meta, [], entries);
    });
  });
}

/** Gives up cached values, so that what can't be fetched again has room. Never fails. */
export function freeCacheSpace(bytes: number): Promise<void> {
  return queue.run(async () => {
    const db = await openPersistenceDb();
    if (db) await pruneCache(db, bytes);
  });
}

/** For work that would fill the caches again after they were cleared. */
export function onBeforeCacheClear(stop: () => void): void {
  beforeClear.push(stop);
}

/** Fails when the database can't be used or cleared. */
export async function clearAllCaches(): Promise<void> {
  for (const stop of beforeClear) stop();
  const fields = ['operation=clear', 'scope=all'];
  await queue.run(async () => {
    keyValueStore.remove('cached_playlist');
    const db = await requireDb();
    try {
      await runTransaction(db, [...CACHE_STORES, CACHE_META_STORE], 'readwrite', (transaction) => {
        for (const store of transaction.objectStoreNames) transaction.objectStore(store).clear();
      });
    } catch (error) {
      log.warn('Cache clear failed', 'event=persistence.cache.clear.failed', ...fields, error);
      throw error;
    }
    forgetCacheAccounting();
    forgetStorageEstimate();
    touchedAt.clear();
  });
  log.info('Cache clear completed', 'event=persistence.cache.clear.completed', ...fields);
}

export async function cacheUsage(): Promise<CacheUsage> {
  const db = await openPersistenceDb();
  const counters = db ? await readCacheCounters(db) : emptyCounters();
  const { usage, quota } = await estimateStorage();
  return { ...counters, budgetBytes: cacheBudget(quota), originUsageBytes: usage, quotaBytes: quota };
}

async function putNow(store: CacheStoreName, value: CacheValue): Promise<boolean> {
  const key = value[cacheKeyPath(store)];
  if (key === undefined) return false;
  const db = await openPersistenceDb();
  if (!db) {
    if (store === 'catalog-cache') warnUnavailable('write');
    return false;
  }
  try {
    const record = normalizeCacheValue(store, value, Date.now());
    return (await makeRoom(db, store, key, record)) && (await writeWithRetry(db, store, key, record));
  } catch (error) {
    warnFailed(store, 'write', error);
    return false;
  }
}

async function deleteNow(store: CacheStoreName, key: string): Promise<void> {
  const db = await openPersistenceDb();
  if (!db) return;
  try {
    await ensureCacheAccounting(db);
    const entry = await runTransaction(db, CACHE_META_STORE, 'readonly', (transaction) =>
      readEntryRecord(transaction.objectStore(CACHE_META_STORE), store, key),
    );
    if (entry) {
      await deleteEntries(db, [entry]);
    } else {
      await runTransaction(db, store, 'readwrite', (transaction) => {
        transaction.objectStore(store).delete(key);
      });
    }
  } catch (error) {
    log.warn(
      'Cache delete failed',
      'event=persistence.cache.delete.failed',
      'operation=delete',
      `category=${categoryOf(store)}`,
      error,
    );
    throw error;
  }
}

async function readValue(store: CacheStoreName, key: string): Promise<CacheValue | null> {
  const db = await openPersistenceDb();
  if (!db) {
    if (store === 'catalog-cache') warnUnavailable('read');
    return null;
  }
  try {
    const value: CacheValue | undefined = await runTransaction(db, store, 'readonly', (transaction) =>
      awaitRequest(transaction.objectStore(store).get(key)),
    );
    return value ?? null;
  } catch (error) {
    warnFailed(store, 'read', error);
    return null;
  }
}

/** Only while it is still in the older form: a newer value may have been queued before this. */
async function normalizeStored(store: CacheStoreName, key: string): Promise<void> {
  const value = await readValue(store, key);
  const db = await openPersistenceDb();
  if (!value || !db || isNormalized(store, value)) return;
  try {
    await ensureCacheAccounting(db);
    await writeRecord(db, store, key, normalizeCacheValue(store, value, Date.now()));
  } catch {
    // It stays readable in the older form.
  }
}

async function touchEntry(store: CacheStoreName, key: string): Promise<void> {
  const now = Date.now();
  const entryKey = entryRecordKey(store, key);
  if (now - (touchedAt.get(entryKey) ?? 0) < TOUCH_INTERVAL_MS) return;
  touchedAt.set(entryKey, now);
  try {
    const db = await openPersistenceDb();
    if (!db) return;
    await runTransaction(db, CACHE_META_STORE, 'readwrite', async (transaction) => {
      const meta = transaction.objectStore(CACHE_META_STORE);
      const entry = await readEntryRecord(meta, store, key);
      if (entry) meta.put({ ...entry, lastAccessedAt: now });
    });
  } catch {
    // Eviction then goes by an older use.
  }
}

async function requireDb(): Promise<IDBDatabase> {
  const db = await openPersistenceDb();
  if (!db) throw new Error('IndexedDB unavailable');
  return db;
}

function warnUnavailable(operation: string): void {
  log.warn('Catalog cache is unavailable', 'event=xtream.cache.unavailable', `operation=${operation}`);
}

function warnFailed(store: CacheStoreName, operation: 'read' | 'write', error: unknown): void {
  const [subject, area] =
    store === 'catalog-cache' ? ['Catalog cache', 'xtream.cache'] : ['Cache', 'persistence.cache'];
  log.warn(
    `${subject} ${operation} failed`,
    `event=${area}.${operation}.failed`,
    `operation=${operation}`,
    `category=${categoryOf(store)}`,
    error,
  );
}
