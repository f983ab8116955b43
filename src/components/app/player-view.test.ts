import { expect, test } from 'vitest';
import type { KeyAction } from '../toolkit/key-action';
import { CallLog } from './call-log.fixture';
import { PlayerView, type PointerPlace } from './player-view';

/**
 * A place in the open picture, away from the edges and panels. Rows change only the coordinates or
 * flags that matter to them.
 */
const PLACE: PointerPlace = { x: 900, y: 500, overDisplay: false, overSidebar: false, overMenu: false };

/**
 * Taken from the constructor, so the part names in the tables follow its first parameter.
 */
type Parts = ConstructorParameters<typeof PlayerView>[0];
type State = { [Name in keyof Parts]?: object };

function over(state: State = {}) {
  const log = new CallLog();
  // The state of a row is spread over the closed defaults and replaces only what it names: `OPEN`
  // makes a menu visible, while its `handleBack` still returns false.
  const part = (name: keyof Parts, closed: object) =>
    log.standIn<object>(name, { ...closed, ...state[name] });
  const parts = {
    player: part('player', {
      isEpisodePromptVisible: false,
      subtitleOffsetOpen: false,
      isVod: () => false,
      osdButtonsFocused: () => false,
      canSeek: () => false,
    }),
    sidebar: part('sidebar', {
      visible: false,
      pointerDismissX: 460,
      keyboardOn: false,
      // False means that the panel had no inner step to go back from, so Back is expected to hide
      // it.
      handleBack: () => false,
      handlePointerMove: () => false,
    }),
    menu: part('menu', { visible: false, adjustingVolume: false, handleBack: () => false }),
    channelList: part('channelList', { versionPickerVisible: false }),
  };
  const view = new PlayerView(parts as unknown as Parts, {
    onToggleFavorite: () => log.calls.push('favorite'),
  });
  /** What was only asked, and said no, is left out. */
  const caused = () => log.take().filter((call) => !/isVod|osdButtons|canSeek|PointerMove/.test(call));
  return {
    at(place: Partial<PointerPlace>) {
      view.pointerAt({ ...PLACE, ...place });
      return caused();
    },
    press(action: KeyAction) {
      view.handleAction(action);
      return caused();
    },
    leave() {
      view.dismissPrompt();
      return caused();
    },
  };
}

const OPEN = { visible: true };
const FILM = { isVod: () => true };

// The columns are a label, the state, the key and the exact calls in order. The rows show which
// part wins: with both panels open, Back closes the sidebar and leaves the menu, and the version
// picker comes before the sidebar. An empty list means that the key is swallowed, as channel_up is
// in a film with the menu open.
test.each<[string, State, KeyAction, string[]]>([
  ['nothing open', {}, 'left', ['sidebar.show']],
  ['nothing open', {}, 'right', ['menu.show']],
  ['nothing open', {}, 'up', ['player.handleAction up']],
  ['nothing open', {}, 'back', ['player.handleAction back']],
  ['nothing open', {}, 'green', ['player.handleAction green']],
  ['the menu', { menu: OPEN }, 'green', ['favorite']],
  ['the menu', { menu: OPEN }, 'yellow', ['sidebar.hide', 'menu.hide', 'player.handleAction yellow']],
  ['the menu', { menu: OPEN }, 'left', ['menu.hide']],
  ['the menu', { menu: OPEN }, 'channel_up', ['player.handleAction channel_up']],
  ['the menu', { menu: { visible: true, handleBack: () => true } }, 'back', ['menu.handleBack']],
  [
    "the menu's volume",
    { menu: { visible: true, adjustingVolume: true } },
    'right',
    ['menu.handleAction right'],
  ],
  ['the sidebar', { sidebar: OPEN }, 'channel_up', ['sidebar.handleAction channel_up']],
  ['the sidebar', { sidebar: OPEN, menu: OPEN }, 'back', ['sidebar.handleBack', 'sidebar.hide']],
  ['the next episode', { player: { isEpisodePromptVisible: true } }, 'left', ['player.handleAction left']],
  ['a position that can move', { player: { canSeek: () => true } }, 'left', ['player.handleAction left']],
  [
    'both, the panel first',
    { player: { canSeek: () => true }, sidebar: OPEN },
    'left',
    ['sidebar.handleAction left'],
  ],
  ['focused buttons', { player: { osdButtonsFocused: () => true } }, 'right', ['player.handleAction right']],
  ['a film', { player: FILM }, 'left', ['player.handleAction left']],
  ['a film and the menu', { player: FILM, menu: OPEN }, 'channel_up', []],
  [
    'the version picker',
    { channelList: { versionPickerVisible: true }, sidebar: OPEN },
    'back',
    ['channelList.handleVersionPickerAction back'],
  ],
])('with %s, %#: %s %s', (_, state, action, expected) => {
  expect(over(state).press(action)).toEqual(expected);
});

// The held state is read from a class on the root element. Holding right must not make the menu
// flicker open and shut, but it still has to reach the player for seeking, as the third case
// shows.
test('a held key neither closes what it has opened nor opens what it has closed', () => {
  document.documentElement.classList.add('key-held'); // from its second report on
  expect(over({ menu: OPEN }).press('right')).toEqual([]);
  expect(over().press('right')).toEqual([]);
  expect(over({ player: { canSeek: () => true } }).press('right')).toEqual(['player.handleAction right']);
  // The tests of this file share the document, so a class left behind would make later keys count
  // as held.
  document.documentElement.classList.remove('key-held');
});

// The rows probe places near the limits. With `pointerDismissX` at 460, x = 461 hides the sidebar,
// unless its keyboard is on or the pointer is over it. At x = 79 the sidebar opens, but not in a
// film, nor when the pointer is over the display, which is shown instead. In a film the open menu
// also stays when the pointer is beside it.
test.each<[Partial<PointerPlace>, State, string[]]>([
  [{ x: 79 }, {}, ['sidebar.show']],
  [{ x: 79 }, { player: FILM }, []],
  [{ x: 79 }, { menu: OPEN }, ['menu.hide']],
  [{ x: 79, overDisplay: true, y: 950 }, {}, ['player.showOSD']],
  [{ x: 461 }, { sidebar: OPEN }, ['sidebar.hide']],
  [{ x: 461 }, { sidebar: { visible: true, keyboardOn: true } }, []],
  [{ x: 461, overSidebar: true }, { sidebar: OPEN }, []],
  [{ x: 1600, overMenu: true }, { menu: OPEN }, ['menu.resetTimer']],
  [{ x: 1500 }, { menu: OPEN }, ['menu.hide']],
  [{ x: 1500 }, { menu: OPEN, player: FILM }, []],
  [{ y: 901 }, { player: FILM }, ['player.showOSD']],
])('the pointer at %j, %#', (place, state, expected) => {
  expect(over(state).at(place)).toEqual(expected);
});

test('the right edge opens the menu once for each visit', () => {
  const { at } = over();
  expect(at({ x: 1850 })).toEqual(['menu.show']);
  expect(at({ x: 1900 })).toEqual([]); // a key has closed it meanwhile
  at({ x: 1840 });
  expect(at({ x: 1850 })).toEqual(['menu.show']);
});

test('a menu that is open when an episode ends is gone with the next one', () => {
  // Looks for this one call among those that `dismissPrompt` causes, and leaves the others open.
  expect(over({ menu: OPEN }).leave()).toContain('menu.hide');
});
