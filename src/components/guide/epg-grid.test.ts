/*
 * Drives a whole guide by keys, clicks and wheel events and reads the result from the page. The
 * stores are real, but the programme queries are replaced by ones that look into `schedules`, so a
 * test sets that, calls `open`, then `press`, and compares what `focused` or `texts` finds. The
 * clock stands at 12:17 unless a test moves it. Since `schedule` counts from midnight of the day
 * before, the number in a title tells its time: with hours, "News 36" begins at noon today.
 */
import '../../../css/tokens.css';
import '../../../css/main.css';
import '../../../css/channels.css';
import '../../../css/guide.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { catchupAvailability } from '../../services/channels/catchup-availability';
import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import type { CatchupInfo, Programme } from '../../services/guide/guide-types';
import { type Channel, newChannel } from '../../services/playlist/channel';
import { reminderStore } from '../../services/reminders/reminder-store';
import { streamKey, urlKey } from '../../services/sources/stream-keys';
import type { LiveScope } from '../../services/stations/channel-selection';
import { savePreferredVersion, stationOf } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import type { KeyAction } from '../toolkit/key-action';
import { EpgGrid } from './epg-grid';

const MINUTE = 60_000;
const noon = new Date(2026, 4, 10, 12).getTime();

let container: HTMLElement;
let guide: EpgGrid;
const onChannelSelect = vi.fn<(index: number, catchup: CatchupInfo | undefined, scope: LiveScope) => void>();
const onRevealTabBar = vi.fn();
const onTakeFocus = vi.fn();
/** The programmes of each channel, by its name. */
let schedules: Record<string, Programme[]>;

beforeAll(() => StorageService.init());

beforeEach(async () => {
  // Only `Date` is faked; timers and animation frames run on, or waiting for a drawing and polling
  // would never end. 12:17 lies within a programme and off the half hours, so rounding shows in
  // the results.
  vi.useFakeTimers({ toFake: ['Date'], now: noon + 17 * MINUTE });
  // Guides and prompts of earlier tests would otherwise answer the same document-wide selectors.
  for (const earlier of document.querySelectorAll('.view, .catchup-resume-prompt')) earlier.remove();
  StorageService.clearAll();
  await StorageService.clearUserData();
  vi.clearAllMocks();
  schedules = {};
  // A channel's guide id is simply its name, and null without a schedule. The function reads
  // `schedules` at each call, so a test may replace the object later and just render again.
  vi.spyOn(epgStore, 'findChannelId').mockImplementation(({ name }) => (schedules[name] ? name : null));
  vi.spyOn(epgStore, 'getNowPlaying').mockReturnValue(null);
  const filtered = (test: (programme: Programme, from: number, to: number) => boolean) => {
    return (id: string, from: number, to: number) => (schedules[id] ?? []).filter((p) => test(p, from, to));
  };
  vi.spyOn(epgStore, 'getProgrammesIntersectingRange').mockImplementation(
    filtered(({ start, stop }, from, to) => start < to && stop > from),
  );
  vi.spyOn(epgStore, 'getProgrammesStartingInRange').mockImplementation(
    filtered(({ start }, from, to) => start >= from && start < to),
  );
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Programmes from midnight of yesterday until tomorrow's end, each as many minutes long. */
function schedule(minutes: number, title = 'Show'): Programme[] {
  // 36 hours before noon is midnight of the day before. Programmes of 300 minutes give 14 entries,
  // as 4320 / 300 is 14.4: "Film 7" runs from 11:00 to 16:00 today, and the last, "Film 13", ends
  // at 22:00 tomorrow.
  const first = noon - 36 * 60 * MINUTE;
  return Array.from({ length: Math.floor((72 * 60) / minutes) }, (_, i) => {
    const start = first + i * minutes * MINUTE;
    const about = { description: '', category: '', icon: '' };
    return { start, stop: start + minutes * MINUTE, title: `${title} ${i}`, ...about };
  });
}

/**
 * Channels get distinct addresses by their position unless a test sets its own. The layout is
 * stored and the channels are held before the guide is made, so that it starts with both.
 */
async function open(channels: readonly Partial<Channel>[], layout: 'timeline' | 'list' = 'timeline') {
  StorageService.setEpgLayout(layout);
  const all = channels.map((channel, i) => ({ ...newChannel('', `http://tv.example/${i}.ts`), ...channel }));
  await channelStore.holdChannels({ channels: all, epgSources: [] }, () => true);
  vi.spyOn(epgStore, 'programmes', 'get').mockImplementation(() => schedules);
  // The view comes first in the body, so the query below finds this one even if an older one is
  // left. Its 96 and 984 pixels add up to a height of 1080, on which the checks of positions rest.
  document.body.insertAdjacentHTML('afterbegin', '<div class="view" style="top:96px;height:984px"></div>');
  container = document.querySelector<HTMLElement>('.view')!;
  guide = new EpgGrid(container, {
    onChannelSelect,
    onRevealTabBar,
    onTakeFocus,
    onManageReminders: vi.fn(),
  });
  guide.focusChannel(0);
  guide.scrollToLive();
  await drawn();
}

/**
 * Frame callbacks run in the order they were asked for, so a drawing requested for the next frame
 * before this call is done when the promise resolves.
 */
const drawn = () => new Promise((resolve) => requestAnimationFrame(resolve));

/**
 * The keys are handled one right after the other and drawn once at the end: a key must not depend
 * on the drawing of the one before.
 */
async function press(...actions: KeyAction[]): Promise<void> {
  for (const action of actions) guide.handleAction(action);
  await drawn();
}

/** The title of the focused programme, or all that stands in a focused control. */
function focused(): string {
  const marked = [...container.querySelectorAll('.focused')];
  // Two marks at once would be an error in any test, so each use of this helper checks for it. No
  // mark at all gives an empty string.
  expect(marked.length).toBeLessThan(2);
  const title = marked[0]?.querySelector('.epg-tl-title, .epg-programme-title, .channel-name') ?? marked[0];
  return title?.textContent?.replace(/\s+/g, ' ').trim() ?? '';
}

const texts = (selector: string) =>
  [...container.querySelectorAll(selector)].map((element) => element.textContent?.trim());

test('the focus is a moment: it stays when the viewer goes through the channels', async () => {
  schedules = { News: schedule(60, 'News'), Films: schedule(300, 'Film'), Quick: schedule(15, 'Quick') };
  await open([{ name: 'News' }, { name: 'Films' }, { name: 'Silent' }, { name: 'Quick' }]);
  expect(focused()).toBe('News 36');
  expect(container.querySelector<HTMLElement>('.epg-tl-now span')?.offsetHeight).toBe(36); // one line
  await press('right');
  expect(focused()).toBe('News 37');
  // Right has set the moment to 13:00. "Film 7" covers it from 11:00 to 16:00, and "Quick 148"
  // begins at 37 hours, which is 13:00 again. Had the film's own start been taken over, the way
  // back up would end at another programme.
  await press('down');
  expect(focused()).toBe('Film 7');
  await press('down');
  expect(focused()).toBe('No program information available.');
  await press('down');
  expect(focused()).toBe('Quick 148');
  await press('up', 'up', 'up');
  expect(focused()).toBe('News 37');
});

test('a long programme is walked through in half hours; green leads back to now, and the data has an end', async () => {
  schedules = { Films: schedule(300, 'Film') };
  await open([{ name: 'Films' }]);
  const ruler = () => texts('.epg-tl-tick')[4]; // the first one in the window
  expect([focused(), ruler()]).toEqual(['Film 7', '11:30']);
  // Four presses move the window by two hours within the same film. The fifth goes on to "Film 8"
  // at 16:00, and the window then begins half an hour before it.
  await press('right', 'right', 'right', 'right');
  expect([focused(), ruler()]).toEqual(['Film 7', '13:30']);
  await press('right');
  expect([focused(), ruler()]).toEqual(['Film 8', '15:30']);
  // From 16:00 to the end of the data at 22:00 tomorrow there are 60 half hours, so 80 presses
  // surely run against the end.
  await press(...Array<KeyAction>(80).fill('right'));
  expect(focused()).toBe('Film 13');
  expect(container.querySelector('.epg-day.selected')?.textContent).toContain('05/11');
  await press('green');
  expect([focused(), ruler()]).toEqual(['Film 7', '11:30']);
});

test('Right never leads back: shorter programmes may lie within a long one', async () => {
  // The long film now lasts from 12:00 to 20:00, with "Film 37" inside it from 13:00 to 14:00 and
  // "Film 38" right after it. Six presses on the other channel bring the moment to 18:00; the next
  // entry in the array would lead back to 13:00.
  const [long, within, late] = schedule(60, 'Film').slice(36);
  long!.stop = noon + 480 * MINUTE;
  late!.start = long!.stop;
  late!.stop = noon + 540 * MINUTE;
  schedules = { News: schedule(60, 'News'), Films: [long!, within!, late!] };
  await open([{ name: 'News' }, { name: 'Films' }]);
  await press(...Array<KeyAction>(6).fill('right'), 'down');
  expect(focused()).toBe('Film 36');
  await press('right');
  expect(focused()).toBe('Film 38');
});

test('new programmes arrive under the focus; a channel list without the station moves it to the first', async () => {
  schedules = { News: schedule(60, 'News') };
  const channels = ['News', 'Sport'].map((name, i) => newChannel(name, `http://tv.example/${i}.ts`));
  await open(channels);
  // The second channel has no programmes yet, so Right moves by time alone. The match that arrives
  // for 12:30 to 13:00 then lies under the focus.
  await press('down', 'right');
  schedules.Sport = schedule(30, 'Match');
  guide.render();
  await drawn();
  expect(focused()).toBe('Match 73');
  // The station goes from the second row to the first, and the focus follows the station, not the
  // row number.
  await channelStore.holdChannels({ channels: [...channels].reverse(), epgSources: [] }, () => true);
  await expect.poll(() => texts('.epg-tl-row .channel-name')).toEqual(['Sport', 'News']);
  expect(focused()).toBe('Match 73');
  await channelStore.holdChannels({ channels: [channels[0]!], epgSources: [] }, () => true);
  await expect.poll(focused).toBe('News 36');
});

test('an old guide that ends before today gives way to now once the new one has come', async () => {
  const all = schedule(60, 'News');
  // The first 20 entries end at 20:00 the day before, so nothing covers the present until the full
  // schedule is set.
  schedules = { News: all.slice(0, 20) };
  await open([{ name: 'News' }]);
  expect(focused()).toBe('No program information available.');
  schedules = { News: all };
  guide.render();
  await drawn();
  expect(focused()).toBe('News 36');
});

test('a channel whose one programme lasts for years leaves the guide at now', async () => {
  const [always] = schedule(60, 'Always');
  always!.start = 0;
  always!.stop = new Date(2099, 0, 1).getTime();
  schedules = { Loop: [always!], News: schedule(60, 'News') };
  await open([{ name: 'Loop' }, { name: 'News' }]);
  expect(focused()).toBe('Always 0');
  // The cell is cut to the window: it reaches over its whole width, though its programme began in
  // 1970.
  const { left, right } = container.querySelector('.epg-tl-cell.focused')!.getBoundingClientRect();
  expect([left < 500, right > 1900]).toEqual([true, true]);
  await press('down');
  expect(focused()).toBe('News 36');
  // The days come from the ordinary schedule of three days; the endless programme must not stretch
  // them over years.
  expect(texts('.epg-day')).toHaveLength(3);
});

test.each(['timeline', 'list'] as const)('a %s left open overnight shows now again', async (layout) => {
  schedules = { News: schedule(60, 'News') };
  await open([{ name: 'News' }], layout);
  await press('right', ...Array<KeyAction>(40).fill('up'), 'left', 'down'); // somewhere on the day before
  expect(focused()).not.toBe('News 36');
  const live = () => texts('.state-live :is(.epg-tl-title, .epg-programme-title)');
  for (let hour = 1; hour <= 20; hour++) {
    // Each turn is one hour and one drawing. Noon plus 20 hours is 8:00 the next day, which is
    // "News 56".
    vi.setSystemTime(noon + hour * 60 * MINUTE);
    guide.render();
    await drawn();
  }
  expect(live()).toEqual(['News 56']);
  await press('up', 'down');
  vi.setSystemTime(noon + 30 * 60 * MINUTE); // the computer has slept
  // No drawing is asked for after the jump to 18:00, so the key itself has to bring the guide up
  // to date.
  await press('right');
  expect(live()).toEqual(['News 66']);
});

test('OK plays what is on, and sets and removes the reminder of what comes', async () => {
  schedules = { News: schedule(60, 'News') };
  await open([{ name: 'News' }]);
  const key = streamKey(channelStore.getByIndex(0)!);
  await press('select');
  // The second argument is undefined for live playback; the third carries the group in which the
  // channel was chosen.
  expect(onChannelSelect.mock.lastCall).toEqual([0, undefined, { group: 'builtin:all' }]);
  await press('right', 'select');
  expect(reminderStore.has(key, noon + 60 * MINUTE)).toBe(true);
  expect(container.querySelectorAll('.epg-tl-cell .epg-bell-glyph')).toHaveLength(1);
  await press('select');
  expect(reminderStore.has(key, noon + 60 * MINUTE)).toBe(false);
  // Still the one call from before: OK on a coming programme must not start the channel.
  expect(onChannelSelect).toHaveBeenCalledTimes(1);
});

const archive = { catchup: 'default', catchupSource: 'http://tv.example/archive?utc={utc}', catchupDays: 1 };

test('a reminder knows the guide that its station shows, also when that belongs to another version', async () => {
  // The part before the colons is the encoded address of the guide's source, which the reminder
  // has to hold decoded. Only one of the two versions has a guide, yet they make one row.
  const guideChannel = 'http%3A%2F%2Fguide.example::news';
  schedules = { [guideChannel]: schedule(60, 'News') };
  vi.mocked(epgStore.findChannelId).mockImplementation(({ name }) => (name === 'News' ? guideChannel : null));
  await open([{ name: 'News HD' }, { name: 'News' }]);
  expect(texts('.channel-name')).toHaveLength(1);
  await press('right', 'select');
  expect(reminderStore.list()).toMatchObject([{ epgSourceUrl: 'http://guide.example' }]);
});

test('a reminder belongs to the station: its bell stays when another version stands for the row', async () => {
  schedules = { 'News HD': schedule(60, 'News'), 'News FHD': schedule(60, 'News') };
  await open([{ name: 'News HD' }, { name: 'News FHD' }]);
  const bells = () => container.querySelectorAll('.epg-tl-cell .epg-bell-glyph').length;
  await press('right', 'select');
  const station = stationOf(0)!;
  // Whichever version stands for the row at first, the other one is chosen, so the test doesn't
  // depend on the ranking of versions.
  const other = station.versions.find((version) => version !== station.primary)!;
  savePreferredVersion(station, other);
  await drawn();
  expect([bells(), stationOf(0)?.primary]).toEqual([1, other]);
  // OK has to find the reminder by the station and remove it; a search by the new version alone
  // would add a second one.
  await press('select');
  expect([bells(), reminderStore.list()]).toEqual([0, []]);
});

test('one click acts on a programme; a swipe to the side moves the window by half hours', async () => {
  schedules = { News: schedule(60, 'News'), Sport: schedule(60, 'Match') };
  await open([{ name: 'News' }, { name: 'Sport' }]);
  const cell = [...container.querySelectorAll<HTMLElement>('.epg-tl-cell')].find((element) =>
    element.textContent?.startsWith('Match 37'),
  )!;
  cell.click();
  await drawn();
  expect(focused()).toBe('Match 37');
  expect(reminderStore.has(streamKey(channelStore.getByIndex(1)!), noon + 60 * MINUTE)).toBe(true);
  const swipe = (deltaX: number, deltaY: number) => {
    const detail = { deltaX, deltaY, deltaMode: 0 };
    // `dispatchEvent` returns false when a listener has prevented the default, so the helper is
    // true for a swipe the guide takes. The cell has to be the same element after the redraw, else
    // its event would reach no listener.
    return !cell.dispatchEvent(new CustomEvent('nav:wheel', { detail, bubbles: true, cancelable: true }));
  };
  // Two swipes of 30 add up to one step, from 11:30 to 12:00. The mostly vertical one is left to
  // the scrolling of the rows.
  expect([swipe(30, 0), swipe(30, 0), swipe(5, 90)]).toEqual([true, true, false]);
  await drawn();
  expect(texts('.epg-tl-tick')[4]).toBe('12:00');
});

/** The viewer has seen a part of a programme; `keyOf` is `urlKey` for what an earlier version stored. */
function watch(progStart: number, completed = false, keyOf = streamKey): void {
  const about = { title: '', description: '', icon: '', completed, updatedAt: Date.now() };
  const channelKey = keyOf(channelStore.getByIndex(0)!);
  // 720 of 3600 seconds are twelve minutes or a fifth, which the tests find again as "12:00" and
  // "20%". The span of an hour matches `schedule(60)`.
  const span = { progStart, progEnd: progStart + 60 * MINUTE, position: 720, duration: 3600 };
  StorageService.setCatchupProgress({ ...about, ...span, channelKey }, 1);
}

test('a programme from the archive goes on where the viewer has left it, when they want that', async () => {
  schedules = { News: schedule(60, 'News') };
  await open([{ name: 'News', url: 'http://tv.example/play?id=1', ...archive }]);
  const progStart = noon - 60 * MINUTE;
  // Stored under the other key on purpose: the prompt must find this record, and starting over
  // must remove it too.
  watch(progStart, false, urlKey);
  await press('left', 'select');
  await expect.poll(() => guide.isPromptVisible).toBe(true);
  expect(document.querySelector('.catchup-resume-prompt')?.textContent).toContain(
    'Resume "News 35" from 12:00?',
  );
  guide.dismissPrompt();
  expect(onChannelSelect).not.toHaveBeenCalled();

  // The first OK opens the prompt, and the second chooses Resume, on which it starts. The times
  // passed on are in seconds, while programmes have milliseconds.
  await press('select', 'select');
  const info = { start: progStart / 1000, end: noon / 1000, title: 'News 35', description: '', icon: '' };
  expect(onChannelSelect.mock.lastCall?.[1]).toEqual({ ...info, resumeSecs: 720 });
  // Right goes to the button for starting over: the same programme without `resumeSecs`, and the
  // stored progress is gone.
  await press('select', 'right', 'select');
  expect(onChannelSelect.mock.lastCall?.[1]).toEqual(info);
  expect(StorageService.getAllCatchupProgress()).toEqual([]);
  await press('select'); // nothing is left to ask about
  expect(onChannelSelect).toHaveBeenCalledTimes(3);
});

test('what the archive does not have is said, not played; without an archive the channel plays live', async () => {
  schedules = { News: schedule(60, 'News'), Sport: schedule(60, 'Match') };
  const account = { catchupAccountId: 'a', catchupStreamId: '7' };
  await open([{ name: 'News', ...archive, ...account }, { name: 'Sport' }]);
  const load = vi.spyOn(catchupAvailability, 'load').mockResolvedValue(null);
  // The channel claims an archive, but the check for this programme says no, so the answer is a
  // message.
  vi.spyOn(catchupAvailability, 'isAvailable').mockReturnValue(false);
  await press('left', 'select');
  await expect.poll(() => document.querySelector('.toast')?.textContent).toContain("isn't available");
  expect(load).toHaveBeenCalled();
  expect(onChannelSelect).not.toHaveBeenCalled();
  // The moment is still before noon, so this is a past programme too; its channel has no archive,
  // hence live playback.
  await press('down', 'select');
  expect(onChannelSelect.mock.lastCall?.slice(0, 2)).toEqual([1, undefined]);
});

test('a slow archive is waited for with a sign; when it answers after the viewer has left, nothing starts', async () => {
  schedules = { News: schedule(60, 'News') };
  await open([{ name: 'News', ...archive, catchupAccountId: 'a', catchupStreamId: '8' }]);
  // The executor of a promise runs at once, so `answer` is the real resolver before anything calls
  // it. The test can thus let the archive answer after the viewer has gone.
  let answer = (_: null) => {};
  const pending = new Promise<null>((resolve) => {
    answer = resolve;
  });
  vi.spyOn(catchupAvailability, 'load').mockReturnValue(pending);
  const sign = () => document.querySelector('.toast.visible')?.textContent;
  await press('left', 'select');
  await expect.poll(sign).toBe('Searching…');
  // Leaving takes the sign away at once and also makes the pending request void, which shows only
  // when the late answer comes.
  guide.dismissPrompt();
  expect(sign()).toBeUndefined();
  answer(null);
  await drawn();
  expect(onChannelSelect).not.toHaveBeenCalled();
});

test('yellow searches from everywhere; the first Back leaves the field, and the results can be walked', async () => {
  schedules = { Sport: schedule(60, 'Match') };
  await open([{ name: 'News' }, { name: 'Sport' }, { name: 'Films' }]);
  await press('yellow');
  const input = container.querySelector<HTMLInputElement>('.epg-search-input')!;
  expect(document.activeElement).toBe(input);
  input.value = 'spo';
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
  await expect.poll(() => texts('.channel-name')).toEqual(['Sport']);
  // Enter hands the focus from the field to the one row that is left, at the present time.
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  await drawn();
  expect(focused()).toBe('Match 36');
  await press('yellow');
  expect(guide.isFilterOpen).toBe(true);
  await press('back');
  expect(guide.isFilterOpen).toBe(false);
});

test.each(['timeline', 'list'] as const)(
  'a %s that opens with a search that found nothing has its focus above',
  async (layout) => {
    await open([{ name: 'News' }], layout);
    await press('yellow');
    const input = container.querySelector<HTMLInputElement>('.epg-search-input')!;
    input.value = 'xyz';
    input.dispatchEvent(new InputEvent('input', { bubbles: true }));
    await expect.poll(() => texts('.channel-name')).toEqual([]);
    // With no station left there is no row 0 to focus, so the mark has to land on a control
    // instead of vanishing.
    guide.focusChannel(0);
    guide.scrollToLive();
    await drawn();
    expect(focused()).toBe('Groups: All');
  },
);

test('the group menu narrows the stations; the tab bar takes the mark of the focus with it', async () => {
  // The menu then lists the providers' groups, which here are the `group` values of the two
  // channels.
  StorageService.setLiveCategoryView('provider');
  await open([
    { name: 'News', group: 'Info' },
    { name: 'Sport', group: 'Arena' },
  ]);
  await press('up', 'left', 'left', 'select');
  expect(texts('.epg-group-name')).toEqual(['All', 'Favorites', 'Info', 'Arena']);
  await press('down', 'down', 'down', 'select');
  expect(texts('.channel-name')).toEqual(['Sport']);
  expect(guide.currentScope()).toEqual({ group: 'source:Arena' });
  await press('up');
  expect(onRevealTabBar).toHaveBeenCalled();
  // Drawing again must not bring the mark back while the tab bar has the focus; only
  // `restoreFocusRing` or a new opening does.
  guide.render();
  await drawn();
  expect(focused()).toBe('');
  guide.restoreFocusRing();
  await drawn();
  expect(focused()).toBe('Groups: Arena');
  guide.clearFocusRing(); // and another section is opened
  guide.focusChannel(0); // until a click on the tab leads back
  guide.scrollToLive();
  await drawn();
  expect(focused()).not.toBe('');
});

test('the list opens at what is on, and the first click on a station selects it', async () => {
  schedules = { News: schedule(60, 'News'), Sport: schedule(30, 'Match') };
  await open([{ name: 'News' }, { name: 'Sport' }], 'list');
  expect(focused()).toBe('News');
  await press('right');
  expect(focused()).toBe('News 36');
  // Down goes to "News 37" and the channel key jumps ten programmes up, to 27. Today's list begins
  // at "News 24".
  await press('down', 'channel_up');
  expect(focused()).toBe('News 27');
  await press('green');
  expect(focused()).toBe('News 36');
  await press('down', 'channel_up');
  await press('channel_up', 'up', 'left', 'down'); // to the day before
  // The day before begins at index 0, and going down from the controls enters it at its top.
  expect(focused()).toBe('News 0');
  await press('green', 'left', 'right');
  expect(focused()).toBe('News 36');
  const sport = () => container.querySelector<HTMLElement>('[data-channel-pos="1"]')!;
  // The first click only moves the focus to the station and shows its programmes; "Match 72" began
  // at noon. The second click plays it.
  sport().click();
  await drawn();
  expect(focused()).toBe('Sport');
  expect(container.querySelector('.current .epg-programme-title')?.textContent).toBe('Match 72');
  expect(onChannelSelect).not.toHaveBeenCalled();
  sport().click();
  expect(onChannelSelect).toHaveBeenCalledOnce();
});

test('after midnight the list is that of the new day, and has at its top what is still on from the evening', async () => {
  schedules = { Films: schedule(300, 'Film') };
  // The common setup answers null here, but this list needs to know what is on now: a query by
  // start times can't return a film that began the evening before.
  vi.mocked(epgStore.getNowPlaying).mockImplementation(
    (id) => schedules[id]?.find(({ start, stop }) => start <= Date.now() && Date.now() < stop) ?? null,
  );
  vi.setSystemTime(noon + 10 * 60 * MINUTE);
  await open([{ name: 'Films' }], 'list');
  await press('right', 'up', 'up', 'up', 'up', 'up', 'right', 'left', 'down'); // to tomorrow, and back to today
  expect(focused()).toBe('Film 9');
  // It is 0:10 of the next day. "Film 9" runs from 21:00 to 2:00 and stands above the four films
  // that start on the new day.
  vi.setSystemTime(noon + 12 * 60 * MINUTE + 10 * MINUTE);
  guide.scrollToLive();
  await drawn();
  expect(texts('.epg-programme-title')).toEqual(['Film 9', 'Film 10', 'Film 11', 'Film 12', 'Film 13']);
  expect(focused()).toBe('Film 9');
});

test('the list says what was seen, and keeps its place when programmes come in before it', async () => {
  // The data begins at 10:00 with "News 34". When the earlier hours come in, "News 35" moves from
  // the second place to the twelfth, so a focus kept by position would end up elsewhere.
  schedules = { News: schedule(60, 'News').slice(34) };
  await open([{ name: 'News', ...archive }], 'list');
  watch(noon - 60 * MINUTE);
  watch(noon - 120 * MINUTE, true);
  await press('right', 'up');
  expect(focused()).toBe('News 35');
  schedules = { News: schedule(60, 'News') };
  guide.render();
  await drawn();
  expect(focused()).toBe('News 35');
  expect(texts('.epg-seen')).toEqual(['Watched', 'Resume']);
  expect(container.querySelector<HTMLElement>('.epg-seen + .progress-bar > *')?.style.width).toBe('20%');
});

test('without a guide the focus still shows wherever it goes', async () => {
  const ways: [layout: 'timeline' | 'list', actions: KeyAction[]][] = [
    ['timeline', ['up', 'right', 'right', 'left', 'left', 'left', 'down']],
    ['list', ['right', 'up', 'left', 'right', 'down', 'left']],
  ];
  for (const [layout, actions] of ways) {
    await open([{ name: 'News' }], layout);
    for (const action of actions) {
      await press(action);
      // Exactly one mark after each single key, where `focused` would also accept none.
      expect(container.querySelectorAll('.focused'), `${action} in the ${layout}`).toHaveLength(1);
    }
    container.remove();
  }
});

test.each<KeyAction>(['right', 'left', 'down'])(
  '%s brings the focus back that the wheel has left behind in rows without programmes',
  async (key) => {
    await open(Array.from({ length: 60 }, (_, i) => ({ name: `Channel ${i}` })));
    guide.focusChannel(59);
    guide.scrollToLive();
    await press('left');
    const rows = container.querySelector('.epg-tl-rows')!;
    const afterWheel = () => {
      // The jump is instant and is repeated at each poll, until the focused row has left the drawn
      // part of the list.
      rows.scrollTo({ top: 0, behavior: 'instant' });
      return container.querySelectorAll('.focused').length;
    };
    await expect.poll(afterWheel).toBe(0);
    await press(key);
    const { top, bottom } = container.querySelector('.focused')!.getBoundingClientRect();
    const window = rows.getBoundingClientRect();
    // The row has to lie wholly within the visible rows; being in the page again isn't enough.
    expect(top >= window.top && bottom <= window.bottom).toBe(true);
  },
);

test('the chosen layout is kept', async () => {
  await open([{ name: 'News' }]);
  container.querySelector<HTMLElement>('[data-epg-layout]')!.click();
  await drawn();
  expect(StorageService.getEpgLayout()).toBe('list');
  expect(container.querySelector('#epg-programmes')?.textContent).toContain('No program information');
});

test('the way to the switch of the layouts leads over the days; the other layout shows what is on now', async () => {
  schedules = { News: schedule(60, 'News') };
  await open([{ name: 'News' }]);
  // Five presses are enough to reach the switch, and any left over do nothing there. On the way
  // the next day gets selected, which the change of layout has to undo to show the present.
  await press('up', ...Array<KeyAction>(5).fill('right'));
  expect(container.querySelector('.epg-day.selected')?.textContent).toContain('05/11');
  await press('select', 'down');
  expect(focused()).toBe('News 36');
});
