import { expect, test, vi } from 'vitest';
import type { WorkerReply } from '../../worker/protocol';
import { serveWorkerTasks, type WorkerTaskTable } from '../../worker/task-server';
import { WorkerRpcClient } from './worker-rpc-client';

/** A task server on this thread, behind a channel that copies messages as a real worker's does. */
class LocalWorker extends EventTarget implements Worker {
  onmessage = null;
  onmessageerror = null;
  onerror = null;
  terminated = false;
  /**
   * The server's side of the channel. Were both directions to share one target, the client would
   * receive its own requests as replies.
   */
  private readonly scope = new EventTarget();

  constructor(table: WorkerTaskTable) {
    super();
    const scope = {
      addEventListener: (type: 'message', listener: (event: MessageEvent<unknown>) => void) =>
        this.scope.addEventListener(type, (event) => listener(event as MessageEvent<unknown>)),
      postMessage: (reply: WorkerReply) => this.reply(reply),
    };
    serveWorkerTasks(scope, table);
  }

  postMessage(message: unknown): void {
    // Throws at once for a value that can't be cloned, so the error surfaces inside the caller's
    // postMessage, as with a real worker.
    const data: unknown = structuredClone(message);
    // Delivery waits for a microtask, so the sender's code finishes first; microtasks run in the
    // order queued, which keeps messages in order.
    queueMicrotask(() => this.scope.dispatchEvent(new MessageEvent('message', { data })));
  }

  reply(message: unknown): void {
    const data: unknown = structuredClone(message);
    queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data })));
  }

  terminate(): void {
    this.terminated = true;
  }
}

const never = (): Promise<never> => new Promise(() => {});

test('chunks arrive in order before the result, each at its own request', async () => {
  const count = async (payload: unknown, emit: (chunk: unknown) => void): Promise<string> => {
    for (let index = 0; index < 3; index++) {
      emit(`${payload}${index}`);
      // Gives other microtasks a turn between chunks, so those of a and b can interleave.
      await Promise.resolve();
    }
    return `${payload} done`;
  };
  const client = new WorkerRpcClient(new LocalWorker({ count }));
  const seen: Record<string, unknown[]> = { a: [], b: [] };
  const results = await Promise.all(
    ['a', 'b'].map((name) => client.request('count', name, (chunk) => seen[name]?.push(chunk))),
  );
  expect(results).toEqual(['a done', 'b done']);
  expect(seen).toEqual({ a: ['a0', 'a1', 'a2'], b: ['b0', 'b1', 'b2'] });
});

test('failures keep their name and details, and leave the worker running', async () => {
  class LoadError extends Error {
    override readonly name = 'LoadError';
    readonly details = { stage: 'fetch' };
  }
  const worker = new LocalWorker({
    load: () => {
      throw new LoadError('no answer');
    },
    uncopyable: () => () => {},
    echo: (payload) => payload,
  });
  const client = new WorkerRpcClient(worker);
  await expect(client.request('load', null)).rejects.toMatchObject({
    name: 'LoadError',
    message: 'no answer',
    details: { stage: 'fetch' },
  });
  // An object literal inherits toString, so this fails if the server accepts names that aren't the
  // table's own.
  await expect(client.request('toString', null)).rejects.toThrow('Unknown worker task: toString');
  await expect(client.request('uncopyable', null)).rejects.toMatchObject({ name: 'DataCloneError' });
  // Here the payload fails to clone on the way out, before the server sees anything; above, it was
  // the result on the way back.
  await expect(client.request('echo', () => {})).rejects.toMatchObject({ name: 'DataCloneError' });
  await expect(client.request('echo', 5)).resolves.toBe(5);
});

test.each([
  { kind: 'request', id: 1, task: 'x', payload: null },
  { kind: 'failure', id: 1, error: { name: 'Error', message: 'x', stack: 7 } },
  { kind: 'progress', id: 1 },
])('a reply that breaks the protocol ends the worker and every request: %o', async (reply) => {
  const worker = new LocalWorker({ never });
  const onFatal = vi.fn();
  const client = new WorkerRpcClient(worker, { onFatal });
  const requests = Promise.allSettled([client.request('never', 1), client.request('never', 2)]);
  // Well formed but with an id that isn't pending: the client must skip it without ending the
  // worker.
  worker.reply({ kind: 'success', id: 99, result: 'nobody waits for this' });
  worker.reply(reply);
  expect((await requests).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(worker.terminated).toBe(true);
  expect(onFatal).toHaveBeenCalledExactlyOnceWith(
    new Error('Worker returned an invalid RPC response'),
    'protocol_error',
  );
  // After the fatal reply nothing is posted any more; the request is rejected at once.
  await expect(client.request('never', 3)).rejects.toThrow('terminated');
});
