/**
 * Reads all films or all series of an account: the whole listing in one stream where the provider has one, else one
 * category after another, unhurried. A provider that refuses is asked for nothing more.
 */

import { CONFIG } from '../config/config';
import type { CatalogIndexEntry, CatalogKind, IndexCategory } from '../services/catalog/catalog-entry';
import { matchCategoryRule } from '../services/catalog/category-rules';
import { isRecord, plainText, recordsOf } from '../services/json-values';
import { createLogger, elapsedSince } from '../services/log/logger';
import { FetchTextError, fetchText } from '../services/net/fetch-text';
import { HostGate, hostOf, ProviderRefusedError } from '../services/net/host-gate';
import { ArrayCutOffError, fetchJsonArrayStream } from '../services/net/json-array-stream';
import { type XtreamCredentials, xtreamApiUrl } from '../services/streams/xtream-urls';
import { runConcurrently } from '../services/timing/task-queue';
import { wait } from '../services/timing/waiting';
import { rowCategoryIds, toCatalogIndexEntry } from './catalog-rows';

export interface CatalogIndexRequest extends XtreamCredentials {
  kind: CatalogKind;
  /** Milliseconds for each request; for the whole listing, without any new data. */
  timeout: number;
  /**
   * Limit for the list of categories itself, which is read first.
   */
  categoryMaxBytes: number;
  /** Of one category's listing. */
  streamMaxBytes: number;
  /** Never indexed. */
  hiddenCategoryIds?: readonly string[];
  /** Indexed whatever the rules say. */
  forcedCategoryIds?: readonly string[];
  /** Not read one by one: the caller keeps what it has of them. */
  carryCategoryIds?: readonly string[];
  /** Most categories read one by one; the caller keeps the others too. */
  sliceBudget?: number;
  /** False when the whole listing isn't worth a try. */
  whole?: boolean;
  /** False to leave it at a whole listing that broke off. */
  wholeFallback?: boolean;
  /** The provider refused lately: more time between requests. */
  strict: boolean;
  /** The least wait before failed categories are read again. */
  retryWaitMs?: number;
}

/**
 * Entries of one category may come in several chunks, and one progress chunk follows when that
 * category is settled. Carried categories send no chunk of their own.
 */
export type CatalogIndexChunk =
  | { kind: 'entries'; categoryId: string; entries: CatalogIndexEntry[] }
  | {
      kind: 'progress';
      /**
       * Settled categories, which includes failed and carried ones.
       */
      categoriesDone: number;
      /**
       * Only the allowed categories, unlike the total in the metrics, which counts all listed
       * rows.
       */
      categoriesTotal: number;
      /**
       * A running sum over the build, not the size of the last chunk.
       */
      entries: number;
      inputBytes: number;
    };

/** How the whole listing went; "skipped" when it wasn't tried. */
type WholeOutcome = 'ok' | 'failed' | 'interrupted' | 'skipped';

export interface CatalogIndexResult {
  /** In the provider's order. */
  categories: IndexCategory[];
  metrics: CatalogIndexMetrics;
}

export interface CatalogIndexMetrics {
  /** All that the provider has. */
  categoriesTotal: number;
  /**
   * What is left of the allowed categories without the failed and the carried ones. A category
   * with an empty listing counts here.
   */
  categoriesIndexed: number;
  categoriesFailed: number;
  categoriesCarried: number;
  /** Set when the provider refused: 403 or 429. */
  refusedStatus?: number;
  whole: WholeOutcome;
  /**
   * Left out when the provider refused, as the status already tells why.
   */
  wholeError?: string;
  entries: number;
  inputBytes: number;
  elapsedMs: number;
}

type AllowedCategory = Pick<IndexCategory, 'id' | 'name' | 'ruleId'>;

const { XTREAM } = CONFIG;
const COOLDOWN = { cooldownMs: XTREAM.GATE_COOLDOWN_MS, maxCooldownMs: XTREAM.GATE_MAX_COOLDOWN_MS };

// They live as long as the worker: a refusal holds for the next index too.
const listingGate = new HostGate({ concurrency: 1, gapMs: XTREAM.GATE_GAP_MS, ...COOLDOWN });
const indexGate = new HostGate({
  concurrency: XTREAM.INDEX_CONCURRENCY,
  gapMs: XTREAM.INDEX_GAP_MS,
  ...COOLDOWN,
});
/**
 * Reads one category at a time, and its gap may grow to four times the starting value.
 */
const strictIndexGate = new HostGate({
  concurrency: 1,
  gapMs: XTREAM.INDEX_STRICT_GAP_MS,
  maxGapMs: XTREAM.INDEX_STRICT_GAP_MS * 4,
  ...COOLDOWN,
});

/**
 * One listing action serves both ways of reading: without a category it asks for everything, with
 * a category_id for that one only.
 */
const ACTIONS: Readonly<Record<CatalogKind, { categories: string; listing: string }>> = {
  movies: { categories: 'get_vod_categories', listing: 'get_vod_streams' },
  series: { categories: 'get_series_categories', listing: 'get_series' },
};

/** Entries in one message: the page takes each without a pause that a viewer would feel. */
const CHUNK_ENTRIES = 2000;

const log = createLogger('CatalogIndex');

/** Fails only when the categories can't be read. */
export function handleCatalogIndexTask(
  request: CatalogIndexRequest,
  emit: (chunk: CatalogIndexChunk) => void = () => {},
): Promise<CatalogIndexResult> {
  // Each request gets its own build, so counters and the refusal start afresh. Only the gates
  // above are shared between builds.
  return new IndexBuild(request, emit).run();
}

/**
 * One build from start to end. The categories are read and filtered first, then filled from the
 * whole listing or one by one. Both ways end in settle, which sends the entries and records the
 * outcome that the result is made from.
 */
class IndexBuild {
  private readonly startedAt = performance.now();
  private readonly kindField: string;
  private readonly gate: HostGate;
  /**
   * By category id. Being in here means done, so settleRest leaves it alone. A read that failed
   * isn't put here until the retries are over.
   */
  private readonly settled = new Map<string, IndexCategory>();
  private allowed: AllowedCategory[] = [];
  private entries = 0;
  private inputBytes = 0;
  /**
   * Once set it stays for the rest of the build, and every later read gives up before it sends a
   * request.
   */
  private refusedStatus: number | null = null;

  constructor(
    private readonly request: CatalogIndexRequest,
    private readonly emit: (chunk: CatalogIndexChunk) => void,
  ) {
    this.kindField = `kind=${request.kind}`;
    this.gate = request.strict ? strictIndexGate : indexGate;
  }

  async run(): Promise<CatalogIndexResult> {
    // Nothing is caught here: without the categories there is nothing to settle, so the error goes
    // to the caller.
    const listed = await this.readCategories();
    this.allowed = this.allow(listed);
    let whole: WholeOutcome = 'skipped';
    let wholeError: string | null = null;
    if (this.request.whole !== false && this.allowed.length) {
      [whole, wholeError] = await this.readWhole();
    }
    // A refusal ends the build whatever else happened. A listing that broke off ends it only when
    // the caller wants no fallback, while one that failed outright still leads to reading one by
    // one.
    const isOver = this.refusedStatus !== null || (whole === 'interrupted' && !this.fallsBack);
    if (isOver) this.settleRest();
    else if (whole !== 'ok') await this.readOneByOne();
    return this.result(listed.length, whole, wholeError);
  }

  private get fallsBack(): boolean {
    return this.request.wholeFallback !== false;
  }

  // Categories

  private async readCategories(): Promise<Record<string, unknown>[]> {
    const { kind, categoryMaxBytes, timeout } = this.request;
    const url = xtreamApiUrl(this.request, ACTIONS[kind].categories);
    // Goes through the listing gate even in a strict build; the strict gate is for single
    // categories.
    const { value, bytes } = await fetchGatedJson(url, categoryMaxBytes, timeout, listingGate);
    this.inputBytes += bytes;
    return recordsOf(value);
  }

  private allow(listed: readonly Record<string, unknown>[]): AllowedCategory[] {
    const { kind, hiddenCategoryIds = [], forcedCategoryIds = [] } = this.request;
    const hidden = new Set(hiddenCategoryIds);
    const forced = new Set(forcedCategoryIds);
    // A repeated id keeps its first place but takes the last name: ids 5, 7, 5 named A, B, C
    // become 5 with C, then 7 with B.
    const byId = new Map(listed.map((row) => [plainText(row.category_id), plainText(row.category_name)]));
    // Rows without a usable id all end up under the empty text, and no listing could be asked for
    // with it.
    byId.delete('');
    const named = Array.from(byId, ([id, name]) => ({ id, name }));
    const allowed = named.flatMap((category): AllowedCategory[] => {
      // Checked before the forced ones, so an id in both lists stays hidden.
      if (hidden.has(category.id)) return [];
      if (forced.has(category.id)) return [{ ...category, ruleId: 'user/forced' }];
      const { included, ruleId } = matchCategoryRule(category.name, kind);
      return included ? [{ ...category, ruleId }] : [];
    });
    const isHidden = ({ id }: { id: string }) => hidden.has(id);
    // A hidden category that the rules would include shows that they do fit this provider. The
    // empty outcome then comes from hiding, and the fallback below must not bring in categories
    // that the rules left out.
    const hasRuled = named.filter(isHidden).some(({ name }) => matchCategoryRule(name, kind).included);
    if (allowed.length || !listed.length || hasRuled) return allowed;
    log.warn(
      'No category matched the allowlist; indexing all of them instead',
      'event=catalog.index.rules.unmatched',
      ...[this.kindField, `categories=${listed.length}`],
    );
    // The fallback goes around the rules but not around the hidden ids.
    const others = named.filter((category) => !isHidden(category));
    return others.map((category) => ({ ...category, ruleId: 'fallback/no-rule-match' }));
  }

  // The whole listing at once

  private async readWhole(): Promise<[WholeOutcome, string | null]> {
    const { kind, timeout } = this.request;
    // Starts with an empty list for each allowed category. Rows of other categories find no list
    // and are dropped at once, so they take no memory while the listing streams in.
    const lists = new Map(this.allowed.map(({ id }) => [id, [] as CatalogIndexEntry[]]));
    let rows = 0;
    const take = (row: unknown): void => {
      if (!isRecord(row)) return;
      rows++;
      // A row becomes one entry in each allowed category it names. With category_id 3,
      // category_ids 3 and 8, and only 8 allowed, it gives a single entry under 8.
      for (const id of rowCategoryIds(row)) {
        const list = lists.get(id);
        const entry = list && toCatalogIndexEntry(row, kind, id);
        if (entry) list.push(entry);
      }
    };
    try {
      const url = xtreamApiUrl(this.request, ACTIONS[kind].listing);
      // The request's timeout bounds the silence between data here, not the whole transfer, which
      // may take long for a large account. The second limit bounds the total.
      const limits = { idleTimeoutMs: timeout, maxMs: XTREAM.INDEX_WHOLE_MAX_MS };
      this.inputBytes += await listingGate.run(hostOf(url), () => fetchJsonArrayStream(url, take, limits));
      // A listing that fills no category is no success, even if it arrived in full. Thrown inside
      // the try, it becomes a failure and the categories are read one by one.
      if (![...lists.values()].some(({ length }) => length)) throw new NothingPlacedError(rows);
    } catch (error) {
      return this.wholeFailed(error);
    }
    // Settles only after the last row, so a listing that breaks off has sent no entries and the
    // fallback can't send any twice. Allowed categories without rows are settled as empty, not as
    // failed.
    for (const category of this.allowed) this.settle(category, lists.get(category.id) ?? []);
    log.info(
      'Whole listing read',
      'event=catalog.index.whole',
      ...[this.kindField, `bytes=${this.inputBytes}`, `entries=${this.entries}`],
      elapsedSince(this.startedAt),
    );
    return ['ok', null];
  }

  private wholeFailed(error: unknown): [WholeOutcome, string | null] {
    if (error instanceof ProviderRefusedError) {
      // Keeps run from going on to the single categories.
      this.refusedStatus = error.status;
      log.warn(
        'Provider refused the whole listing; stopping the build',
        'event=catalog.index.refused',
        ...[this.kindField, `status=${error.status}`, 'request=whole'],
      );
      return ['failed', null];
    }
    const outcome = isListingInterruption(error) ? 'interrupted' : 'failed';
    log.warn(
      'The whole listing failed',
      'event=catalog.index.whole.failed',
      ...[this.kindField, `outcome=${outcome}`],
      error,
    );
    return [outcome, error instanceof Error ? error.message : String(error)];
  }

  // One category after another

  private async readOneByOne(): Promise<void> {
    // Categories that fail here are not settled yet, so a later round can still fill them and
    // progress doesn't count them as done.
    let failed = await this.readAll(this.select(), this.request.strict ? 1 : XTREAM.INDEX_CONCURRENCY);
    for (let round = 1; round <= XTREAM.INDEX_RETRY_ROUNDS; round++) {
      // A refusal during the last pass also ends the rounds, before another wait.
      if (!failed.length || this.refusedStatus !== null) break;
      const waitMs = this.retryWait();
      log.info(
        'Retrying categories that failed',
        'event=catalog.index.retry',
        ...[this.kindField, `count=${failed.length}`, `round=${round}`, `waitMs=${waitMs}`],
      );
      if (waitMs > 0) await wait(waitMs);
      // Retries go one at a time, also in a build that isn't strict.
      failed = await this.readAll(failed, 1);
    }
    // What still has no outcome is now recorded as failed.
    this.settleRest();
  }

  /** Those that are read now. All others are carried. */
  private select(): AllowedCategory[] {
    const { carryCategoryIds = [], sliceBudget = Number.POSITIVE_INFINITY } = this.request;
    const carried = new Set(carryCategoryIds);
    const selected: AllowedCategory[] = [];
    for (const category of this.allowed) {
      // Takes the first ones in the provider's order until the budget is used up. With categories
      // 1 to 4, 2 carried and a budget of 2, it reads 1 and 3 and carries 2 and 4.
      if (!carried.has(category.id) && selected.length < sliceBudget) selected.push(category);
      else this.settled.set(category.id, { ...category, count: 0, carried: true });
    }
    return selected;
  }

  /** Answers with those that failed. */
  private async readAll(categories: AllowedCategory[], atOnce: number): Promise<AllowedCategory[]> {
    const failed: AllowedCategory[] = [];
    await runConcurrently(categories, atOnce, async (category) => {
      // With several reads at once, the failed ones are collected in the order in which they end,
      // which may differ from the provider's.
      if (!(await this.read(category))) failed.push(category);
    });
    return failed;
  }

  private async read(category: AllowedCategory): Promise<boolean> {
    // Lets the categories still queued run out without a request after a refusal.
    if (this.refusedStatus !== null) return false;
    const { kind, streamMaxBytes, timeout } = this.request;
    try {
      const url = xtreamApiUrl(this.request, ACTIONS[kind].listing, { category_id: category.id });
      const { value, bytes } = await fetchGatedJson(url, streamMaxBytes, timeout, this.gate);
      this.inputBytes += bytes;
      const entries = recordsOf(value).map((row) => toCatalogIndexEntry(row, kind, category.id));
      // An account that has ended answers with itself. Asking again at once wouldn't change that.
      const isListing = Array.isArray(value) || Object.keys(value ?? {}).length === 0;
      // An empty array, an empty object or null is a listing without entries and counts as
      // indexed. Any other object settles the category as failed, yet the answer below is true, so
      // it isn't retried. Rows that gave no entry are dropped.
      this.settle(category, isListing ? entries.filter((entry) => entry !== null) : null);
      return true;
    } catch (error) {
      // Several reads may be under way when the provider refuses. Only the first refusal is logged
      // and kept; the failures after it are its echo.
      if (this.refusedStatus === null) this.noteFailure(category, error);
      return false;
    }
  }

  private noteFailure({ id }: AllowedCategory, error: unknown): void {
    const category = `category=${id}`;
    if (error instanceof ProviderRefusedError) {
      this.refusedStatus = error.status;
      log.warn(
        'Provider refused the index build; stopping it',
        'event=catalog.index.refused',
        ...[this.kindField, `status=${error.status}`, category],
      );
      return;
    }
    log.warn(
      'Catalog category failed to index',
      'event=catalog.index.category.failed',
      ...[this.kindField, category],
      error,
    );
  }

  private retryWait(): number {
    const { retryWaitMs = XTREAM.INDEX_RETRY_WAIT_MS } = this.request;
    // Zero switches the wait off altogether, without a look at the gate.
    if (retryWaitMs === 0) return 0;
    const pause = this.gate.pausedFor(hostOf(xtreamApiUrl(this.request)));
    // Waits at least as long as the gate holds the host back, but never beyond the maximum, which
    // also caps the caller's own value. A wait of 5000 and a pause of 20000 give 20000 if the
    // maximum allows it.
    return Math.min(XTREAM.INDEX_RETRY_MAX_WAIT_MS, Math.max(retryWaitMs, pause));
  }

  // What is known

  /** Without a list the category has failed. */
  private settle(category: AllowedCategory, entries: CatalogIndexEntry[] | null): void {
    const count = entries?.length ?? 0;
    // A list of 4500 entries leaves as 2000, 2000 and 500. An empty or missing list sends no
    // entries at all, only the progress below.
    for (let start = 0; entries && start < count; start += CHUNK_ENTRIES) {
      const part = entries.slice(start, start + CHUNK_ENTRIES);
      this.emit({ kind: 'entries', categoryId: category.id, entries: part });
    }
    this.entries += count;
    const outcome = entries ? { fetchedAt: Date.now() } : { failed: true as const };
    // Has to come before the progress chunk, whose count is the size of this map.
    this.settled.set(category.id, { ...category, count, ...outcome });
    this.emit({
      kind: 'progress',
      categoriesDone: this.settled.size,
      categoriesTotal: this.allowed.length,
      entries: this.entries,
      inputBytes: this.inputBytes,
    });
  }

  private settleRest(): void {
    for (const category of this.allowed) {
      if (!this.settled.has(category.id)) this.settle(category, null);
    }
  }

  private result(
    categoriesTotal: number,
    whole: WholeOutcome,
    wholeError: string | null,
  ): CatalogIndexResult {
    // Walks the allowed categories rather than the map, as the map holds them in the order they
    // were settled.
    const categories = this.allowed.flatMap(({ id }) => this.settled.get(id) ?? []);
    const categoriesFailed = categories.filter(({ failed }) => failed).length;
    const categoriesCarried = categories.filter(({ carried }) => carried).length;
    return {
      categories,
      metrics: {
        categoriesTotal,
        categoriesIndexed: categories.length - categoriesFailed - categoriesCarried,
        categoriesFailed,
        categoriesCarried,
        ...(this.refusedStatus !== null && { refusedStatus: this.refusedStatus }),
        whole,
        ...(wholeError !== null && { wholeError }),
        entries: this.entries,
        inputBytes: this.inputBytes,
        elapsedMs: Math.round(performance.now() - this.startedAt),
      },
    };
  }
}

/**
 * A class of its own lets isListingInterruption tell this case from a broken transfer.
 */
class NothingPlacedError extends Error {
  constructor(rows: number) {
    super(`The whole listing placed none of its ${rows} rows in an allowed category`);
  }
}

/** Whether the listing broke off and may be whole the next time. Otherwise the provider has none. */
function isListingInterruption(error: unknown): boolean {
  if (error instanceof NothingPlacedError) return false;
  // Errors from outside the fetch code and arrays that were cut off count as interruptions.
  if (!(error instanceof FetchTextError) || error instanceof ArrayCutOffError) return true;
  if (error.code !== 'http') return error.code === 'timeout';
  // A 408 or a 5xx may pass, so 503 is an interruption, while 404 means that there is no such
  // listing. Refusals were sorted out before this is asked.
  return error.status === undefined || error.status === 408 || error.status >= 500;
}

async function fetchGatedJson(
  url: string,
  maxBytes: number,
  timeoutMs: number,
  gate: HostGate,
): Promise<{ value: unknown; bytes: number }> {
  // The gate is held until the whole text has arrived, and parsing happens after it is free again.
  // Text that isn't JSON throws: for the categories this fails the build, for one listing it fails
  // that category.
  const text = await gate.run(hostOf(url), () => fetchText(url, maxBytes, timeoutMs));
  return { value: JSON.parse(text), bytes: text.length };
}
