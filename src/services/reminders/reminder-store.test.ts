/*
 * Runs the reminder store against the real channel store and storage, and replaces only the
 * guide's lookups with mocks, in the test of moved programmes. Each test starts from two stored
 * sources, a and b, and the loaded channels One and Two at indexes 0 and 1. Tests then add
 * reminders, change channels, sources or guide times, and read the outcome through list, dueNow
 * and has. Every time is passed in relative to one fixed moment, so no result depends on the real
 * clock.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channelCustomization } from '../channels/channel-customization';
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import type { Programme } from '../guide/guide-types';
import { parentalLock } from '../parental/parental-lock';
import { type Channel, newChannel } from '../playlist/channel';
import type { PlaylistSource } from '../sources/playlist-source';
import { streamKey, urlKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { type ProgrammeReminder, reminderStore } from './reminder-store';

const HOUR = 3_600_000;
/**
 * Eight in the evening in UTC, the hour that titles are built from: a reminder at now is "One at
 * 20", one an hour later "One at 21".
 */
const now = Date.UTC(2026, 0, 10, 20);

/**
 * Works above the helper because function declarations are hoisted. The arrow functions load and
 * titles are not, so they may only be called from hooks and tests, which run after the whole
 * module.
 */
const one = channel('One');
const two = channel('Two');

beforeAll(() => StorageService.init());

beforeEach(async () => {
  // Takes back the guide mocks, which would otherwise answer in later tests too.
  vi.restoreAllMocks();
  StorageService.clearAll();
  await StorageService.clearUserData();
  channelCustomization.reset();
  // Pruning compares a reminder's sources with the stored ones: an id that isn't stored counts as
  // removed. Both must therefore be stored before a test looks at what is kept.
  setSources({ id: 'a' }, { id: 'b' });
  await load(one, two);
});

function channel(name: string, { url = `http://a.tv/${name}`, playlistIds = ['a'] } = {}): Channel {
  return { ...newChannel(name, url), group: 'News', playlistIds };
}

/**
 * The fields in more win, even when they are undefined: that is how a test makes a reminder
 * without known sources. The title keeps the original hour when the reminder is moved later.
 */
function reminder(of: Channel, startMs: number, more: Partial<ProgrammeReminder> = {}): ProgrammeReminder {
  const { name: channelName, playlistIds } = of;
  const title = `${channelName} at ${new Date(startMs).getUTCHours()}`;
  return {
    channelKey: streamKey(of),
    channelName,
    playlistIds,
    title,
    startMs,
    stopMs: startMs + HOUR,
    ...more,
  };
}

function setSources(...sources: (Partial<PlaylistSource> & { id: string })[]): void {
  StorageService.setPlaylists(sources.map((source) => ({ url: `http://${source.id}.tv/list`, ...source })));
}

/**
 * The source leaves storage before the rest is loaded, so a later prune no longer waits for its
 * channels.
 */
function removeSource(removed: string, ...left: Channel[]): Promise<boolean> {
  StorageService.setPlaylists(StorageService.getPlaylists().filter(({ id }) => id !== removed));
  return load(...left);
}

function lockGroup(group: string): void {
  channelCustomization.setGroupsLocked([group], true);
  parentalLock.setPin('1234');
  parentalLock.lock();
}

/**
 * One gets a group of another country, and Other comes from both sources, so both count as having
 * answered. What keeps the reminder is then the choice of countries alone, which makes pruning
 * leave unresolved reminders as they are.
 */
function chooseCountry(country: string): Promise<boolean> {
  StorageService.setLiveCountries([country]);
  const other = channel('Other', { playlistIds: ['a', 'b'] });
  return load({ ...one, group: 'FR| News' }, { ...other, group: 'DE| News' });
}

const load = (...channels: Channel[]) => channelStore.holdChannels({ channels, epgSources: [] }, () => true);

const titles = (reminders: readonly ProgrammeReminder[]) => reminders.map(({ title }) => title);

test('a reminder calls while its programme runs, and is forgotten afterwards', () => {
  reminderStore.add(reminder(two, now + 2 * HOUR));
  reminderStore.add(reminder(one, now));
  // The same channel and start again: add finds it through has and stores nothing.
  reminderStore.add(reminder(one, now));
  reminderStore.add(reminder(one, now + HOUR));

  expect(titles(reminderStore.listManageable(now))).toEqual(['One at 21', 'Two at 22']);
  expect(titles(reminderStore.dueNow(now - 1))).toEqual([]);
  expect(titles(reminderStore.dueNow(now))).toEqual(['One at 20']);
  // The end is exclusive. The programme from 20 to 21 stops at exactly now + HOUR, so only the
  // next one is due.
  expect(titles(reminderStore.dueNow(now + HOUR))).toEqual(['One at 21']);

  reminderStore.prune(now + HOUR);
  // The stored order is that of adding. Only listManageable sorts, and it does so on a filtered
  // copy.
  expect(titles(reminderStore.list())).toEqual(['Two at 22', 'One at 21']);
  reminderStore.remove(streamKey(one), now + HOUR);
  reminderStore.markAnswered(streamKey(two), now + 2 * HOUR);
  expect(reminderStore.has(streamKey(one), now + HOUR)).toBe(false);
  expect(reminderStore.dueNow(now + 2 * HOUR)).toEqual([]);
});

test('says that something changed, and only then', () => {
  const changed = vi.fn();
  const stop = reminderStore.onChange(changed);
  reminderStore.add(reminder(one, now));
  reminderStore.add(reminder(one, now));
  reminderStore.remove(streamKey(two), now);
  reminderStore.prune(now);
  // Only the first add counts: the second is a duplicate, Two has no reminder, and the programme
  // of One hasn't ended, so nothing is written.
  expect(changed).toHaveBeenCalledTimes(1);
  reminderStore.clearAll();
  reminderStore.clearAll();
  expect(changed).toHaveBeenCalledTimes(2);
  stop();
});

/** What has become of the channel "One" of the sources a and b; whether its reminder stays, and still calls. */
test.each<[string, () => unknown, stays: boolean, calls: boolean]>([
  ['it is there', () => load(one, two), true, true],
  ['nothing could be loaded', () => load(), true, false],
  ['the viewer hides it', () => channelCustomization.toggleHidden(streamKey(one)), true, false],
  ['its group is hidden', () => channelCustomization.setGroupsHidden(['News'], true), true, false],
  ['its group is locked', () => lockGroup('News'), true, false],
  ['its country is not among the chosen ones', () => chooseCountry('DE'), true, false],
  ['neither source answered', () => load(channel('Other', { playlistIds: ['c'] })), true, false],
  ['one of them did not answer', () => load(channel('Other', { playlistIds: ['b'] })), true, false],
  ['both have others now', () => load(channel('Other', { playlistIds: ['a', 'b'] })), false, false],
  [
    'one has others, one was removed',
    () => removeSource('a', channel('Other', { playlistIds: ['b'] })),
    false,
    false,
  ],
  ['one was removed, one did not answer', () => removeSource('a'), true, false],
])('the channel of a reminder: %s', async (_, change, stays, calls) => {
  // A reminder is dropped only when each of its sources has given channels or is no longer stored.
  // With a and b, channels from b alone leave a open, so it stays; once a is removed, the same
  // channels are enough to drop it.
  reminderStore.add(reminder(one, now, { playlistIds: ['a', 'b'] }));
  await change();
  channelStore.applyCustomization();
  // Asked before pruning, so that a missing call shows an unresolved channel and not a reminder
  // that is already deleted.
  expect(reminderStore.dueNow(now)).toHaveLength(calls ? 1 : 0);
  reminderStore.prune(now);
  expect(reminderStore.list()).toHaveLength(stays ? 1 : 0);
});

test('nothing is forgotten while another list is about to come', async () => {
  const moved = channel('One', { url: 'http://a.tv/moved/One' });
  reminderStore.add(reminder(moved, now));
  // Not awaited on purpose: pruning has to happen while the channel store is still changing. The
  // old list has channels of source a but not the moved address, so a prune outside a change could
  // take the channel for gone.
  const loading = load(moved, two);
  reminderStore.prune(now);
  await loading;
  expect(titles(reminderStore.dueNow(now))).toEqual(['One at 20']);
});

test('without known sources a reminder waits for any channels, and learns them before they change', async () => {
  reminderStore.add(reminder(one, now, { playlistIds: undefined }));
  await load();
  // Without source ids a channel counts as gone as soon as any channels are loaded. Here the list
  // is empty, so the reminder survives.
  reminderStore.prune(now);
  await load(one);
  reminderStore.backfillSourceIds();
  expect(reminderStore.list()).toMatchObject([{ playlistIds: ['a'] }]);
});

test('a reminder of an earlier version finds its channel by address, then by name', async () => {
  // The two addresses differ only in their query and share an address key, so the key alone is
  // ambiguous and gives -1. Together with the name it leads to index 2, behind one and sd.
  const [sd, hd] = ['sd', 'hd'].map((size) => channel(size, { url: `http://a.tv/live?size=${size}` }));
  const older = reminder(hd!, now, { channelKey: urlKey(hd!) });
  reminderStore.add(older);

  await load(one, sd!, hd!);
  expect(reminderStore.resolveChannelIndex(older.channelKey)).toBe(-1);
  expect(reminderStore.resolveChannelIndex(older.channelKey, 'hd')).toBe(2);
  expect(reminderStore.has(streamKey(sd!), now)).toBe(false);
  expect(reminderStore.has(streamKey(hd!), now)).toBe(true);
  // Filed under another key, yet not added: has resolves the older reminder to hd and finds this
  // key among the versions of its station.
  reminderStore.add(reminder(hd!, now));
  expect(reminderStore.list()).toEqual([older]);
  reminderStore.remove(streamKey(hd!), now);
  expect(reminderStore.list()).toEqual([]);
});

test('reminders move with the corrections of their guide and of their channel', () => {
  reminderStore.add(reminder(one, now, { epgSourceUrl: 'guide', answered: true }));
  reminderStore.add(reminder(one, now + HOUR, { epgSourceUrl: 'other' }));
  reminderStore.add(reminder(two, now));

  // The guide goes from 30 to 90 minutes, so its reminders move by 60. The first reminder of One
  // lands on the second, whose guide has no offset, and the unanswered one of the two stays. Two
  // names no guide itself; it gets one from the map, and keeps it.
  reminderStore.migrateEpgOffsets({ guide: 30 }, { guide: 90 }, new Map([[streamKey(two), 'guide']]));
  expect(reminderStore.list()).toEqual([
    reminder(one, now + HOUR, { epgSourceUrl: 'other' }), // the answered one has come to stand for the same
    reminder(two, now + HOUR, { epgSourceUrl: 'guide', title: 'Two at 20' }),
  ]);
  reminderStore.shiftChannel(streamKey(two), -30);
  expect(reminderStore.has(streamKey(two), now + HOUR / 2)).toBe(true);
});

// The guide holds titles with their start in minutes from now. Only a programme of the same title
// that begins less than an hour away moves the reminder: Film at 25 does, Film at 60 is just
// outside the range.
test.each([
  ['goes along', { Film: 25 }, 25],
  ['stays with its programme, whatever begins soon after', { Film: 0, News: 30 }, 0],
  ['stays when the guide has lost the programme', { News: 0 }, 0],
  ['stays when only the next edition is left', { Film: 60 }, 0],
])('of a programme that its guide has moved, the reminder %s', (_, guide, minutes) => {
  const programmes = Object.entries(guide).map(([title, start]) => ({ title, start: now + start * 60_000 }));
  vi.spyOn(epgStore, 'findChannelId').mockReturnValue('one');
  vi.spyOn(epgStore, 'getProgrammesStartingInRange').mockImplementation(
    (_id, from, to) => programmes.filter(({ start }) => start >= from && start < to) as Programme[],
  );
  reminderStore.add(reminder(one, now, { title: 'Film' }));
  reminderStore.followGuide();
  const startMs = now + minutes * 60_000;
  expect(reminderStore.list()).toEqual([reminder(one, startMs, { title: 'Film' })]);
});

// An object and its JSON text lead to Two at index 1. Text that can't be parsed and missing
// parameters both end as an object without a key, which gives -1 instead of an exception.
test.each([
  ['object', { reminderChannelKey: streamKey(two) }, 1],
  ['text', JSON.stringify({ reminderChannelKey: streamKey(two) }), 1],
  ['empty key', '{"reminderChannelKey":""}', -1],
  ['no JSON', 'two', -1],
  ['nothing', undefined, -1],
])('started with %s', (_, params, index) => {
  expect(reminderStore.resolveLaunchChannel(params)).toBe(index);
});
