/*
 * Feeds media events with made-up element states to the ring and checks on fake timers whether it
 * shows once its delay of 500 ms has passed. A second test uses a real element for the timing of
 * repeated arming, the placing and the percentage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BufferingIndicator } from './buffering-indicator';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Plain objects with just the fields the ring reads. A readyState of 2 has the current frame but
 * nothing after it; 3 is the least that counts as data.
 */
const NO_DATA = { readyState: 2, paused: false, seeking: false } as HTMLVideoElement;
const PLAYABLE = { ...NO_DATA, readyState: 3 } as HTMLVideoElement;

test.each<[string, [event: string, video: HTMLVideoElement][], shown: boolean]>([
  ['a stream that waits', [['waiting', NO_DATA]], true],
  [
    'a short wait',
    [
      ['waiting', NO_DATA],
      ['playing', PLAYABLE],
    ],
    false,
  ],
  ['a paused stream that gets no data', [['stalled', { ...NO_DATA, paused: true }]], false],
  ['a stream that runs dry', [['stalled', NO_DATA]], true],
  ['a stall with data in hand', [['stalled', PLAYABLE]], false],
  [
    'a seek to a place without data',
    [
      ['seeking', NO_DATA],
      ['seeked', NO_DATA],
    ],
    true,
  ],
  [
    'a seek to a place with data',
    [
      ['seeking', NO_DATA],
      ['seeked', PLAYABLE],
    ],
    false,
  ],
  [
    'data for the place before a seek',
    [
      ['seeking', NO_DATA],
      ['canplay', { ...PLAYABLE, seeking: true }],
    ],
    true,
  ],
])('%s', (_, events, shown) => {
  const ring = new BufferingIndicator(500);
  for (const [event, video] of events) ring.onMediaEvent(event, video);
  // One millisecond short of the delay the ring is hidden in every case, also where it is about to
  // show.
  vi.advanceTimersByTime(499);
  expect(ring.visible).toBe(false);
  vi.advanceTimersByTime(1);
  expect(ring.visible).toBe(shown);
});

test('the wait counts from its first sign, and the ring follows the picture', () => {
  const video = document.createElement('video');
  document.body.replaceChildren(video);
  const ring = new BufferingIndicator(500);
  ring.attachAfter(video);
  ring.arm();
  vi.advanceTimersByTime(400);
  // Arming again at 400 ms must not start the wait anew: the ring shows at 500, not at 900.
  ring.arm();
  vi.advanceTimersByTime(100);
  video.style.left = '1200px';
  ring.placeOver(video);
  const element = video.nextElementSibling as HTMLElement;
  expect([ring.visible, element.style.left, element.style.top]).toEqual([true, '1200px', '']);

  // Values are rounded, then held within 0 and 99: 99.6 rounds to 100 and becomes 99, 41.5 becomes
  // 42, and -3 becomes 0. NaN and null leave the text empty.
  const percents = [99.6, 150, 41.5, Number.NaN, -3, null].map((value) => {
    ring.setPercent(value);
    return element.textContent;
  });
  expect(percents).toEqual(['99%', '99%', '42%', '', '0%', '']);
});
