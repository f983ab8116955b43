/**
 * What titles are about, apart from their other facts: the longest texts, of which a page needs one at a time. They lie
 * in 64 buckets for each kind.
 */

import { readCatalogCache, writeCatalogCache } from '../cache/category-caches';
import type { CatalogKind } from '../catalog/catalog-entry';
import { asRecord, entriesOf, isText } from '../json-values';
import { createLogger } from '../log/logger';
import { StorageService } from '../storage/storage-service';
import type { TmdbTitleRecord } from './title-record';

type Bucket = ReadonlyMap<string, string>;

const BUCKETS = 64;
const RECENT_BUCKETS = 4;
const MAX_LENGTH = 360;
const MOVED = 'tmdb_overviews_moved';

const log = createLogger('Overviews');

/** By key, the oldest first. */
const recent = new Map<string, Bucket>();
const reading = new Map<string, Promise<Bucket>>();
const writing = new Map<string, Promise<void>>();

/** At most 360 characters, cut between words. */
export function cutOverview(text: string): string {
  if (text.length <= MAX_LENGTH) return text;
  const blank = text.lastIndexOf(' ', MAX_LENGTH);
  return text.slice(0, blank > 0 ? blank : MAX_LENGTH);
}

/** The overviews of this kind are here and no longer in its records. */
export function areOverviewsMoved(kind: CatalogKind): boolean {
  return asRecord(StorageService.get<unknown>(MOVED, {}))[kind] === true;
}

export function markOverviewsMoved(kind: CatalogKind): void {
  StorageService.set(MOVED, { ...asRecord(StorageService.get<unknown>(MOVED, {})), [kind]: true });
}

/** Empty when there is none. Never fails. */
export async function readOverview(kind: CatalogKind, tmdbId: string): Promise<string> {
  return tmdbId ? ((await readBucket(bucketKey(kind, tmdbId))).get(tmdbId) ?? '') : '';
}

/** Takes the overviews out of records, and answers how many. Fails when they can't be stored; the records keep them then. */
export async function moveOverviews(
  kind: CatalogKind,
  records: Iterable<readonly [tmdbId: string, TmdbTitleRecord]>,
): Promise<number> {
  const moved = [...records].filter(([, { overview }]) => overview !== '');
  if (moved.length === 0) return 0;
  await storeOverviews(
    kind,
    moved.map(([id, { overview }]) => [id, cutOverview(overview)] as const),
  );
  for (const [, record] of moved) record.overview = '';
  return moved.length;
}

async function storeOverviews(
  kind: CatalogKind,
  overviews: readonly (readonly [tmdbId: string, text: string])[],
): Promise<void> {
  const buckets = new Map<string, (readonly [string, string])[]>();
  for (const overview of overviews) {
    const key = bucketKey(kind, overview[0]);
    const texts = buckets.get(key) ?? [];
    texts.push(overview);
    buckets.set(key, texts);
  }
  await Promise.all(Array.from(buckets, ([key, texts]) => addToBucket(key, texts)));
  const counts = [`titles=${overviews.length}`, `buckets=${buckets.size}`];
  log.info('Overviews stored', 'event=tmdb.overviews.stored', `kind=${kind}`, ...counts);
}

/** The cache was cleared. */
export function forgetOverviews(): void {
  recent.clear();
  reading.clear();
}

/** After the write before, whatever came of it: both lots are in the bucket then. */
function addToBucket(key: string, texts: readonly (readonly [string, string])[]): Promise<void> {
  const former = writing.get(key) ?? Promise.resolve();
  const write = former
    .catch(() => {})
    .then(async () => {
      const bucket = new Map([...(await readBucket(key)), ...texts]);
      if (!(await writeCatalogCache(key, Object.fromEntries(bucket), null))) {
        throw new Error('The cache refused the overviews');
      }
      remember(key, bucket);
    });
  writing.set(key, write);
  return write;
}

async function readBucket(key: string): Promise<Bucket> {
  const known = recent.get(key);
  if (known) return known;
  const running = reading.get(key);
  if (running) return running;
  const read = readCatalogCache(key).then(
    (stored) => new Map(Object.entries(entriesOf(stored?.data, isText))),
    () => new Map<string, string>(),
  );
  reading.set(key, read);
  const bucket = await read;
  if (reading.get(key) === read) {
    reading.delete(key);
    remember(key, bucket);
  }
  return bucket;
}

function remember(key: string, bucket: Bucket): void {
  recent.set(key, bucket);
  if (recent.size > RECENT_BUCKETS) recent.delete(recent.keys().next().value!);
}

function bucketKey(kind: CatalogKind, tmdbId: string): string {
  let hash = 0;
  for (let at = 0; at < tmdbId.length; at++) hash = (Math.imul(hash, 31) + tmdbId.charCodeAt(at)) >>> 0;
  return `tmdb_overviews|${kind}|${hash % BUCKETS}`;
}
