/** Whatever the catalogue services keep, under keys of their own. */

import { CONFIG } from '../../config/config';
import { loadedAt } from './cache-record';
import { cacheDelete, cacheGet, cachePut, listCacheKeys } from './cache-storage';

export interface CachedCatalogValue<T> {
  key: string;
  timestamp: number;
  data: T;
}

const STORE = 'catalog-cache';

/** However old it is; the caller knows what it stored. */
export async function readCatalogCache<T = unknown>(key: string): Promise<CachedCatalogValue<T> | null> {
  const record = await cacheGet(STORE, key);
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
  return cachePut(STORE, { key, timestamp: now, data, expiresAt });
}

export function listCatalogCacheKeys(prefix: string): Promise<string[]> {
  return listCacheKeys(STORE, prefix);
}

export function deleteCatalogCache(key: string): Promise<void> {
  return cacheDelete(STORE, key);
}
