/**
 * A whole IPTV provider on loopback: playlists, guide, account interface, live channels, archive, films and
 * series. Tests start one each (`startProvider()`), people run `npm run provider`.
 *
 *   const provider = await startProvider();
 *   provider.playlistUrl                                            // paste it as a playlist link
 *   provider.answer('/live/alice/s3cret/101.ts', { status: 403 })   // refuse one channel
 *   provider.answer('/live/alice/s3cret/101.ts', null)              // and let it play again
 *   provider.log.openStreams()                                      // ['102']: what is being watched
 *   await provider.close();
 *
 * A page does the same over HTTP: PUT /control/answers with {"pattern": "...", "answer": {...} or null},
 * GET /control/log, DELETE /control/log.
 */

import { createServer } from 'node:http';
import type { Socket } from 'node:net';
import { listen } from '../../desktop/app-server.ts';
import { type Answer, AnswerTable } from './answers.ts';
import { createRequestHandler } from './request-handler.ts';
import { RequestLog } from './request-log.ts';
import { credentialQuery } from './xtream-api.ts';

export type { Answer } from './answers.ts';
export type { LoggedRequest } from './request-log.ts';

export interface ProviderOptions {
  /** A busy one gives way to the next free one; 0, the default, takes any. */
  port?: number;
  username?: string;
  password?: string;
  /** How far a live HLS playlist reaches back. */
  windowSeconds?: number;
  /** The provider's clock: a test can let minutes pass in a moment. */
  now?: () => number;
  /** Streams that the account may watch at the same time; one more is refused with 403. */
  maxStreams?: number;
}

export interface Provider {
  /** `http://127.0.0.1:PORT`, without a slash at the end. */
  readonly url: string;
  /** The account's server address, user name and password, as a person would type them. */
  readonly account: { server: string; username: string; password: string };
  /** The account's live channels as a plain playlist link, with the guide and the archive named in it. */
  readonly playlistUrl: string;
  readonly guideUrl: string;
  /** Settings for a build that uses the services which the provider plays besides. */
  readonly services: Readonly<Record<string, string>>;
  readonly log: RequestLog;
  /** Changes what a path answers until it is set to null. `*` stands for any text. */
  answer(pattern: string, answer: Answer | null): void;
  /** Back to good behaviour, with an empty log. */
  reset(): void;
  close(): Promise<void>;
}

/** Settings for a build that uses the services of the provider at an address. */
export function servicesAt(url: string): Readonly<Record<string, string>> {
  return {
    ORVU_METADATA_URL: url,
    ORVU_PAIRING_URL: `${url}/add`,
    ORVU_TMDB_URL: `${url}/tmdb`,
    ORVU_TMDB_IMAGES_URL: url,
    ORVU_TRAILER_URL: url,
    ORVU_SUBTITLES_URL: `${url}/api/v1`,
    ORVU_SUBTITLES_KEY: 'sample',
  };
}

export async function startProvider(options: ProviderOptions = {}): Promise<Provider> {
  const {
    port = 0,
    username = 'alice',
    password = 's3cret',
    windowSeconds = 60,
    maxStreams,
    now = Date.now,
  } = options;
  const answers = new AnswerTable();
  const log = new RequestLog();
  const sockets = new Set<Socket>();
  const server = createServer(
    createRequestHandler({
      account: { username, password, maxStreams: maxStreams ?? Number.POSITIVE_INFINITY },
      windowSeconds,
      now,
      answers,
      log,
    }),
  );
  server.on('connection', (socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
  });
  const url = `http://127.0.0.1:${await listen(server, port)}`;
  const credentials = credentialQuery({ username, password });
  return {
    url,
    account: { server: url, username, password },
    playlistUrl: `${url}/playlist.m3u?${credentials}`,
    guideUrl: `${url}/xmltv.php?${credentials}`,
    services: servicesAt(url),
    log,
    answer: (pattern, answer) => answers.set(pattern, answer),
    reset() {
      answers.clear();
      log.clear();
    },
    close() {
      for (const socket of sockets) socket.destroy();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}
