/** Takes each request of the sample provider through log, account check, routes and answers. */

import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Answer, AnswerTable } from './answers.ts';
import { FilmDatabase } from './film-database.ts';
import { PairingRelay } from './pairing-relay.ts';
import { allowPreflight, type Reply, sendReply } from './reply.ts';
import type { LoggedRequest, RequestLog } from './request-log.ts';
import { findReply } from './routes.ts';
import { SubtitleService } from './subtitle-service.ts';
import type { Account } from './xtream-api.ts';

export interface ProviderContext {
  account: Account & { maxStreams: number };
  windowSeconds: number;
  now: () => number;
  answers: AnswerTable;
  log: RequestLog;
}

export function createRequestHandler(context: ProviderContext) {
  const { account, answers, log } = context;
  // Made once per handler and not per request, since the relay keeps its pairings in memory
  // between the calls of screen and phone.
  const services = [new PairingRelay(context.now), new FilmDatabase(), new SubtitleService()];

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method === 'OPTIONS') return allowPreflight(response);
    const url = new URL(request.url ?? '/', `http://${request.headers.host ?? '127.0.0.1'}`);
    // Control requests get an entry that is not added to the log, and no disturbance, so a page
    // can still undo an answer whose pattern matches everything.
    if (url.pathname.startsWith('/control/')) {
      return sendReply(request, response, await control(request, url, context), {}, newEntry(request, url));
    }
    const entry = log.add(newEntry(request, url));
    // The response closes when it is finished and also when the client leaves; either way the
    // entry stops counting as open.
    response.on('close', () => {
      entry.open = false;
    });
    // The body is read only for POST calls to these service paths; for other requests `sent` is
    // false.
    const isCall = /^\/(?:v1\/(?:pair|sync)|api\/v1\/)/.test(url.pathname) && request.method === 'POST';
    const sent = isCall && (await readJson(request));
    // Services are asked first, and the routes only when none of them answers.
    const reply =
      firstAnswer(services, (service) => service.answer(entry.method, url, sent, request.headers)) ??
      findReply({ url, account, windowSeconds: context.windowSeconds, now: context.now() });
    const answer = answers.take(url.pathname, url.search) ?? {};
    // The entry has no stream number yet, so it doesn't count itself: with a limit of 1, the first
    // viewer sees 0 open streams and passes, the second sees 1 and is refused.
    const refused = reply.stream !== undefined && log.openStreams().length >= account.maxStreams;
    // A request that is answered with a set status plays nothing, so it must not take up one of
    // the account's streams.
    if (!refused && answer.status === undefined) entry.stream = reply.stream;
    await sendReply(request, response, reply, refused ? { status: 403 } : answer, entry);
  }

  // Failures anywhere in `handle`, such as a body that isn't JSON, end here: the connection is
  // cut, as the headers may already have been sent.
  return (request: IncomingMessage, response: ServerResponse): void => {
    handle(request, response).catch((error: unknown) => {
      console.error(`${request.method} ${request.url}`, error);
      response.destroy();
    });
  };
}

function firstAnswer<Service>(
  services: readonly Service[],
  ask: (service: Service) => Reply | undefined,
): Reply | undefined {
  for (const service of services) {
    const reply = ask(service);
    if (reply) return reply;
  }
  return undefined;
}

/**
 * `bytes` grows while the reply is sent, and `open` falls when the response closes. The start is
 * real time, even when the provider runs on a test's clock.
 */
function newEntry(request: IncomingMessage, url: URL): LoggedRequest {
  return {
    method: request.method ?? 'GET',
    path: url.pathname,
    search: url.search,
    headers: request.headers,
    startedAt: Date.now(),
    bytes: 0,
    open: true,
  };
}

/** Lets a page set answers and read the log, as code in this process does through `Provider`. */
async function control(
  request: IncomingMessage,
  url: URL,
  { answers, log }: ProviderContext,
): Promise<Reply> {
  const json = (value: unknown): Reply => ({ type: 'application/json', body: JSON.stringify(value) });
  if (url.pathname === '/control/answers' && request.method === 'PUT') {
    // A null answer is passed on as it is and lifts what was set for the pattern.
    const { pattern, answer } = (await readJson(request)) as { pattern: string; answer: Answer | null };
    answers.set(pattern, answer);
    return json({ pattern });
  }
  if (url.pathname === '/control/log') {
    // Clearing comes before the reply is built, so a DELETE returns the log as it stands
    // afterwards.
    if (request.method === 'DELETE') log.clear();
    return json({ entries: log.entries, openStreams: log.openStreams() });
  }
  return { status: 404, body: 'Not found' };
}

async function readJson(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  // The chunks are joined before decoding, because a character of several bytes may be split
  // between two of them. An empty body makes the parsing throw.
  for await (const chunk of request) chunks.push(chunk as Buffer);
  return JSON.parse(Buffer.concat(chunks).toString());
}
