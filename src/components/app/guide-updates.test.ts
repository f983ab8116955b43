/*
 * Drives `GuideUpdates` with a fake clock and watches what it asks of the shared `epgStore`. The
 * constructor subscribes to that store and nothing here unsubscribes, so a test that starts the
 * refresh also stops it: without its `life`, an old instance no longer retries. Tests that load a
 * guide reset the store at the end as well.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { epgStore } from '../../services/guide/epg-store';
import { channel, programmeXml, sendGuide } from '../../services/guide/guide.fixture';
import { type EpgSource, withOwnGuide } from '../../services/playlist/channel';
import { StorageService } from '../../services/storage/storage-service';
import { GuideUpdates } from './guide-updates';

const FEED: EpgSource = { url: 'http://tv.test/guide.xml', playlistIds: ['a'], kind: 'm3u' };

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('the own guide comes first, unless a source names it', () => {
  expect(withOwnGuide([FEED], '')).toEqual([FEED]);
  expect(withOwnGuide([FEED], FEED.url)).toEqual([FEED]);
  expect(withOwnGuide([FEED], 'http://own.test/x')[0]).toMatchObject({ kind: 'manual', playlistIds: [] });
});

// Each edit clears the timer of the one before. The edits come at 0, 1, 2, 3 and 4 seconds, so at
// 5 nothing has loaded yet, and the load comes at 6.
test('five edits in a row load the guides once, two seconds after the last', () => {
  // Without an enabled playlist `epgSources` returns an empty list and the timer would load
  // nothing.
  StorageService.setPlaylists([{ id: 'a', url: 'http://tv.test/a.m3u' }]);
  StorageService.setEpgUrl('http://own.test/x');
  StorageService.setEpgOffsets({ 'http://own.test/x': 30 });
  const load = vi.spyOn(epgStore, 'load');
  const guide = new GuideUpdates();
  for (let edit = 0; edit < 5; edit++) {
    guide.scheduleEpgReload();
    vi.advanceTimersByTime(1000);
  }
  expect(load).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  expect(load).toHaveBeenCalledTimes(1);
  expect(load.mock.calls[0]?.[0]).toMatchObject([{ url: 'http://own.test/x', offsetMinutes: 30 }]);
});

// The round begins six hours after the start, when the guide is 5 h 59 min 55 s old. Judged by the
// full interval it could be passed over and wait for another round; the round therefore asks for
// half the interval as the greatest age.
test('a guide that came a moment after the start is renewed in the next round, not in the one after it', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today', 0, 600));
  const source: EpgSource = { url: guide.url, playlistIds: ['a'], kind: 'm3u' };
  const updates = new GuideUpdates();
  updates.startEpgRefresh();
  vi.advanceTimersByTime(5000);
  await epgStore.load([source], [channel('News', { id: 'news' })]);
  vi.advanceTimersByTime(6 * 3_600_000 - 6000);
  expect(await epgStore.refresh()).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(await epgStore.refresh()).toBe(true); // joins the one that has just begun
  updates.stopEpgRefresh();
  epgStore.reset();
});

test('a guide that was five hours old at the start is renewed an hour later', async () => {
  const guide = await sendGuide(programmeXml('news', 'Today', 0, 600));
  await epgStore.load(
    [{ url: guide.url, playlistIds: ['a'], kind: 'm3u' }],
    [channel('News', { id: 'news' })],
  );
  // Nothing has been started yet, so only the guide's age grows.
  vi.advanceTimersByTime(5 * 3_600_000);
  const refresh = vi.spyOn(epgStore, 'refresh');
  const updates = new GuideUpdates();
  updates.startEpgRefresh();
  // Once this refresh has settled, `startEpgRefresh` moves `lastRound` back to `loadedAt`, five
  // hours ago. Otherwise the next round would be counted from the start.
  await refresh.mock.results[0]!.value;
  await vi.advanceTimersByTimeAsync(3_600_000 - 60_000);
  expect(refresh).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(120_000);
  expect(refresh).toHaveBeenCalledTimes(2);
  updates.stopEpgRefresh();
  epgStore.reset();
});

test('a guide that failed comes by itself once its provider is back', async () => {
  // Uses real time, so the pause of a minute before the first retry has to be cut short by the
  // `online` event. It is sent again with each poll, as a single one could come before the retry
  // is waiting.
  vi.useRealTimers();
  const news = channel('News', { id: 'news' });
  const guide = await sendGuide(programmeXml('news', 'Today', 0, 600));
  await guide.answer({ status: 503 });
  const updates = new GuideUpdates();
  // Must come before the failing load: `getMissing` gives up at once while `life` is null.
  updates.startEpgRefresh();
  await epgStore.load([{ url: guide.url, playlistIds: ['a'], kind: 'm3u' }], [news]);
  expect(epgStore.isIncomplete).toBe(true);
  await guide.send(programmeXml('news', 'Today', 0, 600));
  await expect
    .poll(() => {
      dispatchEvent(new Event('online'));
      return epgStore.findChannelId(news);
    })
    .not.toBeNull();
  updates.stopEpgRefresh();
  epgStore.reset();
});

test('a computer that wakes after a night has its guides renewed within a minute', () => {
  const refresh = vi.spyOn(epgStore, 'refresh');
  const guide = new GuideUpdates();
  guide.startEpgRefresh();
  vi.advanceTimersByTime(3_600_000);
  expect(refresh).toHaveBeenCalledTimes(1);
  // Moves the date without running a timer. The next check, at most a minute away, finds the last
  // round some ten hours old; it sets `lastRound` anew, so the check after it does nothing.
  vi.setSystemTime(Date.now() + 9 * 3_600_000); // timers have stood still
  vi.advanceTimersByTime(120_000);
  expect(refresh).toHaveBeenCalledTimes(2);
  guide.stopEpgRefresh();
});

test('starting twice leaves one refresh, stopping none', () => {
  const refresh = vi.spyOn(epgStore, 'refresh');
  const guide = new GuideUpdates();
  guide.startEpgRefresh();
  guide.startEpgRefresh();
  // Forgets the immediate loads of both starts. Had the first interval survived the second start,
  // two refreshes would be counted below.
  refresh.mockClear();
  vi.advanceTimersByTime(6 * 3_600_000);
  expect(refresh).toHaveBeenCalledTimes(1);
  guide.stopEpgRefresh();
  vi.advanceTimersByTime(24 * 3_600_000);
  expect(refresh).toHaveBeenCalledTimes(1);
});
