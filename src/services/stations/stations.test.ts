/*
 * Checks how channel names become stations and how stations are then stepped through, shown by
 * category, cached and chosen. Most tests write their channels as short lines, which `channelList`
 * turns into channels and `stationsOf` groups with a grouper of its own. The cache test drives a
 * `StationCache` over a source whose list it swaps. The last test fills the shared channel store
 * and the stored favorites instead, and its steps build on each other, so their order matters.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { channelStore } from '../channels/channel-store';
import { type Channel, newChannel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { categoryVersionGroups } from './category-stations';
import { StationCache } from './station-cache';
import { ChannelVersionGrouper } from './station-grouper';
import { channelVersionGroups, nextDistinctStation, stationCount } from './station-versions';
import {
  isFavoriteStation,
  savePreferredVersion,
  stationName,
  stationOf,
  toggleFavoriteStation,
  versionIndexes,
} from './stations';

beforeAll(() => StorageService.init());

/** Channels written as "group > name". */
function channelList(lines: string[]): Channel[] {
  return lines.map((line, i) => {
    // Splitting at "> " without a space before it lets a line such as "> One HD" stand for a
    // channel with an empty group.
    const [group = '', name = ''] = line.split('> ').map((part) => part.trim());
    return { ...newChannel(name, `http://tv.example/${i}.ts`), group };
  });
}

function stationsOf(channels: Channel[], preferred: Record<string, string> = {}) {
  const grouper = new ChannelVersionGrouper(
    channels,
    (channel) => channels.indexOf(channel),
    () => preferred,
  );
  // The clock is past 0 at any time, so each call stops at the grouper's next yield, and the loop
  // goes on until the work is complete.
  while (!grouper.step(0)); // in the smallest slices
  return grouper.result;
}

/** Each station as "name: labels", its primary in brackets. */
function outline(lines: string[]): string[] {
  // The primary is found by identity: it must be one of the objects in `versions`, not an equal
  // copy.
  return stationsOf(channelList(lines)).map(({ displayName, versions, primary }) => {
    const labels = versions.map((version) => (version === primary ? `[${version.label}]` : version.label));
    return `${displayName}: ${labels.join(', ')}`;
  });
}

// In the case of numbered feeds, "PPV 1" to "PPV 3" share the template "ppv#". Their count of 3
// reaches the least, the larger of 3 and 10% of the category's 4 channels, so they fold into one.
// "Joe vs Jim" has a template of its own and stays a station. With two "Event Blue" feeds the
// count stays below 3.
test.each([
  {
    case: 'copies of a station are its versions, and plain HD plays',
    channels: [
      'UK | TV > UK: BBC One FHD',
      'UK | TV > UK: BBC One HD',
      'UK | TV > ## NEWS ##',
      'DE | TV > DE: BBC One',
    ],
    stations: ['BBC One: FHD, [HD]', 'BBC One: [DE]'],
  },
  {
    case: 'equal labels are told apart by their groups',
    channels: ['UK: Sports > One HD RAW', 'UK: Backup > One HD RAW', 'UK: Sports > One SD'],
    stations: ['One: [HD RAW · Sports], HD RAW · Backup, SD'],
  },
  {
    case: 'a name cut to initials joins the full one',
    channels: ['> Sky SN HD', '> Sky Sport News FHD', '> Fox SN'],
    stations: ['Sky Sport News: [HD], FHD', 'Fox SN: [Default]'],
  },
  {
    case: 'initials that could mean two stations join none',
    channels: ['> Sky SN', '> Sky Sport News', '> Sky Series Night'],
    stations: ['Sky SN: [Default]', 'Sky Sport News: [Default]', 'Sky Series Night: [Default]'],
  },
  {
    case: 'equal copies are numbered',
    channels: ['UK: Sports > One HD', 'UK: Sports > One HD', 'UK: Sports > One HD'],
    stations: ['One: [HD], HD 2, HD 3'],
  },
  {
    case: 'letters of every script tell stations apart',
    channels: [
      '> Россия 24 HD',
      '> Арктика 24',
      '> Россия-24',
      '> BS日テレ',
      '> BS朝日',
      '> Télé Lyon',
      '> TELE LYON',
    ],
    stations: [
      'Россия 24: [HD], Default',
      'Арктика 24: [Default]',
      'BS日テレ: [Default]',
      'BS朝日: [Default]',
      'Télé Lyon: [Default], Default 2',
    ],
  },
  {
    case: 'two countries may have a station of one name',
    channels: ['Bulgaria > Nova TV', 'News > Nova TV HD', 'Croatia > Nova TV', '日本 / Japan > Nova TV SD'],
    stations: ['Nova TV: Default, [HD]', 'Nova TV: [Default]', 'Nova TV: [SD]'],
  },
  {
    case: 'numbered feeds without an event are one station at the end',
    channels: ['UK | PPV > PPV 1', 'UK | PPV > PPV 2', 'UK | PPV > Joe vs Jim', 'UK | PPV > PPV 3', '> One'],
    stations: ['Joe vs Jim: [Default]', 'One: [Default]', 'PPV: [PPV 1], PPV 2, PPV 3'],
  },
  {
    case: 'two such feeds are too few',
    channels: ['UK | PPV > Event Blue 1', 'UK | PPV > Event Blue 2'],
    stations: ['Event Blue 1: [Default]', 'Event Blue 2: [Default]'],
  },
])('$case', ({ channels, stations }) => {
  // The order counts too: stations stand in the order of their first channels, with folded feeds
  // after all others.
  expect(outline(channels)).toEqual(stations);
});

test('"Plus" and "Premium" make another station where the guide says so', () => {
  const channels = channelList([
    ...['> Rai 4K', '> Rai Premium HD', '> Rai Premium', '> EBS Plus 1', '> EBS Plus 2', '> One HD'],
    ...['> One Premium', '> Two HD', '> Two Plus', '> JOJPlay', '> JOJ', '> JOJ Play'],
  ]);
  // One id for each line above. "Rai Premium" shares none with "Rai 4K" and leaves, taking along
  // its copy without an id. "One Premium" has the id of "One HD" and stays. "Two Plus" stays
  // because "Two HD" has no id to compare. "JOJ Play" leaves "JOJ" and joins "JOJPlay".
  const ids = ['rai4k', 'premium', '', 'ebs1', 'ebs2', 'one', 'one', '', 'two', 'play', 'joj', 'play'];
  channels.forEach((channel, i) => {
    channel.id = ids[i]!;
  });
  const stations = stationsOf(channels);
  expect(
    stations.map(({ displayName, versions }) => [displayName, ...versions.map(({ label }) => label)]),
  ).toEqual([
    ['Rai', '4K'],
    ['Rai Premium', 'HD', 'Default'],
    ['EBS Plus 1', 'Default'],
    ['EBS Plus 2', 'Default'],
    ['One', 'HD', 'PREMIUM'],
    ['Two', 'HD', 'PLUS'],
    ['JOJPlay', 'Default', 'Default 2'],
    ['JOJ', 'Default'],
  ]);
  // Splitting must not leave two stations with one key, as "JOJ Play" and "JOJPlay" would have
  // without the merge.
  expect(new Set(stations.map(({ key }) => key)).size).toBe(stations.length);
});

test('a station in the groups of two countries is one when its guide says so', () => {
  const channels = channelList(['France > Arte', 'Germany > Arte', 'Austria > Arte']);
  channels.forEach((channel, i) => {
    // France comes first and sets the home id "Arte.fr". Germany's id differs, so it gets a key of
    // its own, while Austria's equals the home id and joins France.
    channel.id = i === 1 ? 'Arte.de' : 'Arte.fr';
  });
  expect(stationsOf(channels).map(({ versions }) => versions.length)).toEqual([2, 1]);
});

test('a version chosen under an earlier key of its station still plays', () => {
  const channels = channelList(['> Россия 24 HD', '> Россия 24 SD', '> Россия 24 4K']);
  const [, sd, uhd] = channels.map(streamKey);
  const chosen = (preferred: Record<string, string>) => stationsOf(channels, preferred)[0]!.primary.label;
  // With nothing stored HD plays. The earlier key "24" alone still brings SD, and where both keys
  // are stored the choice under the present one wins.
  expect([chosen({}), chosen({ 24: sd! }), chosen({ 24: sd!, россия24: uhd! })]).toEqual(['HD', 'SD', '4K']);
});

test('the chosen version plays, also after the provider renewed its tokens', () => {
  const [chosen] = channelList(['> One SD']);
  chosen!.url = 'http://tv.example/one?token=old';
  const channels = channelList(['> One HD', '> One SD']);
  channels[1]!.url = 'http://tv.example/one?token=new';
  // The choice was stored with the old token, so SD is found only if both addresses give the same
  // stream key. Without a match HD would play.
  expect(stationsOf(channels, { one: streamKey(chosen!) })[0]?.primary.label).toBe('SD');
});

test('steps from station to station, and stays inside the scope', () => {
  const channels = channelList(['> One HD', '> One SD', '> Two SD', '> Two HD', '> Three']);
  const stations = stationsOf(channels);
  // `scope` lists global indexes by position, so it serves both as the order to step in and as the
  // test of what is allowed.
  const step = (scope: number[], position: number, direction: 1 | -1) =>
    nextDistinctStation(
      stations,
      scope.length,
      (at) => scope[at]!,
      (index) => scope.includes(index),
      position,
      direction,
    );
  const all = [0, 1, 2, 3, 4];
  expect(step(all, 0, 1)).toBe(3); // the HD version of Two
  expect(step([0, 1, 2], 0, 1)).toBe(2); // which isn't in this scope
  // One step back from position 0 wraps around to 4.
  expect(step(all, 0, -1)).toBe(4);
  // Both channels are versions of One, so no other station is found and the step falls back to the
  // next channel.
  expect(step([0, 1], 0, 1)).toBe(1);
  // Without stations it steps from channel to channel, here from the last of five to the first.
  expect(
    nextDistinctStation(
      null,
      5,
      (at) => at,
      () => true,
      4,
      1,
    ),
  ).toBe(0);
  // 0 and 1 both belong to One, 4 to Three, and no station owns 99.
  expect(stationCount(stations, [0, 1, 4, 99])).toBe(2);
});

test('comes past every station, also where the copies of one stand far apart', () => {
  const stations = stationsOf(
    channelList(['> One HD', '> Two SD', '> Three', '> One SD', '> Two HD', '> Four']),
  );
  const way = (direction: 1 | -1) => {
    const steps = [0];
    const step = (from: number) =>
      nextDistinctStation(
        stations,
        6,
        (at) => at,
        () => true,
        from,
        direction,
      );
    // Five entries: the start, the three other stations, and the return to the start.
    while (steps.length < 5) steps.push(step(steps.at(-1)!));
    return steps;
  };
  // Two has its place at 1 but plays 4. The next step must count from 1, not from 4, or it would
  // go on to Four and miss Three.
  expect(way(1)).toEqual([0, 4, 2, 5, 0]);
  expect(way(-1)).toEqual([0, 5, 2, 4, 0]);
});

test('a category shows its stations by name and number, each with a version of its own', () => {
  const lines = [
    'A > Sky 10 HD',
    'A > Sky 9',
    'B > Sky 10 SD',
    'A > élan',
    'A > Zoo',
    'B > Arte',
    'A > PPV',
    'B > Sky 2',
  ];
  const channels = channelList(lines);
  const stations = stationsOf(channels);
  // "Sky 10" also has a copy in A, whose HD would play otherwise. In B it has to show the SD that
  // B itself holds.
  const inB = channels.filter(({ group }) => group === 'B');
  const shown = (category: string) =>
    categoryVersionGroups(stations, category, inB).map(
      ({ displayName, primary }) => `${displayName} ${primary.label}`,
    );
  expect(shown('simple:B')).toEqual(['Arte Default', 'Sky2 Default', 'Sky10 SD']);
  expect(shown('source:B')).toEqual(['Sky10 SD', 'Arte Default', 'Sky2 Default']);
  // "élan" sorts as if it had no accent, and "Sky9" comes before "Sky10" because numbers go by
  // value.
  const all = categoryVersionGroups(stations, 'simple:all', channels).map(({ displayName }) => displayName);
  expect(all).toEqual(['Arte', 'élan', 'PPV', 'Sky2', 'Sky9', 'Sky10', 'Zoo']);
});

test('the list is grouped in idle moments, at once when it is needed, and anew when it changes', async () => {
  const list = channelList(Array.from({ length: 20_000 }, (_, i) => `> Station ${i}x`));
  const source = {
    channels: list,
    groupsRevision: 1,
    // Reads the list at each call and ignores the playlist id, so "a source" gets the same
    // channels as all sources do.
    getByGroup: () => source.channels,
    indexOf: () => 0,
  };
  const cache = new StationCache(source, () => ({}));
  cache.prewarm('', 0);
  // Even without a delay the first slice waits for a timer, so nothing can be there yet.
  expect(cache.getFinished('')).toBeNull();
  await vi.waitFor(() => expect(cache.getFinished('')).toHaveLength(20_000), 10_000);
  // The same array both times: `get` hands out the finished list and doesn't build again.
  expect(cache.get('')).toBe(cache.getFinished(''));

  // A copy with the same channels is enough, since the cache compares the array itself and not its
  // contents.
  source.channels = [...list];
  const prepared = Promise.all(['', 'a source', ''].map((id) => cache.prepare(id)));
  // Each `prepare` has run up to its first wait by now. On its next turn it finds its work dropped
  // and begins again with the new list.
  source.channels = [...list]; // replaced while they were at work
  await prepared;
  expect(cache.getFinished('')).toHaveLength(20_000);
  expect(cache.getFinished('a source')).toHaveLength(20_000);

  source.channels = list.slice(0, 10);
  expect(cache.getFinished('')).toBeNull();
  cache.prewarm('', 10);
  // `get` doesn't wait for the delay of 10 ms: it takes the build that `prewarm` began and
  // finishes it at once.
  expect(cache.get('')).toHaveLength(10);
});

test('a station has the versions of all sources, one star, and one version that it stands for everywhere', async () => {
  const channels = channelList(['Sport > One HD', 'Sport > Two', 'Movies > One 4K', 'Movies > One SD']);
  channels.forEach((channel, i) => {
    // The first two channels belong to "home", the last two to "away", so One has versions in
    // both.
    channel.playlistIds = [i < 2 ? 'home' : 'away'];
  });
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  expect([stationName(2), stationName(1), stationName(-1), stationName(9)]).toEqual(['One', 'Two', '', '']);
  expect([versionIndexes(3), versionIndexes(1), versionIndexes(9)]).toEqual([[0, 2, 3], [1], []]);

  // Stars Two once and One twice, through its HD and SD. The 4K at index 2 has no star of its own,
  // yet counts as a favorite with its station.
  StorageService.setFavorites([1, 0, 3].map((index) => streamKey(channels[index]!)));
  expect([0, 1, 2, 3].map(isFavoriteStation)).toEqual([true, true, true, true]);
  // Taking the star away through the 4K removes both entries of One, so just Two is left.
  expect(toggleFavoriteStation(2)).toBe(false);
  expect(StorageService.getFavorites()).toEqual([streamKey(channels[1]!)]);
  expect(toggleFavoriteStation(2)).toBe(true);
  // The new star is stored for the channel it was given to, the 4K at index 2.
  expect(StorageService.getFavorites()).toEqual([channels[1]!, channels[2]!].map(streamKey));

  const shownIn = (group: string) =>
    categoryVersionGroups(channelVersionGroups(), group, channelStore.getByGroup(group))[0]!;
  const [away] = channelVersionGroups('away');
  const movies = shownIn('source:Movies');
  // Before a choice, a source or category plays the best version of its own, here 4K, while the
  // station of all sources plays HD.
  expect([away!.primary.label, movies.primary.label, stationOf(3)!.primary.label]).toEqual([
    '4K',
    '4K',
    'HD',
  ]);
  // `versions[2]` is the SD at index 3, as the category's station holds the versions of all
  // sources. The lists fetched earlier must change too, without being built anew.
  savePreferredVersion(movies, movies.versions[2]!);
  expect([away!, movies, stationOf(0)!].map(({ primary }) => primary.label)).toEqual(['SD', 'SD', 'SD']);
  savePreferredVersion(movies, movies.versions[0]!);
  // The chosen HD lies in Sport, yet Movies shows it as well, both in the object at hand and in
  // one made afresh.
  expect([movies, shownIn('source:Movies')].map(({ primary }) => primary.label)).toEqual(['HD', 'HD']);
});
