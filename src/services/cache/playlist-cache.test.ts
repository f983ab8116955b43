/*
 * Runs the scheduled write and the read of the channel list against the cache store, with only the
 * region lookup replaced. Tests schedule a list and flush it, which skips the frames and the
 * delay, then read it back or count the stored keys. localStorage is emptied before each test
 * because the source signature is a hash of the list of sources kept there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Channel, newChannel } from '../playlist/channel';
import { clearAllCaches, listCacheKeys, waitForCacheQueue } from './cache-storage';
import {
  clearPlaylistCache,
  flushPlaylistCacheWrites,
  playlistSourceSignature,
  readPlaylistCache,
  schedulePlaylistCacheWrite,
} from './playlist-cache';

// A group's region is what stands before its colon: 'DE: News' gives 'DE', while 'News' has none
// and is stored as ''.
vi.mock('../channels/simple-categories', () => ({
  groupRegions: (groups: string[]) =>
    new Map(groups.filter((group) => group.includes(':')).map((group) => [group, group.split(':')[0]])),
}));

beforeEach(async () => {
  localStorage.clear();
  await clearAllCaches();
});
afterEach(() => {
  vi.restoreAllMocks();
});

const channels = (count: number, group = 'News'): Channel[] =>
  Array.from({ length: count }, (_, i) => ({
    ...newChannel(`${i}`, `http://tv.example/${group}/${i}`),
    group,
  }));

test('a list comes back whole, in order, with its guides and groups', async () => {
  const list = channels(8001);
  const guides = [{ url: 'http://tv.example/guide', playlistIds: ['a'], kind: 'm3u' as const }];
  schedulePlaylistCacheWrite(list, guides);
  await flushPlaylistCacheWrites();
  expect(await listCacheKeys('playlist-cache')).toHaveLength(4); // the head and three parts
  const read = await readPlaylistCache();
  expect(read).toEqual({
    channels: list,
    epgSources: guides,
    loadedAt: expect.any(Number),
    groupCounts: new Map([['News', 8001]]),
    complete: true,
  });
});

test('only the parts of wanted regions are read', async () => {
  // The counts fill the parts exactly: one of 4000 for 'DE', one of 4000 for 'FR', and ten
  // channels without a region.
  const list = [...channels(4000, 'DE: News'), ...channels(4000, 'FR: News'), ...channels(10, 'News')];
  schedulePlaylistCacheWrite(list);
  await flushPlaylistCacheWrites();
  const german = await readPlaylistCache(false, new Set(['DE']));
  expect(german).toMatchObject({ complete: false });
  expect(new Set(german!.channels.map((channel) => channel.group))).toEqual(new Set(['DE: News', 'News']));
  // No part names 'IT', so all are read: 4000 + 4000 + 10.
  expect((await readPlaylistCache(false, new Set(['IT'])))!.channels).toHaveLength(8010);
});

test('a list fits only the sources it came from, and only so long', async () => {
  const signature = playlistSourceSignature();
  // Expiry counts from this load time, not from the write, so the list is already too old when
  // stored.
  schedulePlaylistCacheWrite(channels(1), [], Date.now() - 7 * 3_600_000);
  await flushPlaylistCacheWrites();
  expect(await readPlaylistCache()).toBeNull();
  expect(await readPlaylistCache(true)).not.toBeNull();
  schedulePlaylistCacheWrite(channels(1), [], Date.now() + 365 * 86_400_000); // the clock ran ahead
  await flushPlaylistCacheWrites();
  expect(await readPlaylistCache()).toBeNull();

  localStorage.setItem('iptv_playlists', '[{"id":"new"}]');
  expect(await readPlaylistCache(true)).toBeNull();
  schedulePlaylistCacheWrite(channels(1), [], Date.now(), signature); // a load that began before the change
  await flushPlaylistCacheWrites();
  expect(await readPlaylistCache()).toBeNull();
});

test('writes that follow each other closely end with the last list, whole', async () => {
  schedulePlaylistCacheWrite(channels(1, 'Replaced'));
  schedulePlaylistCacheWrite(channels(8001, 'First'));
  // This flush takes 'First' at once, so scheduling 'Second' can't cancel it and the two writes
  // queue up.
  const first = flushPlaylistCacheWrites(); // runs while the next one is scheduled and started
  schedulePlaylistCacheWrite(channels(4001, 'Second'));
  await Promise.all([first, flushPlaylistCacheWrites()]);
  const read = await readPlaylistCache();
  expect(read?.groupCounts).toEqual(new Map([['Second', 4001]]));
  expect(await listCacheKeys('playlist-cache')).toHaveLength(3);
});

test('clearing stops a write that is under way', async () => {
  schedulePlaylistCacheWrite(channels(12_000));
  // The flush has taken the list out of the schedule, so clearing can stop it only through the
  // abort signal.
  const flushed = flushPlaylistCacheWrites();
  await clearPlaylistCache();
  await flushed;
  await waitForCacheQueue();
  expect(await listCacheKeys('playlist-cache')).toEqual([]);
});
