/** The page's end of one background worker: matches replies to requests. */

import { deserializeError, isValidWorkerReply, type RequestMessage } from '../../worker/protocol';

export type FatalReason = 'execution_error' | 'message_error' | 'protocol_error';

export interface WorkerRpcClientOptions {
  /** Called once, when the worker can't go on. */
  readonly onFatal?: (error: Error, reason: FatalReason) => void;
}

export type ChunkListener = (chunk: unknown) => void;

interface PendingRequest {
  resolve(result: unknown): void;
  reject(error: Error): void;
  readonly onChunk: ChunkListener | undefined;
}

export class WorkerRpcClient {
  private nextId = 1;
  private closed = false;
  /**
   * Holds the requests still waiting for a final reply, by id. An entry leaves when its reply
   * comes, when posting fails, or when the client closes.
   */
  private readonly pending = new Map<number, PendingRequest>();

  constructor(
    private readonly worker: Worker,
    private readonly options: WorkerRpcClientOptions = {},
  ) {
    worker.addEventListener('message', (event: MessageEvent<unknown>) => this.handleMessage(event.data));
    worker.addEventListener('error', (event) => {
      this.failFatal(new Error(event.message || 'Worker execution failed'), 'execution_error');
    });
    worker.addEventListener('messageerror', () => {
      this.failFatal(new Error('Worker response could not be deserialized'), 'message_error');
    });
  }

  request(task: string, payload: unknown, onChunk?: ChunkListener): Promise<unknown> {
    if (this.closed) return Promise.reject(new Error('Worker RPC client is terminated'));
    // Ids aren't reused, so a late reply can't settle a newer request.
    const id = this.nextId++;
    return new Promise((resolve, reject) => {
      this.pending.set(id, { resolve, reject, onChunk });
      const message: RequestMessage = { kind: 'request', id, task, payload };
      try {
        this.worker.postMessage(message);
      } catch (error) {
        // postMessage throws for a payload that can't be cloned. No reply will come for this id,
        // so its entry must go; the client stays usable.
        this.pending.delete(id);
        reject(error);
      }
    });
  }

  /**
   * Ends the worker on the caller's wish: waiting requests are rejected with the reason, but
   * onFatal isn't called.
   */
  terminate(reason = 'Worker RPC client terminated'): void {
    this.closed = true;
    this.worker.terminate();
    this.failAll(new Error(reason));
  }

  private handleMessage(reply: unknown): void {
    // Messages may still arrive after closing; without this a bad one would be handled as a new
    // fatal failure.
    if (this.closed) return;
    if (!isValidWorkerReply(reply)) {
      this.failFatal(new Error('Worker returned an invalid RPC response'), 'protocol_error');
      return;
    }
    const request = this.pending.get(reply.id);
    if (!request) return;
    if (reply.kind === 'progress') {
      // Progress leaves the entry in place, since more chunks or the result may follow.
      request.onChunk?.(reply.chunk);
      return;
    }
    // Success and failure are final: with the entry gone, a second reply to the same id is
    // ignored.
    this.pending.delete(reply.id);
    if (reply.kind === 'success') request.resolve(reply.result);
    else request.reject(deserializeError(reply.error));
  }

  private failFatal(error: Error, reason: FatalReason): void {
    if (!this.closed) {
      this.closed = true;
      this.worker.terminate();
      // Runs before the waiting requests are rejected. The client is already closed, so a request
      // made from the callback is refused.
      this.options.onFatal?.(error, reason);
    }
    this.failAll(error);
  }

  private failAll(error: Error): void {
    const requests = [...this.pending.values()];
    this.pending.clear();
    for (const request of requests) request.reject(error);
  }
}
