import { expect, test, vi } from 'vitest';
import { clampSubtitleOffset, formatSubtitleOffset } from '../../../services/subtitles/subtitle-offset';
import type { SubtitleCue } from '../../../services/subtitles/subtitle-text';
import type { KeyAction } from '../../toolkit/key-action';
import { standInPlayer } from '../player.fixture';
import { cleanCueText, SubtitleOffsetOverlay } from './subtitle-offset-overlay';

function openCard(starts: readonly number[] = [], online?: object) {
  document.body.innerHTML = '<div id="card"></div>';
  // Uses `tracks` from further down, which works because the card calls this only after both are
  // set up.
  const set = vi.fn((seconds: number) => {
    tracks.subtitleOffset = clampSubtitleOffset(seconds);
  });
  const tracks = {
    subtitleOffset: 0,
    setSubtitleOffset: set,
    subtitleOffsetState: () => ({ available: true, label: formatSubtitleOffset(tracks.subtitleOffset) }),
    activeSubtitleCues: starts.map(
      (start): SubtitleCue => ({ start, end: start + 1, text: `Line at ${start}` }),
    ),
    online,
  };
  const player = standInPlayer({ hideOSD() {}, state: { videoEl: { currentTime: 100 } } });
  Object.assign(player, { tracks });
  const element = document.querySelector<HTMLElement>('#card')!;
  const card = new SubtitleOffsetOverlay(element, player);
  card.open();
  const press = (...keys: KeyAction[]) => {
    for (const key of keys) card.handleAction(key);
  };
  const rows = () => [...element.querySelectorAll('.panel-row')].map(({ textContent }) => textContent);
  const focused = () => element.querySelector('.focused')?.textContent;
  return { card, element, press, rows, focused, tracks };
}

test('left and right move the lines by quarter seconds, up to a minute', () => {
  const { element, press, rows, tracks, card } = openCard();
  // Without lines and without an online search, Reset is the only button that remains.
  expect(rows()).toEqual(['Reset']);
  press('right', 'right');
  expect(element.querySelector('output')?.textContent).toBe('+0.50 s');
  // 0.50 less three steps of 0.25 is -0.25.
  press('left', 'left', 'left');
  expect(tracks.subtitleOffset).toBe(-0.25);
  press('select');
  expect(tracks.subtitleOffset).toBe(0);
  press('back');
  expect(card.visible).toBe(false);
});

test('a line that was heard is picked from those around that moment', () => {
  const { press, rows, focused, tracks } = openCard([20, 99, 101.5, 130, 170]);
  // The first select starts listening, where up is ignored, and the second marks the moment. The
  // lines are 80, 1, 1.5, 30 and 70 seconds away from 100, so the first and the last fall outside
  // the window of 60, and 99 is the nearest.
  press('select', 'up', 'select');
  expect(rows()).toEqual(['Line at 99', 'Line at 101.5', 'Line at 130']);
  expect(focused()).toBe('Line at 99');
  press('down', 'select');
  expect(tracks.subtitleOffset).toBe(-2); // 100 - 0.4 - 101.5, in quarter seconds
  expect(focused()).toBe('Match a line you hear');
});

test('far from any line there is none to pick', () => {
  const { element, press, tracks } = openCard([300]);
  // The only line is 200 seconds away. The third select meets an empty list and must not set an
  // offset.
  press('select', 'select', 'select');
  expect(element.textContent).toContain('No subtitle lines near this moment.');
  expect(tracks.setSubtitleOffset).not.toHaveBeenCalled();
});

test('a subtitle from the search can be changed for another, once at a time', async () => {
  let finish = (_isApplied: boolean) => {};
  const tryAnother = vi.fn(() => new Promise<boolean>((resolve) => (finish = resolve)));
  const noteTiming = vi.fn();
  const { press, rows, card } = openCard([1], { canTryAnother: () => true, tryAnother, noteTiming });
  // Right moves the offset from 0 to 0.25, so the card has a former timing to report. The second
  // select comes while the download is running and must not start another.
  press('right', 'down', 'select', 'select');
  expect(rows()).toEqual(['Match a line you hear', 'Downloading…', 'Reset']);
  finish(true);
  await expect.poll(rows).toContain('Try another subtitle');
  expect(tryAnother).toHaveBeenCalledTimes(1);
  card.close();
  expect(noteTiming).not.toHaveBeenCalled(); // the timing was the former one's
  card.open();
  press('right');
  card.close();
  card.close();
  expect(noteTiming.mock.calls).toEqual([[0.25]]);
});

// 70 characters are left whole; 71 are cut to 68 and an ellipsis.
test.each([
  ['<i>Wait here</i> \n {\\an8}and listen.', 'Wait here / and listen.'],
  ['You &lt;3 salt &amp; pepper', 'You <3 salt & pepper'],
  ['x'.repeat(70), 'x'.repeat(70)],
  ['x'.repeat(71), `${'x'.repeat(68)}…`],
])('the line %j reads %j', (text, line) => {
  expect(cleanCueText(text)).toBe(line);
});
