/*
 * Plays trailers in a real document and looks at the frames that are left in it. One test follows
 * a trailer from refused keys to Back, the other checks the address used when a local service port
 * is set.
 */
import { expect, onTestFinished, test } from 'vitest';
import { ENDPOINTS } from '../../config/endpoints';
import { setServicePort } from '../../services/companion/service-address';
import { TrailerPlayer } from './trailer-player';

test('a trailer takes every key until Back, and leaves no frame that could go on sounding', () => {
  const trailer = new TrailerPlayer();
  const frames = () => [...document.querySelectorAll('iframe')].map(({ src }) => src);
  // Ten and twelve signs miss the length of eleven on either side; the third has eleven, but dots
  // among them.
  for (const key of ['ten_signs_', 'twelve_signs', 'with.a.dot_', '../../login']) trailer.show(key);
  expect([trailer.visible, trailer.handleAction('back'), frames()]).toEqual([false, false, []]);

  trailer.show('first-video');
  trailer.show('other_video');
  expect(frames()).toEqual([`${ENDPOINTS.trailerUrl}/embed/other_video?autoplay=1`]);
  expect([trailer.handleAction('up'), trailer.handleAction('red'), trailer.visible]).toEqual([
    true,
    true,
    true,
  ]);
  trailer.handleAction('back');
  expect([trailer.visible, frames()]).toEqual([false, []]);
});

test("beside a television's own service the trailer plays in that service's page", () => {
  // The port outlives the test, so it is taken back even when an expectation fails.
  onTestFinished(() => setServicePort(null));
  setServicePort(4711);
  setServicePort(65_536); // no port: the one before stays
  const trailer = new TrailerPlayer();
  trailer.show('first-video');
  expect(document.querySelector('iframe')?.src).toBe('http://127.0.0.1:4711/trailer?video=first-video');
  trailer.hide();
});
