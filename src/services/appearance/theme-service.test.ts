/*
 * Checks that stored settings arrive as data attributes on the root element, with defaults for
 * missing or unknown values.
 */
import { afterEach, expect, test } from 'vitest';
import { applyAppearance, applyPixelDensity, isHighDensity } from './theme-service';

const root = document.documentElement;

afterEach(() => {
  localStorage.clear();
});

test.each([
  [{ theme: 'plum-night' }, { theme: 'amethyst-oled', overlay: 'dark', glass: 'on', textSize: '100' }],
  [
    { theme: 'ember', overlay_style: 'frosted', glass_effects: false, text_size: '120' },
    { theme: 'ember', overlay: 'frosted', glass: 'off', textSize: '120' },
  ],
  [
    { theme: 'no-such-theme', overlay_style: 'striped', glass_effects: 0, text_size: '95' },
    { theme: 'amethyst-oled', overlay: 'dark', glass: 'on', textSize: '100' },
  ],
])('the stored look %o', (stored, shown) => {
  for (const [key, value] of Object.entries(stored))
    localStorage.setItem(`iptv_${key}`, JSON.stringify(value));
  // An old value shows that the theme is overwritten, not just filled in where it is missing.
  root.dataset.theme = 'set-before-the-first-paint';
  applyAppearance();
  expect({ ...root.dataset }).toMatchObject(shown);
});

// Density starts at 2. The last row follows a dense one, so it also checks that the attribute is
// removed.
test.each([
  [1.5, false],
  [2, true],
  [3, true],
  [1, false],
])('a pixel ratio of %d counts as dense: %s', (ratio, dense) => {
  applyPixelDensity(ratio);
  expect(isHighDensity()).toBe(dense);
});
