/*
 * Checks the packed form literally for two records, then sends awkward lists through packing,
 * cloning and unpacking and expects equal records back.
 */
import { expect, test } from 'vitest';
import { isPackedRows, packRows, unpackRows } from './packed-rows';

test('field names, texts and paths are stored once', () => {
  const records = [
    { name: 'One', url: '/media/live/1.ts', n: 5 },
    { name: 'Two', url: '/media/live/2.ts', logo: null },
  ];
  // The path '/media/live/' takes place 1 once and serves both rows. A missing 'n' is a bare null,
  // whereas the stored null of 'logo' is wrapped as [null].
  expect(packRows(records)).toEqual({
    packed: 1,
    keys: ['name', 'url', 'n', 'logo'],
    types: ['s', 's', 'j', 'j'],
    strings: ['One', '/media/live/', 'Two'],
    rows: [
      [0, [1, '1.ts'], [5]],
      [2, [1, '2.ts'], null, [null]],
    ],
  });
});

test.each([
  ['nothing', []],
  ['a record without fields', [{}, { a: 'x' }]],
  ['mixed kinds', [{ a: 'x' }, { a: 1 }, { a: ['x'] }, { a: null }]],
  ['lists of texts', [{ a: [] }, { a: ['http://tv.example/a/1', 'x'] }]],
  ['texts that have no path', [{ a: 'http://h' }, { a: 'http://tv.example/' }, { a: '' }]],
])('%s comes back as it was', (_what, records) => {
  const packed = packRows(records);
  expect(isPackedRows(packed)).toBe(true);
  expect(unpackRows(structuredClone(packed))).toEqual(records);
});
