/*
 * Pins which HTTP status gives which kind of refusal, 206 being none and 511 no server fault.
 */
import { expect, test } from 'vitest';
import { classifyRefusal } from './stream-refusal';

test.each([
  [206, undefined],
  [403, 'refused'],
  [404, 'missing'],
  [410, 'missing'],
  [429, 'server'],
  [503, 'server'],
  [511, 'refused'],
])('status %i is %s', (status, kind) => {
  expect(classifyRefusal(status)?.kind).toBe(kind);
});
