/** What is known about each channel's stream, by `streamKey`. It never expires and is never evicted. */

import type { ChannelHealthRecord } from '../health/channel-health';
import { createLogger } from '../log/logger';
import { awaitRequest, openPersistenceDb, runTransaction } from '../storage/persistence-db';
import type { CacheValue } from './cache-record';
import { cachePut, waitForCacheQueue } from './cache-storage';

const STORE = 'channel-health-cache';
const log = createLogger('CacheStorage');

/** Empty when nothing can be read. */
export async function readChannelHealth(): Promise<Map<string, ChannelHealthRecord>> {
  await waitForCacheQueue(); // records written just now count
  const db = await openPersistenceDb();
  if (!db) return new Map();
  try {
    const records = await runTransaction(db, STORE, 'readonly', (transaction) =>
      awaitRequest<CacheValue[]>(transaction.objectStore(STORE).getAll()),
    );
    const known = records.filter((record) => typeof record.key === 'string' && record.data);
    return new Map(known.map((record) => [record.key!, record.data as ChannelHealthRecord]));
  } catch (error) {
    log.warn(
      'Channel health cache read failed',
      'event=persistence.cache.read.failed',
      'operation=read',
      'category=health',
      error,
    );
    return new Map();
  }
}

/** Completes when every record's write has been tried. */
export async function writeChannelHealth(records: ReadonlyMap<string, ChannelHealthRecord>): Promise<void> {
  const timestamp = Date.now();
  await Promise.all(
    Array.from(records, ([key, data]) => cachePut(STORE, { key, timestamp, data, expiresAt: null })),
  );
}
