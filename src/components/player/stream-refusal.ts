/** Asks a provider why a stream doesn't play, and words the answer for the viewer. */

import type { MessageKey } from '../../i18n/messages/en';
import { createLogger } from '../../services/log/logger';
import { fetchAddress } from '../../services/net/credentials';

/** Why a provider refused a stream: it is gone, the server has a problem, or it said no. */
export interface RefusalInfo {
  kind: 'missing' | 'server' | 'refused';
  status: number;
}

export type StreamAnswer = 'served' | RefusalInfo | null;

const log = createLogger('StreamRefusal');

const PROBE_TIMEOUT_MS = 4000;

export const VOD_REFUSAL_MESSAGES = {
  refused: 'player.refusedVod',
  missing: 'player.missingVod',
  server: 'player.serverVod',
} as const satisfies Record<RefusalInfo['kind'], MessageKey>;

export const LIVE_REFUSAL_MESSAGES = {
  refused: 'player.refusedLive',
  missing: 'player.missingLive',
  server: 'player.serverLive',
} as const satisfies Record<RefusalInfo['kind'], MessageKey>;

/** Null for an answer that is no refusal. */
export function classifyRefusal(status: number): RefusalInfo | null {
  if (status < 400) return null;
  if (status === 404 || status === 410) return { kind: 'missing', status };
  // 511 asks for a login at the network, so the provider itself said nothing wrong.
  const isServerFault = status === 429 || (status >= 500 && status < 600 && status !== 511);
  return { kind: isServerFault ? 'server' : 'refused', status };
}

/** Null when the provider serves the stream, or gives no answer in time. */
export async function probeStreamRefusal(url: string): Promise<RefusalInfo | null> {
  const answer = await askForStream(url);
  return answer === 'served' ? null : answer;
}

/** Null for no answer in time, and for one without a stream in it. Reads no more than its beginning. */
export async function askForStream(url: string): Promise<StreamAnswer> {
  if (!/^https?:/i.test(url)) return 'served';
  const request = new AbortController();
  const timer = setTimeout(() => request.abort(), PROBE_TIMEOUT_MS);
  try {
    const response = await fetchAddress(url, { headers: { Range: 'bytes=0-0' }, signal: request.signal });
    const refusal = classifyRefusal(response.status);
    if (refusal) {
      const { kind, status } = refusal;
      log.warn('provider refused the stream', 'event=playback.refused', `status=${status}`, `kind=${kind}`);
    }
    // An error page under a good status: it isn't the stream.
    const isPage = /^text\/html/i.test(response.headers.get('Content-Type') ?? '');
    if (refusal || isPage) return refusal;
    const beginning = await response.body?.getReader().read();
    return beginning?.done ? null : 'served';
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    request.abort(); // lets go of the body: many accounts allow one connection only
  }
}
