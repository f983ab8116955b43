import { afterEach, expect, test, vi } from 'vitest';
import { renewPictures } from './stuck-pictures';

afterEach(() => vi.useRealTimers());

test('what doesn’t come is let go, and asked for again unless it was drawn anew', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<img src="data:,stuck"><img src="data:,redrawn"><img src="data:,there">';
  const pictures = [...document.images];
  const addresses = () => pictures.map((picture) => picture.getAttribute('src'));
  for (const [index, picture] of pictures.entries()) {
    Object.defineProperty(picture, 'complete', { value: index === 2 });
  }
  renewPictures();
  expect(addresses()).toEqual(['data:,stuck', 'data:,redrawn', 'data:,there']);
  renewPictures();
  expect(addresses()).toEqual([null, null, 'data:,there']);
  pictures[1]!.src = 'data:,other';
  vi.runAllTimers();
  expect(addresses()).toEqual(['data:,stuck', 'data:,other', 'data:,there']);
});
