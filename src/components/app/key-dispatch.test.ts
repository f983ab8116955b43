/*
 * Sends single keys through `KeyDispatch` over a made-up application and compares the calls they
 * cause. `causedBy` builds the views, overlays and services from a `State`, lets one key through
 * and returns what the `CallLog` noted, in order. The overlays themselves are not logged, so an
 * empty list can mean that one of them took the key. The number entry is the exception to this
 * fresh start: it lives in the document and outlasts a call.
 */
import { expect, test } from 'vitest';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import type { App } from './app';
import type { AppView, ViewEntry } from './app-view';
import { CallLog } from './call-log.fixture';
import { KeyDispatch } from './key-dispatch';

type Name = 'list' | 'picture' | 'guide' | 'films' | 'settings';

/**
 * What is left out counts as closed, unfocused and loaded; only the tab bar is there by default.
 */
interface State {
  /** Answers of the views. */
  views?: Partial<Record<Name, Partial<AppView>>>;
  /** The key answers the question of a view. */
  answers?: boolean;
  /**
   * Spread over the defaults, so a row names just what differs.
   */
  tabBar?: { focused?: boolean; backExits?: boolean };
  /** An overlay that takes every key. */
  open?: 'trailer' | 'sleepTimer' | 'reminderPrompt' | 'exitPrompt' | 'welcome';
  loading?: boolean;
  /**
   * When false, `focusTabBar` reports that it could not move the focus, and Back during loading
   * leads to the exit instead.
   */
  hasTabBar?: boolean;
}

/** What a key causes in this state, with nothing else open. */
function causedBy(top: Name, action: KeyAction, state: State = {}, detail?: KeyDetail): string[] {
  const log = new CallLog();
  const entry = (name: Name, given: Partial<ViewEntry> = {}): ViewEntry => {
    // Both flags start as false, so neither the prompt rule nor the colour key exception applies
    // unless the state asks for it.
    const view: Partial<AppView> = {
      isPromptVisible: false,
      ownsColourKeys: false,
      ...state.views?.[name],
    };
    // Answering closes the question on the view itself, because the rule looks at
    // `isPromptVisible` again after the key to decide whether the focus ring returns.
    if (state.answers) view.handleAction = () => Object.assign(view, { isPromptVisible: false });
    return {
      view: log.standIn<AppView>(name, view),
      container: document.body,
      open: () => void log.calls.push(`open ${name}`),
      ...given,
    };
  };
  // Guide and settings have a `promptName`, so their questions are found over any view; one in
  // films counts only while films is on top.
  const entries: Record<Name, ViewEntry> = {
    list: entry('list', { takesNumbers: true, back: () => void log.calls.push('back from list') }),
    picture: entry('picture', { takesNumbers: true }),
    guide: entry('guide', { colourKey: 'red', promptName: 'epg_prompt' }),
    films: entry('films'),
    settings: entry('settings', { colourKey: 'blue', promptName: 'settings_prompt' }),
  };
  // With `answers` the overlay is invisible from the beginning but still takes the key. That is
  // enough to play one that closes, since the rules read `visible` only after `handleAction`.
  const overlay = (name: State['open']) => ({
    visible: state.open === name && !state.answers,
    handleAction: () => state.open === name,
  });
  // Holds only what the rules and the log line read. The trailer has its own `visible`, as it
  // closes with Back alone; the setup and `holdKey` let every key pass.
  const app = {
    views: { top, shown: entries[top], all: Object.values(entries) },
    screens: {
      trailer: { ...overlay('trailer'), visible: state.open === 'trailer' && action !== 'back' },
      reminderPrompt: overlay('reminderPrompt'),
      firstRunSetup: { visible: false, handleAction: () => false },
      welcome: overlay('welcome'),
      stopPreview: () => log.calls.push('stopPreview'),
      player: { subtitleOffsetOpen: false },
      sidebar: log.standIn('sidebar'),
      menu: log.standIn('menu'),
      tabBar: log.standIn<object>('tabBar', { focused: false, backExits: false, ...state.tabBar }),
    },
    sections: log.standIn<object>('sections', { focusTabBar: () => state.hasTabBar !== false }),
    loader: { coversList: state.loading === true, holdKey: () => false },
    sleepTimer: { noteInput: () => state.open === 'sleepTimer' },
    exit: { guard: overlay('exitPrompt'), backToExit: () => log.calls.push('backToExit') },
  };
  new KeyDispatch(app as unknown as App).handleKey(action, detail);
  return log.take();
}

const ASKING = { isPromptVisible: true };
const ON_TABS = { focused: true };

// Many rows also open something that a later rule would serve, such as the focused tab bar or a
// question of the guide. A wrong order in `RULES` would then show up as a call in the list. The
// ring returns only if the question belonged to the top view or lay over it, hence no
// `restoreFocusRing` after the guide's question over the list.
test.each<[string, State, Name, KeyAction, string[]]>([
  ['a trailer', { open: 'trailer', tabBar: ON_TABS }, 'films', 'red', []],
  ['a trailer that ends with it', { open: 'trailer' }, 'films', 'back', ['films.restoreFocusRing']],
  ['the sleep warning', { open: 'sleepTimer', tabBar: ON_TABS }, 'picture', 'up', []],
  ['a reminder', { open: 'reminderPrompt', views: { guide: ASKING } }, 'list', 'red', []],
  [
    'a reminder that ends with it',
    { open: 'reminderPrompt', answers: true },
    'films',
    'back',
    ['films.restoreFocusRing'],
  ],
  ['the question about leaving', { open: 'exitPrompt', tabBar: ON_TABS }, 'list', 'back', []],
  ['the Welcome screen', { open: 'welcome' }, 'list', 'select', []],
  [
    "the guide's question over another view",
    { views: { guide: ASKING }, tabBar: ON_TABS },
    'list',
    'select',
    ['guide.handleAction select'],
  ],
  ['a question within its view', { views: { films: ASKING } }, 'films', 'red', ['films.handleAction red']],
  [
    'a question that ends with it, and the focus comes back in sight,',
    { views: { films: ASKING }, answers: true },
    'films',
    'back',
    ['films.handleAction back', 'films.restoreFocusRing'],
  ],
  [
    'a question that ends with it over another view',
    { views: { guide: ASKING }, answers: true },
    'list',
    'back',
    ['guide.handleAction back'],
  ],
  ['no question of a hidden view', { views: { films: ASKING } }, 'guide', 'up', ['guide.handleAction up']],
  ['the focused tab bar', { tabBar: ON_TABS }, 'guide', 'red', ['tabBar.handleAction red']],
  [
    'the tab bar from which Back leaves',
    { tabBar: { focused: true, backExits: true } },
    'films',
    'back',
    ['backToExit'],
  ],
  ['what Back means in the view', {}, 'list', 'back', ['back from list']],
  ['a view without a meaning of its own for Back', {}, 'films', 'back', ['films.handleAction back']],
])('%s takes the key', (_, state, top, action, expected) => {
  expect(causedBy(top, action, state)).toEqual(expected);
});

/**
 * In the order of the calls in `colourKeys`: what lies over the old view goes before the new one
 * opens.
 */
const STOPS = ['sidebar.hide', 'menu.hide', 'stopPreview'];

test.each<[Name, KeyAction, string[]]>([
  ['picture', 'red', [...STOPS, 'open guide']],
  ['guide', 'blue', [...STOPS, 'open settings']],
  ['guide', 'red', ['guide.handleAction red']],
  ['picture', 'green', ['picture.handleAction green']],
])('in the %s, %s causes %j', (top, action, expected) => {
  expect(causedBy(top, action)).toEqual(expected);
  // With `ownsColourKeys` even red in the picture, which otherwise opens the guide, stays with the
  // view.
  const owns = { views: { [top]: { ownsColourKeys: true } } };
  expect(causedBy(top, action, owns)).toEqual([`${top}.handleAction ${action}`]);
});

test('Up that a view has no use for leads to the tab bar', () => {
  // Only an explicit `false` from the view counts as unused, and only Up then moves to the tab
  // bar.
  const unused = { views: { list: { handleAction: () => false } } };
  expect(causedBy('list', 'up', unused)).toContain('sections.focusTabBar');
  expect(causedBy('list', 'down', unused)).not.toContain('sections.focusTabBar');
  expect(causedBy('list', 'up')).not.toContain('sections.focusTabBar');
});

test('a list that is still loading starts nothing; the tab bar and the way out stay', () => {
  const loading = (action: KeyAction) => causedBy('list', action, { loading: true });
  // The loading rule takes these before number entry, colour keys and the view can see them.
  expect((['select', 'channel_up', 'number', 'red', 'play'] as const).flatMap(loading)).toEqual([]);
  expect(loading('up')).toEqual(['sections.focusTabBar']);
  // Back tries the tab bar first; as there is none, it goes on to the exit.
  expect(causedBy('list', 'back', { loading: true, hasTabBar: false })).toContain('backToExit');
});

test('digits show over the live list and the picture only; the whole number goes to the view', () => {
  const entry = () => document.querySelector('.number-entry.visible');
  // The guide lacks `takesNumbers`: the digits are taken but not shown, and the view never gets
  // them.
  expect(causedBy('guide', 'number_input', {}, { number: 12, digits: '12' })).toEqual([]);
  expect(entry()).toBeNull();
  expect(causedBy('picture', 'number_input', {}, { number: 12, digits: '12' })).toEqual([]);
  expect(entry()?.textContent).toContain('12');
  // The finished number hides the entry left by the call before, then passes on to the view, which
  // is why the order of these calls matters.
  expect(causedBy('picture', 'number', {}, { number: 12 })).toEqual(['picture.handleAction number']);
  expect(entry()).toBeNull();
});
