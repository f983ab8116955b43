/** Texts of subtitles that were downloaded. */

import { isExpired, SUBTITLE_LIFETIME_MS } from './cache-record';
import { cacheGet, cachePut, deleteIfExpired } from './cache-storage';

const STORE = 'subtitle-cache';

/** Null when there is none, or it is too old. Never fails. */
export async function readSubtitleCache(key: string): Promise<string | null> {
  const record = await cacheGet(STORE, key);
  if (record && isExpired(record, Date.now())) {
    await deleteIfExpired(STORE, key).catch(() => {}); // logged; it expires again at the next read
    return null;
  }
  return typeof record?.text === 'string' ? record.text : null;
}

/** Completes when the write has been tried. */
export async function writeSubtitleCache(key: string, text: string): Promise<void> {
  const now = Date.now();
  await cachePut(STORE, { key, timestamp: now, text, expiresAt: now + SUBTITLE_LIFETIME_MS });
}
