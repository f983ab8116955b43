/** The messages between the page and its background worker. */

import { isRecord } from '../services/json-values';

export interface RequestMessage {
  readonly kind: 'request';
  /**
   * Requests run side by side and their replies can mix, so each reply repeats this id to show
   * where it belongs.
   */
  readonly id: number;
  readonly task: string;
  readonly payload: unknown;
}

/**
 * Progress may come many times or not at all; success or failure ends the request.
 */
export type WorkerReply =
  | { readonly kind: 'progress'; readonly id: number; readonly chunk: unknown }
  | { readonly kind: 'success'; readonly id: number; readonly result: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly error: SerializedError };

export type WorkerMessage = RequestMessage | WorkerReply;

/** An error on its way between the threads. */
export interface SerializedError {
  readonly name: string;
  readonly message: string;
  readonly stack?: string;
  readonly details?: unknown;
}

/**
 * Checks the envelope only. The payload stays unknown, and a message without one passes too.
 */
export function isRequest(value: unknown): value is RequestMessage {
  return (
    isRecord(value) &&
    value.kind === 'request' &&
    typeof value.id === 'number' &&
    typeof value.task === 'string'
  );
}

export function isValidWorkerReply(value: unknown): value is WorkerReply {
  if (!isRecord(value) || typeof value.id !== 'number') return false;
  // The key alone counts, so a chunk that is undefined passes. A success isn't even asked for its
  // result.
  if (value.kind === 'progress') return 'chunk' in value;
  return value.kind === 'success' || (value.kind === 'failure' && isSerializedError(value.error));
}

/** A failure that isn't an error becomes one with the value's text. */
export function serializeError(failure: unknown): SerializedError {
  const error = failure instanceof Error ? failure : new Error(String(failure));
  return {
    name: error.name,
    message: error.message,
    ...(error.stack ? { stack: error.stack } : {}),
    ...('details' in error ? { details: error.details } : {}),
  };
}

/**
 * Makes a plain Error under the old name, so `instanceof` with a class of its own fails on this
 * side; name and details tell it apart.
 */
export function deserializeError({ name, message, stack, ...rest }: SerializedError): Error {
  const error = new Error(message);
  error.name = name;
  // Without a stack from the other thread, the new error keeps the one it got here.
  if (stack !== undefined) error.stack = stack;
  return 'details' in rest ? Object.assign(error, { details: rest.details }) : error;
}

function isSerializedError(value: unknown): boolean {
  return (
    isRecord(value) &&
    typeof value.name === 'string' &&
    typeof value.message === 'string' &&
    (value.stack === undefined || typeof value.stack === 'string')
  );
}
