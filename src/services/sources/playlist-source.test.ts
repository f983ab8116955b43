/*
 * Checks the pure helpers that name a source, complete a typed address and make ids.
 */
import { expect, test } from 'vitest';
import { fullAddress, hostLabel, newPlaylistId, sourceDisplayName } from './playlist-source';

// For "a.b.provider.co.uk" the choice starts at "co"; before a two-letter ending so short a label
// counts as part of the domain, so it moves on to "provider".
test.each([
  ['http://tv.provider.com:8080/get.php', 'Provider'],
  ['http://a.b.provider.co.uk/', 'Provider'],
  ['provider.com', 'Provider'],
  ['https://my.tv.de', 'My'],
  ['http://10.0.0.7:8000/x', '10.0.0.7'],
  ['http://alice:pw@tv.example.com/list.m3u', 'Example'], // never the account
  ['http://alice:p@ss@tv.example.com', 'Example'],
  ['http://[2001:db8::1]:8080/list.m3u', '[2001:db8::1]'],
  ['', ''],
])('the host of %s is called %s', (url, label) => {
  expect(hostLabel(url)).toBe(label);
});

test.each([
  [{ name: ' Living room ', url: 'http://tv.example.com/a' }, 'Living room'],
  [{ name: 'tv.example.com/a', url: 'http://tv.example.com/a/' }, 'Example'],
  [{ name: 'http://tv.example.com/a', url: 'http://tv.example.com/a' }, 'Example'],
  [{ url: 'Playlist' }, 'Playlist'],
])('%o is shown as %s', (source, name) => {
  expect(sourceDisplayName(source)).toBe(name);
});

test.each([
  [' tv.example.com/list.m3u ', 'http://tv.example.com/list.m3u'],
  ['HTTPS://tv.example.com', 'HTTPS://tv.example.com'],
  [' ', ''],
])('%s typed as an address is %s', (typed, address) => {
  expect(fullAddress(typed)).toBe(address);
});

// Ids made in the same millisecond differ only in their six random digits. With the eight base-36
// digits of the present time these make the 14 after "pl".
test('ids differ', () => {
  const ids = Array.from({ length: 100 }, newPlaylistId);
  expect(new Set(ids).size).toBe(100);
  expect(ids[0]).toMatch(/^pl[0-9a-z]{14}$/);
});
