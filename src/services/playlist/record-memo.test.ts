/*
 * Checks that a memo works on a frozen record, replaces an earlier value, and stays invisible to
 * other memos, to copies of the record and to comparisons.
 */
import { expect, test } from 'vitest';
import { createRecordMemo } from './record-memo';

test('what is remembered about a record stays out of its copies and comparisons', () => {
  const lengths = createRecordMemo<number>();
  const others = createRecordMemo<number>();
  const record = Object.freeze({ name: 'One' });
  lengths.set(record, 3);
  lengths.set(record, 4);
  expect([lengths.get(record), others.get(record)]).toEqual([4, undefined]);
  expect([lengths.get({ ...record }), lengths.get(structuredClone(record))]).toEqual([undefined, undefined]);
  expect(record).toStrictEqual({ name: 'One' });
});
