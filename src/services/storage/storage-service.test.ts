/*
 * Runs the storage service against localStorage and an IndexedDB database of its own, and checks
 * what survives restarts, lost databases, full disks and damaged values. A test plays one or more
 * runs of the application: `start` builds a fresh service over the same two stores, so a later run
 * knows only what an earlier one wrote. Writes to the database finish later than the calls that
 * cause them, which is why most runs end with `flush` before the next one starts. Trouble comes
 * from an opener that answers null, from a `put` that throws, or from changing localStorage behind
 * the service's back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cacheGet, cachePut, clearAllCaches } from '../cache/cache-storage';
import { newCustomizationRecord } from '../channels/customization-record';
import type { PlaylistSource } from '../sources/playlist-source';
import { awaitRequest, PersistenceDb } from './persistence-db';
import { createStorageService, type StorageService } from './storage-service';
import type { ResumePoint } from './user-data-records';

const NAME = 'storage-service-test';
type OpenDb = () => Promise<IDBDatabase | null>;

beforeEach(async () => {
  localStorage.clear();
  // Deleting waits until open connections have closed, so services left over from the previous
  // test must let go of the database before this completes.
  await deleteDatabase();
});
afterEach(() => {
  vi.restoreAllMocks();
});

function deleteDatabase(): Promise<unknown> {
  return awaitRequest(indexedDB.deleteDatabase(NAME));
}

/** A new start of the application, with what the earlier ones stored. */
async function start(openDb: OpenDb = openTestDb()): Promise<StorageService> {
  // Only the opener is passed in. The string store is the shared default, so services that run
  // side by side in one test see the same settings.
  const service = createStorageService(openDb);
  await service.init();
  return service;
}

/**
 * Each call makes a separate `PersistenceDb`, so two services started without an argument stand
 * for two windows on the same data.
 */
function openTestDb(): OpenDb {
  const database = new PersistenceDb({ name: NAME });
  return () => database.open();
}

const withoutDb: OpenDb = async () => null;

/** Lets the database refuse writes, as a full or broken disk does. */
function breakWrites() {
  // The spy sits on the prototype and so hits every object store of every connection, the caches'
  // included. Reads and deletes still work. It lasts until the returned spy or
  // `vi.restoreAllMocks` undoes it.
  return vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('Disk full', 'QuotaExceededError');
  });
}

const film: ResumePoint = {
  accountId: 'pl1',
  kind: 'vod',
  itemId: '7',
  name: 'Film',
  poster: '',
  ext: 'mkv',
  position: 600,
  duration: 6000,
  updatedAt: 5,
};

test('what an earlier version kept in the string store moves into the database and stays', async () => {
  const customization = { ...newCustomizationRecord(), order: ['a'], overrides: { a: { name: 'News' } } };
  // The null in `watch_history` is stored as the text "null": the key is present though it holds
  // no records, and the migration must remove it all the same.
  const legacy = {
    favorites: ['b', 'a'],
    reminders: [{ channelKey: 'a', startMs: 10, stopMs: 20, title: 'Film', channelName: 'One' }],
    channel_custom: customization,
    audio_prefs: { a: { name: 'German', lang: 'de' } },
    subtitle_offsets: { a: 1.5 },
    resume: { 'pl1|vod|7': film },
    watch_history: null,
  };
  for (const [key, value] of Object.entries(legacy))
    localStorage.setItem(`iptv_${key}`, JSON.stringify(value));

  await start();
  // Filtering instead of counting makes a failure name the keys that were left behind.
  expect(Object.keys(legacy).filter((key) => localStorage.getItem(`iptv_${key}`) !== null)).toEqual([]);

  // The string store no longer has these keys, so everything this second run returns must come
  // from the database.
  const next = await start();
  expect(next.getFavorites().sort()).toEqual(['a', 'b']);
  expect(next.getReminders()).toEqual(legacy.reminders);
  expect(next.getChannelCustomization()).toMatchObject({ order: ['a'], overrides: { a: { name: 'News' } } });
  expect(next.getAudioPref('a')).toEqual({ name: 'German', lang: 'de' });
  expect(next.getSubtitleOffset('a')).toBe(1.5);
  expect(next.getResume('pl1', 'vod', '7')).toEqual(film);
});

test('a run without a database serves from the string store, and the next one keeps both', async () => {
  const before = await start();
  before.setFavorites(['a', 'b']);
  before.setChannelCustomization({ ...newCustomizationRecord(), order: ['b', 'a'], customGroups: ['Mine'] });
  await before.flush();

  const notice = vi.fn();
  const emergency = await start(withoutDb);
  emergency.setWriteFailureHandler(notice);
  expect(emergency.toggleFavorite('c')).toBe(true);
  // The run without a database can't see 'a' and 'b', because the migration of the first run left
  // no favorites in the string store.
  expect(emergency.getFavorites()).toEqual(['c']);
  const edits = newCustomizationRecord();
  edits.overrides.c = { hidden: true };
  emergency.setChannelCustomization(edits);
  await emergency.flush();
  // Falling back to the string store does not count as a failed write.
  expect(notice).not.toHaveBeenCalled();

  const after = await start();
  // The key is now both marked as migrated and present again, so its records are added to the
  // stored ones: 'a' and 'b' from the database, 'c' from the string store.
  expect(after.getFavorites()).toEqual(['a', 'b', 'c']);
  expect(after.getChannelCustomization()).toMatchObject({
    order: ['b', 'a'],
    customGroups: ['Mine'],
    overrides: { c: { hidden: true } },
  });
});

test('a database that is lost at any point of the start costs nothing', async () => {
  const before = await start();
  before.setFavorites(['a', 'b']);
  await before.flush();

  // The connection answers so many times, then no more.
  for (let answers = 0; answers < 4; answers++) {
    // Put back in each round, since a migration that succeeds removes the key.
    localStorage.setItem('iptv_favorites', '["c"]');
    const open = openTestDb();
    let left = answers;
    // With `answers` at 2, the first two requests get a connection and the third gets null. The
    // rounds from 0 to 3 thus move the loss through the steps of the start.
    const unlucky = await start(async () => (left-- > 0 ? open() : null));
    unlucky.toggleFavorite(`late${answers}`);
    await unlucky.flush().catch(() => {});
  }
  // The `late` favorites are left unchecked; only what was stored before the loss is promised.
  expect((await start()).getFavorites()).toEqual(expect.arrayContaining(['a', 'b', 'c']));
});

test('a migration that fails halfway leaves the string store as the whole truth', async () => {
  localStorage.setItem('iptv_favorites', '["a"]');
  const put = breakWrites();
  // The start itself must not fail here. The migration's `put` throws before any legacy key is
  // removed, so 'a' can still be served from the string store.
  const service = await start();
  put.mockRestore();
  expect(service.getFavorites()).toEqual(['a']);
  await service.flush(); // nothing is at risk, so the viewer may leave
  expect((await start()).getFavorites()).toEqual(['a']);
});

test('failing writes are told once, kept in memory, and written by the flush', async () => {
  const service = await start();
  const notice = vi.fn();
  service.setWriteFailureHandler(notice);
  const put = breakWrites();
  service.toggleFavorite('a');
  service.setResume(film);
  await expect(service.flush()).rejects.toThrow('Disk full');
  // Two changes were refused, but they belong to one run of failures and give one notice.
  expect(notice).toHaveBeenCalledOnce();
  expect(service.getFavorites()).toEqual(['a']);

  put.mockRestore();
  service.toggleFavorite('b'); // arms the notice again
  await service.flush().catch(() => {});
  breakWrites();
  service.toggleFavorite('c');
  await service.flush().catch(() => {});
  expect(notice).toHaveBeenCalledTimes(2);

  vi.restoreAllMocks();
  // This flush must also bring out 'c', which was refused earlier and has been kept in memory
  // since.
  service.toggleFavorite('d');
  await service.flush();
  const next = await start();
  expect(next.getFavorites()).toEqual(['a', 'b', 'c', 'd']);
  expect(next.getResume('pl1', 'vod', '7')).toEqual(film);
});

test.each(['the next change', 'leaving'])(
  'what a full disk refused is stored with %s, and takes nothing from another window',
  async (occasion) => {
    const before = await start();
    before.setFavorites(['a', 'b']);
    await before.flush();
    // Both start from 'a' and 'b', and neither hears of the other's later changes.
    const [service, other] = [await start(), await start()];
    breakWrites();
    // Relative to what is stored, this removes 'a' and adds 'c'.
    service.setFavorites(['b', 'c']);
    service.setResume(film);
    await expect(service.flush()).rejects.toThrow('Disk full');
    vi.restoreAllMocks();
    other.toggleFavorite('d');
    other.setSubtitleOffset('a', 2);
    await other.flush();
    // Either occasion has to trigger the retry: a flush, or an unrelated change that is not waited
    // for.
    if (occasion === 'leaving') await service.flush();
    else service.setSubtitleOffset('b', 1);

    // Polls because the second case awaits nothing. The result shows that differences are written,
    // not whole lists: 'a' is gone and 'c' added by one window, while 'd' from the other stays.
    await expect.poll(async () => (await start()).getFavorites()).toEqual(['b', 'c', 'd']);
    const next = await start();
    expect(next.getResume('pl1', 'vod', '7')).toEqual(film);
    expect(next.getSubtitleOffset('a')).toBe(2);
  },
);

test("two windows keep each other's edits", async () => {
  const edits = newCustomizationRecord();
  edits.overrides.a = { name: 'Old' };
  const [before, first] = [await start(), await start()];
  before.setChannelCustomization(edits);
  await before.flush();
  // Started after the flush, so this window has loaded the name 'Old' and will keep it in memory.
  const second = await start();
  first.setChannelCustomization({ ...edits, order: ['b', 'a'], overrides: { a: { name: 'News' } } });
  await first.flush();
  // Still carries 'Old' for 'a'. Since that is no change of this window, it must not overwrite the
  // 'News' stored meanwhile.
  second.setChannelCustomization({ ...edits, overrides: { ...edits.overrides, b: { hidden: true } } });
  await second.flush();
  expect((await start()).getChannelCustomization()).toMatchObject({
    order: ['b', 'a'],
    overrides: { a: { name: 'News' }, b: { hidden: true } },
  });
});

test('on a full disk, cached data makes room for the viewer', async () => {
  const service = await start();
  // The caches are not part of the database that is deleted before each test, so they are emptied
  // here.
  await clearAllCaches();
  await cachePut('subtitle-cache', { key: 's', text: 'Hello' });
  const notice = vi.fn();
  service.setWriteFailureHandler(notice);
  // Only the first `put` fails. The retry, after cached data has been freed, reaches the real
  // method.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementationOnce(() => {
    throw new DOMException('Disk full', 'QuotaExceededError');
  });
  service.toggleFavorite('a');
  await service.flush();
  expect(notice).not.toHaveBeenCalled();
  expect(await cacheGet('subtitle-cache', 's')).toBeNull();
  expect((await start()).getFavorites()).toEqual(['a']);
});

test('a database that is replaced by an empty one in mid-run gets everything back', async () => {
  const service = await start();
  service.toggleFavorite('a');
  service.setResume(film);
  await service.flush();
  await deleteDatabase(); // closes the connection; the browser does this to a damaged database
  // This write meets an empty database, so storing 'b' alone would lose 'a' and the film. Both
  // have to be written again from memory.
  service.toggleFavorite('b');
  await service.flush();

  const next = await start();
  expect(next.getFavorites()).toEqual(['a', 'b']);
  expect(next.getResume('pl1', 'vod', '7')).toEqual(film);
});

test('a full string store makes room from derived data, and says so when that is not enough', async () => {
  const service = await start(withoutDb);
  const notice = vi.fn();
  service.setWriteFailureHandler(notice);
  const capacity = 5 * 1024 * 1024;
  localStorage.setItem('iptv_cached_playlist', 'x'.repeat(1000));
  // Counted in characters, at most 1500 - 1000 - 25 for the two key names = 475 are left, too few
  // for the 800 of the pin. Dropping the cached playlist makes it fit, but then leaves fewer than
  // the 2000 that the next writes need.
  localStorage.setItem('other', 'x'.repeat(capacity - 1500));
  expect(service.set('parental_lock', { pin: 'x'.repeat(800) })).toBe(true);
  expect(localStorage.getItem('iptv_cached_playlist')).toBeNull();

  expect(service.setFavorites(['a'.repeat(2000)])).toBe(false);
  service.setTheme('b'.repeat(2000));
  service.setTheme('c'.repeat(2000));
  expect(notice).toHaveBeenCalledTimes(2); // once for each of the two
  expect(service.getTheme()).toBe('amethyst-oled');
});

test('clearing the records forgets them in the database too', async () => {
  const service = await start();
  service.toggleFavorite('a');
  await service.clearUserData();
  expect(service.getFavorites()).toEqual([]);
  expect((await start()).getFavorites()).toEqual([]);
});

test('damaged values are repaired or left out, wherever they are stored', async () => {
  const good = { id: 'a', name: 'TV', url: 'http://tv.example/list.m3u', source: 'url' };
  const account = { id: 'b', url: 'http://tv.example', source: 'xtream' };
  // Of these six only `good` can be loaded: two are no objects, one has no address, one account
  // has no login and the other no password.
  const stored = [null, 5, { id: 'x' }, account, { ...account, xtream: { username: 'u' } }, good];
  // Has an address, so it is kept: it gets a new id, and the numeric name and the `enabled` that
  // is not false are dropped.
  const repairable = { url: 'http://tv.example/2', name: 7, enabled: 'yes' };
  localStorage.setItem('iptv_playlists', JSON.stringify([...stored, repairable]));
  const edits = {
    version: 1,
    order: null,
    groupOrder: null,
    customGroups: ['Mine', null],
    overrides: { a: { name: null, hidden: true }, b: null },
    groupOverrides: null,
  };
  localStorage.setItem('iptv_channel_custom', JSON.stringify(edits));
  localStorage.setItem('iptv_favorites', '["a",null,{}]');
  localStorage.setItem('iptv_recently_watched_live', '[{"channelKey":"a"},{"channelKey":"b","updatedAt":1}]');
  const nameless = { ...film, itemId: 'nameless', name: null };
  localStorage.setItem('iptv_resume', JSON.stringify({ x: { name: 'Film' }, y: null, z: film, nameless }));

  // The first round reads the string store, the second migrates it into the database, and the
  // third reads what the second stored.
  for (const openDb of [withoutDb, openTestDb(), openTestDb()]) {
    const service = await start(openDb);
    expect(service.getPlaylists()).toEqual([good, { id: expect.any(String), url: repairable.url }]);
    expect(service.getChannelCustomization()).toEqual({
      version: 1,
      order: [],
      groupOrder: [],
      customGroups: ['Mine'],
      overrides: { a: { hidden: true } },
      groupOverrides: {},
    });
    expect(service.getFavorites()).toEqual(['a']);
    expect(service.getRecentlyWatchedLive()).toEqual([{ channelKey: 'b', updatedAt: 1 }]);
    expect(service.getResumeList('pl1')).toEqual([film]);
  }
});

test('an account that is added again gets its id back, which no playlist of its server has taken meanwhile', async () => {
  const service = await start();
  const url = 'http://tv.example';
  const account = (id: string): PlaylistSource => ({
    ...{ id, url, source: 'xtream' },
    xtream: { username: 'ann', password: 'pw' },
  });
  const link = { id: 'link', url: `${url}/list.m3u` };
  // Removing 'a' files it under its server and user. The playlist of the same server may not take
  // that id, because the filed account has a username; the account added as 'new' matches both and
  // becomes 'a'.
  for (const sources of [[account('a')], [], [link], [link, account('new')]]) service.setPlaylists(sources);
  expect(service.getPlaylists().map(({ id }) => id)).toEqual(['link', 'a']);

  // The port is no number, so the address can't be parsed. The removed playlist is then filed with
  // an empty host instead of its text, which holds a password.
  service.setPlaylists([{ id: 'mistyped', url: `${url}:port/list?password=secret` }]);
  service.setPlaylists([]);
  expect(JSON.stringify(service.getFormerAccounts())).not.toContain('secret');
});

/** What the string store's file holds, as a browser that is killed leaves it. */
function onDisk(): () => void {
  const saved = Object.entries(localStorage);
  return () => {
    // Clearing first also drops keys that were added after the snapshot.
    localStorage.clear();
    for (const [key, text] of saved) localStorage.setItem(key, text);
  };
}

test('settings that the browser had not brought to the disk come back from their copy', async () => {
  const first = await start();
  first.setTheme('emerald');
  first.set('vod_category_prefs', { a: 1 });
  await first.flush();
  const killed = onDisk();
  first.setPlaylists([{ id: 'a', url: 'http://tv.example/list.m3u' }]);
  first.setTheme('sapphire');
  first.remove('vod_category_prefs');
  await first.flush();
  // The string store is back at 'emerald', without playlists and with the category preferences.
  // Only the copy in the database knows the later state.
  killed();

  const second = await start();
  expect(second.getPlaylists()).toEqual([{ id: 'a', url: 'http://tv.example/list.m3u' }]);
  expect(second.getTheme()).toBe('sapphire');
  // A removal has to be part of the copy too, or the old value would return.
  expect(second.get('vod_category_prefs', null)).toBeNull();

  // Without a database the string store goes on alone, and is newer then.
  const alone = await start(withoutDb);
  alone.setTheme('rose');
  alone.setTextSize('120');
  const third = await start();
  // Here the string store is the newer side, so the copy's 'sapphire' must not win.
  expect(third.getTheme()).toBe('rose');
  await third.flush();
  // With the string store empty, the text size can only come from the copy that the third run
  // refreshed.
  localStorage.clear();
  expect((await start()).getTextSize()).toBe('120');
});

test('a setting that found no room for its copy is copied as soon as the viewer looks away', async () => {
  const service = await start();
  await service.flush();
  breakWrites();
  service.setTheme('emerald');
  // Completes although the copy was refused, since the string store holds the setting.
  await service.flush();
  vi.restoreAllMocks();
  // Nothing has changed since, so the flush itself must remember that a copy is still owed.
  await service.flush();
  localStorage.clear();
  expect((await start()).getTheme()).toBe('emerald');
});

test('a start that finds both stores out of reach costs no setting', async () => {
  const before = await start();
  for (const theme of ['emerald', 'sapphire', 'rose']) before.setTheme(theme);
  await before.flush();
  localStorage.clear(); // as the browser does when it starts on a full disk
  let answers = 0;
  const open = openTestDb();
  // The first two requests get null and later ones a connection, so the database comes back only
  // after the start began without it.
  const unlucky = await start(async () => (answers++ > 1 ? open() : null));
  // A change in a nearly empty string store must not replace the full copy in the database.
  unlucky.setLastChannelKey('a');
  await unlucky.flush().catch(() => {});
  expect((await start()).getTheme()).toBe('rose');
});

test('after a reset no copy and no late string store brings the settings back', async () => {
  const service = await start();
  service.setPlaylists([{ id: 'a', url: 'http://tv.example/list.m3u' }]);
  await service.flush();
  const killed = onDisk();
  service.setTheme('sapphire'); // still on its way
  await service.clearUserData();
  service.clearAll();
  expect((await start()).getPlaylists()).toEqual([]);
  // Brings back a string store from before the reset, playlist included. The next start must
  // recognize it as outdated and not take it up.
  killed();
  expect((await start()).getPlaylists()).toEqual([]);
});
