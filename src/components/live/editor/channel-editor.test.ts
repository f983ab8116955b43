/*
 * Drives the channel editor through a real channel list, with key actions, Back and dispatched DOM
 * events, and checks what is drawn and stored. Storage and customizations are emptied before a
 * test, and a new list is opened with a `ChannelEditor` in it. A test then calls `open` to fill
 * the store and focus the first channel, before it uses `press`, `choose` or `type`. These wait
 * for the drawing, so that the small readers such as `names` and `focused` see its result. The
 * channel store and the guide store are shared between the tests, so what a test puts there by
 * hand has to be taken out again.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channelCustomization } from '../../../services/channels/channel-customization';
import { channelStore } from '../../../services/channels/channel-store';
import { epgStore } from '../../../services/guide/epg-store';
import { FAVORITES, RECENTLY_WATCHED } from '../../../services/playlist/channel';
import { streamKey } from '../../../services/sources/stream-keys';
import { StorageService } from '../../../services/storage/storage-service';
import type { KeyAction } from '../../toolkit/key-action';
import type { ChannelList } from '../channel-list';
import { drawn, openChannelList, showChannels } from '../channel-list.fixture';
import type { CreateListEditor } from '../list-editor';
import { ChannelEditor } from './channel-editor';

let container: HTMLElement;
let list: ChannelList;
const onChannelSelect = vi.fn();

beforeAll(() => StorageService.init());

beforeEach(async () => {
  vi.clearAllMocks();
  StorageService.clearAll();
  await StorageService.clearUserData();
  channelCustomization.reset();
  // Provider's groups are the default here; a test that wants the simplified categories switches
  // over before it calls `open`.
  StorageService.setLiveCategoryView('provider');
  const createEditor: CreateListEditor = (...context) => new ChannelEditor(...context);
  ({ list, container } = openChannelList({ onChannelSelect, createEditor }));
  // Vitest runs a function returned from `beforeEach` after the test. Leaving the edit mode also
  // stops the shared store from including hidden channels, which would otherwise reach the next
  // test.
  return () => list.exitEditMode();
});

/** Channels written as "group > name", in the store and on the screen, with the focus on the first. */
async function open(...lines: string[]): Promise<string[]> {
  const channels = await showChannels(...lines);
  list.highlightEntryPoint();
  await drawn();
  // The stream keys come in the order of the lines, so a test can destructure them: `[one, two]`.
  return channels.map(streamKey);
}

async function press(...actions: KeyAction[]): Promise<void> {
  // Back has an entry point of its own in the list; the other actions go through `handleAction`.
  for (const action of actions) {
    if (action === 'back') list.handleBack();
    else list.handleAction(action);
  }
  await drawn();
}

/** Opens the menu of the focused row and chooses the entry of that name. */
async function choose(label: string): Promise<void> {
  await press('select');
  const options = [
    ...document.querySelectorAll<HTMLElement>('.action-menu:not(.hidden) .action-menu-option'),
  ];
  // The label must match the whole text. Without such an entry the test fails right here, on the
  // missing element.
  options.find((option) => option.textContent === label)!.click();
  await drawn();
}

async function type(text: string): Promise<void> {
  // Types into whatever has the keyboard, so the field must be open and focused already. The text
  // replaces the old value as a whole, and Enter confirms it.
  const field = document.activeElement as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  await drawn();
}

const textOf = (selector: string) =>
  [...container.querySelectorAll(selector)].map((element) => element.textContent?.trim() ?? '');
const names = () => textOf('.channel-name');
/**
 * The first three rows of the rail don't come from the channels of a test, so they are cut off.
 */
const groups = () => textOf('.group-name').slice(3);
/**
 * Undefined when no row is marked, for instance while the focus is on a button.
 */
const focused = () => container.querySelector('.focused .channel-name, .focused .group-name')?.textContent;
const isMenuOpen = () => document.querySelector('.action-menu:not(.hidden)') !== null;
const toast = () => document.querySelector('.toast.visible')?.textContent;

test('the focus follows a channel that is moved, hidden and renamed; what is hidden goes when the editing ends', async () => {
  // "Three" starts in the third place. Two steps up bring it to the first; the third step finds no
  // neighbour and must change nothing, nor let the focus go.
  await open('UK > One', 'UK > Two', 'UK > Three');
  await press('down', 'down', 'yellow');
  await choose('Move');
  await press('up', 'up', 'up'); // once more than there is room
  expect([names(), focused()]).toEqual([['Three', 'One', 'Two'], 'Three']);
  // OK drops the channel, green hides it and blue opens its name field; all three must still mean
  // the same row.
  await press('select', 'green', 'blue');
  await type('Drei');
  expect([names(), focused()]).toEqual([['Drei', 'One', 'Two'], 'Drei']);
  expect(textOf('.hidden-entry .channel-name, .hidden-entry .channel-badge')).toEqual(['Drei', 'Hidden']);
  // The focus leaves the hidden row first, because that row disappears with the edit mode and
  // couldn't keep it.
  await press('down', 'back');
  await vi.waitFor(() => expect([names(), focused()]).toEqual([['One', 'Two'], 'One']));

  await press('yellow');
  expect([names(), focused()]).toEqual([['Drei', 'One', 'Two'], 'One']);
  await press('up', 'blue');
  await type(' '); // the provider's name again
  expect(names()).toEqual(['Three', 'One', 'Two']);
  expect(onChannelSelect).not.toHaveBeenCalled();
});

test('"Done" leads back to the channel that was edited, far down in the list', async () => {
  await open(...Array.from({ length: 60 }, (_, number) => `UK > Channel ${number}`));
  // Forty steps down from "Channel 0" reach "Channel 40". One more inside the edit mode makes
  // "Channel 41" the last edited row, then the focus goes right to "Done".
  await press(...Array<KeyAction>(40).fill('down'), 'yellow');
  await press('down', 'right', 'select');
  await vi.waitFor(() => expect([list.isEditing, focused()]).toEqual([false, 'Channel 41']));
  await drawn();
  const { top } = container.querySelector('.focused')!.getBoundingClientRect();
  expect(top).toBeGreaterThan(96);
});

test('after a reload without the channel that was being moved, OK means the row with the focus again', async () => {
  await open('UK > One', 'UK > Two');
  await press('yellow');
  await choose('Move');
  expect(textOf('.hint-bar')[0]).toContain('Drop');
  // Only "Two" is left in the store while "One" is grabbed. The editor has to let go of it by
  // itself, or the hint would go on offering to drop a channel that is gone.
  await channelStore.holdChannels({ channels: [channelStore.channels[1]!], epgSources: [] }, () => true);
  await vi.waitFor(() => expect(names()).toEqual(['Two']));
  expect(textOf('.hint-bar')[0]).not.toContain('Drop');
});

test('Back from a menu that the mouse opened marks its row again', async () => {
  await open('UK > One', 'UK > Two');
  await press('yellow');
  const row = container.querySelector<HTMLElement>('.channel-row')!;
  row.click();
  // Takes the mark off the row, as when the pointer is no longer over it; the expectation below
  // checks this before Back is pressed.
  row.dispatchEvent(new CustomEvent('nav:unhover', { bubbles: true })); // the menu lies over it
  expect([isMenuOpen(), focused()]).toEqual([true, undefined]);
  await press('back');
  expect([isMenuOpen(), focused()]).toEqual([false, 'One']);
});

test("a name that was left as it is stays the provider's", async () => {
  const [one] = await open(' > One');
  await press('yellow', 'blue');
  await type('One');
  // Confirming an unchanged name must store nothing, or a later new name from the provider would
  // stay covered by the old one.
  expect(channelCustomization.overrideFor(one!)).toBeNull();
});

test('Escape takes back a name that is being typed, and leaves no field without the keyboard', async () => {
  await open('News > One');
  const pressEscape = () =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  await press('yellow', 'blue');
  pressEscape();
  await drawn();
  expect([names(), focused()]).toEqual([['One'], 'One']);
  await choose('Move to group');
  // One step up from the first entry wraps round to the last, which asks for the name of a new
  // group.
  await press('up', 'select');
  pressEscape();
  // Escape closes only the prompt; the list of groups is open again behind it.
  expect([document.querySelector('.name-prompt-dialog')!.checkVisibility(), isMenuOpen()]).toEqual([
    false,
    true,
  ]);
});

test('groups are moved, renamed, hidden and made; no two have the same name', async () => {
  await open('News > One', 'Sport > Two', 'new > Three');
  // From the first row of the rail, four steps down pass the three fixed rows and "News" and end
  // on "Sport".
  await press('yellow', 'left', 'down', 'down', 'down', 'down');
  expect(focused()).toBe('Sport');
  await choose('Move');
  await press('down', 'select', 'blue');
  // The comparison ignores case and surrounding spaces, so this is "News" again. The field stays
  // open after the refusal, which is why the next name can be typed at once.
  await type(' NEWS ');
  expect(toast()).toBe('A group with that name already exists.');
  await type('Games');
  await press('green');
  expect([groups(), focused()]).toEqual([['News', 'new', 'Games'], 'Games']);
  expect(textOf('.group-row.hidden-entry .group-name')).toEqual(['Games']);

  await press('right');
  await choose('Move to group');
  await press('down', 'down', 'select'); // the provider's group "new", not the choice of that name
  // The dialog may not have been drawn at all yet, hence falsy instead of false.
  expect(document.querySelector('.name-prompt-dialog')?.checkVisibility()).toBeFalsy();
  expect(channelStore.channels[0]).toMatchObject({ name: 'One', group: 'new' });
  await choose('Move to group');
  await press('up', 'select');
  await type('games');
  expect(toast()).toBe('A group with that name already exists.');
  await type('Mine');
  expect(channelStore.channels[0]).toMatchObject({ name: 'One', group: 'Mine' });
  expect(groups()).toContain('Mine');
});

test('a simplified category is hidden with all its groups, and nothing else is done to it', async () => {
  StorageService.setLiveCategoryView('simple');
  await open('UK | NEWS > One', 'UK | SPORT > Two', 'DE | NEWS > Drei');
  await press('yellow', 'left', 'down', 'down', 'down', 'blue');
  expect(toast()).toContain('can only be hidden');
  await press('green');
  const hidden = textOf('.group-row.hidden-entry .group-name');
  // One category row is hidden, yet the channels of its groups have to carry the mark too. The
  // second green must take back all of it.
  expect(hidden).toHaveLength(1);
  expect(textOf('.hidden-entry .channel-name').length).toBeGreaterThan(0);
  await press('green');
  expect(textOf('.hidden-entry')).toEqual([]);
});

test('a drag starts after 8 pixels, moves only among its kind, and the click that ends it selects nothing', async () => {
  await open('UK > One', 'UK > Two', 'UK > Three');
  await press('yellow');
  // `dy` counts from the middle of the row: -1 is just inside the upper half, 1 just inside the
  // lower.
  const send = (type: string, row: Element, dy: number) => {
    const { top, height } = row.getBoundingClientRect();
    const place = { clientX: 900, clientY: top + height / 2 + dy, button: 0, bubbles: true };
    row.dispatchEvent(type === 'click' ? new MouseEvent(type, place) : new PointerEvent(type, place));
  };
  const row = (name: string) =>
    [...container.querySelectorAll('.channel-row')].find((element) => element.textContent?.includes(name))!;
  send('pointerdown', row('One'), 0);
  send('pointermove', row('One'), 7);
  await drawn();
  expect(textOf('.grabbed')).toEqual([]);
  send('pointermove', row('One'), 8);
  await drawn();
  expect(textOf('.grabbed .channel-name')).toEqual(['One']);
  // A group is no place for a channel, so this move must leave the order alone.
  send('pointermove', container.querySelector('.group-row')!, 0);
  // Just above the middle of "Three" means before it, which gives Two, One, Three. Just below, as
  // in the next move, means after it: Two, Three, One.
  send('pointermove', row('Three'), -1);
  await drawn();
  expect([names(), focused()]).toEqual([['Two', 'One', 'Three'], 'One']);
  send('pointermove', row('Three'), 1);
  await drawn();
  send('pointerup', row('One'), 0);
  // The browser sends a click after the button is released, and this one belongs to the drag. The
  // next press without a movement must open the menu again, so only one click may be swallowed.
  send('click', row('One'), 0);
  await drawn();
  expect(names()).toEqual(['Two', 'Three', 'One']);
  expect(isMenuOpen()).toBe(false);
  send('pointerdown', row('Two'), 0);
  send('pointerup', row('Two'), 0);
  send('click', row('Two'), 0);
  expect(isMenuOpen()).toBe(true);
});

test('favourite mode outlasts a look at another section, and explains its keys when the list is back', async () => {
  await open(' > One');
  await press('green');
  expect(toast()).toContain('Favorite mode');
  list.deactivate();
  expect(toast()).toBeUndefined();
  list.onShown();
  expect(toast()).toContain('Favorite mode');
});

test('favourites are put in order and removed together', async () => {
  const [one, two, three] = await open('UK > One', 'UK > Two', 'UK > Three');
  StorageService.setFavorites([one!, two!, three!]);
  await press('red');
  await press('right', 'yellow');
  await choose('Move');
  // The first Back drops the favourite in its new place, the second ends the editing.
  await press('down', 'back', 'back');
  await vi.waitFor(() => expect(names()).toEqual(['Two', 'One', 'Three']));

  container.querySelector<HTMLElement>('[data-favorite-manage]')!.click();
  await drawn();
  await press('red');
  expect(toast()).toBe('Select at least one favorite first.');
  await press('blue', 'select', 'right', 'right', 'select'); // all but the one with the focus; then "Remove selected"
  expect(StorageService.getFavorites()).toHaveLength(1);
  expect(names()).toHaveLength(1);
  await press('yellow');
  expect(list.isEditing).toBe(false);
  expect(StorageService.getLiveGroup()).toBe(FAVORITES);
});

test('what was watched last is not edited', async () => {
  await open('UK > One');
  list.enterEditMode(RECENTLY_WATCHED);
  expect(list.isEditing).toBe(false);
});

test('a channel is shifted against its guide, never by more than twelve hours in all', async () => {
  const [one] = await open('UK > One');
  vi.spyOn(epgStore, 'findChannelId').mockReturnValue('guide::one');
  // The source itself is shifted by 60 minutes, so the total starts at +1 h although the channel
  // has no correction yet.
  vi.spyOn(epgStore, 'getSourceOffsetMinutes').mockReturnValue(60);
  await press('yellow');
  await choose('EPG time correction');
  expect(toast()).toContain('No EPG data');
  const programmes = epgStore.programmes as Record<string, unknown[]>;
  // One entry is enough for the channel to count as having programmes; its content doesn't matter
  // here.
  programmes['guide::one'] = [{}];
  const start = Date.now() - 3_600_000;
  const watched = { channelKey: one!, progStart: start, progEnd: start + 1_800_000, position: 600 };
  const texts = { title: 'News', description: '', icon: '' };
  const progress = { ...watched, ...texts, duration: 1800, updatedAt: start, completed: false };
  StorageService.setCatchupProgress(progress, 7);
  await choose('EPG time correction');
  const total = () => document.querySelector('.offset-total')?.textContent;
  expect(total()).toBe('+1 h');
  await press('right');
  expect([total(), channelCustomization.overrideFor(one!)?.epgOffsetDeltaMinutes]).toEqual([
    '+1 h 15 min',
    15,
  ]);
  // The correction of 15 minutes moves the programme's start by 900,000 ms, and the stored
  // position must be found under the new start.
  expect(StorageService.getCatchupProgress(one!, start + 900_000)?.position).toBe(600);
  await press('left');
  // Back at zero the whole override goes, instead of staying with a correction of 0.
  expect(channelCustomization.overrideFor(one!)).toBeNull();
  // Sixty steps of 15 minutes would be 15 h, and 16 h with the source's hour. The limit applies to
  // the total, so the channel's own share ends at 11 h.
  for (let step = 0; step < 60; step++) list.handleAction('right');
  expect(total()).toBe('+12 h');
  await press('back');
  expect(textOf('.offset-badge')).toEqual(['+12 h']);
  await choose('EPG time correction');
  await press('select', 'back');
  expect(textOf('.offset-badge')).toEqual([]);
  // The guide store outlives the test, and with this entry left the channel would still seem to
  // have programmes.
  delete programmes['guide::one'];
});
