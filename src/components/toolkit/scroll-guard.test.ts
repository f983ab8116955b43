/*
 * Checks in a real layout that the echo of offsets written by the guard is read as null, and later
 * scrolling as a number.
 */
import { expect, test } from 'vitest';
import { ScrollGuard } from './scroll-guard';

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

test('only the viewer’s own scrolling is reported', async () => {
  const scroller = document.createElement('div');
  scroller.style.cssText = 'height: 100px; overflow: auto';
  scroller.innerHTML = '<div style="height: 300px"></div>';
  document.body.append(scroller);
  const guard = new ScrollGuard();

  guard.syncOffset(scroller, 'vertical', 900);
  expect(scroller.scrollTop).toBe(200); // the list is still too short
  (scroller.firstElementChild as HTMLElement).style.height = '2000px';
  expect(guard.readUserOffset(scroller, 'vertical')).toBeNull();
  expect(scroller.scrollTop).toBe(900);

  // The guard writes once more in the first frame and forgets its write in the second; before
  // that, 950 would be overwritten with 900.
  await nextFrame();
  await nextFrame();
  await nextFrame();
  scroller.scrollTop = 950;
  expect(guard.readUserOffset(scroller, 'vertical')).toBe(950);
  // The scroller is already there, so no write is expected and the next read isn't swallowed.
  guard.syncOffset(scroller, 'vertical', 950);
  expect(guard.readUserOffset(scroller, 'vertical')).toBe(950);
});
