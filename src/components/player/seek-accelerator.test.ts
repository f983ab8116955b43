/*
 * Hands made-up clock times to one accelerator, so presses 500 ms apart reach 30 seconds after
 * 1000 ms and 60 after 4000 without any waiting.
 */
import { expect, test } from 'vitest';
import { SeekAccelerator } from './seek-accelerator';

test('a held key jumps further; turning round or letting go starts again', () => {
  const seek = new SeekAccelerator();
  const presses = [0, 500, 1000, 1500, 2000, 2500, 3000, 3500, 4000].map((at) => seek.step(1, 10, at));
  expect(presses).toEqual([10, 10, 30, 30, 30, 30, 30, 30, 60]);
  expect(seek.step(-1, 10, 4100)).toBe(-10);
  expect(seek.step(-1, 10, 4801)).toBe(-10); // 701 ms later
  expect(seek.step(-1, 60, 5000)).toBe(-60);
});
