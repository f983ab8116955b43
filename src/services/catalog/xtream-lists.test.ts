/*
 * Runs the catalogue lists, title details and series through the cache with a shifted clock and
 * made-up provider answers. The list and detail tests hand their answers in as the fetch callback,
 * while the series tests stub the global fetch and so go through the Xtream client as well. The
 * steps within a test build on what the earlier ones stored, so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { clearAllCaches } from '../cache/cache-storage';
import type { PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { XtreamRequestError } from '../xtream/xtream-client';
import { cachedCatalogDetail, cachedCatalogList, cachedSeriesInfo } from './xtream-lists';

const HOUR = 3_600_000;
/**
 * Stays unaborted, as its controller isn't kept: a cancellation in these tests comes from the
 * error that the fetch throws.
 */
const { signal } = new AbortController();
const list = (answer: () => unknown[]) => cachedCatalogList('a|vod_categories', signal, async () => answer());
const fail = (code: 'timeout' | 'cancelled') => () => {
  throw new XtreamRequestError(code, '');
};
/**
 * Counts from the time already set, so shifts add up: later(5) and then later(48) end 53 hours
 * after the start.
 */
const later = (hours: number) => vi.setSystemTime(Date.now() + hours * HOUR);

beforeEach(async () => {
  vi.useRealTimers();
  await clearAllCaches();
});

test('a list is asked for again after six hours, and the old one holds until there is a new one', async () => {
  await expect(list(fail('timeout'))).rejects.toMatchObject({ code: 'timeout' });
  // An empty list is returned but not stored. Were it stored, the next call would get [] from the
  // cache instead of 'old'.
  expect(await list(() => [])).toEqual([]);
  expect(await list(() => ['old'])).toEqual(['old']);
  later(5);
  expect(await list(() => ['new'])).toEqual(['old']);
  later(48);
  // Serving the old list doesn't renew its timestamp, so the calls below reach the provider again
  // without another shift of the clock.
  expect(await list(fail('timeout'))).toEqual(['old']);
  expect(await list(() => [])).toEqual(['old']);
  // Cancelling is no provider failure: it throws even though an old list is there.
  await expect(list(fail('cancelled'))).rejects.toMatchObject({ code: 'cancelled' });
  expect(await list(() => ['new'])).toEqual(['new']);
});

test('so it is with what the provider says of a title', async () => {
  const detail = (answer: object | null) =>
    cachedCatalogDetail('a|vod_info.v2|1', signal, async () => answer);
  expect(await detail(null)).toBeNull();
  expect(await detail({ plot: 'old' })).toEqual({ plot: 'old' });
  later(7);
  expect(await detail(null)).toEqual({ plot: 'old' });
});

test('a series that was listed before its episodes is asked for again at the next look', async () => {
  const xtream = { username: 'u', password: 'p' };
  const account: PlaylistSource = { id: 'a', url: 'http://series.example', source: 'xtream', xtream };
  const seasons = async (episodes: unknown) => {
    vi.stubGlobal('fetch', async () => Response.json({ info: {}, episodes }));
    return (await cachedSeriesInfo(account, '7', signal))?.seasons;
  };
  // A season without episodes is handed out but not cached, so the next call asks again although
  // no time has passed.
  expect(await seasons({ 1: [] })).toEqual([1]);
  expect(await seasons({ 1: [{ id: 5 }], 2: [{ id: 6 }] })).toEqual([1, 2]);
  later(7);
  expect(await seasons([])).toEqual([1, 2]);
  vi.unstubAllGlobals();
});

test('the place in an episode is found again when the provider has given its episodes other numbers', async () => {
  const account: PlaylistSource = {
    ...{ id: 'a', url: 'http://series.example', source: 'xtream', xtream: { username: 'u', password: 'p' } },
  };
  const left = { accountId: 'a', kind: 'episode', name: '', poster: '', ext: 'mkv', position: 60 } as const;
  for (const episode of [1, 2]) {
    StorageService.setResume({
      ...{ ...left, itemId: `${episode}`, duration: 3000, updatedAt: episode },
      ...{ watchlistOwner: { kind: 'series', itemId: '8' }, searchMeta: { season: 1, episode } },
    });
  }
  // Episode 1 goes from id 1 to 2, episode 2 from 2 to 3. As 2 is both an old and a new id, moving
  // one point after the other could overwrite the second with the first.
  const episodes = [1, 2].map((episode) => ({ id: episode + 1, episode_num: episode, season: 1 }));
  vi.stubGlobal('fetch', async () => Response.json({ info: {}, episodes: { 1: episodes } }));
  await cachedSeriesInfo(account, '8', signal);
  const points = StorageService.getResumeList('a').map(({ itemId, searchMeta }) => [
    itemId,
    searchMeta?.episode,
  ]);
  expect(points).toEqual([
    ['3', 2],
    ['2', 1],
  ]);
  vi.unstubAllGlobals();
});
