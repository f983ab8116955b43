/**
 * What is kept of catalogues, subtitles, channel health and stream types, each under its own rules. Guides and
 * channel lists have files of their own.
 */

import { CONFIG } from '../../config/config';
import type { ChannelHealthRecord } from '../health/channel-health';
import { createLogger } from '../log/logger';
import { keyValueStore } from '../storage/key-value-store';
import {
  awaitRequest,
  type CacheStoreName,
  openPersistenceDb,
  runTransaction,
} from '../storage/persistence-db';
import { type CacheRecord, type CacheValue, isExpired, loadedAt, SUBTITLE_LIFETIME_MS } from './cache-record';
import {
  cacheDelete,
  cacheGet,
  cachePut,
  clearCacheStore,
  deleteIfExpired,
  listCacheKeys,
  peekCacheRecord,
  waitForCacheQueue,
} from './cache-storage';

export interface CachedCatalogValue<T> {
  key: string;
  timestamp: number;
  data: T;
}

/** The content type that a stream turned out to have. */
interface StreamMime {
  mime: string;
  updatedAt: number;
}

/** Where earlier versions kept stream types, in the string store. */
const LEGACY_MIMES = 'stream_mimes';
const MIME_LIFETIME_MS = CONFIG.PLAYER.STREAM_MIME_CACHE_TTL;

const log = createLogger('CacheStorage');

// Catalogues

/** However old it is; the caller knows what it stored. */
export async function readCatalogCache<T = unknown>(key: string): Promise<CachedCatalogValue<T> | null> {
  const record = await cacheGet('catalog-cache', key);
  return record && { key, timestamp: loadedAt(record, Date.now()), data: record.data as T };
}

/** True when stored. A lifetime of null never ends. */
export function writeCatalogCache(
  key: string,
  data: unknown,
  lifetimeMs: number | null = CONFIG.XTREAM.CATALOG_TTL_MS,
): Promise<boolean> {
  const now = Date.now();
  const expiresAt = lifetimeMs === null ? null : now + lifetimeMs;
  return cachePut('catalog-cache', { key, timestamp: now, data, expiresAt });
}

export function listCatalogCacheKeys(prefix: string): Promise<string[]> {
  return listCacheKeys('catalog-cache', prefix);
}

export function deleteCatalogCache(key: string): Promise<void> {
  return cacheDelete('catalog-cache', key);
}

// Subtitles

/** Null when there is none, or it is too old. Never fails. */
export async function readSubtitleCache(key: string): Promise<string | null> {
  const record = await readUnexpired('subtitle-cache', key);
  return typeof record?.text === 'string' ? record.text : null;
}

/** Completes when the write has been tried. */
export async function writeSubtitleCache(key: string, text: string): Promise<void> {
  const now = Date.now();
  await cachePut('subtitle-cache', { key, timestamp: now, text, expiresAt: now + SUBTITLE_LIFETIME_MS });
}

// Channel health: it never expires and is never evicted

/** Empty when nothing can be read. By `streamKey`. */
export async function readChannelHealth(): Promise<Map<string, ChannelHealthRecord>> {
  await waitForCacheQueue(); // records written just now count
  const db = await openPersistenceDb();
  if (!db) return new Map();
  try {
    const records = await runTransaction(db, 'channel-health-cache', 'readonly', (transaction) =>
      awaitRequest<CacheValue[]>(transaction.objectStore('channel-health-cache').getAll()),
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
    Array.from(records, ([key, data]) =>
      cachePut('channel-health-cache', { key, timestamp, data, expiresAt: null }),
    ),
  );
}

// Stream types

export async function readStreamMime(key: string): Promise<string | null> {
  if (!key) return null;
  const record = await readUnexpired('stream-mime-cache', key);
  const mime = (record?.data as Partial<StreamMime> | undefined)?.mime;
  return typeof mime === 'string' ? mime : null;
}

/** Completes when the write has been tried. */
export async function writeStreamMime(key: string, mime: string): Promise<void> {
  if (key && mime) await putStreamMime(key, { mime, updatedAt: Date.now() });
}

/** Without a database there is nothing to clear. Fails when it can't be cleared. */
export function clearStreamMimeCache(): Promise<void> {
  return clearCacheStore('stream-mime-cache');
}

/** Moves what earlier versions stored, once. When the cache refuses, the rest waits for the next start. */
export async function migrateLegacyStreamMimes(): Promise<void> {
  const text = keyValueStore.read(LEGACY_MIMES);
  if (text === null) return;
  const fields = ['operation=migrate', 'category=catalog'];
  try {
    let records = 0;
    for (const [key, stored] of Object.entries<Partial<StreamMime> | null>(JSON.parse(text))) {
      if (!key || !isUsable(stored)) continue;
      const known = await peekCacheRecord('stream-mime-cache', key);
      if (known && known.updatedAt >= stored.updatedAt) continue;
      if (!(await putStreamMime(key, stored))) return;
      records++;
    }
    keyValueStore.remove(LEGACY_MIMES);
    log.info(
      'Legacy stream MIME cache migration completed',
      'event=persistence.cache.migration.completed',
      ...fields,
      `records=${records}`,
    );
  } catch (error) {
    log.warn(
      'Legacy stream MIME cache migration failed',
      'event=persistence.cache.migration.failed',
      ...fields,
      error,
    );
  }
}

function putStreamMime(key: string, { mime, updatedAt }: StreamMime): Promise<boolean> {
  return cachePut('stream-mime-cache', {
    key,
    timestamp: updatedAt,
    data: { mime, updatedAt },
    expiresAt: updatedAt + MIME_LIFETIME_MS,
  });
}

/** One that is too old goes. */
async function readUnexpired(store: CacheStoreName, key: string): Promise<CacheRecord | null> {
  const record = await cacheGet(store, key);
  if (!record || !isExpired(record, Date.now())) return record;
  await deleteIfExpired(store, key).catch(() => {}); // logged; it expires again at the next read
  return null;
}

function isUsable(stored: Partial<StreamMime> | null): stored is StreamMime {
  return (
    typeof stored?.mime === 'string' &&
    Number.isFinite(stored.updatedAt) &&
    Date.now() - stored.updatedAt! <= MIME_LIFETIME_MS
  );
}
