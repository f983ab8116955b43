/*
 * Checks which stored records of watching come back as recent items, in what order, and when the
 * archive counts as having a programme. The tests write to the real StorageService and read
 * through recentlyWatched, while a spy resolves stream keys against the "channels" array below.
 * Each test that lists items therefore has to fill that array first. Storage and catch-up
 * availability are cleared before each test, but a guide set with setGuideLookup stays for the
 * tests after it. The last test uses none of this and drives CatchupAvailability with a request of
 * its own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type Channel, newChannel } from '../playlist/channel';
import { streamKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import type { XtreamArchiveListing } from '../xtream/xtream-records';
import { CatchupAvailability, catchupAvailability } from './catchup-availability';
import { channelStore } from './channel-store';
import { setGuideLookup } from './guide-lookup';
import { recentlyWatched } from './recently-watched';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const now = Date.now();
const start = now - 2 * HOUR;

function channel(
  name: string,
  archive: Partial<Channel> = { catchupSource: 'http://tv.example/archive' },
): Channel {
  return { ...newChannel(name, `http://tv.example/${name}`), catchupDays: 7, ...archive };
}

/**
 * The record counts as updated when the programme started, so an earlier programme is also an
 * older item unless "more" says otherwise.
 */
function watched(of: Channel, progStart: number, more = {}): void {
  StorageService.setCatchupProgress(
    {
      channelKey: streamKey(of),
      progStart,
      progEnd: progStart + HOUR,
      title: 'Film',
      description: '',
      icon: '',
      position: 100,
      duration: 3600,
      updatedAt: progStart,
      completed: false,
      ...more,
    },
    30,
  );
}

let channels: Channel[] = [];

beforeEach(() => {
  StorageService.clearRecentlyWatched();
  catchupAvailability.clear();
  // The array is looked up at the time of the call, so a test may assign a new one after this has
  // run. The index returned is the position that channelIndex is expected to show.
  vi.spyOn(channelStore, 'resolveChannelKey').mockImplementation((key) => {
    const index = channels.findIndex((candidate) => streamKey(candidate) === key);
    return index < 0 ? null : { channel: channels[index]!, index };
  });
});

test('lists stations and unfinished programmes, newest first', async () => {
  const [sd, hd, arte, first, russia] = ['One SD', 'One HD', 'Arte', 'Первый', 'Россия'].map((name) =>
    channel(name),
  );
  const [bulgarian, croatian] = ['Bulgaria', 'Croatia'].map((group) => channel('Nova', { group }));
  // The two share a name and hence an address. Without the query they would have one stream key
  // and be a single entry.
  croatian!.url += '?hr';
  channels = [bulgarian!, croatian!, sd!, hd!, arte!, first!, russia!];
  // Stations are looked up by index, so the store has to hold the same channels in the same order
  // as the array that the spy searches.
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  // The seven channels get times from now - 10 to now - 4, so the last one is the newest and the
  // expected list runs backwards.
  for (const [i, seen] of channels.entries())
    StorageService.touchRecentlyWatchedLive(streamKey(seen), now - 10 + i);
  // The newest record of all, but its key belongs to no channel: it must vanish instead of leading
  // the list.
  StorageService.touchRecentlyWatchedLive('0000dead', now);
  // Of these three only the first may be listed: the second was stopped after 10 seconds, too
  // early to be worth resuming, and the third was finished.
  watched(arte!, start);
  watched(arte!, start - HOUR, { position: 10 });
  watched(arte!, start - 2 * HOUR, { completed: true });
  const items = recentlyWatched.getItems().map((item) => `${item.kind} ${item.channel.name}`);
  // "One SD" is missing because it is the same station as "One HD", which was watched later. The
  // two "Nova" channels come from different countries and stay apart.
  expect(items).toEqual([
    ...['live Россия', 'live Первый', 'live Arte', 'live One HD', 'live Nova', 'live Nova'],
    'catchup Arte',
  ]);
  expect(recentlyWatched.getItems('another source')).toEqual([]);
});

test('hides a programme that is too old by the clock or out of reach, and keeps its place', () => {
  const old = channel('Old');
  const unreachable = channel('Away', { catchupSource: '' });
  channels = [old, unreachable];
  // Eight days back, while the channel's archive reaches seven.
  watched(old, now - 8 * DAY);
  watched(unreachable, start);
  expect(recentlyWatched.getItems()).toEqual([]);
  // Hiding must not delete: both records are still stored, which is why the second programme
  // reappears below as soon as its channel has an archive address.
  expect(StorageService.getAllCatchupProgress()).toHaveLength(2);

  unreachable.catchupSource = 'http://tv.example/archive';
  expect(recentlyWatched.getItems()).toMatchObject([{ kind: 'catchup', channelIndex: 1 }]);
});

test('takes missing texts from the guide', async () => {
  const arte = channel('Arte');
  channels = [arte];
  watched(arte, start, { title: '' });
  // With no title stored and no guide set, there is nothing to show, so the item is left out.
  expect(recentlyWatched.getItems()).toEqual([]);
  setGuideLookup({
    findChannelId: ({ name }) => name,
    getProgrammeAtStart: (id, at) =>
      at === start ? { title: `Film on ${id}`, description: '', icon: '' } : null,
  });
  const [item] = recentlyWatched.getItems();
  if (item?.kind !== 'catchup') throw new Error('not listed');
  expect(await recentlyWatched.catchupInfo(item)).toMatchObject({
    start: Math.floor(start / 1000),
    title: 'Film on Arte',
    resumeSecs: 100,
  });
});

test('the listing nearest before a programme decides whether the archive has it', async () => {
  const startSecs = Math.floor(start / 1000);
  const listing = (seconds: number, hasArchive: boolean | null): XtreamArchiveListing => ({
    start: startSecs + seconds,
    stop: startSecs + seconds + 60,
    hasArchive,
  });
  let listings: XtreamArchiveListing[] | null = [];
  const request = vi.fn(async () => listings);
  const archived = channel('Arte', { catchupSource: 'x', catchupAccountId: 'pl1', catchupStreamId: '7' });
  // Pairs of an answer and the expected verdict. A listing 45 seconds after the start still
  // decides, one 61 seconds after it doesn't. With one 30 seconds before and one 30 seconds after,
  // the former wins. An unknown archive flag or no answer at all leaves the programme available.
  for (const [answer, expected] of [
    [[listing(45, false)], false],
    [[listing(61, false)], true],
    [[listing(-30, true), listing(30, false)], true],
    [[listing(0, null)], true],
    [null, true],
  ] as const) {
    listings = answer as XtreamArchiveListing[] | null;
    const availability = new CatchupAvailability(request);
    expect(availability.isAvailable(archived, start)).toBe(true); // not asked yet
    await Promise.all([availability.load(archived), availability.load(archived)]);
    await availability.load(archived);
    expect(availability.isAvailable(archived, start)).toBe(expected);
  }
  // Five cases with three loads each make five requests: simultaneous loads share one, and a later
  // load doesn't ask again, not even after a null answer.
  expect(request).toHaveBeenCalledTimes(5);
});
