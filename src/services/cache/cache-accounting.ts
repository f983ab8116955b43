/**
 * What the caches hold, without reading them: for each cached value an entry record with its size and last use, and
 * counters that always equal the sum of the entries.
 */

import { createLogger } from '../log/logger';
import {
  awaitRequest,
  CACHE_META_STORE,
  CACHE_STORES,
  type CacheStoreName,
  keysWithPrefix,
  runTransaction,
} from '../storage/persistence-db';
import {
  CACHE_CATEGORIES,
  type CacheCategory,
  type CacheRecord,
  type CacheValue,
  normalizeCacheValue,
} from './cache-record';

export interface CacheCounter {
  bytes: number;
  entries: number;
}

/**
 * `total` is stored as a counter of its own, not summed up from the categories on reading.
 */
export interface CacheCounters {
  total: CacheCounter;
  categories: Record<CacheCategory, CacheCounter>;
}

/** Eviction chooses among these. */
export interface CacheEntryRecord {
  /** `entryRecordKey` of the entry. */
  category: string;
  /**
   * What the bytes are counted under; `category` above is the record's key in the meta store.
   */
  cacheCategory: CacheCategory;
  store: CacheStoreName;
  key: string;
  byteSize: number;
  expiresAt: number | null;
  lastAccessedAt: number;
}

/**
 * Entries, counters and the marker share one store. The prefix lets a key range pick out the
 * entries alone.
 */
const ENTRY_PREFIX = 'entry:';
const TOTAL = 'total';
const INDEX_MARKER = 'entry-index';
/**
 * A stored marker with another number leads to a rebuild, so a new number makes existing caches be
 * counted again.
 */
const INDEX_VERSION = 1;

const log = createLogger('CacheStorage');
let checked: Promise<void> | null = null;

/**
 * The key stands last and is never split off again, so colons in it do no harm. An empty key gives
 * the prefix that all entries of a store share.
 */
export function entryRecordKey(store: CacheStoreName, key: string): string {
  return `${ENTRY_PREFIX}${store}:${key}`;
}

export function toEntryRecord(store: CacheStoreName, key: string, record: CacheRecord): CacheEntryRecord {
  const { cacheCategory, byteSize, expiresAt, lastAccessedAt } = record;
  return {
    category: entryRecordKey(store, key),
    cacheCategory,
    store,
    key,
    byteSize,
    expiresAt,
    lastAccessedAt,
  };
}

/** Makes sure, once a page, that entries and counters exist. Everything that uses them waits for this first. */
export function ensureCacheAccounting(db: IDBDatabase): Promise<void> {
  // The promise itself is kept, so callers that come while the check runs join it. A failed
  // rebuild is only logged and the promise still resolves, so nothing is tried again before
  // `forgetCacheAccounting`.
  checked ??= checkAccounting(db);
  return checked;
}

export function forgetCacheAccounting(): void {
  checked = null;
}

/**
 * A failed read is logged, not thrown: counters read before the failure keep their numbers and the
 * others stay zero.
 */
export async function readCacheCounters(db: IDBDatabase): Promise<CacheCounters> {
  await ensureCacheAccounting(db);
  const counters = emptyCounters();
  try {
    await runTransaction(db, CACHE_META_STORE, 'readonly', async (transaction) => {
      const meta = transaction.objectStore(CACHE_META_STORE);
      counters.total = await readCounter(meta, TOTAL);
      for (const category of CACHE_CATEGORIES)
        counters.categories[category] = await readCounter(meta, category);
    });
  } catch (error) {
    log.warn(
      'Cache accounting read failed',
      'event=persistence.cache.accounting.read.failed',
      'operation=read',
      error,
    );
  }
  return counters;
}

/**
 * Builds new objects on each call, because `readCacheCounters` writes into the result.
 */
export function emptyCounters(): CacheCounters {
  const categories = CACHE_CATEGORIES.map((category) => [category, { bytes: 0, entries: 0 }]);
  return { total: { bytes: 0, entries: 0 }, categories: Object.fromEntries(categories) };
}

/** The entry of one value, or null. */
export async function readEntryRecord(
  meta: IDBObjectStore,
  store: CacheStoreName,
  key: string,
): Promise<CacheEntryRecord | null> {
  const entry: unknown = await awaitRequest(meta.get(entryRecordKey(store, key)));
  return isEntryRecord(entry) ? entry : null;
}

/** All entries, or those of one store. */
export async function readEntryRecords(
  meta: IDBObjectStore,
  store?: CacheStoreName,
): Promise<CacheEntryRecord[]> {
  const prefix = store ? entryRecordKey(store, '') : ENTRY_PREFIX;
  const entries: unknown[] = await awaitRequest(meta.getAll(keysWithPrefix(prefix)));
  return entries.filter(isEntryRecord);
}

/** Keeps the counters right inside the transaction that changes entries: what comes, less what goes. */
export async function adjustCounters(
  meta: IDBObjectStore,
  added: readonly CacheEntryRecord[],
  removed: readonly CacheEntryRecord[],
): Promise<void> {
  // Only the categories that occur in the lists are rewritten, and the total with them. A replaced
  // value belongs in both lists: with 2000 bytes in 5 entries, 800 bytes in place of 500 give 2300
  // bytes, still in 5 entries.
  const categories = new Set([...added, ...removed].map((entry) => entry.cacheCategory));
  for (const name of [...categories, TOTAL] as const) {
    const isCounted = (entry: CacheEntryRecord): boolean => name === TOTAL || entry.cacheCategory === name;
    const [coming, going] = [added.filter(isCounted), removed.filter(isCounted)];
    // Reading and writing share the caller's transaction, so no other one can change the counter
    // in between.
    const counter = await readCounter(meta, name);
    meta.put({
      category: name,
      bytes: Math.max(0, counter.bytes + bytesOf(coming) - bytesOf(going)),
      entries: Math.max(0, counter.entries + coming.length - going.length),
      updatedAt: Date.now(),
    });
  }
}

export function bytesOf(entries: readonly CacheEntryRecord[]): number {
  return entries.reduce((sum, entry) => sum + entry.byteSize, 0);
}

/**
 * Both the total and a marker of the current version must be there, otherwise everything is
 * counted again.
 */
async function checkAccounting(db: IDBDatabase): Promise<void> {
  try {
    const isCurrent = await runTransaction(db, CACHE_META_STORE, 'readonly', async (transaction) => {
      const meta = transaction.objectStore(CACHE_META_STORE);
      const total: unknown = await awaitRequest(meta.get(TOTAL));
      const marker: { version?: number } | undefined = await awaitRequest(meta.get(INDEX_MARKER));
      return total !== undefined && marker?.version === INDEX_VERSION;
    });
    if (isCurrent) return;
  } catch {
    // Unreadable counters are counted anew.
  }
  try {
    await rebuildAccounting(db);
  } catch (error) {
    log.warn(
      'Cache accounting rebuild failed',
      'event=persistence.cache.accounting.rebuild.failed',
      'operation=rebuild',
      error,
    );
  }
}

/**
 * Works in two steps: the first reads the values and keeps just their small records, the second
 * replaces the old entries and counters in a single transaction, so readers never meet a
 * half-built index.
 */
async function rebuildAccounting(db: IDBDatabase): Promise<void> {
  const now = Date.now();
  const entries: CacheEntryRecord[] = [];
  await runTransaction(db, CACHE_STORES, 'readonly', async (transaction) => {
    for (const store of CACHE_STORES) {
      await eachRecord(transaction.objectStore(store), (key, value) => {
        entries.push(toEntryRecord(store, String(key), normalizeCacheValue(store, value, now)));
      });
    }
  });
  await runTransaction(db, CACHE_META_STORE, 'readwrite', async (transaction) => {
    const meta = transaction.objectStore(CACHE_META_STORE);
    meta.delete(keysWithPrefix(ENTRY_PREFIX));
    // `adjustCounters` adds to what is stored, so without these zeros the old sums would be
    // counted in again.
    for (const category of [...CACHE_CATEGORIES, TOTAL]) {
      meta.put({ category, bytes: 0, entries: 0, updatedAt: now });
    }
    // These writes needn't be awaited: requests of one transaction run in the order they were
    // made, so the counters are read after the zeros are in.
    for (const entry of entries) meta.put(entry);
    await adjustCounters(meta, entries, []);
    meta.put({ category: INDEX_MARKER, version: INDEX_VERSION, updatedAt: now });
  });
}

/** One after another: the values are too large to be held all at once. */
function eachRecord(
  store: IDBObjectStore,
  visit: (key: IDBValidKey, value: CacheValue) => void,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = store.openCursor();
    request.onerror = () => reject(request.error);
    // Runs again after each `continue`; a null cursor means that the store is empty or its end is
    // reached.
    request.onsuccess = () => {
      const cursor = request.result;
      if (!cursor) return resolve();
      visit(cursor.primaryKey, cursor.value);
      cursor.continue();
    };
  });
}

async function readCounter(meta: IDBObjectStore, name: CacheCategory | typeof TOTAL): Promise<CacheCounter> {
  const stored: Partial<CacheCounter> | undefined = await awaitRequest(meta.get(name));
  return { bytes: counted(stored?.bytes), entries: counted(stored?.entries) };
}

/**
 * A missing, infinite or negative number counts as 0, so a damaged counter can't spoil later sums.
 */
function counted(value: number | undefined): number {
  return Number.isFinite(value) ? Math.max(0, value!) : 0;
}

/**
 * The prefix keeps out counters and the marker, which have a `category` too.
 */
function isEntryRecord(value: unknown): value is CacheEntryRecord {
  const entry = value as Partial<CacheEntryRecord> | undefined;
  return (
    typeof entry?.category === 'string' &&
    entry.category.startsWith(ENTRY_PREFIX) &&
    (CACHE_STORES as readonly unknown[]).includes(entry.store) &&
    entry.key !== undefined &&
    typeof entry.byteSize === 'number' &&
    typeof entry.lastAccessedAt === 'number'
  );
}
