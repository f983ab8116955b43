/*
 * Checks which stream id the matcher gives for an address, and that on-demand, ambiguous and
 * unknown addresses give the empty string.
 */
import { expect, test } from 'vitest';
import { createLiveCatalogMatcher } from './live-catalog-matcher';

/**
 * Streams 3 and 4 share an address, so it must name neither, although its path ends in 1, an id
 * the catalogue has.
 */
const CATALOG = [
  { streamId: '1', directSource: '' },
  { streamId: '2', directSource: 'http://cdn/two?b=1&a=2' },
  { streamId: '3', directSource: 'http://cdn/live/u/p/1.ts' },
  { streamId: '4', directSource: 'http://cdn/live/u/p/1.ts' },
  { streamId: '5', directSource: 'rtmp://cdn/five' },
];

test.each([
  ['http://tv/live/u/p/1.ts', '1'],
  ['http://tv/u/p/1', '1'],
  ['http://tv/xc/live/u/p/1.m3u8', '1'], // under the account's own path
  ['http://tv/live/u/p/9.ts', ''],
  ['http://tv/movie/u/p/1.mp4', ''],
  ['http://tv/series/u/p/1', ''],
  ['http://cdn/two?a=2&b=1&token=x', '2'],
  ['http://cdn/live/u/p/1.ts', ''], // two streams behind one address
  ['http://tv/play?stream=5', '5'],
  ['http://tv/play?stream_id=9&stream=5', ''],
  ['nonsense', ''],
])('%s is stream "%s"', (url, streamId) => {
  expect(createLiveCatalogMatcher(CATALOG, 'tv/xc')(url)).toBe(streamId);
});
