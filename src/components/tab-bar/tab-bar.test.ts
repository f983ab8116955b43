/*
 * Drives the tab bar by key actions, clicks and DOM events and checks the focus, the search field,
 * the account menu and the calls that reach its owner. The handlers write their calls into one
 * shared list. The press helper sends keys and then returns and empties that list, so its result
 * also holds calls made since the list was last emptied, for example by a click or by typing. Two
 * tests check the avatar's letter and colour directly.
 */
import { beforeEach, expect, test } from 'vitest';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import type { KeyAction } from '../toolkit/key-action';
import { avatarColor, avatarLetter } from './account-switcher';
import { TabBar, type TabSection } from './tab-bar';

const ACCOUNTS: PlaylistSource[] = ['Ann', 'Bob'].map((name) => ({ id: name, name, url: 'http://tv.test' }));

const WITH_CATALOG: readonly TabSection[] = [
  { id: 'live', labelKey: 'nav.live' },
  { id: 'epg', labelKey: 'nav.epg' },
  { id: 'movies', labelKey: 'nav.movies', needsAccount: true },
  { id: 'series', labelKey: 'nav.series', needsAccount: true },
  { id: 'search', labelKey: 'nav.search' },
  { id: 'settings', labelKey: 'nav.settings' },
];
const BASIC = WITH_CATALOG.filter(({ needsAccount }) => !needsAccount);

let events: string[];
let bar: TabBar;

beforeEach(() => {
  document.body.replaceChildren();
  events = [];
  const log = (name: string) => (detail?: string) =>
    void events.push([name, detail].filter(Boolean).join(' '));
  bar = new TabBar({
    onSwitch: log('switch'),
    onEnter: log('enter'),
    onReturn: log('return'),
    onSearchQuery: log('query'),
    onSearchLeave: log('leave'),
    onSearchClose: log('close'),
    onSelectAccount: log('account'),
    // Made a string, because the filter in log would drop a plain false.
    onPointerMenu: (isOpen) => log('menu')(String(isOpen)),
  });
  // Must come before setShown, which builds the bar from the sections and needs the settings among
  // them.
  bar.setSections(WITH_CATALOG);
  bar.setShown(true);
});

function press(...actions: KeyAction[]): string[] {
  for (const action of actions) bar.handleAction(action);
  return events.splice(0);
}

const focused = () => document.querySelector('.tab-bar .focused')?.getAttribute('data-key');
const field = () => document.querySelector<HTMLInputElement>('.tab-bar input')!;

/**
 * Setting value fires no event, so the input event is sent by hand. The field doesn't get the
 * keyboard from this.
 */
function type(text: string): void {
  field().value = text;
  field().dispatchEvent(new Event('input'));
}

test.each<[boolean, number, string[]]>([
  [false, 0, ['live', 'epg', 'search', 'settings']],
  [true, 2, ['live', 'epg', 'movies', 'series', 'search', 'settings', 'account-avatar']],
])('with an account: %s, the focus goes round all that is there', (hasXtream, accounts, ring) => {
  bar.setSections(hasXtream ? WITH_CATALOG : BASIC);
  bar.setAccounts(ACCOUNTS.slice(0, accounts), 'Bob');
  bar.focus();
  // After the last stop, a step right wraps to the first, so the step left below must land on the
  // last one.
  for (const key of ring) {
    expect(focused()).toBe(key);
    press('right');
  }
  press('left');
  expect(focused()).toBe(ring.at(-1));
});

test('a section that is gone gives way to the live list', () => {
  bar.setActive('movies');
  bar.setSections(BASIC);
  bar.focus();
  expect(focused()).toBe('live');
  // The bar takes the section as active though it has no tab; the focus falls back to place 0,
  // which is live.
  bar.setActive('movies'); // a view that was left open
  bar.focus();
  expect(press('select')).toEqual(['switch live', 'enter live']);
});

test.each<[string, KeyAction[], string]>([
  ['a tab', ['right', 'right'], 'movies'],
  ['the account', ['left'], 'account-avatar'],
])('a load that ends while the viewer is on %s leaves the focus there', (_, keys, place) => {
  bar.setAccounts(ACCOUNTS, 'Ann');
  bar.focus();
  press(...keys);
  // A new array with the same sections. The focus is carried over by id, or, for the account, as
  // the place behind the last section.
  bar.setSections([...WITH_CATALOG]);
  bar.setAccounts(ACCOUNTS, 'Ann');
  // This section is active already, so the bar keeps the focus where the keys have moved it.
  bar.setActive('live');
  expect(focused()).toBe(place);
  // Now the place itself disappears: movies with the sections, the avatar with the accounts. Both
  // give way to the active section.
  bar.setSections(BASIC);
  bar.setAccounts([], '');
  expect(focused()).toBe('live');
});

// Back exits from live, or from a section reached by Back while the focus is still on its tab. An
// open menu rules it out, and closing the search forgets that the bar was reached by Back.
test.each<[string, boolean, KeyAction[], boolean]>([
  ['live', false, [], true],
  ['live', false, ['right'], true],
  ['movies', false, [], false], // came up by the up key
  ['movies', true, [], true],
  ['movies', true, ['right'], false],
  ['movies', true, ['right', 'right', 'select', 'back'], false], // out of the search box
  ['live', false, ['left', 'select'], false], // the account menu is open
])('on %s, reached by Back: %s, after %j Back leaves: %s', (section, byBack, keys, expected) => {
  bar.setAccounts(ACCOUNTS, 'Ann');
  bar.setActive(section);
  bar.focus(byBack);
  press(...keys);
  expect(bar.backExits).toBe(expected);
});

test('a chosen section is switched to, then entered', () => {
  bar.focus();
  expect(press('right', 'select')).toEqual(['switch epg', 'enter epg']);
  expect(bar.focused).toBe(false);
  bar.focus();
  // The focus had moved on to movies, but down returns to the active section: moving alone
  // switches nothing.
  expect(press('right', 'down')).toEqual(['return epg']);
});

test('the search field keeps text and caret while the bar is drawn again', () => {
  bar.focus();
  expect(press('left', 'left', 'select')).toEqual(['enter search']);
  type('news');
  field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true })); // chooses a character
  expect(document.activeElement).toBe(field());
  field().setSelectionRange(2, 2);
  bar.refresh();
  expect([field().value, field().selectionStart, document.activeElement]).toEqual(['news', 2, field()]);
  expect(field().getBoundingClientRect().width).toBeLessThanOrEqual(600);

  field().blur();
  expect(press('down')).toEqual(['query news', 'enter search']);
  bar.focus();
  type('  ');
  // Drops the query of the blank text, so the next line shows that down itself reports nothing.
  events.length = 0;
  expect(press('down')).toEqual([]);
  expect(press('back')).toEqual(['close']);
  expect([bar.searchOpen, bar.focused, field().value]).toEqual([false, true, '']);

  press('select');
  field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' })); // there is no result to go to
  expect([bar.focused, document.activeElement]).toEqual([true, field()]);
  field().blur();
  expect(press('left', 'down')).toEqual(['close', 'return search']); // the application names the section before
});

test('the search field keeps the focus when a question takes the keyboard in the middle of a word', () => {
  bar.focus();
  press('left', 'left', 'select');
  type('ne');
  // The blur redraws the bar, which marks the field as focused without the keyboard. That mark is
  // what lets the next letter bring the keyboard back.
  field().blur();
  expect(field().matches('.focused')).toBe(true);
  field().dispatchEvent(new KeyboardEvent('keydown', { key: 'w', bubbles: true }));
  expect(document.activeElement).toBe(field());
});

test('the account menu switches accounts and closes', () => {
  bar.setAccounts(ACCOUNTS, 'Bob');
  bar.focus();
  // The menu opens on Bob and ignores right, so select picks the current account. No menu events
  // appear, as they are reported only while the bar lacks the focus.
  expect(press('left', 'select', 'right', 'select')).toEqual([]); // Bob again
  expect(press('select', 'down', 'select')).toEqual(['account Ann']);
  press('select');
  expect(document.querySelector('.account-menu')).not.toBeNull();
  press('left');
  expect(document.querySelector('.account-menu')).toBeNull();

  bar.blur();
  document.querySelector<HTMLElement>('.account-button')!.click();
  // Opened by pointer over an unfocused bar, the menu reports its opening and its closing, the
  // latter before the account.
  expect(press('down', 'select')).toEqual(['menu true', 'menu false', 'account Bob']);
  expect(bar.focused).toBe(false);

  bar.focus();
  document.querySelector<HTMLElement>('.account-button')!.click();
  press('back');
  expect(focused()).toBe('account-avatar'); // where the menu was
});

test.each([
  [' ann', 'A'],
  ['élan', 'É'],
  ['42', '#'],
  [' ', '#'],
  ['中文', '中'],
])('the avatar of "%s" says %s', (name, letter) => {
  expect(avatarLetter(name)).toBe(letter);
});

test('the colour of an avatar follows from the name', () => {
  // For "abc" the hash goes 97, then 97 * 31 + 98 = 3105, then 3105 * 31 + 99 = 96354, and 96354 %
  // 360 is 234.
  expect([avatarColor('abc'), avatarColor('a')]).toEqual(['hsl(234, 55%, 45%)', 'hsl(97, 55%, 45%)']);
});

test('the focus stays in sight in a menu of many accounts', () => {
  document.body.insertAdjacentHTML(
    'beforeend',
    '<style>.account-menu { height: 200px; overflow: auto }</style>',
  );
  const many = Array.from({ length: 14 }, (_, i) => ({
    id: `a${i}`,
    name: `Account ${i}`,
    url: 'http://tv.test',
  }));
  bar.setAccounts(many, 'a0');
  bar.focus();
  // Up from the first row wraps to the last of the 14, the one farthest from the top of the menu.
  press('left', 'select', 'up');
  const row = document.querySelector('.account-row.focused')!.getBoundingClientRect();
  const menu = document.querySelector('.account-menu')!.getBoundingClientRect();
  expect([row.top >= menu.top, row.bottom <= menu.bottom + 1]).toEqual([true, true]);
});

test.each([
  ['the icon of the open search', '', '[data-section="search"]', false],
  ['the view under an empty search', '', '.view', false],
  ['the view under a search for something', 'news', '.view', true],
])('a click on %s closes it and gives the focus back, unless there is a text', (_, text, place, isOpen) => {
  const view = document.createElement('div');
  view.className = 'view';
  document.body.append(view);
  // Adds the listeners for clicks on the tabs and the view. The account switcher gets its own when
  // the bar is built, so the account tests do without this call.
  bar.init();
  document.querySelector<HTMLElement>('[data-section="search"]')!.click();
  expect([bar.searchOpen, bar.focused]).toEqual([true, true]);
  type(text);
  document.querySelector<HTMLElement>(place)!.click();
  expect([bar.searchOpen, bar.focused]).toEqual([isOpen, isOpen]);
});
