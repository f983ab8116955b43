/*
 * Feeds typed values for both forms through `enteredSource` and compares the source or the problem
 * that comes out. The table covers accounts, account links and plain links; the last test covers
 * fields left empty.
 */
import { expect, test } from 'vitest';
import { type EnteredValues, type EntryMode, enteredSource } from './entered-source';

const EMPTY: EnteredValues = { url: '', username: '', password: '', playlistUrl: '' };
/**
 * The gap at 2 shows that a new link takes the first free number, not the count plus one.
 */
const STORED = ['Playlist 1', 'Playlist 3'].map((name) => ({ id: name, name, url: 'http://tv.test/1' }));
/**
 * The spaces around the password belong to it and must come through; in a link they stand as
 * `%20`.
 */
const LOGIN = { username: 'ann', password: ' p w ' };

test.each<[string, EntryMode, Partial<EnteredValues>, object]>([
  [
    'a server without a scheme',
    'xtream',
    { url: 'tv.test:8080/', ...LOGIN },
    { name: 'tv.test:8080', url: 'http://tv.test:8080', source: 'xtream', xtream: LOGIN },
  ],
  [
    "an account's link in place of its server",
    'xtream',
    { url: 'tv.test/get.php?username=ann&password=old&output=ts', password: ' p w ' },
    { name: 'tv.test', url: 'http://tv.test', xtream: { ...LOGIN, liveOutput: 'ts' } },
  ],
  [
    'the link of an account',
    'playlist',
    { playlistUrl: 'https://tv.test/c/get.php?username=ann&password=%20p%20w%20&output=m3u8' },
    { name: 'tv.test/c', url: 'https://tv.test/c', xtream: { ...LOGIN, liveOutput: 'm3u8' } },
  ],
  [
    'any other link',
    'playlist',
    { playlistUrl: 'https://tv.test/list.m3u' },
    { name: 'Playlist 2', url: 'https://tv.test/list.m3u', source: 'url' },
  ],
  [
    'a link without a scheme',
    'playlist',
    { playlistUrl: 'tv.test:8080/list.m3u' },
    { url: 'http://tv.test:8080/list.m3u', source: 'url' },
  ],
])('%s', (_, mode, values, source) => {
  // Each row names only the fields it needs, and `toMatchObject` ignores what a row leaves out,
  // such as the new id.
  const entry = enteredSource(mode, { ...EMPTY, ...values }, STORED);
  expect(entry).toMatchObject({ source });
  expect('login' in entry && entry.login !== null).toBe('xtream' in source); // only an account can be checked
});

test('says what is missing', () => {
  // The password and the playlist link are both empty, so each mode has something to complain
  // about.
  const values = { ...EMPTY, url: 'tv.test', username: 'ann' };
  expect(enteredSource('xtream', values, [])).toEqual({ problem: 'settings.enterCredentials' });
  expect(enteredSource('playlist', values, [])).toEqual({ problem: 'welcome.enterLink' });
});
