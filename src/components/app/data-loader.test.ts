import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channelStore } from '../../services/channels/channel-store';
import { channelHealth } from '../../services/health/channel-health';
import { type Channel, newChannel } from '../../services/playlist/channel';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { streamKey } from '../../services/sources/stream-keys';
import type { StartupSection } from '../../services/storage/settings/live-settings';
import { StorageService } from '../../services/storage/storage-service';
import type { App } from './app';
import { CallLog } from './call-log.fixture';
import { DataLoader } from './data-loader';

const LINK: PlaylistSource = { id: 'a', url: 'http://tv.test/a.m3u', source: 'url' };
/**
 * The only source here that counts as an account: with it hasXtream is true, and a start in films
 * or series is possible.
 */
const ACCOUNT: PlaylistSource = {
  id: 'b',
  url: 'http://account.test',
  source: 'xtream',
  xtream: { username: 'u', password: 'p' },
};
const CHANNEL = newChannel('One', 'http://tv.test/1');

let log: CallLog;

// DataLoader looks up both elements while it is being built, so they must be in the page before
// the first createLoader.
beforeAll(() => {
  document.body.innerHTML = '<div id="view-loading"><p id="loading-text"></p></div>';
});

beforeEach(() => {
  localStorage.clear();
  log = new CallLog();
  // A load waits for this between reading the channels and opening the list; here it is over at
  // once.
  vi.spyOn(channelHealth, 'initialize').mockResolvedValue();
  StorageService.setPlaylists([LINK]);
});

afterEach(() => {
  vi.restoreAllMocks();
});

/** What the store answers with; each load takes the next answer. */
function loads(...answers: (Promise<unknown> | Channel[])[]): void {
  // Shared by the getter and the mocked load: the list is empty until a load answers with an
  // array. A promise as answer only delays or breaks the load and leaves the list as it was.
  let channels: Channel[] = [];
  vi.spyOn(channelStore, 'channels', 'get').mockImplementation(() => channels);
  // Takes the progress callback alone. The two others that the loader passes, for uncovering the
  // list and for renewed sources, are not called in these tests.
  vi.spyOn(channelStore, 'load').mockImplementation(async (onProgress) => {
    log.calls.push('load');
    // When the answers have run out, or none were given, a load brings the one CHANNEL.
    const answer = answers.shift() ?? [CHANNEL];
    // Reported before the answer, so the Welcome screen is marked as connected even when the load
    // then brings nothing.
    onProgress?.({ sourceNumber: 1, sourceCount: 1, inputBytes: 9, channelsProcessed: 3, channelsKept: 2 });
    if (Array.isArray(answer)) channels = answer;
    else await answer;
    return channels;
  });
}

function createLoader({
  atWelcome = false,
  hasQuestions = false,
  elsewhere = false,
  hasSnapshot = false,
  showSnapshot = async () => hasSnapshot,
} = {}): DataLoader {
  const channelList = log.standIn<App['screens']['channelList']>('channelList', {
    showSnapshot,
  });
  // Holds only what the loader touches in these tests. The cast below hides gaps from the type
  // check, so a newly used part has to be added here by hand.
  const app = {
    views: log.standIn('views', {
      all: [],
      shown: { view: elsewhere ? null : channelList },
      entries: { settings: { view: log.standIn('settings') } },
    }),
    sections: log.standIn('sections'),
    guide: log.standIn('guide'),
    keys: log.standIn('keys'),
    reminders: log.standIn('reminders'),
    welcomeFlow: log.standIn('welcomeFlow', {
      get isFirstVisit() {
        return !StorageService.getFirstRunSetupDone();
      },
    }),
    screens: {
      welcome: log.standIn('welcome', { visible: atWelcome }),
      firstRunSetup: log.standIn('firstRunSetup', { start: () => hasQuestions }),
      channelList,
      playChannel: (index: number) => log.calls.push(`playChannel ${index}`),
      tabBar: log.standIn('tabBar'),
      player: { live: log.standIn('live') },
    },
  };
  return new DataLoader(app as unknown as App);
}

/** The calls that the viewer notices. */
function seen(): string[] {
  // Taking empties the log: a second call to seen returns only what came after the first.
  return log.take().filter((call) => !/^(guide|reminders)\./.test(call));
}

// There is no snapshot, so the last channel cannot play early. It starts from the final opening
// step, after showView, and live.retryFailed is not called.
test('the live list opens once the channels are there, and the last channel plays if wanted', async () => {
  loads();
  StorageService.setAutoPlay(true);
  await createLoader().loadData({ boot: true });
  const inReach = ['sections.showSectionTabs false', 'tabBar.setShown true'];
  const loaded = ['channelList.showSnapshot', 'load', 'channelList.prepare'];
  const opened = ['sections.showSectionTabs false', 'views.showView channels'];
  expect(seen()).toEqual([...inReach, ...loaded, ...opened, 'playChannel 0', 'firstRunSetup.start']);
});

test('a viewer who is on the way in the list of last time is not led back when the channels are read', async () => {
  let finish = () => {};
  loads(new Promise<void>((resolve) => (finish = resolve)));
  const loader = createLoader({ hasSnapshot: true });
  const loading = loader.loadData({ boot: true });
  await vi.waitFor(() => expect(log.calls).toContain('load'));
  expect(loader.coversList).toBe(false); // its keys are answered, however far the load is
  finish();
  await loading;
  // A single showView, and before the load: the list counts as open, so the final step does not
  // show it again.
  expect(seen().filter((call) => /^(views|load)/.test(call))).toEqual(['views.showView channels', 'load']);
});

test('the last channel plays before the others are there, and its keys wait for them', async () => {
  let finish = () => {};
  loads(new Promise<void>((resolve) => (finish = resolve)));
  StorageService.setAutoPlay(true);
  StorageService.setLastChannelKey(streamKey(CHANNEL));
  const showSnapshot = async () => {
    // The mocked list is still empty here. The 7 in playChannel therefore comes from this held
    // channel, not from a loaded one.
    channelStore.holdFirst({ channel: CHANNEL, index: 7 });
    return true;
  };
  const loader = createLoader({ showSnapshot });
  const loading = loader.loadData({ boot: true });
  await vi.waitFor(() => expect(log.calls).toContain('playChannel 7'));
  expect(loader.holdKey('channel_up')).toBe(true);
  finish();
  await loading;
  const calls = seen().filter((call) => /playChannel|prepare|live|keys/.test(call));
  const ready = ['channelList.prepare', 'live.retryFailed'];
  // The key comes last because it is released when loadData ends, after the list is prepared and
  // the failed stream tried again.
  expect(calls).toEqual(['playChannel 7', ...ready, 'keys.handleKey channel_up']);
  expect(loader.holdKey('channel_up')).toBe(false);
  // The store outlives the test, so the held channel must not stay in it.
  channelStore.reset();
});

test('a start in the series of an account does not wait for the channels', async () => {
  loads();
  StorageService.setPlaylists([ACCOUNT]);
  StorageService.setStartupSection('series');
  StorageService.setAutoPlay(true);
  await createLoader().loadData({ boot: true });
  const calls = seen();
  // Neither a snapshot nor the tab bar comes in between: the section is switched before the load
  // begins.
  expect(calls.slice(0, 3)).toEqual([
    'sections.showSectionTabs true',
    'sections.switchSection series',
    'load',
  ]);
  expect(calls).toContain('views.showView channels'); // for whoever waits there meanwhile
  expect(calls).not.toContain('playChannel 0');

  // The start section is still series, but without an account it falls back to the live list, and
  // auto-play counts again.
  StorageService.setPlaylists([LINK]); // no account: the live list opens
  await createLoader().loadData({ boot: true });
  expect(seen()).toContain('playChannel 0');
});

// The second value is the auto-play setting, not the expected result. Without boot the loader
// reads neither setting, so even live with auto-play on ends in showView alone.
test.each<[StartupSection, boolean]>([
  ['movies', false],
  ['epg', false],
  ['live', true],
])(
  'a viewer who has the channels loaded anew stays with them: start in %s, auto-play %s',
  async (section, plays) => {
    loads();
    StorageService.setPlaylists([ACCOUNT]);
    StorageService.setStartupSection(section);
    StorageService.setAutoPlay(plays);
    await createLoader().loadData();
    expect(seen().filter((call) => /^(views|sections.switch|playChannel)/.test(call))).toEqual([
      'views.showView channels',
    ]);
  },
);

// The last column is the end of the log. With questions it stops at firstRunSetup.start, as the
// Welcome screen may be finished only when nothing is left to ask.
test.each([
  ['questions to ask', true, ['welcome.showBackdrop', 'firstRunSetup.start']],
  ['no questions', false, ['welcome.showBackdrop', 'firstRunSetup.start', 'welcomeFlow.finishWelcome']],
])('from the Welcome screen the way leads on into setup: %s', async (_, hasQuestions, end) => {
  loads();
  await createLoader({ atWelcome: true, hasQuestions }).loadData();
  const calls = seen();
  expect(calls.slice(0, 3)).toEqual(['welcome.showLoading', 'load', 'welcome.markConnected']);
  expect(calls.slice(-end.length)).toEqual(end);
});

// The numbers are fail streaks by source id. No channels is a failure for a link, but an account
// may still have films, so it fails only when no enabled source answered: the streak of 1 for b is
// what separates the last two rows.
test.each<[string, PlaylistSource, Record<string, number>, boolean]>([
  ['an empty playlist', LINK, {}, true],
  ['an account with films only', ACCOUNT, {}, false],
  ['an account that does not answer', ACCOUNT, { b: 1 }, true],
])('the Welcome screen and no channels: %s', async (_, source, failures, isFailure) => {
  loads([]);
  StorageService.setPlaylists([source]);
  StorageService.setPlaylistFailStreaks(failures);
  await createLoader({ atWelcome: true }).loadData();
  expect(seen().includes('welcome.showFailed')).toBe(isFailure);
});

test('without a source the Welcome screen opens, after a finished setup the settings', async () => {
  loads();
  StorageService.setPlaylists([]);
  await createLoader().loadData({ boot: true });
  expect(seen().at(-1)).toBe('welcomeFlow.openWelcome');
  StorageService.setFirstRunSetupDone(true);
  await createLoader().loadData({ boot: true });
  // The toast that follows leaves no entry, so focusing the first source is the last call.
  expect(seen().slice(-2)).toEqual(['views.open settings', 'settings.focusFirstSource']);
});

test('of overlapping loads only the newest changes anything', async () => {
  let finishFirst = () => {};
  let failSecond = () => {};
  const first = new Promise<void>((resolve) => {
    finishFirst = resolve;
  });
  const second = new Promise<void>((_, reject) => {
    failSecond = () => reject(new Error('too late'));
  });
  loads(first, second, [CHANNEL]);
  const loader = createLoader();
  // Both calls reach the store before they first wait, so they take the first and second answers
  // in turn. The third load gets the channel and aborts the one before it.
  const older = [loader.loadData(), loader.loadData()];
  await loader.loadData();
  log.take();
  finishFirst();
  failSecond();
  await Promise.all(older);
  // Compares the whole log, guide and reminders included: an overtaken load must not even clean
  // up, or it would end the newest one.
  expect(log.take()).toEqual([]);
});

test('a viewer who went elsewhere while channels were loading stays there', async () => {
  // The first load succeeds and the second fails; neither the opening step nor the failure may
  // change the view.
  loads([CHANNEL], Promise.reject(new Error('broken')));
  StorageService.setAutoPlay(true);
  const loader = createLoader({ elsewhere: true });
  await loader.loadData();
  await loader.loadData();
  expect(seen().filter((call) => /^(views|playChannel)/.test(call))).toEqual([]);
});

test('a viewer hears which source brought nothing, unless its earlier channels are still there', async () => {
  const toast = () => document.querySelector('.toast')?.textContent;
  StorageService.setPlaylists([LINK, { ...ACCOUNT, name: 'Second' }]);
  StorageService.setPlaylistFailStreaks({ b: 1 });
  loads();
  await createLoader().loadData();
  // The link has not failed, so the message names the one source that did instead of reporting the
  // whole load as failed.
  expect(toast()).toBe("Second: This playlist couldn't be loaded. Check it in Settings.");
  loads();
  // A channel that still carries the id b is enough: the source no longer counts as missing, and
  // the toast gives the number of channels, here 1.
  vi.spyOn(channelStore, 'allChannels', 'get').mockReturnValue([{ ...CHANNEL, playlistIds: ['b'] }]);
  await createLoader().loadData();
  expect(toast()).toBe('1 channel loaded');
});

test('a load that fails ends in the settings', async () => {
  loads(Promise.reject(new Error('broken')));
  await createLoader().loadData();
  // The live list was showing, so the failure leads to the settings; in another view there would
  // be only the toast.
  expect(seen().at(-1)).toBe('views.open settings');
  expect(document.querySelector('.toast')?.textContent).toContain('Unable to load');
});
