/** Asks a stream's server what kind of stream it is. */

import { CONFIG } from '../../../config/config';
import { createLogger } from '../../../services/log/logger';
import { fetchAddress } from '../../../services/net/credentials';
import { sniffStreamMime } from '../../../services/streams/stream-type';

/** Types that servers give when they don't know: the first bytes have to tell. */
const UNTOLD_TYPES = ['application/octet-stream', 'application/xml', 'text/xml'];
const SNIFF_BYTES = 4096;

const log = createLogger('Player');

/**
 * The stream's content type in lower case, or empty when the server doesn't say in time. The connection is
 * closed before the answer comes: many accounts allow only one, and the player needs it next.
 */
export async function detectContentType(url: string, superseded: AbortSignal): Promise<string> {
  const request = new AbortController();
  const abort = () => request.abort();
  const timer = setTimeout(abort, CONFIG.PLAYER.MANIFEST_TIMEOUT);
  superseded.addEventListener('abort', abort);
  try {
    const response = await fetchAddress(url, { signal: request.signal });
    const headerType = (response.headers.get('content-type') ?? '').toLowerCase();
    if (!UNTOLD_TYPES.includes(headerType.split(';', 1)[0]!.trim()) || !response.body) return headerType;
    return sniffStreamMime(headerType, await readOpening(response.body));
  } catch (error) {
    const name = error instanceof Error || error instanceof DOMException ? error.name : 'Error';
    if (!superseded.aborted) {
      log.warn('Content-type classification failed', 'event=playback.classify.failed', `error=${name}`);
    }
    return '';
  } finally {
    clearTimeout(timer);
    superseded.removeEventListener('abort', abort);
    request.abort();
  }
}

async function readOpening(body: ReadableStream<Uint8Array>): Promise<Uint8Array> {
  const reader = body.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  while (length < SNIFF_BYTES) {
    const { value, done } = await reader.read();
    if (done) break;
    chunks.push(value);
    length += value.length;
  }
  const opening = new Uint8Array(length);
  let at = 0;
  for (const chunk of chunks) {
    opening.set(chunk, at);
    at += chunk.length;
  }
  return opening;
}
