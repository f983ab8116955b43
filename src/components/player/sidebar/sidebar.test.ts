import '../../../../css/tokens.css';
import '../../../../css/main.css';
import '../../../../css/navigation.css';
import '../../../../css/channels.css';
import '../../../../css/player.css';
import '../../../../css/player-panels.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Changes } from '../../../services/changes';
import { channelStore } from '../../../services/channels/channel-store';
import { recentlyWatched } from '../../../services/channels/recently-watched';
import { epgStore } from '../../../services/guide/epg-store';
import type { GuideChannelId, Programme } from '../../../services/guide/guide-types';
import { type Channel, newChannel } from '../../../services/playlist/channel';
import { ListSearchClient } from '../../../services/search/list-search-client';
import { streamKey } from '../../../services/sources/stream-keys';
import { StorageService } from '../../../services/storage/storage-service';
import type { CatchupProgress } from '../../../services/storage/user-data-records';
import type { KeyAction } from '../../toolkit/key-action';
import { standInPlayer } from '../player.fixture';
import { Sidebar } from './sidebar';

/**
 * Assigning `playing` tells nobody; a test that wants an open sidebar to notice has to call
 * `tell()` as well.
 */
const playingChanges = new Changes();
let sidebar: Sidebar;
let playing: number;
let catchupStart: number | null;
/**
 * One entry for each call of `onSelectChannel`, with its arguments in order: index, catch-up,
 * scope.
 */
let chosen: unknown[][];

beforeAll(() => StorageService.init());

beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  StorageService.setLiveCategoryView('provider');
  document.body.innerHTML =
    '<div id="view-player" class="view"><div id="player-sidebar" class="hidden"></div></div>';
  playing = 0;
  catchupStart = null;
  chosen = [];
  const player = standInPlayer({
    getCurrentIndex: () => playing,
    getCurrentCatchupStart: () => catchupStart,
    onChange: playingChanges.onChange,
  });
  sidebar = new Sidebar(document.querySelector<HTMLElement>('#view-player')!, player, {
    onSelectChannel: (...choice) => void chosen.push(choice),
  });
});

// The sidebar's listeners on the shared stores outlive the test, but a hidden one returns from
// `render` before it draws. It is hidden before the real timers return, so a timeout set under the
// fake clock is also cleared under it.
afterEach(() => {
  sidebar.hide();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Channels written as "source > group > name". */
async function showChannels(...lines: string[]): Promise<Channel[]> {
  // "a > News > One" as the first line becomes channel One of group News in source a, with the
  // address numbered 0. The number follows the line, so the same name on another line is another
  // stream.
  const channels = lines.map((line, i) => {
    const [source = '', group = '', name = ''] = line.split(' > ');
    return { ...newChannel(name, `http://tv.example/${i}.ts`), group, playlistIds: [source] };
  });
  // A source named by several lines still becomes one playlist.
  const sources = [...new Set(channels.flatMap(({ playlistIds }) => playlistIds))];
  StorageService.setPlaylists(sources.map((id) => ({ id, name: id, url: `http://${id}.example/tv.m3u` })));
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  return channels;
}

const press = (...actions: KeyAction[]) => {
  for (const action of actions) sidebar.handleAction(action);
};
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent?.trim() ?? '');
const names = () => textsOf('.channel-name');
const title = () => textsOf('.sidebar-title')[0];
/**
 * Undefined while the search field has the mark, since it holds neither a channel name nor a group
 * label.
 */
const focused = () => textsOf('.focused :is(.channel-name, .sidebar-group-label)')[0];
const field = () => document.querySelector<HTMLInputElement>('#player-sidebar input')!;

/**
 * Setting the value from a script fires no event, so it is sent by hand; it bubbles because the
 * sidebar hands its search field the panel element to listen on.
 */
function type(text: string): void {
  field().value = text;
  field().dispatchEvent(new Event('input', { bubbles: true }));
}

test('opens at the playing channel, in a wider list if it has to', async () => {
  await showChannels('a > News > One', 'a > News > Two', 'a > Sport > Three', 'b > Film > Four');
  sidebar.show();
  press('left');
  // The built-in groups come first, then those of both sources in the order of their channels, not
  // of the alphabet.
  expect(textsOf('.list-spacer .sidebar-group-label')).toEqual([
    ...['All', 'Favorites', 'Recently Watched', 'News', 'Sport', 'Film'],
  ]);
  // The groups open at the selected one, All, so three steps down pass Favorites and Recently
  // Watched and end at News.
  press('down', 'down', 'down', 'select');
  expect([title(), focused()]).toEqual(['News', 'One']); // the groups stay, the keys are with the channels
  press('down', 'select');
  expect([chosen, sidebar.visible]).toEqual([[[1, undefined, { group: 'source:News' }]], false]);

  // Two is in News, so the chosen group can stay.
  playing = 1;
  sidebar.show();
  expect([title(), focused()]).toEqual(['News', 'Two']);
  document.querySelector<HTMLElement>('[data-sidebar-playlist="a"]')!.click();
  sidebar.hide();
  // Four belongs to source b, which the list narrowed to source a can't show, so both the group
  // and the source go back to All.
  playing = 3;
  sidebar.show();
  expect([title(), focused(), textsOf('.source-tab.active')]).toEqual(['All', 'Four', ['All']]);
});

test('the search field stands above the first channel and gives the keyboard back', async () => {
  await showChannels('a > News > One', 'a > News > Two', 'a > Sport > Three');
  // The search has to come to its results even when the worker refuses.
  vi.spyOn(ListSearchClient.prototype, 'query').mockRejectedValue(new Error('no worker'));
  sidebar.show();
  // The first step goes from One to the field, the second finds nothing above it and stays, and
  // select puts the cursor in.
  press('up', 'up', 'select');
  expect([document.activeElement, sidebar.keyboardOn]).toEqual([field(), true]);
  type('three');
  expect(names()).toEqual([]); // until the results are there
  await vi.waitFor(() => expect(names()).toEqual(['Three']));
  const enter = new KeyboardEvent('keydown', { keyCode: 13, bubbles: true } as KeyboardEventInit);
  field().dispatchEvent(enter);
  // Enter moves the focus to the first result and ends the typing without closing the sidebar.
  expect([focused(), sidebar.keyboardOn, sidebar.visible]).toEqual(['Three', false, true]);

  press('up', 'select');
  field().dispatchEvent(new KeyboardEvent('keydown', { keyCode: 27, bubbles: true } as KeyboardEventInit));
  expect(sidebar.visible).toBe(false);
});

test('an unfinished programme is resumed, marked while it plays, and dropped once the archive lost it', async () => {
  const [channel] = await showChannels('a > News > One');
  // Two hours ago in milliseconds; the programme lasts one hour, so it is over and can only come
  // from the archive.
  const start = Date.now() - 7_200_000;
  const progress: CatchupProgress = {
    channelKey: streamKey(channel!),
    progStart: start,
    progEnd: start + 3_600_000,
    title: 'Late Night',
    description: '',
    icon: '',
    position: 754,
    duration: 3600,
    updatedAt: start,
    completed: false,
  };
  const item = { kind: 'catchup', channel: channel!, channelIndex: 0, updatedAt: 1, progress } as const;
  // The same channel a second time, now live: both rows have index 0, and only the programme's
  // start tells them apart.
  const live = { kind: 'live', channel: channel!, channelIndex: 0, updatedAt: 0 } as const;
  const items = vi.spyOn(recentlyWatched, 'getItems').mockReturnValue([item, live]);
  const info = {
    start: start / 1000,
    end: start / 1000 + 3600,
    title: 'Late Night',
    description: '',
    icon: '',
  };
  // The first choice finds the programme in the archive, the second finds it gone.
  vi.spyOn(recentlyWatched, 'catchupInfo').mockResolvedValueOnce(info).mockResolvedValueOnce(null);

  catchupStart = start;
  sidebar.show();
  press('left', 'down', 'down', 'select');
  expect([names(), textsOf('.playing .channel-name')]).toEqual([['Late Night', 'One'], ['Late Night']]);
  // The position of 754 seconds is 12 minutes and 34 seconds.
  expect(textsOf('.channel-detail')).toEqual(['One - Resume at 12:34']);
  // Capitals must match too. The field itself was not entered, so the keys still move through the
  // rows.
  type('LATE');
  expect(names()).toEqual(['Late Night']);
  press('down', 'select');
  await vi.waitFor(() => expect(chosen).toEqual([[0, info, { group: 'builtin:recently-watched' }]]));

  sidebar.show();
  press('up', 'down', 'select');
  // Changed while the second choice still waits for its answer, so the refresh that follows finds
  // just the live row.
  items.mockReturnValue([live]);
  await vi.waitFor(() => expect(names()).toEqual(['One']));
  expect(textsOf('.toast')).toEqual(['This catch-up program is no longer available.']);
});

test('what plays is marked anew at once, while the viewer stays where they are', async () => {
  await showChannels('a > News > One', 'a > News > Two', 'a > News > Three');
  sidebar.show();
  press('down');
  playing = 2;
  playingChanges.tell();
  await vi.waitFor(() => expect(textsOf('.playing .channel-name')).toEqual(['Three']));
  // A change of what plays redraws the rows and leaves the focus alone.
  expect(focused()).toBe('Two');
  await showChannels('a > News > New', 'a > News > One', 'a > News > Two');
  // Two has the focus for another reason now: a new channel list takes the viewer to the playing
  // index, 2, and that is where Two has moved.
  await vi.waitFor(() => expect([names(), focused()]).toEqual([['New', 'One', 'Two'], 'Two']));

  press('left');
  expect(textsOf('.sidebar-group .sidebar-count').slice(1, 3)).toEqual(['3', '0']);
  StorageService.setFavorites([streamKey(channelStore.getByIndex(0)!)]);
  // The second number counts the favorites, and goes from 0 to 1 without a key being pressed.
  await vi.waitFor(() => expect(textsOf('.sidebar-group .sidebar-count').slice(1, 3)).toEqual(['3', '1']));
});

// The number is the sign of the movement: a left-to-right line runs to the left, -1, a
// right-to-left one to the right, 1.
test.each([
  ['Channel with a name that never ends quite where one expects', -1],
  ['قناة الجزيرة الوثائقية للأفلام الطويلة جدا والبرامج', 1],
])('a line that is too long runs towards its end: %s', async (name, way) => {
  await showChannels(`a > News > ${name}`);
  vi.spyOn(epgStore, 'findChannelId').mockReturnValue('news' as GuideChannelId);
  vi.spyOn(epgStore, 'getNowPlaying').mockReturnValue({ title: name } as Programme);
  sidebar.show();
  const line = document.querySelector('.channel-detail > span')!;
  // Lines start to run once the panel stands still, so this has to be waited for.
  await vi.waitFor(() => expect(line.getAnimations()).toHaveLength(1));
  const end = (line.getAnimations()[0]!.effect as KeyframeEffect).getKeyframes().at(-1)?.translate;
  expect(Math.sign(Number.parseFloat(String(end)))).toBe(way);
});

test('hides after a while, but not while the viewer types', async () => {
  await showChannels('a > News > One');
  // Just the timeouts are faked, and before `show()`, so that the closing timer is set on the fake
  // clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  sidebar.show();
  vi.advanceTimersByTime(4999);
  press('up', 'select');
  // Far longer than the usual wait, but typing counts as use.
  vi.advanceTimersByTime(64_000);
  expect(sidebar.visible).toBe(true);
  // Arrow down leaves the field for the list, which starts the wait again: 4999 ms are still too
  // short, one more closes.
  field().dispatchEvent(new KeyboardEvent('keydown', { keyCode: 40, bubbles: true } as KeyboardEventInit));
  vi.advanceTimersByTime(4999); // the time to choose counts from here
  expect(sidebar.visible).toBe(true);
  vi.advanceTimersByTime(1);
  expect(sidebar.visible).toBe(false);
});

test('a pointer that rests at the edge opens the groups, one that leaves closes first them, then all', async () => {
  await showChannels('a > News > One');
  sidebar.show();
  // Waited for with real timers, before the fake ones take over.
  await vi.waitFor(() => expect(document.querySelector('#player-sidebar.at-rest')).not.toBeNull());
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const isOpen = () => document.querySelector('.groups-expanded') !== null;
  sidebar.handlePointerMove(100, true);
  sidebar.handlePointerMove(48, true);
  vi.advanceTimersByTime(300);
  // Leaving the edge after 300 ms ends that rest; the 500 ms that follow are spent elsewhere and
  // must not open the groups.
  sidebar.handlePointerMove(100, true);
  vi.advanceTimersByTime(500);
  expect(isOpen()).toBe(false);
  sidebar.handlePointerMove(20, true);
  vi.advanceTimersByTime(500);
  // With the groups open, the pointer has to be beyond 700 before it counts as gone.
  expect([isOpen(), sidebar.pointerDismissX > 420 + 280]).toEqual([true, true]);

  sidebar.handlePointerMove(1000, false);
  expect([isOpen(), sidebar.visible]).toEqual([false, true]);
  // Coming back calls off the closing that began at 1000, so 600 ms later the sidebar is still
  // there.
  sidebar.handlePointerMove(400, true); // on its way back
  vi.advanceTimersByTime(600);
  expect(sidebar.visible).toBe(true);
  sidebar.handlePointerMove(20, true);
  vi.advanceTimersByTime(500);
  // The groups close at once, and 500 ms without a return close the rest.
  sidebar.handlePointerMove(1000, false);
  vi.advanceTimersByTime(500);
  expect(sidebar.visible).toBe(false);
});

test('draws few of many rows, and the focus scrolls them', async () => {
  await showChannels(...Array.from({ length: 3000 }, (_, i) => `a > G${i % 300} > Channel ${i + 1}`));
  playing = 1499;
  sidebar.show();
  press('left');
  // Counts the rows of both panes together, out of 3000 channels and over 300 groups.
  expect(document.querySelectorAll('[data-key^="ch:"], [data-key^="group:"]').length).toBeLessThan(90);
  press('right', ...Array<KeyAction>(40).fill('down'));
  // Index 1499 is Channel 1500, and 40 steps down lead to 1540, far outside the rows first drawn.
  expect(focused()).toBe('Channel 1540');
  const row = document.querySelector('.channel-row.focused')!.getBoundingClientRect();
  expect([row.top > 0, row.bottom < 1080]).toEqual([true, true]);
});
