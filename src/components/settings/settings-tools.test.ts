/*
 * Drives a settings view in a real page and checks the parental lock, the reset of channel edits,
 * the player log and the formatting of cache sizes. Each test starts from cleared storage,
 * unlocked groups, a known PIN and a new page, then fills the stores and draws the view itself. It
 * acts through clicks and key actions and compares what the buttons say with what the stores hold.
 * Storage, channel store and customization are shared by all tests, so the hooks must put them
 * back. The log test also measures positions and therefore needs the real layout and styles.
 */
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { provider } from '../../../tests/provider/in-pages';
import { categoryPrefs, lockedOverrideIds, setCategoriesLocked } from '../../services/catalog/category-prefs';
import { storeCatalogIndex } from '../../services/catalog/stored-index';
import { channelCustomization } from '../../services/channels/channel-customization';
import { channelStore } from '../../services/channels/channel-store';
import { createLogger } from '../../services/log/logger';
import { parentalLock } from '../../services/parental/parental-lock';
import { newChannel } from '../../services/playlist/channel';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { formatBytes, usedShare } from './cache-usage';
import { openSettings } from './settings-page.fixture';
import type { SettingsView } from './settings-view';

/**
 * Category locks are filed under the account's id, so 'a' comes back below where the stored
 * preferences are read.
 */
const ACCOUNT: PlaylistSource = {
  id: 'a',
  url: provider,
  source: 'xtream',
  xtream: { username: 'alice', password: 's3cret' },
};

let page: HTMLElement;
let view: SettingsView;

// The result is returned, so that Vitest waits for it before the first test if it is a promise.
beforeAll(() => StorageService.init());

// Locks that an earlier test left are taken away through the customization itself, and the PIN is
// set after the clearing, which could otherwise remove it.
beforeEach(() => {
  StorageService.clearAll();
  channelCustomization.setGroupsLocked(channelCustomization.lockedGroupKeys(), false);
  parentalLock.setPin('1234');
  // The parentheses make this an assignment to the outer variables; a statement that begins with a
  // brace would be read as a block.
  ({ view, page } = openSettings());
});

afterEach(() => {
  page.remove();
  channelStore.reset();
});

/**
 * Makes one channel for each group, named like the group. Without arguments the store holds no
 * channels and the view is simply drawn. The drawing comes last, so that the buttons speak of the
 * new channels.
 */
async function showGroups(...groups: string[]): Promise<void> {
  const channels = groups.map((group) => ({ ...newChannel(group, `http://tv.example/${group}`), group }));
  await channelStore.holdChannels({ channels, epgSources: [] }, () => true);
  view.render();
}

/** Opens a picker of the parental lock. */
async function pick(kind: string): Promise<void> {
  page.querySelector<HTMLElement>(`[data-parental="pick-${kind}"]`)!.click();
  // The picker may appear some time after the click, so this waits until it is there. Keys that
  // are sent too early would act on the page behind it.
  await expect.poll(() => view.lockPicker.visible).toBe(true);
}

const summaryOf = (kind: string) => page.querySelector(`[data-parental="pick-${kind}"]`)!.textContent;

test('a question for the PIN that the pointer opened leaves the focus on its button', () => {
  view.render();
  const button = page.querySelector<HTMLElement>('[data-parental="change-pin"]')!;
  button.click();
  // Sent by hand, as no real pointer moves in this test. It must come before the Escape key below,
  // while the question is still open.
  button.dispatchEvent(new CustomEvent('nav:unhover', { bubbles: true })); // the question covers it
  window.dispatchEvent(new KeyboardEvent('keydown', { keyCode: 27 }));
  expect([view.pinPrompt.visible, button.matches('.focused')]).toEqual([false, true]);
});

test('names that look adult are locked when nothing else was chosen; one OK takes a lock away', async () => {
  await showGroups('XXX', 'News', '18+ Films');
  // Opening the picker is what proposes the locks: until then the group 'XXX' is there, but
  // nothing is locked.
  expect(summaryOf('live')).toBe('None locked');
  await pick('live');
  // Leaving without a choice accepts the proposal, so both names that look adult are locked and
  // 'News' is not.
  view.handleAction('back');
  expect(channelCustomization.lockedGroupKeys()).toEqual(['XXX', '18+ Films']);
  await pick('live');
  // The picker starts on the first group, 'XXX', so one OK unlocks that and leaves '18+ Films'.
  view.handleAction('select');
  view.handleAction('back');
  expect(summaryOf('live')).toBe('18+ Films');
});

test('the lock picker unlocks nothing that it did not list', async () => {
  // The third group has no channel in the store, so the picker can't list it. Its lock must
  // survive when the picker writes its result back.
  channelCustomization.setGroupsLocked(['A', 'B', 'of a source that is off'], true);
  await showGroups('A', 'B', 'C');
  expect(summaryOf('live')).toBe('A, B, of a source that is off');
  await pick('live');
  view.handleAction('select'); // A
  view.handleAction('back');
  expect(channelCustomization.lockedGroupKeys()).toEqual(['B', 'of a source that is off']);
});

test('categories of films are locked for their account; what was typed elsewhere stays', async () => {
  StorageService.setPlaylists([ACCOUNT]);
  await showGroups();
  const address = page.querySelector<HTMLInputElement>('#epg-url')!;
  // Typed but not saved. Closing the picker has to leave this very element in the page: if the
  // page were redrawn, `isConnected` would be false and the last check would fail.
  address.value = 'http://new.example/g.xml';
  await pick('movies');
  view.handleAction('select');
  view.handleAction('back');
  expect(lockedOverrideIds(categoryPrefs('a', 'movies'))).toHaveLength(1);
  expect(summaryOf('movies')).toMatch(/[A-Z]/); // its name, not its number
  expect(summaryOf('series')).toBe('None locked');
  expect(address.isConnected && address.value).toBe('http://new.example/g.xml');
});

test('after a start, too, locked categories bear their names', async () => {
  // An id of its own keeps this account apart from 'a', whose categories another test loads.
  StorageService.setPlaylists([{ ...ACCOUNT, id: 'read before' }]);
  setCategoriesLocked('read before', 'series', ['7'], true);
  // Only the stored index knows that category 7 is called 'Crime'; the lock itself keeps the bare
  // id.
  await storeCatalogIndex('read before', {
    ...{ kind: 'series', entries: [], syncedAt: Date.now(), rulesVersion: 1 },
    categories: [{ id: '7', name: 'Crime', count: 0, ruleId: '' }],
  });
  view.render();
  // The names are read from storage after the drawing, so the summary is polled until it has them.
  await expect.poll(() => summaryOf('series')).toBe('Crime');
});

test('edits that are reset take their time corrections back', async () => {
  const start = Date.now() - 3_600_000;
  // A correction of 60 minutes, which is 3,600,000 ms: the progress below is filed under the
  // corrected start.
  channelCustomization.setEpgOffsetDelta('k', 60);
  const watched = {
    channelKey: 'k',
    progStart: start,
    progEnd: start + 60_000,
    position: 600,
    updatedAt: start,
  };
  const progress = { ...watched, title: '', description: '', icon: '', duration: 1800, completed: false };
  StorageService.setCatchupProgress(progress, 7);
  await showGroups('News');
  document.getElementById('reset-customization')!.click();
  // The prompt is looked for in the whole document, and `:not(.hidden)` passes over prompts that
  // are there but closed.
  document.querySelector<HTMLElement>('.confirmation-prompt:not(.hidden) [data-key="confirm"]')!.click();
  expect(channelCustomization.overrideFor('k')).toBeNull();
  // Without the correction the programme starts an hour earlier, so its progress must now be found
  // there, with the position unchanged.
  expect(StorageService.getCatchupProgress('k', start - 3_600_000)?.position).toBe(600);
});

test('a long player log has the focus while it is read page by page', async () => {
  const player = createLogger('Player');
  for (let line = 0; line < 60; line++) player.info(`line ${line}`);
  StorageService.setPlaylists([ACCOUNT]);
  view.render();
  const click = (id: string) => document.getElementById(id)!.click();
  click('settings-advanced');
  click('player-log-show');
  const lines = document.getElementById('player-log')!.textContent.split('\n');
  expect(lines).toHaveLength(50);
  expect(lines[0]).toMatch(/ I \[Player\] line 59$/); // the newest first
  // The cache display arrives later and could move what stands around it, so the measuring waits
  // for it.
  await expect.poll(() => page.querySelector('.cache-ring')).not.toBeNull();
  const column = page.querySelector('.settings-column')!;
  const log = document.getElementById('player-log')!;
  const readOn = async (key: 'down' | 'up') => {
    view.handleAction(key);
    // Scrolling counts as finished when the position has stayed the same for five frames in a row;
    // one frame with movement starts the count again.
    for (let [still, top] = [0, -1]; still < 5; still = top === column.scrollTop ? still + 1 : 0) {
      top = column.scrollTop;
      await new Promise(requestAnimationFrame);
    }
  };
  view.nav.focus(document.getElementById('player-log-show'));
  await readOn('down');
  expect(view.nav.focused).toBe(log);
  const start = log.getBoundingClientRect().top;
  await readOn('down');
  expect(start - log.getBoundingClientRect().top).toBeCloseTo(787, 0);
  // While the end of the log lies below the column's edge, Down scrolls and the focus stays. Only
  // the press after that moves on to the next control.
  while (log.getBoundingClientRect().bottom > column.getBoundingClientRect().bottom) await readOn('down');
  expect(view.nav.focused).toBe(log);
  await readOn('down');
  expect(view.nav.focused!.id).toBe('index-query');
  await readOn('up');
  // The same in the other direction: the start of the log must be in sight before Up leaves it.
  while (log.getBoundingClientRect().top < column.getBoundingClientRect().top) await readOn('up');
  expect(view.nav.focused).toBe(log);
  await readOn('up');
  expect(view.nav.focused!.id).toBe('player-log-show');
});

// Three digits are kept: 1.50, 12.3, 100. A negative size reads as zero, and GiB is the largest
// unit, so 5000 of them aren't converted further.
test.each([
  [-1, '0 B'],
  [512, '512 B'],
  [1536, '1.50 KiB'],
  [12.34 * 1024 ** 2, '12.3 MiB'],
  [100 * 1024 ** 2, '100 MiB'],
  [5000 * 1024 ** 3, '5000 GiB'],
])('%d bytes read %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

// A budget of 0 gives 0.0 instead of a division by zero, and 9 of 3 bytes stop at 100.0 instead of
// 300.
test.each([
  [1, 0, '0.0'],
  [1, 3, '33.3'],
  [9, 3, '100.0'],
])('%d of %d bytes are %s percent', (bytes, budget, percent) => {
  expect(usedShare(bytes, budget)).toBe(percent);
});
