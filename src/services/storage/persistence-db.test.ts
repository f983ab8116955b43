/*
 * Checks how the shared database connection is opened, upgraded, lost and reopened, and that a
 * failed transaction rolls back. The tests work on one real database under a name of their own,
 * which is deleted after each test, so none sees another's records. Connections made by
 * PersistenceDb close themselves when a deletion or upgrade asks for it; those from openVersion
 * don't, so a test has to close them itself.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { awaitRequest, CACHE_STORES, PersistenceDb, runTransaction, USER_STORES } from './persistence-db';

const NAME = 'persistence-db-test';

afterEach(async () => {
  vi.restoreAllMocks();
  await deleteDatabase();
});

/** Fails when something still holds the database. */
function deleteDatabase(): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(NAME);
    request.onsuccess = () => resolve();
    request.onblocked = () => reject(new Error('A connection was left open'));
  });
}

/** A database as an earlier version left it. */
function openVersion(version: number, upgrade: (db: IDBDatabase) => void = () => {}): Promise<IDBDatabase> {
  const request = indexedDB.open(NAME, version);
  request.onupgradeneeded = () => upgrade(request.result);
  return awaitRequest(request);
}

test('a first start creates all stores, and callers share one connection', async () => {
  const database = new PersistenceDb({ name: NAME });
  // The second call comes before the first has finished, so it must get the remembered promise
  // rather than start another request.
  const [db, same] = await Promise.all([database.open(), database.open()]);
  expect(same).toBe(db);
  expect([...db!.objectStoreNames].sort()).toEqual(
    [...CACHE_STORES, ...USER_STORES, 'cache-meta', 'user-meta'].sort(),
  );
  const progress = db!.transaction('playback-progress').objectStore('playback-progress');
  expect([...progress.indexNames]).toEqual(['expiresAt', 'updatedAt']);
});

test('an upgrade adds what is missing and keeps every record', async () => {
  const old = await openVersion(4, (db) => {
    db.createObjectStore('epg-cache', { keyPath: 'url' }).createIndex('expiresAt', 'expiresAt');
    db.createObjectStore('watchlist', { keyPath: 'key' }).put({
      key: 'watch:a|vod|1',
      value: { name: 'Film' },
    });
  });
  // This connection has no versionchange handler; left open, it would block the upgrade and the
  // next open would give null.
  old.close();

  const db = await new PersistenceDb({ name: NAME }).open();
  const transaction = db!.transaction(['epg-cache', 'watchlist']);
  expect([...transaction.objectStore('epg-cache').indexNames]).toEqual(['expiresAt', 'lastAccessedAt']);
  expect(await awaitRequest(transaction.objectStore('watchlist').getAll())).toHaveLength(1);
});

test('a blocked open gives up, tries again at the next call and holds nothing back', async () => {
  const old = await openVersion(4);
  const database = new PersistenceDb({ name: NAME });
  // The old connection ignores the request to close, so the blocked event resolves this call with
  // null and forgets the attempt.
  expect(await database.open()).toBeNull();
  old.close(); // the blocked request now succeeds, with nobody waiting for it
  expect(await database.open()).not.toBeNull();
});

test('after another version asked for the database, the next call opens it anew', async () => {
  const database = new PersistenceDb({ name: NAME });
  const first = await database.open();
  await deleteDatabase(); // asks every connection to close
  const second = await database.open();
  expect(second).not.toBe(first);
  // Six caches, seven user stores and two meta stores: the deleted database was built again in
  // full.
  expect(second!.objectStoreNames).toHaveLength(15);
});

test('a browser without a database is asked once, a forbidden one each time', async () => {
  const none = vi.fn(() => undefined);
  const withoutDatabase = new PersistenceDb({ facility: none });
  // A missing facility resolves to null without resetting the connection, so the second call gets
  // the same remembered promise.
  expect([await withoutDatabase.open(), await withoutDatabase.open()]).toEqual([null, null]);
  expect(none).toHaveBeenCalledOnce();

  // Only the first call throws; the second reaches the real database, which shows that the failed
  // attempt was forgotten.
  const open = vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new DOMException('Forbidden', 'SecurityError');
  });
  const forbidden = new PersistenceDb({ name: NAME });
  expect(await forbidden.open()).toBeNull();
  expect(await forbidden.open()).not.toBeNull();
  expect(open).toHaveBeenCalledTimes(2);
});

test('a transaction whose work fails leaves everything as it was', async () => {
  const db = (await new PersistenceDb({ name: NAME }).open())!;
  await runTransaction(db, 'favorites', 'readwrite', (transaction) => {
    transaction.objectStore('favorites').put({ key: 'favorite:a', value: 'a' });
  });
  const failing = runTransaction(db, 'favorites', 'readwrite', (transaction) => {
    transaction.objectStore('favorites').clear();
    // The put throws at once because a function can't be cloned; runTransaction then aborts, which
    // also undoes the clear before it.
    transaction.objectStore('favorites').put({ key: 'favorite:b', value: () => {} }); // can't be stored
  });
  await expect(failing).rejects.toThrow();
  expect(await awaitRequest(db.transaction('favorites').objectStore('favorites').count())).toBe(1);
});
