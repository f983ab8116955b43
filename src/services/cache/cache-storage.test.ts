/*
 * Drives the cache through its public functions against IndexedDB, then compares the counters and
 * surviving entries with what was written. Shortage is staged by mocking the storage estimate or
 * an object store's put. The tests share one database and the module state beside it, so each
 * begins with all caches cleared. The pruning order and the budget are checked directly, on plain
 * values.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { awaitRequest, openPersistenceDb, runTransaction } from '../storage/persistence-db';
import { type CacheEntryRecord, forgetCacheAccounting } from './cache-accounting';
import { cacheBudget, chooseForPruning } from './cache-eviction';
import type { CacheCategory } from './cache-record';
import {
  cacheDelete,
  cacheGet,
  cachePut,
  cacheUsage,
  clearAllCaches,
  clearCacheStore,
  waitForCacheQueue,
} from './cache-storage';

const KIB = 1024;

// This also forgets the remembered storage estimate, which would otherwise hide a quota mocked by
// the next test.
beforeEach(clearAllCaches);
afterEach(() => {
  vi.restoreAllMocks();
});

/** A machine with so little room that the caches may take `budget` bytes. */
function limitBudget(budget: number): void {
  // The budget is three quarters of the quota: 70 KiB, or 71680 bytes, needs a quota of 95574.
  // Rounding up keeps the floor in cacheBudget from losing a byte.
  vi.spyOn(navigator.storage, 'estimate').mockResolvedValue({ usage: 0, quota: Math.ceil(budget / 0.75) });
}

const text = (kib: number): string => 'x'.repeat(kib * KIB);

async function categories(): Promise<Record<CacheCategory, number>> {
  const usage = await cacheUsage();
  const counts = Object.entries(usage.categories).map(([category, counter]) => [category, counter.entries]);
  return Object.fromEntries(counts);
}

test('the counters always tell what is stored', async () => {
  expect(await cachePut('catalog-cache', { data: 'no key' })).toBe(false);
  await cachePut('catalog-cache', { key: 'a', data: text(2) });
  // Same key: the replaced record's size has to leave the counters, or they would show two
  // entries.
  await cachePut('catalog-cache', { key: 'a', data: text(1) });
  await cachePut('subtitle-cache', { key: 's', text: text(3) });
  const { total, categories: byCategory } = await cacheUsage();
  const record = await cacheGet('catalog-cache', 'a');
  expect(byCategory.catalog).toEqual({ bytes: record!.byteSize, entries: 1 });
  expect(total.entries).toBe(2);

  await cacheDelete('catalog-cache', 'a');
  await clearCacheStore('subtitle-cache');
  expect((await cacheUsage()).total).toEqual({ bytes: 0, entries: 0 });
});

test('when the budget is used up, subtitles go before the catalogue, and health never', async () => {
  await cachePut('channel-health-cache', { key: 'h', data: text(20), expiresAt: null });
  await cachePut('subtitle-cache', { key: 's', text: text(20) });
  await cachePut('catalog-cache', { key: 'c', data: text(20) });
  limitBudget(70 * KIB);
  vi.setSystemTime(Date.now() + 61_000); // the last estimate is no longer used
  // Some 60 KiB are stored, so 15 more exceed 70. Pruning asks for at least 4 MiB beyond the need,
  // so 'c' goes along with the subtitle, and the one catalogue entry left is 'new'.
  expect(await cachePut('catalog-cache', { key: 'new', data: text(15) })).toBe(true);
  vi.useRealTimers();
  expect(await categories()).toMatchObject({ health: 1, subtitle: 0, catalog: 1 });
});

test('guides have a share of their own, and one that is larger pushes nothing out', async () => {
  limitBudget(100 * KIB); // 20 KiB for guides
  await cachePut('epg-cache', { url: 'a', data: text(8) });
  await cachePut('epg-cache', { url: 'b', data: text(8) });
  expect(await cachePut('epg-cache', { url: 'large', data: text(21) })).toBe(false);
  expect(await categories()).toMatchObject({ epg: 2 });
  // 16 KiB and 8 more are about 4 over the share. The guides' cap adds no headroom, so giving up
  // 'a' is enough and 'b' stays.
  expect(await cachePut('epg-cache', { url: 'c', data: text(8) })).toBe(true);
  expect(await cacheGet('epg-cache', 'a')).toBeNull();
  expect(await cacheGet('epg-cache', 'b')).not.toBeNull();
});

test('a full disk: prune and try once more', async () => {
  await cachePut('subtitle-cache', { key: 's', text: text(1) });
  // Only the first put fails; later ones reach the real method.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  expect(await cachePut('playlist-cache', { key: 'p', data: 1 })).toBe(true);
  expect(await categories()).toMatchObject({ subtitle: 0, playlist: 1 });

  put.mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError');
  });
  expect(await cachePut('playlist-cache', { key: 'q', data: 1 })).toBe(false);
});

test('a record of an earlier version is given its times and size, unless a newer one was written', async () => {
  const db = (await openPersistenceDb())!;
  await cachePut('catalog-cache', { key: 'x', data: 0 }); // the accounting is up
  await runTransaction(db, 'catalog-cache', 'readwrite', (transaction) => {
    transaction.objectStore('catalog-cache').put({ key: 'a', timestamp: 5, data: 'old' });
    transaction.objectStore('catalog-cache').put({ key: 'b', timestamp: 5, data: 'old' });
  });
  expect(await cacheGet('catalog-cache', 'a')).toMatchObject({ data: 'old', updatedAt: 5 });
  // The put is queued at once, while the read queues its conversion only after it has the old
  // value. The conversion then runs second, finds 'b' normalized already and leaves it.
  const reading = cacheGet('catalog-cache', 'b');
  const writing = cachePut('catalog-cache', { key: 'b', data: 'new' });
  await Promise.all([reading, writing]);
  // cacheGet doesn't wait for the conversion it queues.
  await waitForCacheQueue();

  const stored = await awaitRequest(db.transaction('catalog-cache').objectStore('catalog-cache').getAll());
  expect(stored).toMatchObject([
    { key: 'a', data: 'old', createdAt: 5 },
    { key: 'b', data: 'new' },
    { key: 'x' },
  ]);
  expect((await categories()).catalog).toBe(3);
});

test('lost counters are counted anew', async () => {
  await cachePut('playlist-cache', { key: 'p', data: text(1) });
  const before = await cacheUsage();
  const db = (await openPersistenceDb())!;
  // Only the accounting goes; the cached values stay, each with its byteSize.
  await runTransaction(db, 'cache-meta', 'readwrite', (transaction) => {
    transaction.objectStore('cache-meta').clear();
  });
  forgetCacheAccounting(); // as at the next start
  expect((await cacheUsage()).total).toEqual(before.total);
});

test('what is pruned, in which order', () => {
  const entry = (name: string, cacheCategory: CacheCategory, lastAccessedAt: number, expiresAt: number) =>
    ({
      category: name,
      cacheCategory,
      store: 'catalog-cache',
      key: name,
      byteSize: 10,
      lastAccessedAt,
      expiresAt,
    }) as CacheEntryRecord;
  // At time 100 four entries have expired. Playlist (10) and guide (20) lead by expiry; the
  // catalogue's keeps its place by last use, and health is never chosen.
  const entries = [
    entry('playlist', 'playlist', 1, 999),
    entry('catalog, expired', 'catalog', 2, 5),
    entry('catalog', 'catalog', 1, 999),
    entry('epg', 'epg', 9, 999),
    entry('epg, expired', 'epg', 9, 20),
    entry('subtitle, recent', 'subtitle', 8, 999),
    entry('subtitle', 'subtitle', 3, 999),
    entry('playlist, expired', 'playlist', 1, 10),
    entry('health', 'health', 0, 1),
  ];
  const order = [
    'playlist, expired',
    'epg, expired',
    'subtitle',
    'subtitle, recent',
    'epg',
    'catalog',
    'catalog, expired',
    'playlist',
  ];
  expect(chooseForPruning(entries, 1000, 100).map((chosen) => chosen.key)).toEqual(order);
  // After one entry 10 bytes are still short of 11, so a second is taken, and 20 end the choice.
  expect(chooseForPruning(entries, 11, 100).map((chosen) => chosen.key)).toEqual(order.slice(0, 2));
});

// The rows cover the fixed budget for an unknown quota, the lower limit of 1, the plain share, and
// the upper limit of 1 GiB.
test.each([
  [null, 384 * KIB * KIB],
  [0, 1],
  [1000, 750],
  [1e12, KIB * KIB * KIB],
])('a quota of %s gives a budget of %i bytes', (quota, budget) => {
  expect(cacheBudget(quota)).toBe(budget);
});
