/** Names one copy of a film by its bytes, so that subtitles made for exactly this file can be found. */

import { readSubtitleCache, writeSubtitleCache } from '../cache/category-caches';
import { createLogger } from '../log/logger';
import { queueMediaRead } from './media-reads';
import { createRangeReader } from './range-reader';

const CHUNK_BYTES = 65_536;

const log = createLogger('MovieHash');

/** 16 hexadecimal digits: the file's size plus every 64-bit word of its first and last chunk. */
export function computeMovieHash(size: number, first: Uint8Array, last: Uint8Array): string {
  let sum = BigInt(size);
  for (const chunk of [first, last]) {
    const view = new DataView(chunk.buffer, chunk.byteOffset, chunk.byteLength);
    for (let at = 0; at + 8 <= chunk.length; at += 8) sum += view.getBigUint64(at, true);
  }
  return BigInt.asUintN(64, sum).toString(16).padStart(16, '0');
}

/** The stored hash of the copy with this `versionFactsKey`, or empty. */
export async function cachedMovieHash(copyKey: string): Promise<string> {
  return copyKey ? ((await readSubtitleCache(cacheKey(copyKey)).catch(() => null)) ?? '') : '';
}

/** The stored hash, else the one read from the file now and stored; empty when there can be none. Never fails. */
export async function readMovieHash(copyKey: string, url: string, signal?: AbortSignal): Promise<string> {
  const known = await cachedMovieHash(copyKey);
  if (known || !copyKey) return known;
  return queueMediaRead(async () => {
    if (signal?.aborted) return '';
    try {
      const hash = await hashFile(url, signal);
      if (!hash) return '';
      await writeSubtitleCache(cacheKey(copyKey), hash);
      log.info('hash read', 'event=subtitle.moviehash.read', copyKey, hash);
      return hash;
    } catch (error) {
      if (!signal?.aborted) log.warn('hash read failed', copyKey, error);
      return '';
    }
  });
}

/** Empty when the file is too small, or the server sends less than it was asked for. */
async function hashFile(url: string, signal: AbortSignal | undefined): Promise<string> {
  const reader = createRangeReader(url, { signal });
  const first = await reader.read(0, CHUNK_BYTES);
  const size = (await reader.size()) ?? 0;
  if (size < 2 * CHUNK_BYTES) return '';
  const last = await reader.read(size - CHUNK_BYTES, CHUNK_BYTES);
  const isWhole = first.length === CHUNK_BYTES && last.length === CHUNK_BYTES;
  return isWhole ? computeMovieHash(size, first, last) : '';
}

function cacheKey(copyKey: string): string {
  return `moviehash:${copyKey}`;
}
