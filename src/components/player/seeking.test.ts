import { expect, onTestFinished, test, vi } from 'vitest';
import { film } from './player.fixture';
import type { PlayerController } from './player-controller';
import { newPlayerState } from './player-state';
import { SeekAccelerator, Seeking } from './seeking';

/** A live stream whose last minutes can be reached. */
class LiveVideo {
  /**
   * Endless as for a live stream; the tests for archives and films set a finite length.
   */
  duration = Number.POSITIVE_INFINITY;
  paused = false;
  seeking = false;
  /** Where the provider's window begins, as the engine knows it. */
  liveStart: number | null = null;
  /** How old its newest data is. */
  lag = 0;
  /** Every position it was asked for. */
  readonly asked: number[] = [];

  constructor(
    public window: [start: number, end: number],
    private position: number,
  ) {}

  get currentTime(): number {
    return this.position;
  }
  /**
   * A seek lands at once and exactly; a test that needs another landing calls land afterwards.
   */
  set currentTime(seconds: number) {
    this.asked.push(seconds);
    this.position = seconds;
  }
  get seekable() {
    return { length: 1, start: () => this.window[0], end: () => this.window[1] };
  }
  /** Where what was loaded ends. */
  bufferedEnd = Number.POSITIVE_INFINITY;
  get buffered() {
    return { length: 1, start: () => this.window[0], end: () => Math.min(this.window[1], this.bufferedEnd) };
  }
  /**
   * Moves the position without noting it as asked for, as playback or an inexact seek would.
   */
  land(seconds: number): void {
    this.position = seconds;
  }
  async play(): Promise<void> {
    this.paused = false;
  }
  pause(): void {
    this.paused = true;
  }
}

/**
 * The window is in seconds of the element's own time. The casts hide that only the members listed
 * here exist, so seeking code that uses another one needs it added.
 */
function timeshift(window: [number, number], position: number, isMpegts = false) {
  const video = new LiveVideo(window, position);
  const state = newPlayerState();
  state.videoEl = video as unknown as HTMLVideoElement;
  const osd = {
    isVisible: vi.fn(() => true),
    show: vi.fn(),
    render: vi.fn(),
    resetTimer: vi.fn(),
    updateMessage: vi.fn(),
  };
  const reload = vi.fn();
  const refresh = vi.fn();
  const seeking = new Seeking({
    state,
    recovery: { reloadCurrentStream: reload },
    osd,
    pipeline: { isMpegtsActive: () => isMpegts, liveStart: () => video.liveStart, liveLag: () => video.lag },
    progress: { saveCatchupProgress() {} },
    refreshProgress: refresh,
    noteChange() {},
  } as unknown as PlayerController);
  return { video, state, osd, seeking, reload, refresh };
}

test('rewind and fast forward stay three seconds inside the window of a live stream', () => {
  const { video, seeking } = timeshift([100, 220], 215);
  seeking.goToOldest();
  seeking.goToLive();
  // From 217 this would lead to -283, so it stops at 103, the window's start plus three.
  seeking.seekBy(-500);
  seeking.seekToFraction(0.5);
  expect(video.asked).toEqual([103, 217, 103, 160]);
  const plain = timeshift([100, 110], 105); // too short to be a window
  plain.seeking.goToOldest();
  plain.seeking.seekBy(-5);
  expect(plain.video.asked).toEqual([]);
});

test('a stream paused until its place is gone plays what it holds, then goes on at the oldest point', () => {
  const { video, seeking } = timeshift([0, 120], 100);
  seeking.pauseToggle();
  // The window seems to reach back to 0, yet the provider's begins at 180 and the buffer ends at
  // 130.
  video.window = [0, 300]; // the element still counts what it holds
  video.bufferedEnd = 130;
  video.liveStart = 180;
  seeking.pauseToggle();
  expect(video.paused).toBe(false);
  seeking.reconcileLiveDvrPosition();
  // At 100 there are still 30 seconds held, so nothing is skipped yet.
  expect(video.asked).toEqual([]);
  video.land(130);
  seeking.reconcileLiveDvrPosition();
  // The held part is used up: 180 plus the three seconds of margin.
  expect(video.asked).toEqual([183]);
});

test('a stream paused for longer than it is read ahead is opened anew for what is on', () => {
  const { video, seeking, reload } = timeshift([0, 126], 4, true);
  video.lag = 90;
  // From 4 to 64 stays within the 126 seconds held, so a plain seek will do.
  seeking.seekBy(60);
  expect(reload).not.toHaveBeenCalled();
  // The newest data held is 90 seconds old; only a reload reaches what is on now, so no second
  // position is asked for.
  seeking.goToLive();
  expect([video.asked, reload.mock.calls.length]).toEqual([[64], 1]);
});

test('while a live stream is paused, its display follows whenever it is up', () => {
  // Only intervals are faked, so the redraw each second can be stepped through by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { seeking, osd, refresh } = timeshift([0, 120], 100);
  const drawnIn = (seconds: number) => {
    refresh.mockClear();
    vi.advanceTimersByTime(seconds * 1000);
    return refresh.mock.calls.length;
  };
  seeking.pauseToggle();
  expect(drawnIn(3)).toBe(3);
  // Hiding the display stops the drawing but must not end the following, which goes on once it is
  // shown again.
  osd.isVisible.mockReturnValue(false);
  expect(drawnIn(3)).toBe(0);
  osd.isVisible.mockReturnValue(true);
  expect(drawnIn(3)).toBe(3);
  seeking.pauseToggle();
  expect(drawnIn(3)).toBe(0);
});

test('a seek that lands elsewhere is asked once more, then accepted', () => {
  const { video, state, seeking } = timeshift([0, 120], 100);
  seeking.seekTo(50);
  // 56 misses the target of 50 and causes the second request; 57 misses too but is accepted, and
  // 58 finds nothing pending.
  for (const landed of [56, 57, 58]) {
    video.land(landed);
    seeking.reconcilePendingSeek(); // a mere move of the position decides nothing
    seeking.reconcilePendingSeek(true);
  }
  expect(video.asked).toEqual([50, 50]);
  expect(state.playback.pendingSeekTarget).toBeNull();
});

test('in an archive that the MPEG-TS engine has read to its end, seeks stay inside what it holds', () => {
  const { video, state, seeking } = timeshift([310, 600], 500, true);
  video.duration = 600;
  state.catchupInfo = { start: 0, end: 600, title: '', description: '', icon: '' };
  seeking.seekToFraction(0);
  seeking.seekBy(900);
  // The start of the programme is no longer held, so fraction 0 gives 310. From there 900 more
  // would pass the end, and the seek stops a tenth of a second before 600.
  expect(video.asked).toEqual([310, 599.9]);
});

test('a held key jumps further, four times a second; turning round or letting go starts again', () => {
  const seek = new SeekAccelerator();
  const presses = [0, 500, 1000, 1500, 2000, 2500, 3000, 3500, 4000].map((at) => seek.step(1, 10, false, at));
  expect(presses).toEqual([10, 10, 30, 30, 30, 30, 30, 30, 60]);
  expect(seek.step(-1, 10, false, 4100)).toBe(-10);
  expect(seek.step(-1, 10, false, 4801)).toBe(-10); // 701 ms later
  expect(seek.step(-1, 60, false, 5000)).toBe(-60);

  const held = new SeekAccelerator();
  // 67 repeats 30 ms apart span 1980 ms. Four steps a second make eight of them count, four before
  // the first second is over and four after it; the filter drops the rest.
  const repeats = Array.from({ length: 67 }, (_, index) => held.step(1, 10, index > 0, 10_000 + index * 30));
  expect(repeats.filter((step) => step > 0)).toEqual([10, 10, 10, 10, 30, 30, 30, 30]);
});

test.each([
  ['a film', 'vod', 6000, 5670],
  ['an episode', 'episode', 1200, 1050],
] as const)(
  'a held key stops before %s counts as watched; a press goes on',
  (_name, kind, duration, limit) => {
    // Starts five seconds before the limit, so one step of ten would cross it.
    const { video, state, seeking } = timeshift([0, duration], limit - 5);
    video.duration = duration;
    state.vod = film('a', { kind });
    const { classList } = document.documentElement;
    // The class on the root element is what marks the key as held here.
    classList.add('key-held');
    seeking.seekPress(1);
    // Already at the limit, a held key asks for nothing more, hence two positions and not three.
    seeking.seekPress(1);
    classList.remove('key-held');
    seeking.seekPress(1);
    expect(video.asked).toEqual([limit, limit + 10]);
  },
);
