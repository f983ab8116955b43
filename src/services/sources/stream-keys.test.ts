/*
 * Pins the form of the stored keys with fixed hashes and address pairs, then compares the keys of
 * one channel under two addresses.
 */
import { expect, test } from 'vitest';
import { fnv1aHex, normalizeStreamUrl, streamKey, urlKey } from './stream-keys';

test.each([
  ['', '811c9dc5'],
  ['abc', '1a47e90b'],
  ['é', '6c0b6c44'], // a whole unit, not its UTF-8 bytes
])('fnv1aHex of "%s" is %s', (text, hash) => {
  expect(fnv1aHex(text)).toBe(hash);
});

// Sorting goes by UTF-16 units, so `A=1` comes before `b=2`; an empty parameter between two `&` is
// dropped.
test.each([
  ['/live/1.ts#x', '/live/1.ts'],
  ['/live/1.ts?b=2&A=1#x', '/live/1.ts?A=1&b=2'],
  ['u?&&', 'u'],
  ['u?Token=1&x=2', 'u?x=2'],
  ['u?%6Bey=1', 'u'], // "key"
  ['u?a=%E0', 'u?a=%E0'],
  ['u?%E0=1', 'u?%E0=1'], // a name that can't be decoded
  ['u?a=1?b', 'u?a=1?b'],
])('%s is filed as %s', (url, normalized) => {
  expect(normalizeStreamUrl(url)).toBe(normalized);
});

test('a channel keeps its key when the token, the order and the fragment change', () => {
  const before = { url: 'http://tv.example/s/one.m3u8?b=2&Token=abc&a=1#x' };
  const after = { url: 'http://tv.example/s/one.m3u8?a=1&b=2&token=zzz' };
  expect(streamKey(after)).toBe(streamKey(before));
  expect(streamKey({ url: 'http://tv.example/S/one.m3u8?a=1&b=2' })).not.toBe(streamKey(before));
  // `urlKey` cuts the whole query, so `a=1&b=2` goes as well as the token.
  expect(urlKey(after)).toBe(streamKey({ url: 'http://tv.example/s/one.m3u8' }));
});
