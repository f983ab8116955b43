import { expect, test } from 'vitest';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { ViewName } from './app-view';
import { CallLog } from './call-log';
import { type KeyContext, KeyDispatch } from './key-dispatch';

type Screens = KeyContext['screens'];
type State = { [Name in keyof Screens]?: Partial<Screens[Name]> } & {
  asleep?: boolean;
  asksToExit?: boolean;
};

/** What a key causes in this state, with nothing else open. */
function causedBy(top: ViewName, action: KeyAction, state: State = {}, detail?: KeyDetail): string[] {
  const log = new CallLog();
  const asking = { isPromptVisible: false };
  const panel = { visible: false };
  const open = { visible: false, handleAction: () => false };
  const screen = <Name extends keyof Screens>(name: Name, closed: object = {}): Screens[Name] =>
    log.standIn<Screens[Name]>(name, { ...closed, ...state[name] } as Partial<Screens[Name]>);
  const context: KeyContext = {
    views: log.standIn('views', { top }),
    sections: log.standIn('sections'),
    playback: log.standIn('playback'),
    screens: {
      trailer: screen('trailer', open),
      reminderPrompt: screen('reminderPrompt', panel),
      firstRunSetup: screen('firstRunSetup', open),
      welcome: screen('welcome', open),
      epgGrid: screen('epgGrid', { ...asking, isFilterOpen: false }),
      settings: screen('settings', { ...asking, handleAction: () => true, dismissDropdown: () => false }),
      reminderManager: screen('reminderManager', asking),
      movies: screen('movies', { ...asking, ownsColourKeys: true }),
      series: screen('series', { ...asking, ownsColourKeys: false }),
      search: screen('search'),
      channelList: screen('channelList', {
        versionPickerVisible: false,
        handleAction: () => true,
        handleBack: () => false,
      }),
      player: screen('player', {
        isEpisodePromptVisible: false,
        subtitleOffsetOpen: false,
        isVod: () => false,
        osdButtonsFocused: () => false,
        canSeek: () => false,
      }),
      sidebar: screen('sidebar', { ...panel, handleBack: () => false }),
      menu: screen('menu', { ...panel, adjustingVolume: false, handleBack: () => false }),
      tabBar: screen('tabBar', { focused: false, shown: true, backExits: false }),
    },
    sleepTimer: { noteInput: () => state.asleep === true },
    exitGuard: log.standIn('exitGuard', { visible: false, handleAction: () => state.asksToExit === true }),
    togglePlayingFavorite: () => log.calls.push('togglePlayingFavorite'),
    backToExit: () => log.calls.push('backToExit'),
  };
  new KeyDispatch(context).handleKey(action, detail);
  // what was only asked, and said no
  const questions =
    /^(trailer|exitGuard|firstRunSetup|welcome)\.handleAction|\.(isVod|osdButtonsFocused|canSeek)/;
  return log.take().filter((call) => !questions.test(call));
}

const OPEN = { visible: true };

test.each<[string, State, ViewName, KeyAction, string[]]>([
  ['the sleep warning', { asleep: true, reminderPrompt: OPEN }, 'player', 'up', []],
  [
    'a reminder',
    { reminderPrompt: OPEN, epgGrid: { isPromptVisible: true } },
    'channels',
    'red',
    ['reminderPrompt.handleAction red'],
  ],
  ['the question about leaving', { asksToExit: true, tabBar: { focused: true } }, 'channels', 'back', []],
  [
    "the guide's question over another view",
    { epgGrid: { isPromptVisible: true }, tabBar: { focused: true } },
    'channels',
    'select',
    ['epgGrid.handleAction select'],
  ],
  [
    'a question of the films elsewhere',
    { movies: { isPromptVisible: true } },
    'search',
    'up',
    ['search.handleAction up'],
  ],
  [
    'the next episode',
    { player: { isEpisodePromptVisible: true }, sidebar: OPEN },
    'player',
    'left',
    ['player.handleAction left'],
  ],
  ['the focused tab bar', { tabBar: { focused: true } }, 'epg', 'red', ['tabBar.handleAction red']],
  [
    'the tab bar from which Back leaves',
    { tabBar: { focused: true, backExits: true } },
    'movies',
    'back',
    ['backToExit'],
  ],
])('%s takes the key', (_, state, top, action, expected) => {
  expect(causedBy(top, action, state)).toEqual(expected);
});

const TO_GUIDE = ['sidebar.hide', 'menu.hide', 'player.stop', 'playback.openEpg'];
const TO_SETTINGS = [
  'sidebar.hide',
  'menu.hide',
  'player.stop',
  'settings.render',
  'views.showView settings',
];

test.each<[ViewName, KeyAction, string[], State?]>([
  ['channels', 'red', ['channelList.handleAction red']],
  ['movies', 'blue', ['movies.handleAction blue']],
  ['series', 'red', TO_GUIDE],
  ['epg', 'red', ['epgGrid.handleAction red']],
  ['epg', 'blue', ['sections.rememberSettingsOrigin', 'epgGrid.deactivateFilters', ...TO_SETTINGS]],
  ['player', 'blue', ['sections.rememberSettingsOrigin', ...TO_SETTINGS]],
  ['settings', 'blue', ['settings.handleAction blue']],
  ['player', 'green', ['player.handleAction green']],
  ['player', 'green', ['togglePlayingFavorite'], { menu: OPEN }],
  ['player', 'yellow', ['player.showOSD']],
])('in %s %s causes %j', (top, action, expected, state) => {
  expect(causedBy(top, action, state)).toEqual(expected);
});

test.each<[ViewName, string[], State?]>([
  ['player', ['player.handleAction back']],
  ['player', ['sidebar.handleBack', 'sidebar.hide'], { sidebar: OPEN, menu: OPEN }],
  ['player', ['menu.handleBack'], { menu: { visible: true, handleBack: () => true } }],
  [
    'player',
    ['channelList.handleVersionPickerAction back'],
    { channelList: { versionPickerVisible: true }, sidebar: OPEN },
  ],
  ['epg', ['epgGrid.handleAction back'], { epgGrid: { isFilterOpen: true } }],
  [
    'epg',
    ['epgGrid.deactivateFilters', 'tabBar.setActive live', 'channelList.render', 'views.showView channels'],
  ],
  ['settings', ['settings.dismissDropdown', 'sections.returnFromSettings']],
  ['settings', ['settings.dismissDropdown'], { settings: { dismissDropdown: () => true } }],
  ['channels', ['channelList.handleBack'], { channelList: { handleBack: () => true } }],
  ['channels', ['channelList.handleBack', 'channelList.clearFocusRing', 'tabBar.focus']],
  ['channels', ['channelList.handleBack', 'backToExit'], { tabBar: { shown: false } }],
])('Back in %s causes %j', (top, expected, state) => {
  expect(causedBy(top, 'back', state)).toEqual(expected);
});

test.each<[string, State, KeyAction, string[]]>([
  ['nothing open', {}, 'left', ['sidebar.show']],
  ['nothing open', {}, 'right', ['menu.show']],
  ['nothing open', {}, 'up', ['player.handleAction up']],
  ['the menu', { menu: OPEN }, 'left', ['menu.hide']],
  ['the menu', { menu: OPEN }, 'channel_up', ['player.handleAction channel_up']],
  [
    "the menu's volume",
    { menu: { visible: true, adjustingVolume: true } },
    'right',
    ['menu.handleAction right'],
  ],
  ['the sidebar', { sidebar: OPEN }, 'channel_up', ['sidebar.handleAction channel_up']],
  ['a position that can move', { player: { canSeek: () => true } }, 'left', ['player.handleAction left']],
  [
    'both, the panel first',
    { player: { canSeek: () => true }, sidebar: OPEN },
    'left',
    ['sidebar.handleAction left'],
  ],
  ['focused buttons', { player: { osdButtonsFocused: () => true } }, 'right', ['player.handleAction right']],
  ['a film', { player: { isVod: () => true } }, 'left', ['player.handleAction left']],
  ['a film and the menu', { player: { isVod: () => true }, menu: OPEN }, 'channel_up', []],
  [
    'the version picker',
    { channelList: { versionPickerVisible: true } },
    'up',
    ['channelList.handleVersionPickerAction up'],
  ],
])('over the picture with %#: %s, %s', (_, state, action, expected) => {
  expect(causedBy('player', action, state)).toEqual(expected);
});

test('Up that a view has no use for leads to the tab bar', () => {
  const unused = { handleAction: () => false };
  expect(causedBy('channels', 'up', { channelList: unused })).toContain('tabBar.focus');
  expect(causedBy('settings', 'up', { settings: unused })).toContain('tabBar.focus');
  expect(causedBy('channels', 'down', { channelList: unused })).not.toContain('tabBar.focus');
});

test('digits show over the live list and the picture only; the whole number goes to the view', () => {
  const entry = () => document.querySelector('.number-entry.visible');
  expect(causedBy('epg', 'number_input', {}, { number: 12, digits: '12' })).toEqual([]);
  expect(entry()).toBeNull();
  expect(causedBy('player', 'number_input', {}, { number: 12, digits: '12' })).toEqual([]);
  expect(entry()?.textContent).toContain('12');
  expect(causedBy('player', 'number', {}, { number: 12 })).toEqual(['player.handleAction number']);
  expect(entry()).toBeNull();
});
