/*
 * Checks the labels for picture sizes, codecs and track summaries, mostly as tables of input and
 * expected text.
 */
import { expect, test } from 'vitest';
import {
  audioTracksSummary,
  codecDisplayName,
  codecKind,
  type LabelledTrack,
  resolutionTier,
  subtitleTracksSummary,
} from './stream-labels';

// At 640 x 1080 the height would say 1080p, but a known width decides; height counts only when the
// width is 0.
test.each([
  [3840, 1600, '4K'],
  [1920, 800, '1080p'], // a wide film is cropped in height only
  [1280, 720, '720p'],
  [640, 1080, 'SD'],
  [0, 1080, '1080p'],
  [0, 0, undefined],
])('%i x %i is %s', (width, height, label) => {
  expect(resolutionTier(width, height)?.label).toBe(label);
});

// "constructor" is a property that plain objects inherit, so a lookup in one would wrongly find
// something.
test.each([
  ['HVC1.2.4.L153.B0', 'HEVC', 'video'],
  ['ec-3', 'Dolby Digital+', 'audio'],
  ['constructor', '', null],
])('codec %s is "%s"', (codec, name, kind) => {
  expect([codecDisplayName(codec), codecKind(codec)]).toEqual([name, kind]);
});

function track(index: number, label: string, active = false): LabelledTrack {
  return { index, label, lang: '', active };
}

test('summaries name the chosen track and count the choices of the stream', () => {
  expect(audioTracksSummary([track(0, 'A'), track(1, 'B', true)])).toBe('B (2)');
  expect(audioTracksSummary([track(0, 'A')])).toBe('A');
  // Index -100 lies below CLOSED_CAPTIONS, so three of the four are counted.
  expect(subtitleTracksSummary([track(0, 'A'), track(1, 'B'), track(2, 'C'), track(-100, 'found')])).toBe(
    'Off (3)',
  );
  expect(subtitleTracksSummary([track(-100, 'found online')])).toBe('');
});
