/*
 * Checks that an offset is rounded and limited before it is shown, and that shifted cues move from
 * their first times.
 */
import { expect, test } from 'vitest';
import { formatSubtitleOffset, shiftTextTrackCues } from './subtitle-offset';

test.each([
  [0.13, '+0.25 s'],
  [-0.5, '-0.50 s'],
  [75, '+60.00 s'],
  [-0.1, '0.00 s'],
  [Number.NaN, '0.00 s'],
])('a subtitle offset of %f reads %s', (seconds, text) => {
  expect(formatSubtitleOffset(seconds)).toBe(text);
});

test('moving subtitles twice counts from where they were', () => {
  const texts = document.createElement('video').addTextTrack('subtitles');
  texts.mode = 'hidden';
  texts.addCue(new VTTCue(10, 12, 'Hello'));
  shiftTextTrackCues(texts, 5);
  // Counted from the stored 10 and 12, -1 gives 9 and 11; added to the first shift it would give
  // 14.
  shiftTextTrackCues(texts, -1);
  expect(texts.cues?.[0]).toMatchObject({ startTime: 9, endTime: 11 });
});
