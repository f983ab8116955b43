/*
 * Checks when a pushed source takes the place of a stored one and when it is added at the end.
 * Each case runs against the same three entries, a plain link, an uploaded file and an account,
 * and looks at the list that the merge has changed.
 */
import { expect, test } from 'vitest';
import type { PairingPayload } from '../pairing/pairing-box';
import { mergePushedSource } from './merge-pushed-source';
import type { PlaylistSource } from './playlist-source';

/**
 * Switched off, to show that a replaced entry stays off.
 */
const LINK: PlaylistSource = { id: 'link', name: 'Mine', url: 'http://tv.test/a.m3u', enabled: false };
const FILE: PlaylistSource = { id: 'file', url: 'http://tv.test/b.m3u', source: 'upload', count: 3 };
const ACCOUNT: PlaylistSource = {
  id: 'account',
  name: 'Provider',
  url: 'http://provider.test:8000',
  source: 'xtream',
  xtream: { username: 'ann', password: 'old', liveOutput: 'm3u8' },
};

function merged(payload: PairingPayload): PlaylistSource[] {
  // A new array for each case: the merge changes the list, but swaps entries instead of altering
  // them, so the constants stay as they are.
  const list = [LINK, FILE, ACCOUNT];
  mergePushedSource(list, payload);
  return list;
}

test('an entry of the same link or account is replaced in its place', () => {
  expect(merged({ type: 'playlist', url: LINK.url })[0]).toEqual({ ...LINK, source: 'url' });
  const link = 'http://provider.test:8000/get.php?username=ann&password=new&type=m3u_plus';
  // The link is read as an account. It names no output, so the stored "m3u8" stays and only the
  // password changes.
  const list = merged({ type: 'playlist', url: link });
  expect(list).toHaveLength(3);
  expect(list[2]).toEqual({ ...ACCOUNT, xtream: { ...ACCOUNT.xtream, password: 'new' } });
});

test.each<[string, PairingPayload, Partial<PlaylistSource>]>([
  ['a link like that of a file', { type: 'playlist', url: FILE.url }, { name: 'tv.test', source: 'url' }],
  ['a link with one more slash', { type: 'playlist', url: `${LINK.url}/` }, { source: 'url' }],
  [
    'another login at a known server',
    { type: 'xtream', serverUrl: 'provider.test:8000/', username: 'bob', password: ' p ', name: ' Bob ' },
    { name: 'Bob', xtream: { username: 'bob', password: ' p ', liveOutput: 'ts' } },
  ],
])('%s becomes a new entry', (_, payload, expected) => {
  const list = merged(payload);
  expect(list).toHaveLength(4);
  // A partial comparison, since the new id is random.
  expect(list[3]).toMatchObject(expected);
});
