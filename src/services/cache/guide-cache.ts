/** The guide of each source, by its address, as the background worker packed it. */

import { loadedAt } from './cache-record';
import { cacheDelete, cacheGet, cachePut } from './cache-storage';

export interface CachedGuide {
  timestamp: number;
  packed: Blob;
  /** As the guide store gave it. */
  filter: unknown;
}

const STORE = 'epg-cache';

/** However old it is. */
export async function readEpgCache(url: string): Promise<CachedGuide | null> {
  const record = await cacheGet(STORE, url);
  if (!(record?.data instanceof Blob)) return null;
  return { timestamp: loadedAt(record, Date.now()), packed: record.data, filter: record.filter };
}

/** Completes when the write has been tried. */
export async function writeEpgCache(
  url: string,
  packed: Blob,
  filter: unknown,
  timestamp = Date.now(),
): Promise<void> {
  await cachePut(STORE, { url, timestamp, data: packed, filter });
}

export function deleteEpgCache(url: string): Promise<void> {
  return cacheDelete(STORE, url);
}
