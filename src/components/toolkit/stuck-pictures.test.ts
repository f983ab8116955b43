/*
 * Drives the looks by hand, since a picture must be found waiting in two of them to count as
 * stuck, and reads the src attributes to see what was let go or asked for again. The last test
 * starts the observer instead and waits in real time.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { renewPictures, renewStuckPictures } from './stuck-pictures';

afterEach(() => vi.useRealTimers());

function showPictures(markup: string) {
  document.body.innerHTML = markup;
  const pictures = [...document.images];
  for (const picture of pictures) {
    // Fixed once from the first address, so that a picture goes on waiting here whatever the
    // browser makes of its address.
    Object.defineProperty(picture, 'complete', { value: picture.src === 'data:,there' });
  }
  return {
    pictures,
    // Undefined means let go on the page; 'nothing' means let go outside it, where a tiny image
    // takes the address's place.
    addresses: () =>
      pictures.map((picture) => picture.getAttribute('src')?.replace(/^data:image.*/, 'nothing')),
  };
}

test('what doesn’t come is let go, and asked for again unless it was drawn anew', () => {
  vi.useFakeTimers();
  const { pictures, addresses } = showPictures(
    '<img src="data:,stuck"><img src="data:,redrawn"><img src="data:,there">',
  );
  renewPictures();
  expect(addresses()).toEqual(['data:,stuck', 'data:,redrawn', 'data:,there']);
  renewPictures();
  expect(addresses()).toEqual([undefined, undefined, 'data:,there']);
  // This falls within the 500 ms pause, so asking again finds a new address and leaves it.
  pictures[1]!.src = 'data:,other';
  vi.runAllTimers();
  expect(addresses()).toEqual(['data:,stuck', 'data:,other', 'data:,there']);
});

test('a lazy picture that was let go out of sight is left alone until it comes into sight', async () => {
  const { pictures, addresses } = showPictures(
    `<div style="width:100px;height:100px;overflow:hidden"><div style="height:5000px"></div>
      <img src="data:,far" loading="lazy" width="50" height="50"></div>`,
  );
  const isRenewed = () => {
    renewPictures();
    renewPictures();
    return addresses()[0] === undefined;
  };
  expect(isRenewed()).toBe(true);
  await expect.poll(addresses).toEqual(['data:,far']);
  // Asked for again but not in sight since, the lazy picture doesn't count as waiting.
  expect(isRenewed()).toBe(false);
  pictures[0]!.scrollIntoView();
  await expect.poll(isRenewed).toBe(true);
});

test('a picture is let go together with those out of sight that have its address', () => {
  vi.useFakeTimers();
  const { addresses } = showPictures(
    '<img src="data:,stuck"><img src="data:,stuck" loading="lazy" style="margin-top:9999px">',
  );
  // In the second round the lazy picture isn't waiting itself, but is let go because it shares the
  // stuck address.
  for (let time = 0; time < 2; time++) {
    renewPictures();
    renewPictures();
    expect(addresses()).toEqual([undefined, undefined]);
    vi.runAllTimers();
    expect(addresses()).toEqual(['data:,stuck', 'data:,stuck']);
  }
});

test('what has left the page is not waited for, and asked for again when it comes back', async () => {
  const { addresses } = showPictures('<div><img src="data:,stuck"><img src="data:,there"></div>');
  renewStuckPictures();
  const card = document.body.firstElementChild!;
  document.body.append(card); // only moved
  card.remove();
  // Letting go comes 1000 ms after the removal is noticed, hence the longer timeout.
  await expect.poll(addresses, { timeout: 5000 }).toEqual(['nothing', 'data:,there']);
  document.body.append(card);
  await expect.poll(addresses).toEqual(['data:,stuck', 'data:,there']);
});
