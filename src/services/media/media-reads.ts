/**
 * Reads of a provider's media files (headers, hashes, subtitles, previews) stand in one queue: a provider allows few
 * connections, and playback needs one. Playback of a film begins once the queue is quiet.
 */

import { nextTurn } from '../timing/waiting';
import type { RangeReader } from './range-reader';

export type MediaReadPriority = 'normal' | 'background';

const waiting: Record<MediaReadPriority, (() => Promise<void>)[]> = { normal: [], background: [] };
let idleListeners: (() => void)[] = [];
/** Waiting tasks and the running one. */
let pending = 0;
let isWorking = false;

/**
 * Settles as the task does, when its turn has come: one at a time, background tasks last. A task reads with a plain
 * reader; a queued one inside would wait for itself.
 */
export function queueMediaRead<T>(
  task: () => Promise<T>,
  priority: MediaReadPriority = 'normal',
): Promise<T> {
  pending += 1;
  return new Promise((resolve) => {
    waiting[priority].push(async () => {
      const outcome = task();
      await outcome.catch(() => {}); // whoever queued it hears of it
      pending -= 1;
      resolve(outcome);
    });
    if (!isWorking) void workThrough();
  });
}

/** A task is waiting or running. */
export function mediaReadsPending(): boolean {
  return pending > 0;
}

/** Settles once no read is waiting or running. */
export function waitForMediaReadsIdle(): Promise<void> {
  if (pending === 0) return Promise.resolve();
  return new Promise((resolve) => idleListeners.push(resolve));
}

/**
 * A reader whose every read waits for its own turn. When one fails, those that already wait behind it fail with it:
 * a server that doesn't answer costs one time-out, not one for each read.
 */
export function queuedRangeReader(reader: RangeReader): RangeReader {
  let failure: { error: unknown } | null = null;
  return {
    size: () => queueMediaRead(() => reader.size()),
    read(start, length) {
      const earlier = failure;
      return queueMediaRead(async () => {
        if (failure !== null && failure !== earlier) throw failure.error;
        return reader.read(start, length).catch((error: unknown) => {
          failure = { error };
          throw error;
        });
      });
    },
  };
}

async function workThrough(): Promise<void> {
  isWorking = true;
  for (let task = nextTask(); task; task = nextTask()) {
    await task();
    if (pending === 0) {
      const listeners = idleListeners;
      idleListeners = [];
      for (const listener of listeners) listener();
    }
    await nextTurn();
  }
  isWorking = false;
}

function nextTask() {
  return waiting.normal.shift() ?? waiting.background.shift();
}
