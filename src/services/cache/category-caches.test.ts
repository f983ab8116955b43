import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllCaches, peekCacheRecord } from './cache-storage';
import {
  listCatalogCacheKeys,
  migrateLegacyStreamMimes,
  readCatalogCache,
  readChannelHealth,
  readStreamMime,
  readSubtitleCache,
  writeCatalogCache,
  writeChannelHealth,
  writeStreamMime,
  writeSubtitleCache,
} from './category-caches';
import { readEpgCache, writeEpgCache } from './guide-cache';

const DAY = 86_400_000;

beforeEach(async () => {
  localStorage.clear();
  await clearAllCaches();
});

test('each cache gives back what it was given', async () => {
  const packed = new Blob(['guide']);
  const health = new Map([['c', { status: 'healthy' as const, consecutiveFailures: 0, lastCheckedAt: 1 }]]);
  await writeEpgCache('http://tv.example/guide', packed, { ids: ['a'] }, 5);
  await writeCatalogCache('films|a', [1], null);
  await writeCatalogCache('series|a', [2]);
  await writeChannelHealth(health);

  const cached = await readEpgCache('http://tv.example/guide');
  expect(cached).toMatchObject({ timestamp: 5, filter: { ids: ['a'] } });
  expect(await cached?.packed.text()).toBe('guide');
  expect(await readCatalogCache('films|a')).toMatchObject({ key: 'films|a', data: [1] });
  expect(await listCatalogCacheKeys('films|')).toEqual(['films|a']);
  expect(await readChannelHealth()).toEqual(health);
});

test('subtitles and stream types are forgotten in time', async () => {
  await writeSubtitleCache('s', 'Hello');
  await writeStreamMime('m', 'video/mp2t');
  expect([await readSubtitleCache('s'), await readStreamMime('m')]).toEqual(['Hello', 'video/mp2t']);
  vi.setSystemTime(Date.now() + 31 * DAY);
  expect([await readSubtitleCache('s'), await readStreamMime('m')]).toEqual([null, null]);
  vi.useRealTimers();
  expect(await peekCacheRecord('stream-mime-cache', 'm')).toBeNull();
});

test('stream types of earlier versions move over, unless they are old or known better', async () => {
  await writeStreamMime('known', 'application/dash+xml');
  const yesterday = Date.now() - DAY;
  const legacy = {
    known: { mime: 'video/mp2t', updatedAt: yesterday },
    moved: { mime: 'video/mp2t', updatedAt: yesterday },
    old: { mime: 'video/mp2t', updatedAt: yesterday - 7 * DAY },
    broken: null,
  };
  localStorage.setItem('iptv_stream_mimes', JSON.stringify(legacy));
  await migrateLegacyStreamMimes();
  const mimes = await Promise.all(Object.keys(legacy).map(readStreamMime));
  expect(mimes).toEqual(['application/dash+xml', 'video/mp2t', null, null]);
  expect(localStorage.getItem('iptv_stream_mimes')).toBeNull();
});

test('what was written while the clock ran ahead has no age that counts', async () => {
  vi.setSystemTime(Date.now() + 365 * DAY);
  await writeSubtitleCache('s', 'Hello');
  await writeStreamMime('m', 'video/mp2t');
  await writeCatalogCache('films', [1]);
  vi.useRealTimers();
  expect([await readSubtitleCache('s'), await readStreamMime('m')]).toEqual([null, null]);
  expect(await readCatalogCache('films')).toEqual({ key: 'films', timestamp: 0, data: [1] });
});
