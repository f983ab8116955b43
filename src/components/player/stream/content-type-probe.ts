/** Asks a stream's server what kind of stream it is. */

import { CONFIG } from '../../../config/config';
import { createLogger } from '../../../services/log/logger';
import { sniffStreamMime } from '../../../services/streams/stream-type';
import { StreamConnection } from './stream-connection';

export interface StreamProbe {
  /** The content type in lower case; empty when the server didn't say in time. */
  type: string;
  /**
   * Where the answer came from, still open. Whoever plays the stream reads on here: many accounts allow a
   * single connection, and a browser may keep one that was given up for seconds.
   */
  connection: StreamConnection | null;
}

/** Types that servers give when they don't know: the first bytes have to tell. */
const UNTOLD_TYPES = ['application/octet-stream', 'application/xml', 'text/xml'];
const SNIFF_BYTES = 4096;

const log = createLogger('Player');

/** Never fails. The connection closes at the latest when the load is superseded. */
export async function probeStream(url: string, superseded: AbortSignal): Promise<StreamProbe> {
  const connection = new StreamConnection(url);
  const close = () => connection.close();
  const timer = setTimeout(close, CONFIG.PLAYER.MANIFEST_TIMEOUT);
  superseded.addEventListener('abort', close, { once: true });
  try {
    const { ok, headers } = await connection.open();
    const type = await typeOf(headers.get('content-type')?.toLowerCase() ?? '', connection);
    if (ok) return { type, connection };
    close();
    return { type, connection: null };
  } catch (error) {
    close();
    if (!superseded.aborted) {
      const name = error instanceof Error || error instanceof DOMException ? error.name : 'Error';
      log.warn('Content-type classification failed', 'event=playback.classify.failed', `error=${name}`);
    }
    return { type: '', connection: null };
  } finally {
    clearTimeout(timer);
  }
}

/** The same for those who only want to know. */
export async function detectContentType(url: string, superseded: AbortSignal): Promise<string> {
  const { type, connection } = await probeStream(url, superseded);
  connection?.close();
  return type;
}

async function typeOf(headerType: string, connection: StreamConnection): Promise<string> {
  const isUntold = UNTOLD_TYPES.includes(headerType.split(';', 1)[0]!.trim());
  return isUntold ? sniffStreamMime(headerType, await connection.peek(SNIFF_BYTES)) : headerType;
}
