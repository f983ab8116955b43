/*
 * Checks when the shared worker starts and ends: after idling, while held, and when stopped by
 * force. The worker is module state, so each test must leave none behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { hasAppWorker, holdAppWorker, runWorkerTask, terminateAppWorker } from './app-worker';

/**
 * The cast gets an unknown name past the type check; the worker answers it with an error.
 */
const NO_TASK = 'no-such-task' as 'search.query';
const QUERY = { sessionId: 0, query: '', limit: 0 };

/** Any answer shows that the worker runs. */
const askWorker = (): Promise<unknown> => runWorkerTask(NO_TASK, QUERY).catch((error) => error.message);

beforeEach(() => {
  // Only the timeouts are faked, so the idle period can be stepped through by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});

afterEach(() => {
  terminateAppWorker();
  vi.useRealTimers();
});

test('the worker ends a second after the last task', async () => {
  expect(hasAppWorker()).toBe(false);
  await Promise.all([askWorker(), askWorker()]);
  vi.advanceTimersByTime(900);
  expect(await askWorker()).toBe('Unknown worker task: no-such-task');
  // The task at 900 ms restarted the wait, so the full 1000 ms run from its end.
  vi.advanceTimersByTime(999);
  expect(hasAppWorker()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(hasAppWorker()).toBe(false);
});

test('a held worker stays until every hold is released', async () => {
  const releases = [holdAppWorker(), holdAppWorker()];
  await askWorker();
  releases[0]?.();
  releases[0]?.(); // counts once
  vi.advanceTimersByTime(60_000);
  expect(hasAppWorker()).toBe(true);
  releases[1]?.();
  vi.advanceTimersByTime(1000);
  expect(hasAppWorker()).toBe(false);
});

test('stopping the worker fails what it was doing, and the next task starts another', async () => {
  // Not awaited, so that the task is still pending when the worker is stopped.
  const task = runWorkerTask(NO_TASK, QUERY);
  terminateAppWorker('test');
  await expect(task).rejects.toThrow('App worker terminated: test');
  expect(await askWorker()).toBe('Unknown worker task: no-such-task');
});
