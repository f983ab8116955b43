/** Viewers help each other: how far one moved a subtitle found online, others with the same copy get from the start. */

import { CONFIG } from '../../../config/config';
import type { VodPlayback } from '../../catalog/vod-playback';
import { asRecord, isFiniteNumber } from '../../json-values';
import { createLogger } from '../../log/logger';
import { cachedMovieHash } from '../../media/movie-hash';
import { readVersionFacts, versionFactsKey } from '../../media/version-facts';
import { fetchTextWithTimeout, fetchWithTimeout } from '../../net/fetch-text';

const TIMEOUT_MS = 5000;

const log = createLogger('SharedSync');

/** Names a copy for all viewers: by its bytes, else by title and length. Null when neither is known. Never fails. */
export async function copyIdentity(item: VodPlayback): Promise<string | null> {
  const { accountId, kind, itemId, searchMeta } = item;
  const hash = await cachedMovieHash(versionFactsKey(accountId, kind, itemId));
  if (/^[\da-f]{16}$/.test(hash)) return `h:${hash}`;
  // Nobody reads the facts of single episodes.
  const duration = kind === 'vod' ? (readVersionFacts(accountId, kind, itemId)?.durationSeconds ?? 0) : 0;
  if (!searchMeta?.tmdbId || !(duration > 0)) return null;
  return `d:${searchMeta.tmdbId}:${(Math.round(duration * 10) / 10).toFixed(1)}`;
}

/** Seconds, or null. `file` is an `onlineSidecarId`. Never fails. */
export async function lookupSharedOffset(file: string, copy: string): Promise<number | null> {
  const address = endpoint();
  if (!address) return null;
  const query = `file=${encodeURIComponent(file)}&copy=${encodeURIComponent(copy)}`;
  try {
    const answer = asRecord(JSON.parse(await fetchTextWithTimeout(`${address}?${query}`, TIMEOUT_MS)));
    const { offsetMs, reports = 0 } = answer;
    if (!isFiniteNumber(offsetMs)) return null;
    log.info(
      'shared timing found',
      'event=subtitle.sync.shared',
      `offsetMs=${offsetMs}`,
      `reports=${reports}`,
    );
    return offsetMs / 1000;
  } catch (error) {
    log.warn('shared timing lookup failed', error);
    return null;
  }
}

/** Never fails. */
export async function reportSharedOffset(file: string, copy: string, seconds: number): Promise<void> {
  const address = endpoint();
  if (!address) return;
  const offsetMs = Math.round(seconds * 1000);
  const headers = { 'Content-Type': 'application/json' };
  const body = JSON.stringify({ file, copy, offsetMs });
  try {
    await fetchWithTimeout(address, { method: 'POST', headers, body }, TIMEOUT_MS);
    log.info('timing reported', 'event=subtitle.sync.reported', `offsetMs=${offsetMs}`);
  } catch (error) {
    log.warn('timing report failed', error);
  }
}

function endpoint(): string {
  const base = CONFIG.TMDB.PROXY_URL;
  return base && `${base}/v1/sync`;
}
