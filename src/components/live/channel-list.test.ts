/*
 * Drives a real channel list in the document with the keys of a remote control and reads the
 * result from the drawn rows. Each test fills the channel store, opens the list and presses keys;
 * what the list asks of the player is collected in played. Storage and mocks are emptied before
 * each test, and a new list takes the place of the last one. Drawing happens once a frame, so a
 * test has to wait for a frame before it reads the page.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { recentlyWatched } from '../../services/channels/recently-watched';
import { epgStore } from '../../services/guide/epg-store';
import { FAVORITES, newChannel, RECENTLY_WATCHED } from '../../services/playlist/channel';
import { streamKey } from '../../services/sources/stream-keys';
import { StorageService } from '../../services/storage/storage-service';
import { html } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import type { ChannelList } from './channel-list';
import { drawn, openChannelList, showChannels } from './channel-list.fixture';
import type { CreateListEditor, ListEditor, ListEditorHooks } from './list-editor';
import { LivePreview } from './live-preview';

let container: HTMLElement;
let list: ChannelList;
/** What was asked of the player: "2 mini", "0 full". */
let played: string[];
/**
 * Shared by all tests; their calls are forgotten in beforeEach, so counts start at zero in each
 * test.
 */
const stopPreview = vi.fn();
const layOut = vi.fn();

beforeAll(() => StorageService.init());

// Storage is emptied before the list is built, so a list never starts with the favourites or the
// group of the test before.
beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  played = [];
  vi.clearAllMocks();
  openList();
});

/**
 * Plays the part of the application: a request is noted and at once reported back as playing and
 * as the preview. Without that answer a second OK could not find a running preview to enlarge.
 */
function openList(createEditor?: CreateListEditor): void {
  ({ list, container } = openChannelList({
    onChannelSelect: (index, _catchup, _scope, mode = 'full') => {
      played.push(`${index} ${mode}`);
      list.setPlaying(index);
      list.setPreviewIndex(index);
    },
    onStopPreview: stopPreview,
    onPreviewLayout: layOut,
    createEditor,
  }));
}

// The version picker is looked up in the whole document and removed by hand, as replacing the view
// would not take it away if it lies outside.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.querySelector('.channel-version-picker')?.remove();
});

/**
 * highlightEntryPoint is what chooses the group and the focus to begin with; the frame after it
 * draws them.
 */
async function open(): Promise<void> {
  list.highlightEntryPoint();
  await drawn();
}

/**
 * All actions of one call arrive before the next frame, like very fast presses. Where a test needs
 * the list drawn in between, it calls press twice.
 */
async function press(...actions: KeyAction[]): Promise<void> {
  for (const action of actions) list.handleAction(action);
  await drawn();
}

const programme = (title: string) => ({
  ...{ title, start: 0, stop: 0 },
  ...{ description: '', category: '', icon: '' },
});

const textOf = (selector: string) =>
  [...container.querySelectorAll(selector)].map((element) => element.textContent?.trim() ?? '');
/**
 * The name within a focused row, or a focused playlist tab itself; null when neither has the
 * focus.
 */
const focused = () =>
  container.querySelector('.focused .channel-name, .focused .group-name, .source-tab.focused');
/**
 * The first four rows of the group column are left out, so that tests compare just the groups that
 * come from the channels.
 */
const groups = () => textOf('.group-name').slice(4);

// The rows show an order of precedence: a remembered group wins over favourites, favourites over
// what was watched last, and that over all channels. In the last row the remembered group is the
// favourites, but there are none, so the list opens with all.
test.each([
  { has: 'a group shown last time', opensWith: 'UK | SPORT', group: 'source:UK | SPORT' },
  { has: 'a category of a region', opensWith: 'SPORT', group: 'simple:UK/SPORT', view: 'simple' as const },
  { has: 'favourites', opensWith: 'Favorites' },
  { has: 'something watched', opensWith: 'Recently Watched' },
  { has: 'nothing', opensWith: 'All' },
  { has: 'nothing', opensWith: 'All', group: FAVORITES },
])(
  'a viewer who has $has starts there, and only the start decides it',
  async ({ has, opensWith, group, view }) => {
    const [channel] = await showChannels('UK | SPORT > One', 'UK | NEWS > Two');
    StorageService.setLiveCategoryView(view ?? 'provider');
    if (group) StorageService.setLiveGroup(group);
    // Every viewer except the one with nothing has also watched something, so the case with
    // favourites proves that these come first.
    if (has !== 'nothing' && has !== 'something watched') StorageService.toggleFavorite(streamKey(channel!));
    if (has !== 'nothing') StorageService.touchRecentlyWatchedLive(streamKey(channel!));
    await open();
    expect(textOf('.group-row.active .group-name')).toEqual([opensWith]);
    list.handleAction('left');
    // Changing the remembered group after the start must not move the viewer: the second opening
    // keeps the group of the first.
    StorageService.setLiveGroup('source:UK | NEWS');
    await open();
    expect(textOf('.group-row.active .group-name')).toEqual([opensWith]);
  },
);

test('the list says what is on now, also when nobody has pressed a key since', async () => {
  // Only Date is faked. Frames and timers go on as usual, so the list can still draw itself.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-10T20:40Z') });
  vi.spyOn(epgStore, 'findChannelId').mockReturnValue('one');
  const titleAt = (time: number) => (time < Date.parse('2026-05-10T21:00Z') ? 'Film' : 'News');
  vi.spyOn(epgStore, 'getNowPlaying').mockImplementation(() => programme(titleAt(Date.now())));
  await showChannels('UK > One');
  await open();
  expect(textOf('.channel-row .channel-detail')).toEqual(['Film']);
  vi.setSystemTime(Date.parse('2026-05-11T05:00Z')); // the computer has slept
  // No key is pressed after the clock has jumped, so the new title can appear only if the list
  // renews itself.
  await expect.poll(() => textOf('.channel-row .channel-detail')).toEqual(['News']);
});

test('the first OK previews, the second enlarges, and a version is asked for once', async () => {
  // Indexes 0 to 2 are versions of one station and 3 is another station. The list therefore has
  // two rows, and the numbers in played are indexes among channels, not rows.
  await showChannels('UK > One 4K', 'UK > One HD', 'UK > One SD', 'UK > Two HD');
  await open();
  await press('select');
  expect(list.versionPickerVisible).toBe(true);
  await press('down', 'select'); // from HD, which plays by itself, to SD
  expect(played).toEqual(['2 mini']);
  expect(textOf('.playing .channel-number')).toEqual(['3']);

  // Two has a single version and plays at once. Back on One, the choice of SD is remembered, so
  // index 2 previews without a question, and the next OK enlarges it.
  await press('down', 'select', 'up', 'select', 'select');
  expect(played.slice(1)).toEqual(['3 mini', '2 mini', '2 full']);

  list.prepareReturnFromPlayer(2);
  await press('select'); // the viewer has seen it large: now it offers its versions
  expect(list.versionPickerVisible).toBe(true);
  // Back closes the picker without a choice; the OK after it enlarges the version that is already
  // chosen.
  await press('back', 'select');
  expect(played.at(-1)).toBe('2 full');

  // The first back ends the preview and is used up by that; the second finds nothing to close and
  // is left to the caller.
  expect(list.handleBack()).toBe(true);
  await drawn();
  expect(stopPreview).toHaveBeenCalledOnce();
  expect(textOf('.playing')).toEqual([]);
  expect(list.handleBack()).toBe(false);
});

test('a version is chosen from a list that is renewed meanwhile', async () => {
  await showChannels('UK > One HD', 'UK > One SD');
  await open();
  await press('select');
  // Copies, so the channels are no longer the same objects. With a new one in front, SD moves from
  // index 1 to 2, and the choice made in the open picker has to arrive at 2.
  const renewed = [0, 1].map((i) => ({ ...channelStore.getByIndex(i)! }));
  const channels = [newChannel('New', 'http://tv.example/new.ts'), ...renewed];
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  await press('down', 'select');
  expect(played).toEqual(['2 mini']);
});

test('whoever adds favourites from their empty list finds all channels to choose from', async () => {
  const [channel] = await showChannels('UK > One', 'UK > Two');
  await open();
  // Red opens the empty favourites and green starts marking, which has to lead to all channels: OK
  // then stars One, and down reaches Two.
  await press('red', 'green', 'select', 'down');
  expect(focused()?.textContent).toBe('Two');
  expect(StorageService.getFavorites()).toEqual([streamKey(channel!)]);
});

test('a channel without a picture says why in its place, and is not marked as playing', async () => {
  await showChannels('UK > One HD', 'UK > Two HD');
  await open();
  await press('select');
  // The third argument is the reason shown in place of the picture. The call without it, below,
  // clears the reason and marks the row again.
  list.setPlaying(0, null, 'Refused');
  await drawn();
  expect([textOf('.preview-slot'), textOf('.channel-row.playing')]).toEqual([['Refused'], []]);
  list.setPlaying(0);
  await drawn();
  expect([textOf('.preview-slot'), textOf('.playing .channel-number')]).toEqual([[''], ['1']]);
});

test('a preview follows its channel when the list changes', async () => {
  await showChannels('UK > One HD', 'UK > Two HD', 'UK > Two SD');
  await open();
  await press('select');
  // The player has moved on to index 1 by itself, so the preview has to name Two although One was
  // selected.
  list.setPlaying(1);
  await open();
  expect(textOf('.preview-name')).toEqual(['Two']);
  // One has a single version, so there is nothing to pick; Two has two, and either index would
  // stand for the station.
  expect([list.openPlayerVersionPicker(0), list.openPlayerVersionPicker(2)]).toEqual([false, true]);
});

test('favourite mode stars a station, and takes every star of its versions away', async () => {
  const channels = await showChannels('UK > One 4K', 'UK > One HD', 'UK > Two HD');
  const [uhd, hd, two] = channels.map(streamKey);
  // The star is on the 4K version, yet the row plays HD by itself. Taking the star away has to
  // find it on 4K, and setting it again puts it on HD.
  StorageService.setFavorites([uhd!, two!]);
  // With favourites present the list would open with them, so all channels are asked for
  // explicitly.
  StorageService.setLiveGroup('builtin:all');
  await open();
  await press('green', 'select');
  expect(StorageService.getFavorites()).toEqual([two]);
  await press('select');
  expect(StorageService.getFavorites()).toEqual([two, hd]);
  expect(textOf('.channel-star')).toHaveLength(2);
  // In this mode OK stars and does not play. Back ends the mode, and after that OK plays again.
  expect(played).toEqual([]);
  expect(list.handleBack()).toBe(true);
  await press('down', 'select');
  expect(played).toEqual(['2 mini']);
});

test('regions unfold in place, and stay open around the group that is shown', async () => {
  await showChannels('UK | NEWS > One', 'UK | SPORT > Two', 'DE | SPORT > Drei', 'DE | NEWS > Vier');
  await open();
  const folded = groups();
  expect(folded).toHaveLength(2);
  await press('left');
  // From "All", four steps down lead past the rows that groups leaves out, to the first region.
  for (let i = 0; i < 4; i++) await press('down');
  await press('select');
  expect(groups()).toEqual([folded[0], 'NEWS', 'SPORT', folded[1]]);
  await press('down', 'select');
  expect(textOf('.group-row.active .group-name')).toEqual(['NEWS']);
  // OK on an open region whose group is not itself shown first shows the region; the second OK
  // folds it.
  await press('up', 'select', 'select'); // shows the region, then folds it
  expect(groups()).toEqual(folded);

  const remembered = StorageService.getLiveGroup();
  await press('up', 'select'); // the switch to the provider's own groups
  expect(groups()).toEqual(['UK | NEWS', 'UK | SPORT', 'DE | SPORT', 'DE | NEWS']);
  // The group shown before does not exist in the other view, so "All" is shown, but the remembered
  // group is not overwritten by that.
  expect(textOf('.group-row.active .group-name')).toEqual(['All']);
  expect(StorageService.getLiveGroup()).toBe(remembered);
});

test('thousands of stations take a few rows, and the focus stays where the keys put it', async () => {
  await showChannels(...Array.from({ length: 5000 }, (_, i) => `UK > Station ${i} North`));
  await open();
  for (let i = 0; i < 300; i++) expect(list.handleAction('down')).toBe(true);
  expect(focused()?.textContent).toBe('Station 300 North');
  // Rows are drawn only around what is in sight, so their number must not grow with the 5000
  // stations.
  expect(container.querySelectorAll('.channel-row').length).toBeLessThanOrEqual(60);
  const column = container.querySelector<HTMLElement>('.channel-column')!;
  const isInSight = () => {
    const row = container.querySelector('.channel-row.focused')!.getBoundingClientRect();
    return row.top >= column.getBoundingClientRect().top && row.bottom <= 1026;
  };
  expect(isInSight()).toBe(true);

  await vi.waitFor(() => {
    // 88 is the distance from one row to the next in pixels, which puts station 4000 at the top.
    // It is set again on each try until the rows there have been drawn.
    column.scrollTop = 88 * 4000; // with the wheel: the focused row is gone
    expect(textOf('.channel-name')).toContain('Station 4000 North');
  });
  // The focused row is no longer drawn, so the key takes up the focus at the top of what is in
  // sight instead of going on from station 300.
  await press('down');
  expect(focused()?.textContent).toBe('Station 4000 North');
  // Numbers count from one, indexes from zero: 7 plays index 6, and at full size without a preview
  // first. 5001 is one more than there are, and nothing happens.
  list.handleAction('number', { number: 7 });
  await drawn();
  expect(played).toEqual(['6 full']);
  expect(focused()?.textContent).toBe('Station 6 North');
  expect(isInSight()).toBe(true);
  list.handleAction('number', { number: 5001 });
  expect(played).toHaveLength(1);
});

test('arrows lead through the columns, and leave the top to the tab bar', async () => {
  // Two playlists, so that there are tabs above the groups for the focus to go to.
  StorageService.setPlaylists([
    { id: 'a', name: 'Home', url: 'http://a.tv/list' },
    { id: 'b', name: 'Away', url: 'http://b.tv/list' },
  ]);
  await showChannels('UK > One', 'UK > Two');
  await open();
  expect(focused()?.textContent).toBe('One');
  // False leaves the key to the tab bar above. From the groups the playlist tabs come first, so
  // there it takes a second press.
  expect(list.handleAction('up')).toBe(false);
  await press('left');
  expect(focused()?.textContent).toBe('All');
  expect(list.handleAction('up')).toBe(true);
  expect(container.querySelector('.source-tab.focused')).not.toBeNull();
  expect(list.handleAction('up')).toBe(false);
  await press('left');
  expect(container.querySelector('.live-side')?.classList).toContain('is-open');
  // Nine presses are more than the side column has buttons. Those at its end still count as
  // handled and do not leave the list.
  for (let i = 0; i < 9; i++) expect(list.handleAction('down')).toBe(true);
  await press('right', 'right', 'down', 'select');
  await press('right');
  expect(container.querySelector('.preview-video.focused')).not.toBeNull();
  await press('select', 'left');
  expect(played).toEqual(['1 mini', '1 full']);
  expect(focused()?.textContent).toBe('Two');
});

test('an unfinished programme says how far it was seen, and goes once the archive has dropped it', async () => {
  const [channel] = await showChannels('UK > One');
  const start = Date.now() - 7_200_000;
  const progress = {
    channelKey: streamKey(channel!),
    progStart: start,
    progEnd: start + 3_600_000,
    title: 'Evening News',
    description: '',
    icon: '',
    position: 1800,
    duration: 0,
    updatedAt: start,
    completed: false,
  };
  const items = vi.spyOn(recentlyWatched, 'getItems');
  items.mockReturnValue([
    { kind: 'catchup', channel: channel!, channelIndex: 0, updatedAt: start, progress },
  ]);
  // Null means that the archive no longer has the programme. Single answers below override it for
  // one question each.
  const archive = vi.spyOn(recentlyWatched, 'catchupInfo').mockResolvedValue(null);
  StorageService.setLiveGroup(RECENTLY_WATCHED);
  await open();
  expect(textOf('.channel-detail')).toEqual(['One - Resume at 30:00']);
  expect(container.querySelector<HTMLElement>('.progress-bar > *')?.style.width).toBe('50%');
  archive.mockResolvedValueOnce({ start, end: start, title: '', description: '', icon: '' });
  await press('select');
  expect(played).toEqual(['0 full']);
  played = [];
  archive.mockResolvedValueOnce({ start, end: start, title: '', description: '', icon: '' });
  // Not awaited, so that deactivate comes while the answer is still pending. The late answer must
  // not start the player.
  list.handleAction('select');
  list.deactivate(); // the viewer goes elsewhere before the archive has answered
  await drawn();
  expect(played).toEqual([]);
  items.mockReturnValue([]);
  // Now the archive answers null and the entry is gone, so OK plays nothing and the list says that
  // it is empty.
  await press('select');
  await vi.waitFor(() => expect(textOf('.column-message')).toEqual(['Nothing watched yet']));
  expect(played).toEqual([]);
});

test('a key brings the focus back that the pointer took away, also at the end of the list', async () => {
  await showChannels('UK | NEWS > One', 'UK | NEWS > Two');
  await open();
  await press('down');
  // The pointer takes the focus away altogether. The key brings it back to the row where it was,
  // which is the last one, so it has nowhere further to go.
  container.dispatchEvent(new PointerEvent('pointerleave'));
  expect(focused()).toBeNull();
  await press('down');
  expect(focused()?.textContent?.trim()).toBe('Two');
});

test('a changed list is drawn when it is ready; a key that comes before means the row that the viewer sees', async () => {
  await showChannels('UK > One', 'UK > Two');
  await open();
  await press('down');
  await showChannels('UK > New', 'UK > One', 'UK > Two');
  // The store has changed but the list has not been drawn, so the viewer still sees Two in the
  // second row. OK has to play Two, now at index 2, and not One, which has moved to index 1.
  expect(textOf('.channel-name')).toEqual(['One', 'Two']);
  await press('select');
  expect(played).toEqual(['2 mini']);

  await showChannels('UK > Two');
  await vi.waitFor(() => expect(textOf('.channel-name')).toEqual(['Two']));
});

test('one OK draws the list once, and lays the picture out only when its place has moved', async () => {
  const [, two] = await showChannels('UK > One', 'UK > Two');
  await open();
  await press('down');
  // The preview is part of each drawing of the list, so counting its markup counts the drawings.
  const drawings = vi.spyOn(LivePreview.prototype, 'markup');
  await press('select');
  expect([played, textOf('.preview-name')]).toEqual([['1 mini'], ['Two']]);
  expect([drawings.mock.calls.length, layOut.mock.calls.length]).toEqual([1, 0]);

  StorageService.toggleFavorite(streamKey(two!));
  // Two changes within one frame are drawn together: one more drawing, not two.
  StorageService.setFavorites([]);
  await drawn();
  expect(drawings).toHaveBeenCalledTimes(2);
  // The drawing finds the picture's place moved, and only then are the player's bounds laid out
  // anew.
  container.style.top = '20px';
  list.render();
  await drawn();
  expect(layOut).toHaveBeenCalledOnce();
});

test('empty favourites lead to the channels, where OK marks them', async () => {
  const [one] = await showChannels('UK > One', 'UK > Two');
  await open();
  // The button stands where the channels would be, so right leads to it. The first OK presses it
  // and starts marking among all channels, and the second stars One.
  await press('red', 'right');
  expect(textOf('.focused')).toEqual(['Add favorites']);
  await press('select', 'select');
  expect(StorageService.getFavorites()).toEqual([streamKey(one!)]);
});

test('the last favourite removed leaves the focus with the groups, any other with its neighbour', async () => {
  const channels = await showChannels('UK > One', 'UK > Two', 'UK > Three');
  StorageService.setFavorites(channels.map(streamKey));
  await open();
  // Removing Two hands the focus to Three, which moves up into its place. Three is then the last
  // row, so its removal leaves the focus on One. With no rows left, it goes to the group.
  await press('green', 'down', 'select');
  expect(focused()?.textContent).toBe('Three');
  await press('select');
  expect(focused()?.textContent).toBe('One');
  await press('select');
  expect(focused()?.textContent).toBe('Favorites');
});

test('an editor sees each channel by itself, marks rows that don’t know it, and finds a moved one again', async () => {
  await showChannels('UK > One HD', 'UK > One SD', 'UK > Two');
  let isChannelEditing = false;
  let refocus: string | null = null;
  let hooks!: ListEditorHooks;
  const editor: Partial<ListEditor> = {
    isManagingFavorites: false,
    // A getter, so the list sees the current value whenever it asks; a plain property would keep
    // the false of the beginning.
    get isChannelEditing() {
      return isChannelEditing;
    },
    enterEditMode: () => {
      isChannelEditing = true;
      hooks.render();
    },
    // Takes OK while editing, which is why nothing is played at the end.
    handleAction: (action) => isChannelEditing && action === 'select',
    handleBack: () => isChannelEditing,
    markChannel: (row) => (isChannelEditing ? { ...row, marks: [html`<i>${row.channel.name}</i>`] } : row),
    markGroup: (row) => ({ ...row, states: isChannelEditing ? 'grabbed' : '' }),
    takeRefocusKey: (key) => refocus ?? key,
    renderFooter: () => html`<footer>Done</footer>`,
  };
  openList((_container, _navigator, given) => {
    hooks = given;
    const nothing = () => null;
    // Whatever the list calls that is not defined above answers null. This also checks that rows
    // without marks from the editor are still drawn.
    return new Proxy(editor, { get: (known, name) => Reflect.get(known, name) ?? nothing }) as ListEditor;
  });
  await open();
  expect(textOf('.channel-name')).toEqual(['One', 'Two']);
  await press('yellow');
  // Before editing, both versions of One share a row; now each channel has its own. The footer
  // takes the place of the preview.
  expect(textOf('.channel-row i')).toEqual(['One HD', 'One SD', 'Two']);
  expect(textOf('.grabbed .group-name')).toEqual(textOf('.group-name'));
  expect([textOf('footer'), textOf('.preview-pane')]).toEqual([['Done'], []]);
  // The key of a moved channel by its index: 2 is Two, and the next drawing has to put the focus
  // there instead of leaving it on the first row.
  refocus = 'ch:2';
  await press('select');
  hooks.render();
  await drawn();
  expect([focused()?.textContent, played]).toEqual(['Two', []]);
});
