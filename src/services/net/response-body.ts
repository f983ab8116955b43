/** Opens an answer and reads its body piece by piece, within the limits of its request. */

import { fetchAddress } from './credentials';
import { FetchTextError } from './fetch-text-error';
import type { RequestLimits } from './request-limits';

/** An answer with a success status; any other fails. */
export async function requestBody(url: string, limits: RequestLimits): Promise<Response> {
  const response = await fetchAddress(url, { signal: limits.signal });
  if (response.ok) return response;
  void response.body?.cancel().catch(() => {});
  throw new FetchTextError('http', `HTTP ${response.status}: ${response.statusText}`, response.status);
}

/** Hands on each piece that isn't empty. Stopping early closes the connection. */
export async function* readBody(
  response: Response,
  unreadableMessage: string,
): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
  const reader = response.body?.getReader();
  if (!reader) throw new FetchTextError('too_large', unreadableMessage);
  let finished = false;
  try {
    while (!finished) {
      const { done, value } = await reader.read();
      finished = done;
      if (value && value.byteLength > 0) yield value;
    }
  } finally {
    if (!finished) void reader.cancel().catch(() => {});
  }
}
