import { beforeAll, expect, test } from 'vitest';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { App } from './app';
import type { ViewEntry } from './app-view';
import { CallLog } from './call-log';
import { KeyDispatch } from './key-dispatch';
import type { Screens } from './screens';
import { type ViewName, viewEntries } from './views';

beforeAll(() => {
  const names = ['channels', 'player', 'epg', 'movies', 'series', 'search', 'settings', 'reminders'];
  document.body.innerHTML = names.map((name) => `<div id="view-${name}"></div>`).join('');
});

type State = { [Name in keyof Screens]?: object } & {
  asleep?: boolean;
  asksToExit?: boolean;
  loading?: boolean;
};

/** What a key causes in this state, with nothing else open. */
function causedBy(top: ViewName, action: KeyAction, state: State = {}, detail?: KeyDetail): string[] {
  const log = new CallLog();
  const closed = { visible: false, handleAction: () => false };
  const screen = <Name extends keyof Screens & string>(name: Name, given: object = {}): Screens[Name] =>
    log.standIn<object>(name, { ...given, ...state[name] }) as Screens[Name];
  const page = { isPromptVisible: false, ownsColourKeys: false };
  const screens: Partial<Screens> = {
    reminderPrompt: screen('reminderPrompt', closed),
    firstRunSetup: screen('firstRunSetup', closed),
    welcome: screen('welcome', closed),
    epgGrid: screen('epgGrid', page),
    settings: screen('settings', { ...page, handleAction: () => true, dismissDropdown: () => false }),
    reminderManager: screen('reminderManager', page),
    movies: screen('movies', { ...page, ownsColourKeys: true }),
    series: screen('series', page),
    search: screen('search', page),
    channelList: screen('channelList', {
      ...page,
      ownsColourKeys: true,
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
    sidebar: screen('sidebar', { visible: false, handleBack: () => false }),
    menu: screen('menu', { visible: false, adjustingVolume: false, handleBack: () => false }),
    tabBar: screen('tabBar', { focused: false, shown: true, backExits: false }),
  };
  const app = {
    screens,
    sections: log.standIn('sections', { focusTabBar: () => screens.tabBar!.shown }),
    playback: log.standIn('playback'),
    guide: log.standIn('guide'),
    loader: { coversList: state.loading === true },
    welcomeFlow: { isFirstVisit: false },
    sleepTimer: { noteInput: () => state.asleep === true },
    exit: {
      guard: { visible: false, handleAction: () => state.asksToExit === true },
      backToExit: () => log.calls.push('backToExit'),
    },
  } as unknown as { -readonly [Part in keyof App]: App[Part] };
  const entries: Record<ViewName, ViewEntry> = viewEntries(app as App);
  const all = Object.values(entries);
  app.views = log.standIn('views', { top, shown: entries[top], all });
  new KeyDispatch(app as App).handleKey(action, detail);
  // what was only asked, and said no
  const questions =
    /^(reminderPrompt|firstRunSetup|welcome)\.handleAction|\.(isVod|osdButtonsFocused|canSeek)/;
  return log.take().filter((call) => !questions.test(call));
}

const OPEN = { visible: true };

test.each<[string, State, ViewName, KeyAction, string[]]>([
  ['the sleep warning', { asleep: true, tabBar: { focused: true } }, 'player', 'up', []],
  [
    'a reminder',
    { reminderPrompt: { handleAction: () => true }, epgGrid: { isPromptVisible: true } },
    'channels',
    'red',
    [],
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

const TO_GUIDE = ['sidebar.hide', 'menu.hide', 'player.stop', 'guide.openEpg'];
const TO_SETTINGS = [
  'sidebar.hide',
  'menu.hide',
  'player.stop',
  'sections.rememberSettingsOrigin',
  'settings.render',
  'views.showView settings',
];

test.each<[ViewName, KeyAction, string[], State?]>([
  ['channels', 'red', ['channelList.handleAction red']],
  ['movies', 'blue', ['movies.handleAction blue']],
  ['series', 'red', TO_GUIDE],
  ['epg', 'red', ['epgGrid.handleAction red']],
  ['epg', 'blue', TO_SETTINGS],
  ['player', 'blue', TO_SETTINGS],
  ['settings', 'blue', ['settings.handleAction blue']],
  ['player', 'green', ['player.handleAction green']],
  ['player', 'green', ['playback.togglePlayingFavorite'], { menu: OPEN }],
  ['player', 'yellow', ['sidebar.hide', 'menu.hide', 'player.handleAction yellow']],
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
  ['epg', ['tabBar.setActive live', 'channelList.render', 'views.showView channels']],
  ['search', ['search.handleAction back']],
  ['settings', ['settings.dismissDropdown', 'sections.returnFromSettings']],
  ['settings', ['settings.dismissDropdown'], { settings: { dismissDropdown: () => true } }],
  ['channels', ['channelList.handleBack'], { channelList: { handleBack: () => true } }],
  ['channels', ['channelList.handleBack', 'sections.focusTabBar']],
  [
    'channels',
    ['channelList.handleBack', 'sections.focusTabBar', 'backToExit'],
    { tabBar: { shown: false } },
  ],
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
  expect(causedBy('channels', 'up', { channelList: unused })).toContain('sections.focusTabBar');
  expect(causedBy('settings', 'up', { settings: unused })).toContain('sections.focusTabBar');
  expect(causedBy('channels', 'down', { channelList: unused })).not.toContain('sections.focusTabBar');
});

test('a list that is still loading starts nothing; the tab bar and the way out stay', () => {
  const loading = (action: KeyAction) => causedBy('channels', action, { loading: true });
  expect((['select', 'channel_up', 'number', 'red', 'play'] as const).flatMap(loading)).toEqual([]);
  expect(loading('up')).toEqual(['sections.focusTabBar']);
  expect(causedBy('channels', 'back', { loading: true, tabBar: { shown: false } })).toContain('backToExit');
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
