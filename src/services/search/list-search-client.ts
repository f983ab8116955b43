import type { ListIndexRequest, ListSearchMode, ListSearchOwner } from '../../worker/list-search-service';
import { createLogger } from '../log/logger';
import { runWorkerTask } from '../worker/app-worker';
import { PART_SIZE, WorkerIndex } from './worker-index';

/** Searches one list view's items in the background worker and keeps the index there in step with the list. */
export class ListSearchClient<T> {
  private readonly worker: WorkerIndex<T, string>;

  constructor(
    readonly owner: ListSearchOwner,
    mode: ListSearchMode,
    fields: (item: T) => readonly string[],
  ) {
    this.worker = new WorkerIndex(owner, {
      tag: 'ListSearchWorker',
      scope: 'list',
      title: 'List search',
      releaseFailed: 'index.release_failed',
      async index(list, sessionId, isWanted) {
        for (let start = 0; start === 0 || start < list.length; start += PART_SIZE) {
          const documents = list.slice(start, start + PART_SIZE).map((item) => [...fields(item)]);
          const request: ListIndexRequest = { owner, sessionId, mode, documents, continues: start > 0 };
          const { accepted } = await runWorkerTask('list-search.index', request);
          if (!accepted || !isWanted()) return false;
        }
        return true;
      },
      query: (query, sessionId) => runWorkerTask('list-search.query', { owner, sessionId, query }),
      release: (sessionId) => runWorkerTask('list-search.release', { owner, sessionId }),
    });
  }

  /**
   * The matching items of the list, best first. A new list object is indexed anew, so pass the same one for as
   * long as it doesn't change.
   */
  query(list: readonly T[], text: string): Promise<T[]> {
    return this.worker.query(list, text);
  }

  /** Drops the index and lets the worker go. */
  release(): void {
    this.worker.release();
  }
}

interface Found<T> {
  items: readonly T[];
  /** What was looked for, and where. */
  text: string;
  list: readonly T[];
}

const log = createLogger('ListSearch');

/** What a list view shows of its list while the viewer types. Answers to an earlier text are dropped. */
export class ListNarrowing<T> {
  private found: Found<T> | null = null;
  private running: AbortController | null = null;

  /** @param searchHere for when the worker fails */
  constructor(
    private readonly client: ListSearchClient<T>,
    private readonly searchHere: (list: readonly T[], text: string) => readonly T[],
  ) {}

  /** Results are on their way. */
  get isPending(): boolean {
    return this.running !== null;
  }

  /** The whole list without a text; else nothing until this very text was looked for in this very list. */
  narrow(list: readonly T[], text: string): readonly T[] {
    if (!text) return list;
    return this.found?.text === text && this.found.list === list ? this.found.items : [];
  }

  /** True when there are results to draw, false without a text and when something else was asked for meanwhile. */
  async search(list: readonly T[], text: string): Promise<boolean> {
    this.clear();
    if (!text) return false;
    const running = new AbortController();
    this.running = running;
    const items = await this.client.query(list, text).catch((error: unknown) => {
      if (running.signal.aborted) return [];
      log.warn(
        'Worker search failed; using main-thread fallback',
        'event=search.worker.fallback.used',
        'scope=list',
        `owner=${this.client.owner}`,
        error,
      );
      return this.searchHere(list, text);
    });
    if (running.signal.aborted) return false;
    this.running = null;
    this.found = { items, text, list };
    return true;
  }

  /** True when the results are from another list. */
  isOutdated(list: readonly T[]): boolean {
    return this.found !== null && this.found.list !== list;
  }

  clear(): void {
    this.stop();
    this.found = null;
  }

  /** Lets go of what the search holds in the background; the results stay. */
  release(): void {
    this.stop();
    this.client.release();
  }

  private stop(): void {
    this.running?.abort();
    this.running = null;
  }
}
