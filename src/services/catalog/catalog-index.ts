/**
 * Every copy that an account has of films and of series, kept over restarts. One that is out of date is served at once
 * and read again behind it, in slices where the provider has many categories; readers of one index share one build.
 */

import { CONFIG } from '../../config/config';
import type { CatalogIndexRequest, CatalogIndexResult } from '../../worker/catalog-index';
import { deleteCatalogCache, listCatalogCacheKeys } from '../cache/category-caches';
import { Changes } from '../changes';
import { createLogger, elapsedSince } from '../log/logger';
import { createInterner } from '../shared-texts';
import { isSameAccount, type PlaylistSource } from '../sources/playlist-source';
import { sourceCredentials } from '../streams/xtream-urls';
import { ageOf } from '../timing/age';
import { runWorkerTask } from '../worker/app-worker';
import type {
  CatalogCategory,
  CatalogIndexEntry,
  CatalogIndexRecord,
  CatalogKind,
  IndexCategory,
  IndexHead,
} from './catalog-entry';
import { categoryPrefs, forcedCategoryIds, hiddenCategoryIds } from './category-prefs';
import {
  categoriesToCarry,
  INDEX_RULES_VERSION,
  isCurrentIndexRules,
  isIndexFresh,
  isIndexLost,
  mergeIndexCategories,
  missingCategories,
} from './index-freshness';
import {
  isStrictProvider,
  providerRefusedRecently,
  rememberReading,
  wholeListingFailed,
  wholeListingInterrupted,
} from './provider-memory';
import { fileCategoriesByName, hasCategoryPrefs } from './renumbered-categories';
import { followRenumbered, keepFiledTitles, readFiledTitles } from './renumbered-titles';
import { catalogIndexKey, readCatalogIndex, readIndexHead, storeCatalogIndex } from './stored-index';
import { forgetLockedIndexes } from './visible-index';
import { cachedSeriesCategories, cachedVodCategories } from './xtream-lists';

export type { CatalogCategory, CatalogIndexRecord, CatalogKind, IndexCategory };

export interface IndexProgress {
  categoriesDone: number;
  categoriesTotal: number;
  entries: number;
}

export interface IndexOptions {
  signal?: AbortSignal;
  /** Builds it anew, however fresh it is. */
  force?: boolean;
  /** Hears of the build that this call starts. */
  onProgress?: (progress: IndexProgress) => void;
}

/** "due" is worth building anew, "skip" was built a moment ago. */
export type IndexRefreshNeed = 'missing' | 'due' | 'skip';

export class CatalogIndexCancelled extends Error {
  override readonly name = 'CatalogIndexCancelled';

  constructor() {
    super('Catalog index load was cancelled');
  }
}

type BuildOptions = Pick<IndexOptions, 'force' | 'onProgress'>;

const REQUEST_TIMEOUT_MS = 30_000;

const { XTREAM } = CONFIG;
const log = createLogger('CatalogIndex');

// All by `catalogIndexKey`.
const memo = new Map<string, CatalogIndexRecord>();
/** What a screen has asked for stays in memory. */
const wanted = new Set<string>();
const inFlight = new Map<string, Promise<CatalogIndexRecord>>();
/** When the last build began. One that stored nothing counts as a try, too. */
const lastTries = new Map<string, number>();

const builds = new Changes<[accountId: string, kind: CatalogKind]>();
/** Calls back after every build that was stored; the answer ends that. */
export const onCatalogIndexBuilt = builds.onChange;

// Reading

/**
 * Without `force` what is known, if it can still be used. Fails when there is nothing and it can't be read, and with
 * `CatalogIndexCancelled` when the signal has fired; the build goes on then, as others may wait for it.
 */
export async function getCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  { signal, force, ...options }: IndexOptions = {},
): Promise<CatalogIndexRecord> {
  throwIfCancelled(signal);
  const key = catalogIndexKey(source.id, kind);
  if (!force) {
    wanted.add(key);
    const known = await readKnown(source, kind);
    throwIfCancelled(signal);
    if (known && isCurrentIndexRules(known)) {
      if (!isUpToDate(source, known)) void refreshCatalogIndexInBackground(source, kind);
      return known;
    }
  }
  try {
    return await (inFlight.get(key) ?? startBuild(source, kind, { ...options, ...(force && { force }) }));
  } finally {
    throwIfCancelled(signal);
  }
}

/** Fails when the provider doesn't answer. */
export function rebuildCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  onProgress?: IndexOptions['onProgress'],
): Promise<CatalogIndexRecord> {
  return getCatalogIndex(source, kind, { force: true, ...(onProgress && { onProgress }) });
}

export function clearCatalogIndexCaches(): void {
  memo.clear();
  lastTries.clear();
  forgetLockedIndexes();
}

/** Once the viewer has changed the sources: of accounts that are gone, or another provider's now. */
export function forgetFormerCatalogs(
  before: readonly PlaylistSource[],
  after: readonly PlaylistSource[],
): void {
  for (const former of before) {
    const next = after.find(({ id }) => id === former.id);
    if (!former.xtream || (next && isSameAccount(former, next))) continue;
    forgetAccountCatalog(former.id).catch((error) => log.warn('Former films could not be forgotten', error));
  }
}

/** Forgets all that was read of an account: another provider's films have other numbers. Fails when it can't be deleted. */
export async function forgetAccountCatalog(accountId: string): Promise<void> {
  const kinds = ['movies', 'series'] as const;
  await Promise.allSettled(kinds.map((kind) => inFlight.get(catalogIndexKey(accountId, kind))));
  for (const kind of kinds) {
    const index = await keepSavedTitles(accountId, kind);
    await fileCategoriesByName(accountId, kind, index?.categories);
    memo.delete(catalogIndexKey(accountId, kind));
    lastTries.delete(catalogIndexKey(accountId, kind));
  }
  for (const key of await listCatalogCacheKeys(`${accountId}|`)) await deleteCatalogCache(key);
}

/** Before its index is deleted: what the viewer saved is found by its name should the provider number its titles anew. */
export async function keepSavedTitles(
  accountId: string,
  kind: CatalogKind,
): Promise<CatalogIndexRecord | null> {
  const index = await readCatalogIndex(accountId, kind).catch(() => null); // a damaged one goes all the same
  keepFiledTitles(accountId, kind, await readFiledTitles(accountId, kind, index));
  return index;
}

async function readKnown(source: PlaylistSource, kind: CatalogKind): Promise<CatalogIndexRecord | null> {
  const startedAt = performance.now();
  const key = catalogIndexKey(source.id, kind);
  const stored = memo.get(key) ?? (await readCatalogIndex(source.id, kind));
  const known = memo.get(key) ?? stored; // a build may have ended meanwhile
  if (known) memo.set(key, known);
  const isOld = known && !isCurrentIndexRules(known);
  const state = !known ? 'missing' : isOld ? 'old_version' : isUpToDate(source, known) ? 'fresh' : 'stale';
  log.info(
    'Catalog index cache read',
    'event=catalog.index.cache',
    ...[`kind=${kind}`, elapsedSince(startedAt)],
    ...[`entries=${known?.entries.length ?? 0}`, `source=${state}`],
  );
  if (isOld) {
    log.info(
      'Catalog index was built by an older allowlist; rebuilding',
      'event=catalog.index.rules.stale',
      ...[`kind=${kind}`, `was=${known.rulesVersion}`, `now=${INDEX_RULES_VERSION}`],
    );
  }
  return known;
}

function throwIfCancelled(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new CatalogIndexCancelled();
}

// In the background

/** After the start, so that films and series open quickly. The index stays stored, not in memory. Never fails. */
export async function warmCatalogIndex(source: PlaylistSource, kind: CatalogKind): Promise<void> {
  const key = catalogIndexKey(source.id, kind);
  const isInUse = (): boolean => memo.has(key) || inFlight.has(key);
  if (isInUse()) return;
  const stored = await readIndexHead(source.id, kind);
  if (stored.head && isCurrentIndexRules(stored.head) && isUpToDate(source, stored.head)) return;
  if (isInUse() || (stored.exists && providerRefusedRecently(source)) || wasTriedRecently(key)) return;
  try {
    await startBuild(source, kind);
    log.info('Catalog index warmed', 'event=catalog.index.warm', `kind=${kind}`);
  } catch (error) {
    log.warn('Catalog index warm-up failed', 'event=catalog.index.warm.failed', `kind=${kind}`, error);
  }
}

/** Completes when the build that it started has ended. Never fails. */
export async function refreshCatalogIndexInBackground(
  source: PlaylistSource,
  kind: CatalogKind,
): Promise<void> {
  const key = catalogIndexKey(source.id, kind);
  if (inFlight.has(key) || wasTriedRecently(key)) return;
  if (providerRefusedRecently(source)) {
    log.info(
      'Catalog index refresh held back: the provider refused recently',
      'event=catalog.index.backoff',
      `kind=${kind}`,
    );
    return;
  }
  try {
    await startBuild(source, kind);
  } catch (error) {
    log.warn(
      'Background catalog index refresh failed',
      'event=catalog.index.refresh.failed',
      `kind=${kind}`,
      error,
    );
  }
}

export async function catalogIndexRefreshNeed(
  source: PlaylistSource,
  kind: CatalogKind,
  now = Date.now(),
): Promise<IndexRefreshNeed> {
  const { head } = await readIndexHead(source.id, kind);
  if (!head?.categories.length || !isCurrentIndexRules(head) || missingCategories(head).length) {
    return 'missing';
  }
  return ageOf(head.syncedAt, now) < XTREAM.INDEX_REFRESH_SKIP_MS ? 'skip' : 'due';
}

/** Fresh, and without a category missing that the viewer had hidden and has back. */
function isUpToDate({ id }: PlaylistSource, index: IndexHead): boolean {
  const hidden = hiddenCategoryIds(categoryPrefs(id, index.kind));
  return isIndexFresh(index) && (index.hiddenIds ?? []).every((category) => hidden.includes(category));
}

function wasTriedRecently(key: string): boolean {
  const triedAt = lastTries.get(key);
  return triedAt !== undefined && performance.now() - triedAt < XTREAM.INDEX_SLICE_INTERVAL_MS;
}

// Building

function startBuild(
  source: PlaylistSource,
  kind: CatalogKind,
  options: BuildOptions = {},
): Promise<CatalogIndexRecord> {
  const key = catalogIndexKey(source.id, kind);
  lastTries.set(key, performance.now());
  const build = buildCatalogIndex(source, kind, options).finally(() => inFlight.delete(key));
  inFlight.set(key, build);
  return build;
}

async function buildCatalogIndex(
  source: PlaylistSource,
  kind: CatalogKind,
  options: BuildOptions,
): Promise<CatalogIndexRecord> {
  const startedAt = performance.now();
  const key = catalogIndexKey(source.id, kind);
  const kindField = `kind=${kind}`;
  const previous = memo.get(key) ?? (await readCatalogIndex(source.id, kind));
  const { entries, categories, metrics, hiddenIds } = await readFromProvider(source, kind, previous, options);
  const { whole, wholeError, refusedStatus, categoriesIndexed, categoriesFailed, categoriesCarried } =
    metrics;
  rememberReading(source, kind, metrics);
  if (whole === 'interrupted' && refusedStatus === undefined && !entries.length) {
    if (previous) return previous;
    throw new Error(`The ${kind} listing could not be fetched: ${wholeError || 'interrupted'}`);
  }

  const built: CatalogIndexRecord = {
    ...{ kind, entries, categories, syncedAt: Date.now(), rulesVersion: INDEX_RULES_VERSION, hiddenIds },
  };
  log.info(
    'Catalog index built',
    'event=catalog.index.built',
    ...[kindField, `categories=${categoriesIndexed}/${metrics.categoriesTotal}`],
    ...[`failed=${categoriesFailed}`, `entries=${metrics.entries}`, `inputBytes=${metrics.inputBytes}`],
    elapsedSince(startedAt),
  );
  if (previous && isIndexLost(previous, built)) {
    const failureRate = categoriesFailed / (categoriesIndexed + categoriesFailed || 1);
    log.warn(
      'Catalog index build was empty or badly degraded; keeping the cached index',
      'event=catalog.index.degraded',
      ...[kindField, `failureRate=${failureRate.toFixed(2)}`],
    );
    return previous;
  }
  const record: CatalogIndexRecord = { ...built, ...mergeIndexCategories(previous, built) };
  if (categoriesCarried || categoriesFailed) {
    log.info(
      'Catalog index refreshed in part',
      'event=catalog.index.slice',
      ...[kindField, `fetched=${categoriesIndexed}`, `failed=${categoriesFailed}`],
      ...[`kept=${categoriesCarried}`, `entries=${record.entries.length}`],
      `missing=${missingCategories(record).length}`,
    );
  }
  await storeCatalogIndex(source.id, record);
  await followRenumbered(source.id, previous, record);
  if (wanted.has(key)) memo.set(key, record);
  builds.tell(source.id, kind);
  return record;
}

/** Asks for what the index before lacks or has too long, in the way that the provider bears. */
async function readFromProvider(
  source: PlaylistSource,
  kind: CatalogKind,
  previous: CatalogIndexRecord | null,
  { force = false, onProgress }: BuildOptions,
): Promise<CatalogIndexResult & { entries: CatalogIndexEntry[]; hiddenIds: string[] }> {
  const credentials = sourceCredentials(source);
  if (!credentials) throw new Error('Only accounts have films and series');
  if (hasCategoryPrefs(source.id, kind)) {
    const list = kind === 'movies' ? cachedVodCategories : cachedSeriesCategories;
    await list(source, new AbortController().signal).catch(() => []); // the next reading tries again
  }
  const prefs = categoryPrefs(source.id, kind);
  const hiddenIds = hiddenCategoryIds(prefs);
  const budget = force ? XTREAM.INDEX_FORCE_BUDGET : XTREAM.INDEX_SLICE_BUDGET;
  const isUsable = previous && isCurrentIndexRules(previous);
  const request: CatalogIndexRequest = {
    ...credentials,
    kind,
    timeout: REQUEST_TIMEOUT_MS,
    categoryMaxBytes: XTREAM.CATEGORY_MAX_BYTES,
    streamMaxBytes: XTREAM.INDEX_CATEGORY_MAX_BYTES,
    hiddenCategoryIds: hiddenIds,
    forcedCategoryIds: forcedCategoryIds(prefs),
    carryCategoryIds: isUsable ? categoriesToCarry(previous, budget, force) : [],
    sliceBudget: budget,
    whole: !wholeListingFailed(source, kind),
    wholeFallback: wholeListingInterrupted(source, kind) > 0,
    strict: isStrictProvider(source),
  };
  const entries: CatalogIndexEntry[] = [];
  const shared = createInterner();
  const result = await runWorkerTask('catalog.index', request, (chunk) => {
    if (chunk.kind === 'progress') {
      onProgress?.(chunk);
      return;
    }
    for (const entry of chunk.entries) {
      entry.categoryId = shared(entry.categoryId);
      entry.tmdbId = shared(entry.tmdbId);
      entry.dedupKey = shared(entry.dedupKey);
      entry.ext = shared(entry.ext);
      entries.push(entry);
    }
  });
  return { ...result, entries, hiddenIds };
}
