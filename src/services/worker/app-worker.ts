/** The one background worker: made for the first task, ended soon after the last. */

import { CONFIG } from '../../config/config';
import type { TaskChunk, TaskName, TaskPayload, TaskResult } from '../../worker/tasks';
import { asRecord } from '../json-values';
import { createLogger, elapsedSince } from '../log/logger';
import { type ChunkListener, type FatalReason, WorkerRpcClient } from './worker-rpc-client';

const logger = createLogger('AppWorker');

/** Long loads, whose course is logged. */
const LOGGED_TASKS: ReadonlySet<string> = new Set(['m3u.load', 'xmltv.load']);

interface RunningWorker {
  readonly client: WorkerRpcClient;
  /**
   * Counts up with each worker made, so that log lines can be matched to the worker they concern.
   */
  readonly generation: number;
}

/**
 * Null means that no worker runs and the next task makes one. Both ways of losing a worker,
 * terminateAppWorker and forgetFailed, reset it.
 */
let current: RunningWorker | null = null;
let lastGeneration = 0;
let runningTasks = 0;
let holds = 0;
let idleTimer: ReturnType<typeof setTimeout> | undefined;

export function hasAppWorker(): boolean {
  return current !== null;
}

/** Sends one task to the worker. There is no way to call it back: a caller that has lost interest drops the result. */
export async function runWorkerTask<Name extends TaskName>(
  task: Name,
  payload: TaskPayload<Name>,
  onChunk?: (chunk: TaskChunk<Name>) => void,
): Promise<TaskResult<Name>> {
  // A timer left by the previous task could otherwise end the worker in the middle of this one.
  clearTimeout(idleTimer);
  runningTasks += 1;
  try {
    const worker = getAppWorker();
    const result = LOGGED_TASKS.has(task)
      ? await requestLogged(worker, task, payload, onChunk as ChunkListener)
      : await worker.client.request(task, payload, onChunk as ChunkListener);
    return result as TaskResult<Name>;
  } finally {
    // In the finally block, so failed tasks count down too; otherwise one failure would keep the
    // worker from ever going idle.
    runningTasks -= 1;
    scheduleIdleStop();
  }
}

/** Keeps the worker alive, with what its tasks remember, until the returned function is called. */
export function holdAppWorker(): () => void {
  clearTimeout(idleTimer);
  holds += 1;
  // Makes a second call of the same release do nothing; it would otherwise cancel another caller's
  // hold.
  let held = true;
  return () => {
    if (!held) return;
    held = false;
    holds -= 1;
    scheduleIdleStop();
  };
}

/**
 * Works at once, even with tasks running or holds in place, and changes neither count: the tasks
 * lower theirs as they fail.
 */
export function terminateAppWorker(reason = 'manual'): void {
  clearTimeout(idleTimer);
  if (!current) return;
  const { client, generation } = current;
  // Cleared before the client stops, so a task started from then on gets a new worker instead of
  // the one being ended.
  current = null;
  client.terminate(`App worker terminated: ${reason}`);
  logger.info(
    'App worker terminated',
    'event=worker.lifecycle.terminated',
    `reason=${reason}`,
    `generation=${generation}`,
  );
}

/**
 * Has no await, so tasks started together share one worker.
 */
function getAppWorker(): RunningWorker {
  if (current) return current;
  const worker = new Worker(new URL('../../worker/main.ts', import.meta.url), { type: 'module' });
  const client = new WorkerRpcClient(worker, {
    onFatal: (error, reason) => forgetFailed(client, error, reason),
  });
  lastGeneration += 1;
  current = { client, generation: lastGeneration };
  logger.info('App worker created', 'event=worker.lifecycle.created', `generation=${lastGeneration}`);
  return current;
}

function forgetFailed(client: WorkerRpcClient, error: Error, reason: FatalReason): void {
  // A late report from a worker already replaced or ended must not discard the current one.
  if (current?.client !== client) return;
  const { generation } = current;
  current = null;
  clearTimeout(idleTimer);
  logger.error(
    'App worker failed',
    'event=worker.lifecycle.failed',
    `reason=${reason}`,
    `generation=${generation}`,
    `active=${runningTasks}`,
    error,
  );
}

/**
 * Called whenever a task or hold ends. With two tasks running, the end of the first leaves a count
 * of 1 and sets no timer; the end of the second does. Clearing first keeps at most one timer
 * pending.
 */
function scheduleIdleStop(): void {
  clearTimeout(idleTimer);
  if (runningTasks > 0 || holds > 0 || !current) return;
  idleTimer = setTimeout(() => terminateAppWorker('idle'), CONFIG.WORKER_IDLE_TERMINATION_MS);
}

async function requestLogged(
  { client, generation }: RunningWorker,
  task: string,
  payload: unknown,
  onChunk?: ChunkListener,
): Promise<unknown> {
  const start = performance.now();
  const subject = [`task=${task}`, `generation=${generation}`];
  let batches = 0;
  let progress = 0;
  // A function, so that the counts and the elapsed time are read when the task ends, not here.
  const counts = (): string[] => [`batches=${batches}`, `progress=${progress}`, elapsedSince(start)];
  logger.info('App worker task started', 'event=worker.task.started', ...subject, `active=${runningTasks}`);
  try {
    // Stands between the worker and the caller's listener to count chunks; each one is passed on,
    // including kinds that aren't counted.
    const result = await client.request(task, payload, (chunk) => {
      const { kind } = asRecord(chunk);
      if (kind === 'channels' || kind === 'programmes') batches += 1;
      else if (kind === 'progress') progress += 1;
      onChunk?.(chunk);
    });
    logger.info('App worker task completed', 'event=worker.task.completed', ...subject, ...counts());
    return result;
  } catch (error) {
    // An abort changes only the reason in the log; the caller gets the error either way.
    const aborted = error instanceof Error && error.name === 'AbortError';
    const reason = `reason=${aborted ? 'aborted' : 'request_failed'}`;
    logger.error(
      'App worker task failed',
      'event=worker.task.failed',
      ...subject,
      ...counts(),
      reason,
      error,
    );
    throw error;
  }
}
