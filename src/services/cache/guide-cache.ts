/** The guide of each source, by its address. */

import type { GuideData } from '../guide/guide-types';
import { loadedAt } from './cache-record';
import { cacheDelete, cacheGet, cachePut } from './cache-storage';
import { isPackedEpg, packEpg, unpackEpg } from './packed-guide';

export interface CachedGuide {
  url: string;
  timestamp: number;
  data: GuideData;
  /** As the guide store gave it. */
  filter: unknown;
}

const STORE = 'epg-cache';

/** However old it is. */
export async function readEpgCache(url: string): Promise<CachedGuide | null> {
  const record = await cacheGet(STORE, url);
  if (!record) return null;
  const { data, filter } = record;
  const timestamp = loadedAt(record, Date.now());
  return { url, timestamp, data: isPackedEpg(data) ? unpackEpg(data) : (data as GuideData), filter };
}

/** Completes when the write has been tried. */
export async function writeEpgCache(
  url: string,
  data: GuideData,
  filter: unknown,
  timestamp = Date.now(),
): Promise<void> {
  await cachePut(STORE, { url, timestamp, data: packEpg(data), filter });
}

export function deleteEpgCache(url: string): Promise<void> {
  return cacheDelete(STORE, url);
}
