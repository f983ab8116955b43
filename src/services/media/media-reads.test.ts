/*
 * Puts timed and failing tasks into the shared queue and checks the order of their events and the
 * number of requests. That queue is module state, so each test waits for its own reads before it
 * ends.
 */
import { expect, test } from 'vitest';
import { mediaReadsPending, queuedRangeReader, queueMediaRead, waitForMediaReadsIdle } from './media-reads';

test('one read at a time, background reads last, and playback after all of them', async () => {
  const seen: string[] = [];
  const read = (name: string) => async () => {
    seen.push(`${name} begins`);
    await new Promise((resolve) => setTimeout(resolve, 5));
    seen.push(`${name} ends`);
  };
  void queueMediaRead(read('preview'), 'background');
  void queueMediaRead(read('next preview'), 'background');
  void queueMediaRead(read('header'));
  expect(mediaReadsPending()).toBe(true);
  await waitForMediaReadsIdle();
  // The queue was idle, so "preview" began at once, inside its own call; "header" can only
  // overtake the background read that still waits.
  const order = ['preview', 'header', 'next preview'];
  expect(seen).toEqual(order.flatMap((name) => [`${name} begins`, `${name} ends`]));
  expect(mediaReadsPending()).toBe(false);
});

test('reads that wait behind a failed one of their reader fail with it; the next goes to the server again', async () => {
  let requests = 0;
  const reader = queuedRangeReader({
    size: async () => null,
    read: async () => {
      requests += 1;
      throw new Error(`request ${requests}`);
    },
  });
  const ahead = await Promise.allSettled([reader.read(0, 1), reader.read(1, 1), reader.read(2, 1)]);
  expect(ahead.map((read) => read.status === 'rejected' && read.reason.message)).toEqual(
    Array(3).fill('request 1'),
  );
  // This read is queued after the failure, so it takes that failure for an earlier one and asks
  // the reader.
  await expect(reader.read(0, 1)).rejects.toThrow('request 2');
});
