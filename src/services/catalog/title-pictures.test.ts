/*
 * Checks which poster width a screen gets, through the stubbed globals that posterUrl reads at
 * each call.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { TitleGroup } from './title-group';
import { posterUrl } from './title-pictures';

const title = { poster: '/a.jpg', versions: [] } as unknown as TitleGroup;

afterEach(() => vi.unstubAllGlobals());

// At 175 % the ratio is 1.75 × 1234 / 1080, about 1.9995, which a bound of exactly 2 would miss.
test.each([
  ['full HD', 1, [1920, 1080], 'w185'],
  ['4K, whose window is as large', 1, [3840, 2160], 'w342'],
  ['4K, with windows at 175 %', 1.75, [2194, 1234], 'w342'],
  ['a small dense one', 2, [1440, 900], 'w342'],
  ['a wide one', 1, [3840, 1080], 'w185'],
] as const)('posters on a screen of %s', (_, devicePixelRatio, [width, height], size) => {
  vi.stubGlobal('devicePixelRatio', devicePixelRatio);
  vi.stubGlobal('screen', { width, height });
  expect(posterUrl(title)).toContain(`/${size}/a.jpg`);
});
