/*
 * Runs the channel list through a restart and checks that the stored first screen stands in for it
 * until the channels are there. Before each test a list is loaded, drawn and cached; startAgain
 * then empties the store and opens a new page on the same caches. The tests follow the focus, the
 * keys that have to wait, and the calls to play, which are recorded as text. The time of loading
 * is shared between the playlist cache and the store, since a snapshot is accepted only for the
 * very list it was made from.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clearAllCaches, waitForCacheQueue } from '../../services/cache/cache-storage';
import { readCatalogCache } from '../../services/cache/category-caches';
import { flushPlaylistCacheWrites, schedulePlaylistCacheWrite } from '../../services/cache/playlist-cache';
import { channelCustomization } from '../../services/channels/channel-customization';
import { channelStore } from '../../services/channels/channel-store';
import { parentalLock } from '../../services/parental/parental-lock';
import { newChannel } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import type { KeyAction } from '../toolkit/key-action';
import type { ChannelList } from './channel-list';
import { drawn, openChannelList } from './channel-list.fixture';

/**
 * Names count from 1 and addresses from 0, so index 3 is "Channel 4". Odd offsets go to the UK
 * group, which therefore holds 1500 of the 3000, numbered 2, 4, 6 and so on.
 */
const numbered = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, i) => ({
    ...newChannel(`Channel ${from + i + 1}`, `http://tv.example/${from + i}.ts`),
    group: i % 2 ? 'UK | NEWS' : 'DE | SPORT',
  }));
/** More than are grouped into stations at once. */
const channels = numbered(0, 3000);
const loaded = { channels, epgSources: [], loadedAt: Date.now() };

let container: HTMLElement;
let list: ChannelList;
let played: string[];
let loading: AbortController;

beforeAll(() => StorageService.init());

/** An evening: the list is shown and cached. The next start then has no channels yet. */
beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  await clearAllCaches();
  channelCustomization.reset();
  StorageService.setLiveGroup('simple:UK');
  StorageService.toggleFavorite(streamKey(channels[3]!));
  StorageService.setLastChannelKey(streamKey(channels[5]!));
  // The cache gets the same time as the store below. With another time the stored state would not
  // match at the next start and no snapshot would be shown.
  schedulePlaylistCacheWrite(channels, [], loaded.loadedAt);
  await flushPlaylistCacheWrites();
  openPage();
  await channelStore.holdChannels(loaded, () => true);
  await vi.waitFor(() => expect(rows()).not.toEqual([]));
  // The snapshot is written only after a delay that gathers changes, so the test polls for it. A
  // restart before that would find nothing stored.
  await vi.waitFor(async () => expect(await readCatalogCache('live_list_v1')).not.toBeNull());
  await waitForCacheQueue();
});

function openPage(): void {
  played = [];
  loading = new AbortController();
  ({ list, container } = openChannelList({
    // Each request to play is kept as index and mode, such as "5 mini"; a call without a mode
    // counts as full.
    onChannelSelect: (index, _catchup, _scope, mode = 'full') => void played.push(`${index} ${mode}`),
  }));
}

async function startAgain(): Promise<boolean> {
  channelStore.reset();
  openPage();
  const isShown = await list.showSnapshot(loading.signal);
  list.highlightEntryPoint();
  await drawn();
  return isShown;
}

const texts = (selector: string) =>
  [...container.querySelectorAll(selector)].map(({ textContent }) =>
    textContent?.replace(/\s+/g, ' ').trim(),
  );
const rows = () => texts('.channel-row');
const focused = () => texts('.channel-row.focused .channel-number').join();
const press = (...actions: KeyAction[]) => actions.map((action) => list.handleAction(action));

test('the list stands before its channels, as it is drawn with them', async () => {
  expect(await startAgain()).toBe(true);
  const seen = () => [texts('.group-rail'), rows().slice(0, 20)];
  const before = seen();
  expect([rows()[1], focused(), texts('.group-row.active')]).toEqual(['4 C ★ Channel 4', '2', ['UK 1500']]);
  expect(channelStore.getByIndex(5)?.name).toBe('Channel 6'); // what played last can play again
  // The element itself is kept, not its text: the last check proves that the real list was laid
  // over this row and did not replace it.
  const row = container.querySelector('.channel-row.focused');
  await channelStore.holdChannels(loaded, () => true);
  await list.prepare();
  await drawn();
  await drawn();
  expect(seen()).toEqual(before);
  expect(container.querySelector('.channel-row.focused')).toBe(row);
});

test('keys that come before the channels find the right ones', async () => {
  await startAgain();
  // Up at the top row is left to the application. The two steps down need no channels and go from
  // 2 by 4 to 6 at once.
  expect(press('up', 'down', 'down')).toEqual([false, true, true]);
  expect(focused()).toBe('6');
  // Select is the first key that must wait, and after it even a step down waits, to keep the
  // order. Once the list stands they run in turn: index 5 plays in the preview, the focus moves to
  // 8, and index 7 gets its star.
  press('select', 'down', 'green', 'select'); // a preview, then the next one becomes a favourite
  expect([focused(), played]).toEqual(['6', []]);
  await channelStore.holdChannels(loaded, () => true);
  await vi.waitFor(() => expect(focused()).toBe('8'));
  expect(played).toEqual(['5 mini']);
  expect(StorageService.getFavorites()).toEqual([3, 7].map((index) => streamKey(channels[index]!)));
});

test('while a changed long list is prepared, rows can be walked, and other keys wait', async () => {
  list.highlightEntryPoint();
  await drawn();
  expect(focused()).toBe('2');
  // Without its first channel every index drops by one: Channel 4 goes from index 3 to 2 and its
  // number from 4 to 3, which the last two checks rely on.
  const changed = [...channels.slice(1), ...numbered(3000, 40_000)]; // no machine has these ready at once
  await channelStore.holdChannels({ ...loaded, channels: changed }, () => true);
  press('down', 'select');
  expect([focused(), played]).toEqual(['4', []]);
  await vi.waitFor(() => expect(played).toEqual(['2 mini'])); // the same channel, in its new place
  expect(focused()).toBe('3');
});

test('a load that comes to nothing takes the list away, and a key with it', async () => {
  await startAgain();
  press('select');
  // Ending the load must also drop the select that waits, or it would play from a list that is
  // gone.
  loading.abort();
  await drawn();
  expect([rows(), played]).toEqual([[], []]);
});

test.each<[string, () => unknown]>([
  ['a favourite', () => StorageService.toggleFavorite(streamKey(channels[5]!))],
  ['a channel that was watched', () => StorageService.touchRecentlyWatchedLive(streamKey(channels[5]!))],
  ['a hidden channel', () => channelCustomization.toggleHidden(streamKey(channels[5]!))],
  ['the lock', () => parentalLock.setAdultShown(true)],
  ['the sources', () => StorageService.setPlaylists([{ id: 'new', url: 'http://new.example' }])],
  ['a list that came since', () => schedulePlaylistCacheWrite(channels, [], loaded.loadedAt + 1)],
])('it is not shown when something else is right now: %s', async (_, change) => {
  channelStore.reset(); // else the list would be kept with the change in it
  change();
  // The newer list has to be in the cache before the restart, which compares its time with the one
  // the snapshot was made for.
  await flushPlaylistCacheWrites();
  expect(await startAgain()).toBe(false);
});
