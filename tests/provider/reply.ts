/** Sends what a resource answers, disturbed the way a test asked for. */

import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Answer } from './answers.ts';
import type { LoggedRequest } from './request-log.ts';

/** A resource's answer. How the connection behaves is none of its business. */
export interface Reply {
  status?: number;
  /** The content type; text is plain unless it says otherwise. */
  type?: string;
  headers?: Record<string, string>;
  body: string | Uint8Array | AsyncIterable<Uint8Array>;
  /** The number of the channel, film or episode that this request plays. */
  stream?: string;
}

/** Any page may read everything, as real providers' pages never ask and the desktop window never checks. */
const OPEN_TO_ALL = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': '*, Authorization, Range',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, DELETE, OPTIONS',
  'Access-Control-Allow-Private-Network': 'true',
  'Access-Control-Expose-Headers': '*',
  'Access-Control-Max-Age': '600',
};

const PIECE_BYTES = 64 * 1024;

export function allowPreflight(response: ServerResponse): void {
  response.writeHead(204, OPEN_TO_ALL).end();
}

export async function sendReply(
  request: IncomingMessage,
  response: ServerResponse,
  reply: Reply,
  answer: Answer,
  entry: LoggedRequest,
): Promise<void> {
  if (answer.delayMs) await sleep(answer.delayMs);
  if (answer.stall === 'headers') return;
  const cut = answer.dropAfterMs && setTimeout(() => request.socket.resetAndDestroy(), answer.dropAfterMs);
  const stop = answer.endAfterMs && setTimeout(() => response.end(), answer.endAfterMs);
  response.on('close', () => {
    if (cut) clearTimeout(cut);
    if (stop) clearTimeout(stop);
  });

  const { status, headers, body } = withRange(disturbed(reply, answer), request.headers.range);
  const sized = typeof body === 'string' || body instanceof Uint8Array;
  const whole = sized ? Buffer.from(body as Uint8Array) : null;
  const countable = whole && !answer.endless && !answer.endAfterMs;
  entry.status = status;
  response.writeHead(status, {
    ...OPEN_TO_ALL,
    ...(countable ? { 'Content-Length': String(whole.length) } : {}),
    'Cache-Control': 'no-store',
    ...headers,
  });
  response.flushHeaders();
  if (answer.stall === 'body') return;
  if (request.method === 'HEAD') {
    response.end();
    return;
  }
  const source = whole ? pieces(whole, answer) : (body as AsyncIterable<Uint8Array>);
  await pour(source, request, response, answer, entry);
}

/** The reply with the parts that the answer replaces. */
function disturbed(reply: Reply, answer: Answer): Required<Omit<Reply, 'stream' | 'type'>> {
  const { status, redirect } = answer;
  const replaced = answer.body !== undefined || status !== undefined || redirect !== undefined;
  const body = replaced ? (answer.body ?? `${status ?? 'Moved'}\n`) : reply.body;
  const type = (replaced ? undefined : reply.type) ?? 'text/plain; charset=utf-8';
  return {
    status: status ?? (redirect === undefined ? (replaced ? 200 : (reply.status ?? 200)) : 302),
    headers: {
      'Content-Type': type,
      ...(replaced ? {} : reply.headers),
      ...(redirect === undefined ? {} : { Location: redirect }),
      ...answer.headers,
    },
    body,
  };
}

/** Files answer byte ranges; a body that is made while it is sent doesn't. */
function withRange(reply: Required<Omit<Reply, 'stream' | 'type'>>, range: string | undefined) {
  const { body } = reply;
  if (!(body instanceof Uint8Array) || reply.status !== 200) return reply;
  const headers: Record<string, string> = { ...reply.headers, 'Accept-Ranges': 'bytes' };
  const asked = /^bytes=(\d*)-(\d*)$/.exec(range ?? '');
  if (!asked || (!asked[1] && !asked[2])) return { ...reply, headers };
  const first = asked[1] ? Number(asked[1]) : Math.max(0, body.length - Number(asked[2]));
  const last = asked[1] && asked[2] ? Math.min(Number(asked[2]), body.length - 1) : body.length - 1;
  if (first > last) {
    return { status: 416, headers: { ...headers, 'Content-Range': `bytes */${body.length}` }, body: '' };
  }
  headers['Content-Range'] = `bytes ${first}-${last}/${body.length}`;
  return { status: 206, headers, body: body.subarray(first, last + 1) };
}

async function* pieces(body: Uint8Array, answer: Answer): AsyncGenerator<Uint8Array> {
  const size = answer.chunkBytes ?? PIECE_BYTES;
  do {
    for (let at = 0; at < body.length; at += size) {
      yield body.subarray(at, at + size);
      // One piece a turn: joined in one write they would reach the client as one.
      if (answer.chunkBytes) await sleep(0);
    }
  } while (answer.endless && body.length > 0);
}

async function pour(
  source: AsyncIterable<Uint8Array>,
  request: IncomingMessage,
  response: ServerResponse,
  answer: Answer,
  entry: LoggedRequest,
): Promise<void> {
  for await (const piece of source) {
    // Before the piece: a whole body whose end is held back would keep the next request on its connection waiting.
    if (answer.bytesPerSecond) await sleep((piece.length / answer.bytesPerSecond) * 1000);
    if (response.destroyed || response.writableEnded) return;
    if (entry.bytes >= (answer.silentAfterBytes ?? Number.POSITIVE_INFINITY)) return;
    const left = (answer.dropAfterBytes ?? Number.POSITIVE_INFINITY) - entry.bytes;
    const flushed = response.write(left < piece.length ? piece.subarray(0, left) : piece);
    entry.bytes += Math.min(left, piece.length);
    if (left <= piece.length) {
      request.socket.destroySoon(); // a reset would take back what the client hasn't read yet
      return;
    }
    if (!flushed) await drained(response);
  }
  response.end();
}

function drained(response: ServerResponse): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      response.off('drain', done);
      response.off('close', done);
      resolve();
    };
    response.on('drain', done);
    response.on('close', done);
  });
}
