/*
 * Mounts the on-screen display in a page with the real stylesheets and works it as a viewer would,
 * by keys, pointer events and a faked clock. The display reads whatever `snapshot` holds at that
 * moment, so a test swaps that variable and then shows, refreshes or redraws. What the display
 * asks for lands in `heard` as short texts, and the tests compare these, the visible text, the
 * focus and measured positions. Each test begins with a new page body, a new display and the
 * shared variables reset.
 */
import '../../../../css/tokens.css';
import '../../../../css/main.css';
import '../../../../css/player.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { KeyAction } from '../../toolkit/key-action';
import { dvrState, dvrWindow } from '../dvr-window';
import { NEWS_ON_SCREEN, programme } from '../player.fixture';
import { BufferingIndicator } from './buffering-indicator';
import type { OsdButton } from './osd-buttons';
import type { OsdSnapshot } from './osd-snapshot';
import { PlayerOsd } from './player-osd';

/**
 * The order matters to the key and click tests: one step left from the volume is channels, one
 * step right is favorite, where the row ends.
 */
const BUTTONS: OsdButton[] = [
  { id: 'channels', label: 'Channels' },
  { id: 'volume', label: 'Volume', value: '50%', level: 0.5 },
  { id: 'favorite', label: 'Favorite' },
];

const LIVE: OsdSnapshot = { ...NEWS_ON_SCREEN, buttons: BUTTONS };
const FILM: OsdSnapshot = {
  ...LIVE,
  channel: null,
  vodTitle: 'A Film',
  edgePanel: null,
  playback: { position: 600, duration: 6000, paused: false },
};

/**
 * Read through a closure at each call of getSnapshot, so assigning a new object is enough; the
 * display needn't be told.
 */
let snapshot: OsdSnapshot;
let heard: string[];
/**
 * Answers canAutoReveal. While false it also keeps the quiet time from hiding the display.
 */
let mayHide: boolean;
let osd: PlayerOsd;

beforeEach(() => {
  // Only these are faked. Animation frames and image loading go on in real time, which is why some
  // tests below have to poll.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  document.body.innerHTML =
    '<div id="view-player" class="view"><div id="player-osd" class="hidden"></div></div>';
  snapshot = LIVE;
  heard = [];
  mayHide = true;
  // Makes a callback that logs its name and argument. Numbers are rounded to two digits and lose
  // trailing zeros, so a fraction of 0.2504 is logged as "level 0.25" and 1 as "seek 1".
  const say = (what: string) => (detail?: string | number) =>
    void heard.push(
      detail === undefined ? what : `${what} ${typeof detail === 'number' ? +detail.toFixed(2) : detail}`,
    );
  osd = new PlayerOsd(document.querySelector<HTMLElement>('#view-player')!, {
    getSnapshot: () => snapshot,
    // Change notices are dropped, so a drawing comes from a test's own calls, from input or from
    // the minute clock.
    onChange() {},
    canAutoReveal: () => mayHide,
    canSeek: () => true,
    onSeekFraction: say('seek'),
    onPauseToggle: say('pause'),
    onGoLive: say('live'),
    onResync: say('resync'),
    onPlayNext: say('next'),
    onCancelNext: say('cancel'),
    onButton: say('press'),
    onVolumeStep: say('volume'),
    onVolumeLevel: say('level'),
    onMuteToggle: say('mute'),
  });
});

afterEach(() => void vi.useRealTimers());

const text = (selector = '#player-osd') =>
  document.querySelector(selector)?.textContent?.replace(/\s+/g, ' ').trim();
const focused = () => document.querySelector('.focused')?.getAttribute('data-osd-button') ?? null;
const rect = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();

/**
 * Events go to the view itself, not to the control at that place, so the display has to find the
 * control from the coordinates.
 */
function point(type: string, clientX: number, clientY: number): void {
  const event = type === 'click' ? MouseEvent : PointerEvent;
  const target = document.querySelector('#view-player')!;
  target.dispatchEvent(new event(type, { clientX, clientY, bubbles: true, cancelable: true }));
}

test('the keys walk along the buttons, press them and leave them', () => {
  const press = (...actions: KeyAction[]) => actions.map((action) => osd.handleButtons(action));
  expect(press('right', 'select')).toEqual([false, false]); // the player's, while no button has the focus
  expect(press('down')).toEqual([true]);
  expect([osd.isVisible(), focused()]).toEqual([true, 'channels']);
  // The third "right" has nowhere to go: the focus runs from index 0 to 2 and stays there.
  press('select', 'right', 'right', 'right');
  expect(focused()).toBe('favorite');
  // Left reaches the volume and select starts adjusting, so the next left, right and right are
  // volume steps. Select ends that, left moves on to channels, and up gives the keys back to the
  // player with the display still shown.
  press('left', 'select', 'left', 'right', 'right', 'select', 'left', 'up');
  expect([focused(), osd.isVisible()]).toEqual([null, true]);
  press('down', 'back');
  expect(osd.isVisible()).toBe(false);
  expect(heard).toEqual(['press channels', 'volume -1', 'volume 1', 'volume 1']);
});

test('hides after a quiet time, but not from a paused player or under an open panel', () => {
  osd.show();
  vi.advanceTimersByTime(6999);
  // One millisecond before the 7 seconds are over the quiet time starts anew, so the display is
  // still there afterwards.
  osd.resetTimer();
  mayHide = false;
  vi.advanceTimersByTime(20_000);
  expect(osd.isVisible()).toBe(true);
  mayHide = true;
  vi.advanceTimersByTime(7000);
  expect(osd.isVisible()).toBe(false);

  snapshot = { ...LIVE, playback: { position: 0, duration: 60, paused: true } };
  osd.show();
  vi.advanceTimersByTime(60_000);
  expect(osd.isVisible()).toBe(true);

  snapshot = LIVE;
  osd.updateMessage('Playback error.');
  // The message was shown while the snapshot still said "playing", so the quiet time was already
  // running. The pause has to be noticed when that time is over, not only when it is started.
  snapshot = { ...LIVE, playback: { position: 0, duration: 60, paused: true } }; // the stream is given up
  vi.advanceTimersByTime(60_000);
  expect(text()).toBe('Playback error.');
  expect(osd.isVisible()).toBe(true);
});

test.each([
  [10, null],
  [10.5, [0, 10.5]],
])('a live stream of %d s that can be reached has the window %j', (length, window) => {
  const ranges = { length: 1, start: () => 0, end: () => length } as unknown as TimeRanges;
  const found = dvrWindow(ranges, Number.POSITIVE_INFINITY, 10);
  expect(found && [found.start, found.end]).toEqual(window);
  // With a finite duration there is no window, however long the range is.
  expect(dvrWindow(ranges, length, 10)).toBeNull();
});

test('the timeshift says how far behind the picture is, and follows it', () => {
  // With the picture at 110 of 120 it is 10 s behind, which still counts as live; at 109 it is 11
  // s behind and becomes "-0:11".
  const at = (position: number) => dvrState({ start: 0, end: 120, length: 120 }, position, 10);
  snapshot = { ...LIVE, dvr: at(110) };
  osd.show();
  expect([text('.osd-label'), text('[data-behind-live]')]).toEqual(['NOW', 'LIVE']);
  snapshot = { ...LIVE, dvr: at(109) };
  osd.refreshProgress();
  expect([text('.osd-label'), text('[data-behind-live]')]).toEqual(['TIMESHIFT', '-0:11']);

  osd.updateMessage('Reconnecting…');
  expect(text()).toBe('Reconnecting…');
  snapshot = LIVE;
  osd.refreshProgress(); // copes with the missing bar
  expect(text()).toBe('Reconnecting…');
});

test('while a channel stands still its display follows the clock', async () => {
  vi.setSystemTime(new Date(2026, 5, 1, 20, 10));
  // The programme runs from 20:00 to 20:30, with the clock at 20:10.
  const [start, stop] = [Date.now() - 600_000, Date.now() + 1_200_000];
  const nowPlaying = programme('Evening News', { start, stop });
  snapshot = { ...LIVE, nowPlaying, playback: { ...LIVE.playback!, paused: true } };
  osd.show();
  // Nothing calls the display during these five minutes; the minute clock alone asks for the
  // drawing. That drawing may come after the timers have run, hence the polling.
  vi.advanceTimersByTime(5 * 60_000);
  await expect.poll(() => document.querySelector('.osd-progress')?.textContent).toContain('20:15');
});

test('dragging the seek bar moves bar and time, and seeks once, on release', () => {
  snapshot = { ...FILM, scrubPreview: { url: 'data:,', seconds: 600 } };
  osd.show();
  const { left, width, top } = rect('[data-seekbar]');
  // The bar can be grabbed 15 px above its edge, and once held it follows the pointer even 300 px
  // below. Halfway along 6000 s is 3000 s, shown as 50:00.
  point('pointerdown', left + width / 4, top - 15);
  point('pointermove', left + width / 2, top + 300);
  snapshot = { ...snapshot, playback: { position: 601, duration: 6000, paused: false } };
  osd.refreshProgress(); // playback goes on meanwhile
  expect([text('.osd-progress [data-position]'), heard]).toEqual(['50:00', []]);
  point('pointerup', left + width, top);
  // A browser sends a click after the release; it belongs to the same gesture and must not seek a
  // second time.
  point('click', left + width, top);
  expect(heard).toEqual(['seek 1']);

  // Once the clock has moved on, a click counts by itself again: 25 px above the bar misses it, 15
  // px above hits it.
  vi.advanceTimersByTime(1);
  point('click', left + width / 2, top - 25);
  expect(heard).toHaveLength(1);
  point('click', left + width / 2, top - 15);
  expect(heard).toEqual(['seek 1', 'seek 0.5']);
});

test.each([
  [0, 'left'],
  [1, 'right'],
] as const)('the picture of the place sought stays over the bar at %d', (fraction, side) => {
  const playback = { position: fraction * 6000, duration: 6000, paused: true };
  snapshot = { ...FILM, playback, scrubPreview: { url: 'data:,', seconds: 0 } };
  osd.show();
  // At either end the picture lines up with the end of the track, to within half a pixel, instead
  // of sticking out over it.
  expect(rect('[data-scrub]')[side]).toBeCloseTo(rect('.osd-track')[side], 0);
});

test('a click on the volume ends its adjusting, and only the next one means something', () => {
  osd.show();
  const { left, top, height } = rect('[data-osd-button="volume"]');
  // The lower left corner of the button is clear of the mute mark and the level track, so this
  // click presses the button and starts adjusting.
  point('click', left + 4, top + height - 4);
  expect(osd.buttonsFocused()).toBe(true);
  osd.handleButtons('left');
  point('click', left + 4, top + height - 4);
  // The second click has only ended the adjusting, so this key moves the focus from volume to
  // channels and logs no further step.
  osd.handleButtons('left');
  expect([heard, focused()]).toEqual([['volume -1'], 'channels']);

  const track = rect('[data-volume-track]');
  // The level is reported on pressing and again on release, each time as a fraction of the track's
  // width.
  point('pointerdown', track.left + track.width / 4, track.top + 9);
  point('pointerup', track.left + track.width * 0.75, track.top + 9);
  expect(heard.slice(1)).toEqual(['level 0.25', 'level 0.75']);
});

test('a clicked button has the focus until the pointer is on another control', () => {
  osd.show();
  const at = (mark: string) => ({ x: rect(mark).left + 4, y: rect(mark).top + 4 });
  const favorite = at('[data-osd-button="favorite"]');
  const channels = at('[data-osd-button="channels"]');
  point('click', favorite.x, favorite.y);
  // There is no control up here, so the focus stays where the click put it.
  point('pointermove', favorite.x, favorite.y - 300);
  expect(focused()).toBe('favorite');
  point('pointermove', channels.x, channels.y);
  expect(osd.buttonsFocused()).toBe(false);
});

test('the countdown to the next film answers to its two buttons alone', () => {
  snapshot = { ...FILM, upNextSeconds: 1 };
  osd.show();
  expect(text()).toBe('Up next A Film Starts in 1 second Play now Cancel');
  // A click beside both buttons does nothing, not even pause.
  point('click', 5, 500);
  for (const mark of ['[data-next-play]', '[data-next-cancel]']) {
    const { left, top } = rect(mark);
    point('click', left + 5, top + 5);
  }
  expect(heard).toEqual(['next', 'cancel']);
});

test('the focus before the next film moves to Cancel and back', () => {
  snapshot = { ...FILM, upNextSeconds: 9 };
  osd.show();
  // Right picks Cancel and select reports it; left and select report the other choice; the last
  // right leaves Cancel marked.
  for (const key of ['right', 'select', 'left', 'select', 'right'] as const) osd.handleButtons(key);
  expect([heard, text('.focused')]).toEqual([['cancel', 'next'], 'Cancel']);
});

test('the card keeps its height while a channel starts', () => {
  // A duration of NaN is one that isn't known yet.
  snapshot = { ...LIVE, starting: true, playback: { position: 0, duration: Number.NaN, paused: true } };
  osd.show();
  const { height } = rect('.osd-card');
  expect(text('.osd-label')).toBe('NOW');
  snapshot = { ...LIVE, dvr: dvrState({ start: 0, end: 60, length: 60 }, 55, 10) };
  osd.render();
  expect(rect('.osd-card').height).toBe(height);
});

test('the largest texts leave the buffering ring free', () => {
  const video = document.createElement('video');
  video.className = 'active';
  video.id = 'video-player';
  document.body.prepend(video);
  new BufferingIndicator(0).attachAfter(video);
  document.documentElement.dataset.textSize = '150';
  const long = programme('Late', { description: 'Long. '.repeat(99) });
  snapshot = { ...LIVE, nowPlaying: long, upcoming: long };
  osd.show();
  // Jumps to the end of running transitions, so that the final places are measured.
  for (const animation of document.getAnimations()) animation.finish();
  const { top } = rect('.osd-card');
  // The text size is set on the root element, which the new body of the next test doesn't reset.
  delete document.documentElement.dataset.textSize;
  expect(rect('.buffering-ring').bottom).toBeLessThan(top);
});

test('a programme picture that fails to load is left out until the next playback', async () => {
  snapshot = { ...LIVE, nowPlaying: programme('Late', { icon: 'data:image/png,x' }) };
  osd.show();
  // The error event of the picture arrives later by itself; the display then remembers the address
  // and draws without it.
  await vi.waitFor(() => expect(document.querySelector('.osd-picture')).toBeNull());
  osd.render();
  expect(document.querySelector('.osd-picture')).toBeNull();
  osd.clearFailedIcons();
  osd.render();
  expect(document.querySelector('.osd-picture')).not.toBeNull();
});
