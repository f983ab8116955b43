/** Answers the page's requests with the handlers of a task table. */

import { isRequest, serializeError, type WorkerReply } from './protocol';

/** Does one task; `emit` sends a chunk at once, before the result. */
type WorkerTask<Payload> = (payload: Payload, emit: (chunk: unknown) => void) => unknown;

/** One task for each name, each with a payload of its own. */
export type WorkerTaskTable = Readonly<Record<string, WorkerTask<never>>>;

/** The worker's end of its message channel. */
export interface WorkerScope {
  addEventListener(type: 'message', listener: (event: MessageEvent<unknown>) => void): void;
  postMessage(message: WorkerReply): void;
}

/** Requests don't wait for each other: every one starts when it comes in. */
export function serveWorkerTasks(scope: WorkerScope, table: WorkerTaskTable): void {
  scope.addEventListener('message', ({ data }) => {
    if (isRequest(data)) void answer(scope, table, data);
  });
}

async function answer(
  scope: WorkerScope,
  table: WorkerTaskTable,
  { id, task, payload }: { id: number; task: string; payload: unknown },
): Promise<void> {
  try {
    const handler = Object.hasOwn(table, task) ? table[task] : undefined;
    if (!handler) throw new Error(`Unknown worker task: ${task}`);
    const result = await handler(payload as never, (chunk) =>
      scope.postMessage({ kind: 'progress', id, chunk }),
    );
    scope.postMessage({ kind: 'success', id, result }); // throws for a result that can't be copied
  } catch (error) {
    scope.postMessage({ kind: 'failure', id, error: serializeError(error) });
  }
}
