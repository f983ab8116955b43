/** The content types that streams turned out to have. */

import { CONFIG } from '../../config/config';
import { createLogger } from '../log/logger';
import { keyValueStore } from '../storage/key-value-store';
import { isExpired } from './cache-record';
import { cacheGet, cachePut, clearCacheStore, deleteIfExpired, peekCacheRecord } from './cache-storage';

interface StreamMime {
  mime: string;
  updatedAt: number;
}

const STORE = 'stream-mime-cache';
/** Where earlier versions kept them, in the string store. */
const LEGACY_KEY = 'stream_mimes';
const LIFETIME_MS = CONFIG.PLAYER.STREAM_MIME_CACHE_TTL;

const log = createLogger('CacheStorage');

export async function readStreamMime(key: string): Promise<string | null> {
  if (!key) return null;
  const record = await cacheGet(STORE, key);
  if (record && isExpired(record, Date.now())) {
    await deleteIfExpired(STORE, key).catch(() => {}); // logged; it expires again at the next read
    return null;
  }
  const mime = (record?.data as Partial<StreamMime> | undefined)?.mime;
  return typeof mime === 'string' ? mime : null;
}

/** Completes when the write has been tried. */
export async function writeStreamMime(key: string, mime: string): Promise<void> {
  if (key && mime) await putStreamMime(key, { mime, updatedAt: Date.now() });
}

/** Without a database there is nothing to clear. Fails when it can't be cleared. */
export function clearStreamMimeCache(): Promise<void> {
  return clearCacheStore(STORE);
}

/** Moves what earlier versions stored, once. When the cache refuses, the rest waits for the next start. */
export async function migrateLegacyStreamMimes(): Promise<void> {
  const text = keyValueStore.read(LEGACY_KEY);
  if (text === null) return;
  const fields = ['operation=migrate', 'category=catalog'];
  try {
    let records = 0;
    for (const [key, stored] of Object.entries<Partial<StreamMime> | null>(JSON.parse(text))) {
      if (!key || !isUsable(stored)) continue;
      const known = await peekCacheRecord(STORE, key);
      if (known && known.updatedAt >= stored.updatedAt) continue;
      if (!(await putStreamMime(key, stored))) return;
      records++;
    }
    keyValueStore.remove(LEGACY_KEY);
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
  return cachePut(STORE, {
    key,
    timestamp: updatedAt,
    data: { mime, updatedAt },
    expiresAt: updatedAt + LIFETIME_MS,
  });
}

function isUsable(stored: Partial<StreamMime> | null): stored is StreamMime {
  return (
    typeof stored?.mime === 'string' &&
    Number.isFinite(stored.updatedAt) &&
    Date.now() - stored.updatedAt! <= LIFETIME_MS
  );
}
