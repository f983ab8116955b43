/** Makes room: how much the caches may take, which cached values go, and when. Runs only inside a queued cache task. */

import { CONFIG } from '../../config/config';
import { clamp } from '../clamp';
import { createLogger } from '../log/logger';
import { redactSecrets } from '../log/redaction';
import { CACHE_META_STORE, CACHE_STORES, runTransaction } from '../storage/persistence-db';
import {
  adjustCounters,
  bytesOf,
  type CacheEntryRecord,
  ensureCacheAccounting,
  readCacheCounters,
  readEntryRecords,
} from './cache-accounting';
import { type CacheCategory, isExpired } from './cache-record';

export interface StorageEstimate {
  /** Bytes; null where the browser doesn't tell. */
  usage: number | null;
  quota: number | null;
}

const BUDGET_WITHOUT_QUOTA = 384 * 1024 * 1024;
const MAX_BUDGET = 1024 * 1024 * 1024;
/** The rest stays for the viewer's own records. */
const QUOTA_SHARE = 0.75;
const ESTIMATE_REUSE_MS = 60_000;

let remembered: { estimate: StorageEstimate; takenAt: number } | null = null;

/** Bytes for all caches together, always above 0. */
export function cacheBudget(quota: number | null): number {
  if (quota === null) return BUDGET_WITHOUT_QUOTA;
  return clamp(Math.floor(quota * QUOTA_SHARE), 1, MAX_BUDGET);
}

/** Bytes for the guides, which would otherwise push out everything else. */
export function epgCacheCap(quota: number | null): number {
  return Math.floor(cacheBudget(quota) * CONFIG.EPG.CACHE_BUDGET_SHARE);
}

export async function estimateStorage(): Promise<StorageEstimate> {
  try {
    const { usage = null, quota = null } = await navigator.storage.estimate();
    return { usage, quota };
  } catch {
    return { usage: null, quota: null };
  }
}

/** The last estimate while it is fresh, as the browser takes its time over one. */
export async function recentStorageEstimate(): Promise<StorageEstimate> {
  const now = Date.now();
  if (remembered && now - remembered.takenAt < ESTIMATE_REUSE_MS) return remembered.estimate;
  const estimate = await estimateStorage();
  remembered = estimate.quota === null ? null : { estimate, takenAt: now };
  return estimate;
}

export function forgetStorageEstimate(): void {
  remembered = null;
}

/** Freed beyond what is needed, so that the next write needn't prune again. */
const PRUNE_HEADROOM = 4 * 1024 * 1024;
/** Dearest last. What a channel check found out is never given up. */
const PRUNE_ORDER: readonly CacheCategory[] = ['subtitle', 'epg', 'catalog', 'playlist'];
const LOGGED_KEY_CHARS = 48;

const log = createLogger('CacheStorage');

/** Expired entries first (a catalogue keeps its worth), then by category those unused for longest. */
export function chooseForPruning(
  entries: readonly CacheEntryRecord[],
  targetBytes: number,
  now: number,
): CacheEntryRecord[] {
  const expired = entries
    .filter(
      (entry) =>
        isExpired(entry, now) &&
        PRUNE_ORDER.includes(entry.cacheCategory) &&
        entry.cacheCategory !== 'catalog',
    )
    .sort((a, b) => a.expiresAt! - b.expiresAt!);
  const others = PRUNE_ORDER.flatMap((category) =>
    leastUsed(entries.filter((entry) => entry.cacheCategory === category)),
  );
  return takeBytes(new Set([...expired, ...others]), targetBytes);
}

/** Frees as much of one category, expired entries first. */
function chooseFromCategory(
  entries: readonly CacheEntryRecord[],
  category: CacheCategory,
  targetBytes: number,
  now: number,
): CacheEntryRecord[] {
  const own = leastUsed(entries.filter((entry) => entry.cacheCategory === category));
  const expired = own.filter((entry) => isExpired(entry, now));
  return takeBytes(new Set([...expired, ...own]), targetBytes);
}

/** Prunes when the caches would outgrow their budget. */
export async function ensureCapacity(db: IDBDatabase, incomingBytes: number): Promise<void> {
  if (incomingBytes <= 0) return;
  const { total } = await readCacheCounters(db);
  const { usage, quota } = await recentStorageEstimate();
  const budget = cacheBudget(quota);
  const over = total.bytes + incomingBytes - budget;
  if (over <= 0) return;
  log.warn(
    'Cache budget exceeded; pruning',
    'event=persistence.cache.budget.exceeded',
    'operation=evict',
    `requiredBytes=${over}`,
    `incomingBytes=${incomingBytes}`,
    `cachedBytes=${total.bytes}`,
    `budgetBytes=${budget}`,
    `quotaBytes=${quota}`,
    `usageBytes=${usage}`,
  );
  const headroom = Math.max(PRUNE_HEADROOM, Math.floor(incomingBytes / 10));
  await pruneCache(db, Math.min(over, incomingBytes) + headroom);
}

/** Prunes guides when they would outgrow their own share. */
export async function enforceEpgCap(db: IDBDatabase, incomingBytes: number): Promise<void> {
  const cap = epgCacheCap((await recentStorageEstimate()).quota);
  const { epg } = (await readCacheCounters(db)).categories;
  const over = epg.bytes + Math.max(0, incomingBytes) - cap;
  if (cap <= 0 || over <= 0) return;
  log.info(
    'EPG cache over category cap; pruning',
    'event=persistence.cache.epg.cap',
    'operation=evict',
    `requiredBytes=${over}`,
    `capBytes=${cap}`,
  );
  await evictEntries(db, chooseFromCategory(await scanEntries(db), 'epg', over, Date.now()));
}

export async function pruneCache(db: IDBDatabase, targetBytes: number): Promise<void> {
  if (targetBytes <= 0) return;
  const now = Date.now();
  const entries = await scanEntries(db);
  const chosen = chooseForPruning(entries, targetBytes, now);
  log.warn(
    'Pruning cache entries',
    'event=persistence.cache.prune',
    `targetBytes=${targetBytes}`,
    `cachedBytes=${bytesOf(entries)}`,
    `entries=${chosen.map((entry) => describe(entry, now)).join(',')}`,
  );
  await evictEntries(db, chosen);
}

async function evictEntries(db: IDBDatabase, entries: readonly CacheEntryRecord[]): Promise<void> {
  if (!entries.length) return;
  try {
    await deleteEntries(db, entries);
  } catch (error) {
    log.warn('Cache eviction failed', 'event=persistence.cache.eviction.failed', 'operation=evict', error);
  }
}

/** The values with their entries, and the counters less them. */
export function deleteEntries(db: IDBDatabase, entries: readonly CacheEntryRecord[]): Promise<void> {
  return runTransaction(db, [...CACHE_STORES, CACHE_META_STORE], 'readwrite', async (transaction) => {
    const meta = transaction.objectStore(CACHE_META_STORE);
    for (const entry of entries) {
      transaction.objectStore(entry.store).delete(entry.key);
      meta.delete(entry.category);
    }
    await adjustCounters(meta, [], entries);
  });
}

async function scanEntries(db: IDBDatabase): Promise<CacheEntryRecord[]> {
  await ensureCacheAccounting(db);
  try {
    return await runTransaction(db, CACHE_META_STORE, 'readonly', (transaction) =>
      readEntryRecords(transaction.objectStore(CACHE_META_STORE)),
    );
  } catch (error) {
    log.warn(
      'Cache candidate scan failed',
      'event=persistence.cache.eviction.scan.failed',
      'operation=scan',
      error,
    );
    return [];
  }
}

function leastUsed(entries: readonly CacheEntryRecord[]): CacheEntryRecord[] {
  return entries.toSorted((a, b) => a.lastAccessedAt - b.lastAccessedAt);
}

function takeBytes(entries: Iterable<CacheEntryRecord>, targetBytes: number): CacheEntryRecord[] {
  const taken: CacheEntryRecord[] = [];
  let bytes = 0;
  for (const entry of entries) {
    if (bytes >= targetBytes) break;
    taken.push(entry);
    bytes += entry.byteSize;
  }
  return taken;
}

function describe(entry: CacheEntryRecord, now: number): string {
  // Masked before the cut: half an address might hold a password that no rule recognises.
  const key = redactSecrets(entry.key).slice(0, LOGGED_KEY_CHARS);
  return `${entry.cacheCategory}:${key}:${entry.byteSize}${isExpired(entry, now) ? ':expired' : ''}`;
}
