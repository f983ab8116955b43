/*
 * Holds the estimated byte count against the length of the text JSON.stringify really writes,
 * encoded as UTF-8, so that being one byte off fails.
 */
import { expect, test } from 'vitest';
import { estimateJsonBytes } from './cache-record';

test.each([
  ['plain text', 'News at 10 [HD]'],
  ['escapes', 'a"b\\c\n\t\b\f\r\u0001/'],
  ['other scripts', 'Новини 新闻 é 👋 \u007f'],
  ['numbers', [0, -1.5, 1e21, 1 / 3, Number.NaN, Number.POSITIVE_INFINITY]],
  ['what JSON leaves out', { a: undefined, b: () => {}, c: null, d: [undefined], e: {} }],
  ['dates', { at: new Date(0) }],
  ['nested', { list: [{ a: 1, b: [true, false] }, []], 'key "x"': '' }],
])('%s: as long as the text itself', (_what, value) => {
  expect(estimateJsonBytes(value)).toBe(new TextEncoder().encode(JSON.stringify(value)).length);
});

test('a map counts what it holds', () => {
  // JSON.stringify would write the map as {}, so the expected text is spelled out by hand.
  expect(estimateJsonBytes({ seasons: new Map([[1, ['Pilot']]]) })).toBe(
    '{"seasons":[[1,["Pilot"]]]}'.length,
  );
});

test('a value that contains itself is refused, one that appears twice is counted twice', () => {
  const shared = { a: 1 };
  // Only ancestors count as a circle; an object is forgotten once measured.
  expect(estimateJsonBytes([shared, shared])).toBe('[{"a":1},{"a":1}]'.length);
  const circular: unknown[] = [];
  circular.push(circular);
  expect(() => estimateJsonBytes(circular)).toThrow('Circular cache value');
});
