/** Asks the metadata server and the film database itself. Every answer is bounded in size and time. */

import { CONFIG } from '../../config/config';
import type { CatalogKind } from '../catalog/catalog-entry';
import { asRecord, entriesOf, isString, recordsOf } from '../json-values';
import { FetchTextError, fetchText } from '../net/fetch-text';
import { StorageService } from '../storage/storage-service';
import { runConcurrently } from '../timing/task-queue';
import { parseTmdbTitle, readTitleRecord, type TmdbTitleRecord } from './title-record';

export interface SearchHit {
  id: string;
  title: string;
  /** 0 when unknown. */
  year: number;
}

interface ServerAnswer<Value> {
  /** By id. An id that is missing is asked for another time. */
  found: Map<string, Value>;
  /** How many titles the server still has to find out about. */
  pending: number;
}

const { TMDB } = CONFIG;

/** Null for titles that the film database doesn't have. */
export async function fetchServerTitles(
  base: string,
  kind: CatalogKind,
  ids: readonly string[],
): Promise<ServerAnswer<TmdbTitleRecord | null>> {
  const answer = await fetchBatch(`${base}/v1/titles/${kind}?ids=${idList(ids)}`);
  const found = Object.entries(asRecord(answer.records)).flatMap(([id, value]) => {
    const record = value === null ? null : readTitleRecord(value);
    return record === undefined ? [] : [[id, record] as const];
  });
  return { found: new Map(found), pending: countPending(answer) };
}

/** `language` is a tag such as "de-DE", or "original". An empty text says that there is no such title. */
export async function fetchLocalTitles(
  base: string,
  kind: CatalogKind,
  language: string,
  ids: readonly string[],
): Promise<ServerAnswer<string>> {
  const answer = await fetchBatch(
    `${base}/v1/local-titles/${kind}?lang=${encodeURIComponent(language)}&ids=${idList(ids)}`,
  );
  const titles = entriesOf(answer.titles, isString);
  return { found: new Map(Object.entries(titles)), pending: countPending(answer) };
}

/**
 * Hands the ids to `ask` in batches, which answers how many of them the server is still looking for. Ends early when
 * there are too many of those, or once `isOver`. The ids that were left out are asked for another time.
 */
export async function askInBatches(
  ids: readonly string[],
  ask: (batch: string[]) => Promise<number>,
  isOver: () => boolean,
): Promise<number> {
  const asked = ids.slice(0, TMDB.PROXY_LOOKUPS_PER_SESSION);
  const batches = Array.from({ length: Math.ceil(asked.length / TMDB.PROXY_BATCH) }, (_, index) =>
    asked.slice(index * TMDB.PROXY_BATCH, (index + 1) * TMDB.PROXY_BATCH),
  );
  let pending = 0;
  await runConcurrently(batches, TMDB.PROXY_CONCURRENCY, async (batch) => {
    if (!isOver() && pending < TMDB.PROXY_PENDING_STOP) pending += await ask(batch);
  });
  return pending;
}

/** With the viewer's own key. A refused key is a failure: it says nothing about the title. */
export async function fetchTmdbTitle(
  kind: CatalogKind,
  id: string,
  key: string,
): Promise<TmdbTitleRecord | 'absent'> {
  const query = `language=en-US&append_to_response=keywords&api_key=${encodeURIComponent(key)}`;
  try {
    return parseTmdbTitle(
      kind,
      await fetchSmall(`${TMDB.BASE_URL}/${typeOf(kind)}/${encodeURIComponent(id)}?${query}`),
    );
  } catch (error) {
    if (statusOf(error) === 404) return 'absent';
    throw error;
  }
}

/** Through the server where there is one, else with the viewer's key; nothing without either. */
export async function fetchTmdbSearch(
  kind: CatalogKind,
  query: string,
  year: number,
  key: string,
  base: string,
): Promise<SearchHit[]> {
  if (!base && !key) return [];
  const yearField = kind === 'movies' ? 'year' : 'first_air_date_year';
  const text = encodeURIComponent(Array.from(query).slice(0, 120).join('')); // half a sign can't be encoded
  const path = `search/${typeOf(kind)}?query=${text}&${yearField}=${year}`;
  const answer = await fetchSmall(
    base ? `${base}/tmdb/${path}` : `${TMDB.BASE_URL}/${path}&api_key=${encodeURIComponent(key)}`,
  );
  return recordsOf(asRecord(answer).results)
    .map((hit) => ({
      id: String(hit.id ?? ''),
      title: String((kind === 'movies' ? hit.title : hit.name) ?? ''),
      year: yearOf(kind === 'movies' ? hit.release_date : hit.first_air_date),
    }))
    .filter(({ id }) => id !== '');
}

/**
 * What the film database itself answers to a path, through the metadata server where there is one. When that is down,
 * the viewer's own key helps. Empty without either.
 */
export async function requestTmdb(
  path: string,
  signal: AbortSignal,
  maxBytes: number = TMDB.MAX_BYTES,
): Promise<Record<string, unknown>> {
  const ask = async (url: string) =>
    asRecord(JSON.parse(await fetchText(url, maxBytes, TMDB.TIMEOUT_MS, signal)));
  const key = StorageService.getTmdbApiKey();
  if (TMDB.PROXY_URL) {
    try {
      return await ask(`${TMDB.PROXY_URL}/tmdb/${path}`);
    } catch (error) {
      if (signal.aborted || !key || (statusOf(error) ?? 500) < 500) throw error;
    }
  }
  const separator = path.includes('?') ? '&' : '?';
  return key ? ask(`${TMDB.BASE_URL}/${path}${separator}api_key=${encodeURIComponent(key)}`) : {};
}

/** Of an answer with an error status; undefined for every other failure. */
export function statusOf(error: unknown): number | undefined {
  return error instanceof FetchTextError && error.code === 'http' ? error.status : undefined;
}

async function fetchBatch(url: string): Promise<Record<string, unknown>> {
  return asRecord(JSON.parse(await fetchText(url, TMDB.PROXY_MAX_BYTES, TMDB.PROXY_TIMEOUT_MS)));
}

async function fetchSmall(url: string): Promise<unknown> {
  return JSON.parse(await fetchText(url, TMDB.MAX_BYTES, TMDB.TIMEOUT_MS));
}

function countPending({ pending }: Record<string, unknown>): number {
  return Array.isArray(pending) ? pending.length : 0;
}

function idList(ids: readonly string[]): string {
  return ids.map(encodeURIComponent).join(',');
}

/** As the film database calls films and series. */
export function typeOf(kind: CatalogKind): 'movie' | 'tv' {
  return kind === 'movies' ? 'movie' : 'tv';
}

function yearOf(date: unknown): number {
  return Number(String(date ?? '').slice(0, 4)) || 0;
}
