/*
 * Runs `ChannelSelection` against the real channel store and storage. A test puts a channel list
 * into the store, selects a group and source, and compares the rows with names and store indices.
 * Lists are replaced midway to see what the selection picks up by itself and what waits for
 * `followStore`, `search` or `refresh`. Store and storage are shared by the tests, so user data
 * and sources are set anew before each.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channelStore } from '../channels/channel-store';
import { type Channel, FAVORITES, newChannel, RECENTLY_WATCHED } from '../playlist/channel';
import { ListSearchClient } from '../search/list-search-client';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { ChannelSelection } from './channel-selection';
import { channelVersionGroups } from './station-versions';

beforeAll(() => StorageService.init());

beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  StorageService.setPlaylists(['home', 'away'].map((id) => ({ id, name: id, url: `http://${id}.tv/list` })));
});

// Otherwise the rejecting `query` of the "on the page" case could stay in place for the test after
// it.
afterEach(() => void vi.restoreAllMocks());

/** Channels written as "source > group > name". */
async function showChannels(...lines: string[]): Promise<Channel[]> {
  // The address depends on the position alone: channels of one list get different stream keys,
  // while the first line of a later list has the key of the first line before.
  const channels = lines.map((line, i) => {
    const [source = '', group = '', name = ''] = line.split(' > ');
    return { ...newChannel(name, `http://tv.example/${i}.ts`), group, playlistIds: [source] };
  });
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  return channels;
}

/** The rows as they are drawn: a station by the number of the version it stands for. */
function rows(selection: ChannelSelection): string[] {
  // `stations` is read first, which builds the stations, so `channels` then already stands in
  // their order.
  const { stations, channels, by } = selection;
  return by === 'station'
    ? stations.map(({ displayName, primary }) => `${displayName} ${primary.globalIndex}`)
    : Array.from({ length: channels.length }, (_, i) => channels.at(i)!.channel.name);
}

test('lists stations or their channels, of one group and source or wherever a channel is found', async () => {
  const [, two] = await showChannels(
    'home > UK | Sport > Two HD',
    'home > UK | Sport > Two SD',
    'home > UK | Sport > One',
    'away > UK | News > Two FHD',
    'away > DE | News > Drei',
  );
  const selection = new ChannelSelection('station');
  expect(rows(selection)).toEqual(['Two 0', 'One 2', 'Drei 4']);
  const category = channelStore.getSimpleCategories('').find(({ id }) => id.includes('UK'))!.id;
  selection.select(category, '');
  // Channel 3 is a version of Two, so its row is that of the station, at 1.
  expect([rows(selection), selection.find(3)]).toEqual([['One 2', 'Two 0'], 1]);
  selection.by = 'channel';
  expect([rows(selection), selection.find(3)]).toEqual([['One', 'Two HD', 'Two SD', 'Two FHD'], 3]);
  selection.inListOrder = true;
  expect(rows(selection)).toEqual(['Two HD', 'Two SD', 'One', 'Two FHD']);

  selection.select(category, 'home');
  expect([selection.widenTo(1), selection.scope]).toEqual([1, { group: category, playlist: 'home' }]);
  // No channel has index 9, so `widenTo` returns before it changes the selection.
  expect([selection.widenTo(9), selection.scope]).toEqual([-1, { group: category, playlist: 'home' }]);
  // Channel 4 is in neither the category nor "home": the group is widened first, then the source,
  // and the position is that in the full list.
  expect([selection.widenTo(4), selection.scope]).toEqual([4, { group: 'builtin:all' }]);

  selection.select(FAVORITES, 'home');
  expect(rows(selection)).toEqual([]);
  StorageService.toggleFavorite(streamKey(two!));
  // The favourites are part of the memo's inputs, so the row appears without a refresh.
  expect(rows(selection)).toEqual(['Two SD']);
  selection.by = 'station';
  // The station's own primary, 0, is no favourite, so the row stands for version 1.
  expect(rows(selection)).toEqual(['Two 1']);

  selection.select(FAVORITES, 'away');
  expect(rows(selection)).toEqual(['Two 3']); // its own version of the same station

  selection.select(category, 'away');
  await showChannels('home > DE | News > Drei');
  selection.followStore();
  // The category went with the old list, but "away" is still a configured source and keeps its
  // tab.
  expect(selection.scope).toEqual({ group: 'builtin:all', playlist: 'away' });
  StorageService.setPlaylists([]);
  await showChannels('home > DE | News > Drei');
  selection.followStore();
  expect([selection.source, rows(selection)]).toEqual(['', ['Drei 0']]);
});

test('a provider group among the simple categories stays selected until it is gone', async () => {
  await showChannels('home > Odd > One', 'home > UK | News > Two');
  const selection = new ChannelSelection('station');
  selection.select('source:Odd', '');
  selection.followStore();
  expect(rows(selection)).toEqual(['One 0']);
  // Without a group Odd its id is no longer among the listed ones, so `followStore` falls back to
  // all channels.
  await showChannels('home > UK | News > Two');
  selection.followStore();
  expect(selection.group).toBe('builtin:all');
});

test('channels of a category stand in the order of their stations as soon as these are built', async () => {
  await showChannels('home > UK | Sport > Two', 'home > UK | Sport > One', 'home > DE | News > Drei');
  const selection = new ChannelSelection('channel');
  selection.select(channelStore.getSimpleCategories('').find(({ id }) => id.includes('UK'))!.id, '');
  // Read directly, since `rows` would build the stations and the order of the channel list would
  // never be seen.
  expect(selection.channels.at(0)?.channel.name).toBe('Two');
  channelVersionGroups();
  expect(selection.channels.at(0)?.channel.name).toBe('One');
});

test.each(['in the worker', 'on the page'])('narrows them by a text that is looked for %s', async (where) => {
  if (where === 'on the page') {
    vi.spyOn(ListSearchClient.prototype, 'query').mockRejectedValue(new Error('no worker'));
  }
  await showChannels('home > News > One HD', 'home > Sport > Two', 'home > Sport > One SD');
  const channels = new ChannelSelection('channel');
  // Both searches start before either is awaited: the overtaken one resolves to false, so its
  // caller draws nothing.
  const late = channels.search('o');
  const newer = channels.search(' sport ');
  expect([rows(channels), channels.isSearching]).toEqual([[], true]);
  expect([await late, await newer, channels.isSearching]).toEqual([false, true, false]);
  // Neither name contains "sport"; the channels match by their group, and the blanks around the
  // text are trimmed.
  expect([rows(channels), channels.find(2)]).toEqual([['Two', 'One SD'], 1]);

  const stations = new ChannelSelection('station');
  expect(await stations.search('one')).toBe(true);
  expect([rows(stations), stations.find(2)]).toEqual([['One 0'], 0]);

  await showChannels('home > Sport > Three');
  // Results of the old list aren't shown for the new one; the same text has to be searched again.
  expect([channels.isSearchOutdated, rows(channels)]).toEqual([true, []]);
  expect([await channels.search(channels.text), rows(channels)]).toEqual([true, ['Three']]);
  channels.clearSearch();
  expect([channels.text, rows(channels)]).toEqual(['', ['Three']]);
  for (const selection of [channels, stations]) selection.release();
});

test('what was watched last is listed as it was until it is refreshed, and found by a text at once', async () => {
  const [one, two] = await showChannels('home > News > One', 'home > Sport > Two');
  StorageService.touchRecentlyWatchedLive(streamKey(one!));
  const selection = new ChannelSelection('station');
  selection.select(RECENTLY_WATCHED, '');
  // `rows` won't do here: by station it would be empty, as this group has only `channels`.
  const names = () => Array.from({ length: selection.channels.length }, (_, i) => selection.channels.at(i)!);
  expect(names().map(({ index }) => index)).toEqual([0]);
  StorageService.touchRecentlyWatchedLive(streamKey(two!));
  // The memo depends on a revision that `refresh` raises, so the second channel isn't listed yet.
  expect([names().length, selection.stations.length]).toEqual([1, 0]);
  selection.refresh();
  expect([names().length, selection.find(0) >= 0]).toEqual([2, true]);
  // False because no search is started for this group: `search` only sets the text, and the list
  // is filtered by it when `channels` is next read.
  expect([await selection.search('tw'), names().map(({ index }) => index)]).toEqual([false, [1]]);
});
