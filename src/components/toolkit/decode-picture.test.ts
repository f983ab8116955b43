import { afterEach, expect, test, vi } from 'vitest';
import { decodePicture } from './decode-picture';

afterEach(() => {
  vi.useRealTimers();
});

test('who waits for a picture that a server keeps back is told so in the end', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const isThere = decodePicture('/favicon.ico');
  await Promise.resolve(); // it is on its way, and no answer can be there yet
  vi.advanceTimersByTime(20_000);
  expect(await isThere).toBe(false);
});
