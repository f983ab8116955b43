/*
 * Feeds findRenumbered small lists before and after, and expects a map from old stream keys to new
 * ones. Cases with an empty result matter as much: there a wrong match would move the viewer's
 * records to another channel.
 */
import { expect, test } from 'vitest';
import { newChannel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { runGeneratorSync } from '../timing/page-turns';
import { findRenumbered } from './renumbered-channels';

/** "One" or "Group/One" by the number in its address. */
type Numbers = Record<number, string>;

const list = (numbers: Numbers) =>
  Object.entries(numbers).map(([number, label]) => {
    // Reversed, so that the name comes first and a label without a slash falls into group A.
    const [name = '', group = 'A'] = label.split('/').reverse();
    return { ...newChannel(name, `http://s/${number}`), group, playlistIds: ['a'] };
  });
const keyOf = (number: number) => streamKey({ url: `http://s/${number}` });

// What decides is how many channels keep both address and name. When all three move up by one,
// none do, and all three names are found at other addresses, so they are matched. For the events
// of the day none do either, but only "Final" is unique in both lists: 1 * 2 > 4 fails, and
// nothing moves. With half a list two are kept, and 2 * 2 < 3 fails, so the namesake in FR is not
// considered.
test.each<[string, Numbers, Numbers, Record<number, number>]>([
  ['new numbers', { 1: 'One', 2: 'Two' }, { 12: 'Two', 13: 'New', 11: 'One' }, { 1: 11, 2: 12 }],
  ['a new group, too', { 1: 'One' }, { 11: 'B/One' }, { 1: 11 }],
  ['each in its group', { 1: 'A/News', 2: 'B/News' }, { 11: 'B/News', 12: 'A/News' }, { 1: 12, 2: 11 }],
  ['copies in their order', { 1: 'One', 2: 'One' }, { 11: 'One', 12: 'One' }, { 1: 11, 2: 12 }],
  ['fewer copies than before', { 1: 'One', 2: 'One' }, { 11: 'One' }, {}],
  [
    'numbers that moved up by one',
    { 1: 'One', 2: 'Two', 3: 'Three' },
    { 1: 'New', 2: 'One', 3: 'Two', 4: 'Three' },
    { 1: 2, 2: 3, 3: 4 },
  ],
  [
    'the same with namesakes in other groups',
    { 1: 'A/One', 2: 'A/Two', 3: 'B/One', 4: 'B/Two' },
    { 1: 'A/New', 2: 'A/One', 3: 'A/Two', 4: 'B/One', 5: 'B/Two' },
    { 1: 2, 2: 3, 3: 4, 4: 5 },
  ],
  ['another name in its old place', { 1: 'One', 2: 'Two' }, { 1: 'One HD', 2: 'Two' }, {}],
  [
    'events of the day',
    { 1: 'Off air', 2: 'Off air', 3: 'Final', 4: 'Race' },
    { 1: 'Final', 2: 'Derby', 3: 'Off air', 4: 'Off air' },
    {},
  ],
  [
    'events that move up when one is over',
    { 1: 'One', 2: 'Two', 3: 'Three', 4: 'Final', 5: 'Race', 6: 'Derby' },
    { 1: 'One', 2: 'Two', 3: 'Three', 4: 'Race', 5: 'Derby', 6: 'Match' },
    {},
  ],
  [
    'one that is gone, and its namesake elsewhere',
    { 1: 'UK/News', 2: 'UK/One', 3: 'UK/Two' },
    { 2: 'UK/One', 3: 'UK/Two', 11: 'FR/News' },
    {},
  ],
  [
    'half a list, and a namesake elsewhere',
    { 1: 'UK/News', 2: 'UK/One', 3: 'UK/Two', 4: 'UK/Three', 5: 'UK/Four' },
    { 2: 'UK/One', 3: 'UK/Two', 11: 'FR/News' },
    {},
  ],
])('%s', (_, before, now, moved) => {
  // Every former channel counts as filed, so an empty result means that no match was made at all.
  const filed = new Set(Object.keys(before).map((number) => keyOf(Number(number))));
  const found = runGeneratorSync(findRenumbered(list(before), list(now), filed));
  expect(found).toEqual(new Map(Object.entries(moved).map(([from, to]) => [keyOf(Number(from)), keyOf(to)])));
});
