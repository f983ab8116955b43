/*
 * Edits channels through ChannelCustomization and looks at the list that applyTo makes of them, or
 * at the stored record. Edits go through StorageService, so a second instance sees what the first
 * one did. That storage and the parental lock are shared by all tests and are therefore reset
 * before each.
 */
import { beforeEach, expect, test } from 'vitest';
import { parentalLock } from '../parental/parental-lock';
import { type Channel, newChannel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { runGeneratorSync } from '../timing/page-turns';
import { moveKey } from './apply-customization';
import { ChannelCustomization } from './channel-customization';

/** The provider's list; its addresses carry another token each time. */
function providerList(token: string): Channel[] {
  // The first word of the name is the group, so 'XXX Nights' lands in the group 'XXX', which
  // counts as adult.
  return ['News One', 'News Two', 'Sport One', 'XXX Nights', 'Film One'].map((name) => ({
    ...newChannel(name, `http://tv.example/${name}?token=${token}`),
    group: name.split(' ')[0]!,
  }));
}

/** What is shown of a list, as "group/name". */
const outline = (custom: ChannelCustomization, channels: Channel[], includeHidden = false) =>
  runGeneratorSync(custom.applyTo(channels, includeHidden)).map(({ group, name }) => `${group}/${name}`);

beforeEach(() => {
  StorageService.clearChannelCustomization();
  parentalLock.clearPin();
  parentalLock.setAdultShown(false);
});

test('edits outlive a new list with other tokens in another order', () => {
  const custom = new ChannelCustomization();
  // The gap skips 'XXX Nights'. The keys are taken from the list with token a and must fit the one
  // with token b.
  const [one, two, sport, , film] = providerList('a').map(streamKey);
  custom.rename(one!, ' The News ');
  custom.setGroup(sport!, 'Mine');
  custom.toggleHidden(two!);
  custom.renameGroup('Film', 'Cinema');
  // Puts the film before the first news channel: film, one, two, sport. The last argument names
  // the view that counts as arranged from then on.
  custom.moveChannel([one!, two!, sport!, film!], film!, one!, false, 'source:News');

  const later = new ChannelCustomization();
  // Turned round, so that the expected order can only come from the stored one.
  const renewed = providerList('b').reverse();
  const expected = ['Cinema/Film One', 'News/The News', 'Mine/Sport One'];
  expect(outline(later, renewed)).toEqual(expected);
  expect(outline(later, renewed)).toEqual(expected); // also over its own result
  expect(renewed.at(-1)).toMatchObject({ name: 'The News', sourceName: 'News One' });
  expect(later.isArranged('source:News')).toBe(true);
  // The mark of an arranged view follows its group to the new name.
  later.renameGroup('News', 'Nachrichten');
  expect(later.isArranged('source:Nachrichten')).toBe(true);
  later.renameGroup('News', '');

  // Giving back the provider's own name or group takes the edit away instead of storing an equal
  // one.
  later.rename(one!, 'News One');
  later.setGroup(sport!, 'Sport');
  later.renameGroup('Film', 'Film');
  outline(later, renewed);
  expect(renewed).toEqual(providerList('b').reverse()); // nothing of it is left on the channels
  expect(later.record.groupOverrides).toEqual({});
});

test('locked groups stay out while the lock is active, also for the editor, and outlive a reset', () => {
  const custom = new ChannelCustomization();
  custom.setGroupsLocked(['Film'], true);
  custom.setGroupsHidden(['Sport'], true);
  // Counts the shown ones of five channels. Within each pair the second number is one higher, as
  // includeHidden brings back the hidden Sport channel.
  const shown = (includeHidden: boolean) => outline(custom, providerList('a'), includeHidden).length;
  expect([shown(false), shown(true)]).toEqual([3, 4]); // without a PIN only the adult group is out
  parentalLock.setPin('1234');
  expect([shown(false), shown(true)]).toEqual([4, 5]);
  parentalLock.lock();
  // Locking takes one channel from both counts: includeHidden brings back what the viewer hid, not
  // what the lock hides.
  expect([shown(false), shown(true)]).toEqual([3, 4]);
  custom.reset();
  expect([custom.lockedGroupKeys(), custom.isGroupHidden('Sport')]).toEqual([['Film'], false]);
});

test('guide offsets stay within two full ranges', () => {
  const custom = new ChannelCustomization();
  // Stores an offset and reads it back: 2000 is cut to 1440 and 15.4 rounded to 15, while 0, NaN
  // and null remove the offset.
  const store = (minutes: number | null) => {
    custom.setEpgOffsetDelta('k', minutes);
    return custom.overrideFor('k')?.epgOffsetDeltaMinutes;
  };
  expect([2000, -2000, 15.4, 0, Number.NaN, null].map(store)).toEqual([
    1440,
    -1440,
    15,
    undefined,
    undefined,
    undefined,
  ]);
  // With its last edit gone the override itself goes too, leaving no empty record behind.
  expect(custom.overrideFor('k')).toBeNull();
});

test('names of the language itself are names like any other', () => {
  const custom = new ChannelCustomization();
  // A plain object inherits 'constructor', so a careless lookup would find something that nobody
  // stored.
  expect(custom.isGroupHidden('constructor')).toBe(false);
  custom.toggleGroupHidden('__proto__');
  // Assigning to '__proto__' on a plain object sets its prototype and adds no key, so the edit
  // would be lost on the way through storage. The new instance shows that it isn't.
  expect(new ChannelCustomization().isGroupHidden('__proto__')).toBe(true);
});

test('moves a key next to another', () => {
  const keys = ['a', 'b', 'c'];
  // The target's place is looked up once the key is out: in ['b', 'c'] it is 1, so 'a' goes in at
  // 2.
  expect(moveKey(keys, 'a', 'c', true)).toEqual(['b', 'c', 'a']);
  expect(moveKey(keys, 'c', 'a', false)).toEqual(['c', 'a', 'b']);
  expect(moveKey(keys, 'a', 'x', true)).toEqual(keys);
});

test('moving something leaves the order of what is not listed at the moment', () => {
  const custom = new ChannelCustomization();
  custom.moveChannel(['a', 'b', 'of', 'off'], 'off', 'of', false);
  // 'off' and 'of' aren't listed now. They stood behind 'b', but the moved key doesn't count as a
  // neighbour, so they stay behind 'a'.
  custom.moveChannel(['a', 'b'], 'b', 'a', false);
  expect(custom.record.order).toEqual(['b', 'a', 'off', 'of']);
  custom.moveGroup(['A', 'Locked', 'B'], 'B', 'A', false);
  // The stored order is B, A, Locked. As A is the one that moves, Locked holds on to B and ends up
  // behind it.
  custom.moveGroup(['B', 'A'], 'A', 'B', false);
  expect(custom.record.groupOrder).toEqual(['A', 'B', 'Locked']);
});

test('the first move while something is locked leaves that where the provider put it', () => {
  const custom = new ChannelCustomization();
  // Nothing is stored yet, so the last argument tells where 'locked' stood. It has no listed
  // neighbour before it and therefore stays in front.
  custom.moveChannel(['b', 'c'], 'c', 'b', false, '', ['locked', 'b', 'c']);
  expect(custom.record.order).toEqual(['locked', 'c', 'b']);
  // Here Locked follows A in the provider's order, so it goes along behind A when B moves to the
  // front.
  custom.moveGroup(['A', 'B'], 'B', 'A', false, ['A', 'Locked', 'B']);
  expect(custom.record.groupOrder).toEqual(['B', 'A', 'Locked']);
});
