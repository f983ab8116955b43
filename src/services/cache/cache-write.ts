/** How a value gets into its store: first the room for it, then the value, its entry and the counters together. */

import { createLogger } from '../log/logger';
import {
  CACHE_META_STORE,
  type CacheStoreName,
  isQuotaError,
  runTransaction,
} from '../storage/persistence-db';
import {
  adjustCounters,
  ensureCacheAccounting,
  readCacheCounters,
  readEntryRecord,
  toEntryRecord,
} from './cache-accounting';
import {
  enforceEpgCap,
  ensureCapacity,
  epgCacheCap,
  pruneCache,
  recentStorageEstimate,
} from './cache-eviction';
import { type CacheRecord, categoryOf } from './cache-record';

/** Freed beyond the record's own size when the browser's own limit was hit. */
const QUOTA_HEADROOM = 4 * 1024 * 1024;

const log = createLogger('CacheStorage');

/** False when the record would take more than its category may have. */
export async function makeRoom(
  db: IDBDatabase,
  store: CacheStoreName,
  key: string,
  record: CacheRecord,
): Promise<boolean> {
  await ensureCacheAccounting(db);
  const old = await runTransaction(db, CACHE_META_STORE, 'readonly', (transaction) =>
    readEntryRecord(transaction.objectStore(CACHE_META_STORE), store, key),
  );
  const oldBytes = old?.byteSize ?? 0;
  const incomingBytes = Math.max(0, record.byteSize - oldBytes);
  if (store !== 'epg-cache') {
    await ensureCapacity(db, incomingBytes);
    return true;
  }

  const cap = epgCacheCap((await recentStorageEstimate()).quota);
  let fits = cap <= 0 || record.byteSize <= cap;
  if (fits) {
    await enforceEpgCap(db, incomingBytes);
    await ensureCapacity(db, incomingBytes);
    const { epg } = (await readCacheCounters(db)).categories;
    fits = cap <= 0 || epg.bytes - oldBytes + record.byteSize <= cap;
  }
  if (!fits) {
    log.warn(
      'Skipping EPG cache write over category cap',
      'event=persistence.cache.epg.cap.skip',
      'operation=write',
      'category=epg',
      `recordBytes=${record.byteSize}`,
      `capBytes=${cap}`,
    );
  }
  return fits;
}

/** When the browser's own limit is hit, old values make room for one more try. */
export async function writeWithRetry(
  db: IDBDatabase,
  store: CacheStoreName,
  key: string,
  record: CacheRecord,
): Promise<boolean> {
  try {
    await writeRecord(db, store, key, record);
    return true;
  } catch (error) {
    if (!isQuotaError(error)) throw error;
  }
  const category = `category=${categoryOf(store)}`;
  log.warn(
    'Cache quota exceeded; pruning before retry',
    'event=persistence.cache.quota.exceeded',
    'operation=write',
    category,
    `recordBytes=${record.byteSize}`,
  );
  await pruneCache(db, record.byteSize + QUOTA_HEADROOM);
  try {
    await writeRecord(db, store, key, record);
    return true;
  } catch (error) {
    const fields = ['operation=write', category, 'reason=quota_retry_failed'];
    if (store === 'catalog-cache') {
      log.warn('Catalog cache write failed', 'event=xtream.cache.write.failed', ...fields, error);
    } else {
      log.error(
        'Cache write failed after quota cleanup',
        'event=persistence.cache.write.failed',
        ...fields,
        error,
      );
    }
    return false;
  }
}

/** The value, its entry and the counters together. */
export function writeRecord(
  db: IDBDatabase,
  store: CacheStoreName,
  key: string,
  record: CacheRecord,
): Promise<void> {
  return runTransaction(db, [store, CACHE_META_STORE], 'readwrite', async (transaction) => {
    const meta = transaction.objectStore(CACHE_META_STORE);
    const old = await readEntryRecord(meta, store, key);
    const entry = toEntryRecord(store, key, record);
    transaction.objectStore(store).put(record);
    meta.put(entry);
    await adjustCounters(meta, [entry], old ? [old] : []);
  });
}
