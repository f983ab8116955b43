/*
 * Runs the generator findRenamedGroups to its end and compares the map it returns. Each case sets
 * a list before against a list after, built from short labels, and varies which of a channel's
 * number, name and group stay the same.
 */
import { expect, test } from 'vitest';
import { newChannel } from '../playlist/channel';
import { runGeneratorSync } from '../timing/page-turns';
import { findRenamedGroups } from './renamed-groups';

/** "Group/Name" by the number in its address. */
type Numbers = Record<number, string>;

const list = (numbers: Numbers) =>
  Object.entries(numbers).map(([number, label]) => {
    const [group = '', name = ''] = label.split('/');
    return { ...newChannel(name, `http://s/${number}`), group };
  });

const BEFORE = { 1: 'A/One', 2: 'B/Two', 3: 'A/Three', 4: 'B/Four' };

// Two names in both A and B are ambiguous alone, so address plus name must tell them apart. With
// new names only the address is left; with new or shifted numbers, only the name within its
// source.
test.each<[string, now: Numbers, before?: Numbers]>([
  [
    'the same names in both',
    { 1: 'X/One', 2: 'Y/One', 3: 'X/Two', 4: 'Y/Two' },
    { 1: 'A/One', 2: 'B/One', 3: 'A/Two', 4: 'B/Two' },
  ],
  ['new names of the channels, too', { 1: 'X/Uno', 2: 'Y/Dos', 3: 'X/Tres', 4: 'Y/Cuatro' }],
  ['new numbers, too', { 11: 'X/One', 12: 'Y/Two', 13: 'X/Three', 14: 'Y/Four' }],
  ['numbers that moved up by one', { 2: 'X/One', 3: 'Y/Two', 4: 'X/Three', 5: 'Y/Four' }],
])('groups are known under their new names: %s', (_, now, before = BEFORE) => {
  const found = runGeneratorSync(findRenamedGroups(list(before), list(now), new Set(['A', 'B'])));
  expect(Object.fromEntries(found)).toEqual({ A: 'X', B: 'Y' });
});

test('a lock waits for a source that is away, instead of going over to what another one brings', () => {
  const of = (id: string, numbers: Numbers) =>
    list(numbers).map((channel) => ({ ...channel, playlistIds: [id] }));
  // Both names of A come back, which would be 2 of 2 channels and so a move to X, but the source
  // id is part of the identity.
  const now = of('b', { 11: 'X/One', 13: 'X/Three' });
  expect(runGeneratorSync(findRenamedGroups(of('a', BEFORE), now, new Set(['A']))).size).toBe(0);
});
