import { expect, test, vi } from 'vitest';
import { newPlayerState } from './player-state';
import { Seeking } from './seeking';

/** A live stream whose last minutes can be reached. */
class LiveVideo {
  duration = Number.POSITIVE_INFINITY;
  paused = false;
  seeking = false;
  /** Where the provider's window begins, as the engine knows it. */
  liveStart: number | null = null;
  /** Every position it was asked for. */
  readonly asked: number[] = [];

  constructor(
    public window: [start: number, end: number],
    private position: number,
  ) {}

  get currentTime(): number {
    return this.position;
  }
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

function timeshift(window: [number, number], position: number, isMpegts = false) {
  const video = new LiveVideo(window, position);
  const state = newPlayerState();
  state.videoEl = video as unknown as HTMLVideoElement;
  const osd = {
    isVisible: () => true,
    show: vi.fn(),
    render: vi.fn(),
    resetTimer: vi.fn(),
    updateMessage: vi.fn(),
  };
  const seeking = new Seeking({
    state,
    osd,
    isMpegtsActive: () => isMpegts,
    liveStart: () => video.liveStart,
    refreshProgress: () => {},
    saveCatchupProgress: () => {},
  });
  return { video, state, seeking };
}

test('rewind and fast forward stay three seconds inside the window of a live stream', () => {
  const { video, seeking } = timeshift([100, 220], 215);
  seeking.goToOldest();
  seeking.goToLive();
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
  video.window = [0, 300]; // the element still counts what it holds
  video.bufferedEnd = 130;
  video.liveStart = 180;
  seeking.pauseToggle();
  expect(video.paused).toBe(false);
  seeking.reconcileLiveDvrPosition();
  expect(video.asked).toEqual([]);
  video.land(130);
  seeking.reconcileLiveDvrPosition();
  expect(video.asked).toEqual([183]);
});

test('a seek that lands elsewhere is asked once more, then accepted', () => {
  const { video, state, seeking } = timeshift([0, 120], 100);
  seeking.seekTo(50);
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
  expect(video.asked).toEqual([310, 599.9]);
});
