/*
 * Checks how picture sizes are written, how a label is split again and which sizes are stored at
 * all.
 */
import { expect, test } from 'vitest';
import {
  readStreamResolution,
  resolutionClassPart,
  resolutionLabel,
  resolutionSizePart,
  saveStreamResolution,
} from './stream-resolutions';

test.each([
  [3840, 2160, '3840x2160 (4K)'],
  [1920, 800, '1920x800 (1080p)'], // a wide film
  [1280, 720, '1280x720 (720p)'],
  [1024, 576, '1024x576 (SD)'],
  [0, 576, ''],
])('%i by %i reads %s', (width, height, label) => {
  expect(resolutionLabel({ width, height, measuredAt: 0 })).toBe(label);
});

test('a label comes apart again', () => {
  const label = '1920x1080 (1080p)';
  expect([resolutionSizePart(label), resolutionClassPart(label)]).toEqual(['1920x1080', '1080p']);
  // Without parentheses the whole label is the class and there is no size.
  expect([resolutionSizePart('HD'), resolutionClassPart('HD')]).toEqual(['', 'HD']);
});

test('sizes are kept for streams of an account only', () => {
  saveStreamResolution('pl1', 'vod', '7', 1920, 1080);
  // A width of 0 must not overwrite the size saved before. An empty account gives no key, and the
  // kind belongs to the key, so episode "7" does not find film "7".
  saveStreamResolution('pl1', 'vod', '7', 0, 1080);
  saveStreamResolution('', 'vod', '7', 1920, 1080);
  expect(readStreamResolution('pl1', 'vod', '7')).toMatchObject({ width: 1920, height: 1080 });
  expect(readStreamResolution('pl1', 'episode', '7')).toBeNull();
  expect(readStreamResolution('', 'vod', '7')).toBeNull();
});
