/*
 * Puts the viewer's records through the storage service twice, once on an IndexedDB database and
 * once with an opener that yields null, so both places must keep the same rules. Before each of
 * these rounds localStorage is cleared, the database deleted and a new service initialised, so no
 * test sees another's records. The tests write and read through the service alone and spread the
 * shared fixtures into variants that differ in the field under test. The two tests at the end
 * stand outside the rounds: they fill localStorage before they create a service, and they never
 * call init.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { VodPlayback } from '../../catalog/vod-playback';
import { newChannel } from '../../playlist/channel';
import { streamKey, urlKey } from '../../sources/stream-keys';
import { awaitRequest, PersistenceDb } from '../persistence-db';
import { createStorageService, type StorageService } from '../storage-service';
import type {
  CatchupProgress,
  ResumePoint,
  VersionFactsRecord,
  WatchHistoryEntry,
  WatchlistEntry,
} from '../user-data-records';

const NAME = 'user-records-test';
const DAY = 86_400_000;
const HOUR = 3_600_000;

/**
 * Position 600 of 3600 lies well inside the range that is kept, so a variant is dropped only for
 * what it changes. The tmdbId makes another itemId a version of the same film.
 */
const film: ResumePoint = {
  accountId: 'a',
  kind: 'vod',
  itemId: '1',
  name: 'Film',
  poster: '',
  ext: 'mp4',
  position: 600,
  duration: 3600,
  updatedAt: 1,
  searchMeta: { tmdbId: 42 },
};
const watched: WatchHistoryEntry = {
  accountId: 'a',
  kind: 'movies',
  itemId: '1',
  name: 'Film',
  progress: 0.5,
  plays: 1,
  watchedAt: 1,
};
const wanted: WatchlistEntry = {
  accountId: 'a',
  kind: 'vod',
  itemId: '1',
  name: 'Film',
  poster: '',
  rating: 7,
  categoryId: '3',
  addedAt: 1,
};
/**
 * Starts at day 100 and lasts an hour. The tests pass their own "now" relative to these times, so
 * the real clock plays no part.
 */
const programme: CatchupProgress = {
  channelKey: 'c',
  progStart: 100 * DAY,
  progEnd: 100 * DAY + HOUR,
  title: 'News',
  description: '',
  icon: '',
  position: 60,
  duration: 3600,
  updatedAt: 1,
  completed: false,
};

describe.each(['database', 'string store'])('records in the %s', (place) => {
  let service: StorageService;

  // Handing the result back lets Vitest wait for pending writes before the next round deletes the
  // database.
  afterEach(() => service.flush());
  beforeEach(async () => {
    localStorage.clear();
    await awaitRequest(indexedDB.deleteDatabase(NAME));
    const database = new PersistenceDb({ name: NAME });
    service = createStorageService(place === 'database' ? () => database.open() : async () => null);
    await service.init();
  });

  test('callers hold copies, and fields that storage does not know survive', () => {
    const preference = { name: 'English', lang: 'en', cc: true, future: [1] };
    service.setSubtitlePref('c', preference);
    // The array is nested, so a shallow copy would let this 2 into the store.
    preference.future.push(2);
    service.getSubtitlePref('c')!.name = 'changed';
    // Nothing is stored under "other", so the answer comes from the second key, "c". It also shows
    // that renaming the returned object left the store alone.
    expect(service.getSubtitlePref('other', 'c')).toEqual({
      name: 'English',
      lang: 'en',
      cc: true,
      future: [1],
    });
  });

  // The smaller tail counts: a tenth of 3600 s would be 360 s, yet 3299 is kept, so the fixed 300
  // s decide; for 600 s it is the tenth, 60 s. A stop exactly on the limit is already dropped, and
  // so is one that is too near the start.
  test.each([
    ['vod', 3600, 3299, true],
    ['vod', 3600, 3300, false], // the last 300 s
    ['vod', 600, 540, false], // the last tenth
    ['episode', 1200, 1080, false], // the last 120 s
    ['vod', 3600, 14, false],
  ] as const)('a %s of %i s that stopped at %i s goes on there: %s', (kind, duration, position, isKept) => {
    service.setResume({ ...film, kind, duration, position });
    expect(service.getResume('a', kind, '1') !== null).toBe(isKept);
  });

  test('versions of one film share a point; a short look into one costs the others nothing', () => {
    service.setResume(film);
    // Ten seconds are too few for a point of their own, and they must not remove the one of
    // version "1" either.
    service.setResume({ ...film, itemId: '2', position: 10 });
    expect(service.getResumeList('a').map((point) => point.itemId)).toEqual(['1']);
    // 700 s do count, so version "2" takes the place of "1" instead of standing beside it.
    service.setResume({ ...film, itemId: '2', position: 700 });
    expect(service.getResumeList('a').map((point) => point.itemId)).toEqual(['2']);
    service.setResume(film);
    // Clearing "1" must not bring back the point of "2" that it replaced.
    service.clearResume('a', 'vod', '1');
    expect(service.getResumeList('a')).toEqual([]);
  });

  test('episodes without a number are no versions of each other', () => {
    const episode: ResumePoint = { ...film, kind: 'episode' };
    service.setResume(episode);
    service.setResume({ ...episode, itemId: '2' });
    expect(service.getResumeList('a')).toHaveLength(2);
    // Only show, season and episode together make two entries versions of each other: "4" replaces
    // "3", while "1" and "2", which share just the show's tmdbId, both stay.
    const numbered = { ...episode, searchMeta: { tmdbId: 42, season: 1, episode: 3 } };
    service.setResume({ ...numbered, itemId: '3' });
    service.setResume({ ...numbered, itemId: '4' });
    expect(service.getResumeList('a').map((point) => point.itemId)).toEqual(['1', '2', '4']);
  });

  test('the history adds up, and keeps the newest 60 of a kind', () => {
    service.recordWatchHistory(watched);
    // The empty name does not erase "Film" and 0.2 does not lower the progress of 0.5, while the
    // plays add up to 2 and the later time wins.
    service.recordWatchHistory({ ...watched, name: '', progress: 0.2, watchedAt: 2 });
    expect(service.getWatchHistory('a', 'movies')).toEqual([{ ...watched, plays: 2, watchedAt: 2 }]);
    service.recordWatchHistory({ ...watched, kind: 'series' });
    // Items 2 to 61 are watched at 12 to 71, which with item "1" at 2 makes 61 films. Item "1" is
    // the oldest and goes; the series entry has a limit of its own, so it stays although it is
    // older still.
    for (let i = 2; i <= 61; i++)
      service.recordWatchHistory({ ...watched, itemId: `${i}`, watchedAt: i + 10 });
    const history = service.getWatchHistory('a', 'movies');
    expect(history).toHaveLength(60);
    expect([history[0]!.itemId, history.at(-1)!.itemId]).toEqual(['61', '2']);
    expect(service.getWatchHistory('a', 'series')).toHaveLength(1);
  });

  test('the watchlist toggles, and keeps the newest 200 of a kind', () => {
    expect([service.toggleWatchlist(wanted), service.toggleWatchlist(wanted)]).toEqual([true, false]);
    // The two toggles before left the list empty, so 201 entries meet the limit of 200 and "1",
    // the oldest, is dropped.
    for (let i = 1; i <= 201; i++) service.toggleWatchlist({ ...wanted, itemId: `${i}`, addedAt: i });
    expect(service.getWatchlist('a', 'vod')).toHaveLength(200);
    expect(service.isWatchlisted('a', 'vod', '1')).toBe(false);
    // Sorts behind all 200 that are held, yet a title that was just added must not fall to the
    // limit itself.
    service.toggleWatchlist({ ...wanted, itemId: 'with a clock that is behind', addedAt: -1 });
    expect(service.getWatchlist('a', 'vod').at(-1)?.itemId).toBe('with a clock that is behind');
    service.clearWatchlist('a');
    expect(service.getWatchlist('a', 'vod')).toEqual([]);
  });

  test('catch-up progress shows as long as the archive, and a clock that ran ahead costs none', () => {
    const soon = programme.progEnd + 8 * DAY;
    // The second argument is the length of the archive in days. With 0 the entry no longer shows 8
    // days after the programme's end; with 10 it does.
    service.setCatchupProgress(programme, 0);
    expect(service.getAllCatchupProgress(soon)).toEqual([]);
    service.setCatchupProgress(programme, 10);
    expect(service.getCatchupProgress('c', programme.progStart, soon)).toEqual(programme);
    // Exactly 10 days after the end the entry is hidden, but reading with this late clock deletes
    // nothing: the next line finds it again with the earlier one.
    expect(service.getCatchupProgressList('c', soon + 2 * DAY)).toEqual([]);
    expect(service.getCatchupProgressList('c', soon)).toHaveLength(1);
    // A position of 10 s is too short to keep and takes the earlier entry away with it. A
    // completed programme is kept even at position 0.
    service.setCatchupProgress({ ...programme, position: 10 }, 10);
    expect(service.getAllCatchupProgress(soon)).toEqual([]);
    service.setCatchupProgress({ ...programme, position: 0, completed: true }, 10);
    expect(service.getCatchupProgressList('c', soon)).toHaveLength(1);
  });

  test("a channel's own entry hides the one under its older key", () => {
    const now = programme.progEnd;
    service.setCatchupProgress({ ...programme, channelKey: 'old' }, 7);
    // The last argument is the older key, asked when the new one has no entry for this start.
    expect(service.getCatchupProgress('new', programme.progStart, now, 'old')?.position).toBe(60);
    service.setCatchupProgress({ ...programme, channelKey: 'new', position: 90 }, 7);
    // Both keys hold the same programme now. The list shows it once, with 90 from the new key and
    // not 60 from the old.
    expect(service.getCatchupProgressList('new', now, 'old').map((entry) => entry.position)).toEqual([90]);
  });

  test('when a guide is shifted, watched programmes move along', () => {
    const now = programme.progEnd;
    service.setCatchupProgress(programme, 7);
    // No offset before and 60 minutes now make a shift of one hour. The entry names no guide yet,
    // so the map from channel to guide supplies it, and the moved entry carries it from then on.
    service.migrateCatchupEpgOffsets({}, { guide: 60 }, new Map([['c', 'guide']]));
    expect(service.getCatchupProgress('c', programme.progStart + HOUR, now)).toEqual({
      ...programme,
      progStart: programme.progStart + HOUR,
      progEnd: programme.progEnd + HOUR,
      epgSourceUrl: 'guide',
    });
    // The entry was moved, not copied: none is left at the old start.
    expect(service.getAllCatchupProgress(now)).toHaveLength(1);
  });

  test('the 30 channels watched last, each once', () => {
    // These are 31 channels, so "0" is dropped. Touching "5" again moves it to the front without a
    // second entry, which leaves "1" as the last.
    for (let i = 0; i <= 30; i++) service.touchRecentlyWatchedLive(`${i}`, i);
    service.touchRecentlyWatchedLive('5', 100);
    const recent = service.getRecentlyWatchedLive();
    expect(recent).toHaveLength(30);
    expect([recent[0]!.channelKey, recent[1]!.channelKey, recent.at(-1)!.channelKey]).toEqual([
      '5',
      '30',
      '1',
    ]);

    service.setResume(film);
    service.toggleWatchlist(wanted);
    service.recordWatchHistory(watched);
    // Clears the live list and the history; resume points and the watchlist are the viewer's own
    // and have to stay.
    service.clearRecentlyWatched();
    expect([service.getRecentlyWatchedLive(), service.getWatchHistory('a', 'movies')]).toEqual([[], []]);
    expect([service.getResumeList('a'), service.getWatchlist('a', 'vod')].map((list) => list.length)).toEqual(
      [1, 1],
    );
  });

  test('older favourites find their channels, also those that are missing this time', () => {
    const one = { ...newChannel('News', 'http://tv/1?q=1'), id: 'news' };
    const copy = { ...newChannel('News HD', 'http://tv/2'), id: 'news' };
    const sport = newChannel('Sport', 'http://tv/3?q=3');
    // Two channels have the id "news", so this favourite becomes two keys. "Sport" is not in the
    // first playlist and waits unchanged until the second one brings it; the key of the absent
    // copy survives that run.
    service.setFavorites(['news', 'Sport']);
    service.migrateFavoriteKeys([one, copy]);
    expect(service.getFavorites()).toEqual([streamKey(one), streamKey(copy), 'Sport']);
    service.migrateFavoriteKeys([one, sport]);
    expect(service.getFavorites()).toEqual([one, copy, sport].map(streamKey));
  });

  test('favourites under the address without its query find theirs', () => {
    const channel = newChannel('News', 'http://tv/1?q=1');
    service.set('fav_url_keyed', true);
    service.setFavorites([urlKey(channel)]);
    service.migrateFavoriteKeys([channel]);
    expect(service.getFavorites()).toEqual([streamKey(channel)]);
    // "News" would match the channel's name, but the run before left no favourite open and so
    // ended the migration.
    service.setFavorites(['News']);
    service.migrateFavoriteKeys([channel]); // done once and for all
    expect(service.getFavorites()).toEqual(['News']);
  });

  test('a picture size is remembered from when it was first measured', () => {
    service.setStreamResolution('live:c', { width: 1920, height: 1080, measuredAt: 1 });
    // The same size again keeps the first time, and a size of 0 by 0 is ignored.
    service.setStreamResolution('live:c', { width: 1920, height: 1080, measuredAt: 2 });
    service.setStreamResolution('live:c', { width: 0, height: 0, measuredAt: 2 });
    expect(service.getStreamResolution('live:c')?.measuredAt).toBe(1);
  });
});

test('of catch-up progress only the newest 500 are kept', () => {
  const entries = Array.from({ length: 500 }, (_, i) => ({
    ...programme,
    progStart: i,
    updatedAt: i,
    expiresAt: programme.progEnd,
  }));
  // Spreading the array gives an object with the keys "0" to "499". The new entry is number 501,
  // so the one updated at 0 has to go.
  localStorage.setItem('iptv_catchup_progress', JSON.stringify({ ...entries }));
  const service = createStorageService(async () => null);
  service.setCatchupProgress({ ...programme, updatedAt: 500 }, 7);
  // With a "now" of 0 no entry has expired, so the limit alone decides what is left.
  const kept = service.getAllCatchupProgress(0);
  expect([kept.length, kept[0]!.updatedAt, kept.at(-1)!.updatedAt]).toEqual([500, 500, 1]);
});

test('what every start reads stays small: the facts of 1000 films, and 20 episodes to come', () => {
  const facts = { width: 1920, height: 1080 } as VersionFactsRecord;
  const stored = Array.from({ length: 1000 }, (_, i) => ({ ...facts, probedAt: i }));
  localStorage.setItem('iptv_version_facts', JSON.stringify({ ...stored }));
  const service = createStorageService(async () => null);
  // This is number 1001, and the facts with the oldest probedAt, those of "0", make room for it.
  service.setVersionFacts('new', { ...facts, probedAt: 1000 });
  expect(['0', '1', 'new'].map((key) => service.getVersionFacts(key)?.probedAt)).toEqual([
    undefined,
    1,
    1000,
  ]);

  // Takes only the length from the stored facts: 1000 episodes, of which the first 20 are kept
  // with the resume point.
  const episodeQueue = stored.map((_, i) => ({ itemId: `${i}` }) as VodPlayback);
  service.setResume({ ...film, kind: 'episode', episodeQueue });
  expect(service.getResume('a', 'episode', '1')?.episodeQueue).toEqual(episodeQueue.slice(0, 20));
});
