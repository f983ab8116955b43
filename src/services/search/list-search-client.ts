import type {
  ListIndexRequest,
  ListQueryRequest,
  ListSearchMode,
  ListSearchOwner,
  ListSession,
} from '../../worker/list-search-service';
import type { SearchPositions } from '../../worker/search-service';
import { createLogger } from '../log/logger';
import { holdAppWorker, runWorkerTask } from '../worker/app-worker';

/** Copying so many items for the worker takes a few milliseconds. */
const PART_SIZE = 5000;

const logger = createLogger('ListSearchWorker');

/** Searches one list view's items in the background worker and keeps the index there in step with the list. */
export class ListSearchClient<T> {
  /** One for each list and release; answers to an earlier one are stale. */
  private sessionId = 0;
  private source: readonly T[] | null = null;
  /** Whether the worker took the list. */
  private indexed: Promise<boolean> = Promise.resolve(false);
  private releaseWorker: (() => void) | null = null;

  constructor(
    readonly owner: ListSearchOwner,
    private readonly mode: ListSearchMode,
    private readonly fields: (item: T) => readonly string[],
  ) {}

  /**
   * The matching items of the list, best first. A new list object is indexed anew, so pass the same one for as
   * long as it doesn't change.
   */
  async query(list: readonly T[], text: string): Promise<T[]> {
    this.releaseWorker ??= holdAppWorker();
    if (list !== this.source) {
      this.sessionId++;
      this.source = list;
      this.indexed = this.index(list);
    }
    const session = this.sessionId;
    await this.waitForIndex(session);
    const answer = (await this.ask(session, text)) ?? (await this.recover(list, session, text));
    return answer.indices.filter((index) => index < list.length).map((index) => list[index]!);
  }

  /** Drops the index and lets the worker go. */
  release(): void {
    if (this.source) this.releaseIndex();
    this.sessionId++;
    this.source = null;
    this.releaseWorker?.();
    this.releaseWorker = null;
  }

  private async index(list: readonly T[]): Promise<boolean> {
    const session = this.session();
    try {
      for (let start = 0; start === 0 || start < list.length; start += PART_SIZE) {
        const documents = list.slice(start, start + PART_SIZE).map((item) => [...this.fields(item)]);
        const request: ListIndexRequest = { ...session, mode: this.mode, documents, continues: start > 0 };
        const { accepted } = await runWorkerTask('list-search.index', request);
        if (!accepted || session.sessionId !== this.sessionId) return false;
      }
      this.log('info', 'List search index ready', 'index.ready', `documents=${list.length}`);
      return true;
    } catch (error) {
      this.log('error', 'List search indexing failed', 'index.failed', error);
      throw error;
    }
  }

  private async waitForIndex(session: number): Promise<void> {
    let ready = false;
    try {
      ready = await this.indexed;
    } finally {
      // The next query tries again instead of failing until the list changes.
      if (!ready && session === this.sessionId) this.source = null;
    }
    if (ready && session === this.sessionId) return;
    this.log('warn', 'List search index rejected', 'index.rejected');
    throw new Error(`List search index rejected: ${this.owner}`);
  }

  /** Null when the worker doesn't have the index any more. */
  private async ask(sessionId: number, query: string): Promise<SearchPositions | null> {
    const request: ListQueryRequest = { owner: this.owner, sessionId, query };
    try {
      return await runWorkerTask('list-search.query', request);
    } catch (error) {
      this.log('error', 'List search query failed', 'query.failed', error);
      throw error;
    }
  }

  /** Indexes the list once more, unless another one has taken its place. */
  private async recover(list: readonly T[], session: number, text: string): Promise<SearchPositions> {
    if (session === this.sessionId) {
      this.log('warn', 'List search index missing; rebuilding', 'index.missing');
      this.indexed = this.index(list);
      await this.waitForIndex(session);
      const answer = await this.ask(session, text);
      if (answer) {
        this.log('info', 'List search index recovery completed', 'recovery.completed');
        return answer;
      }
      this.log('error', 'List search index recovery failed', 'recovery.failed');
    }
    throw new Error(`List search index unavailable: ${this.owner}`);
  }

  private releaseIndex(): void {
    runWorkerTask('list-search.release', this.session()).then(
      ({ accepted }) => accepted && this.log('debug', 'List search index released', 'index.released'),
      (error: unknown) => this.log('warn', 'List search index release failed', 'index.release_failed', error),
    );
  }

  private session(): ListSession {
    return { owner: this.owner, sessionId: this.sessionId };
  }

  private log(
    level: 'debug' | 'info' | 'warn' | 'error',
    text: string,
    event: string,
    ...rest: unknown[]
  ): void {
    const subject = ['scope=list', `owner=${this.owner}`, `session=${this.sessionId}`];
    logger[level](text, `event=search.worker.${event}`, ...subject, ...rest);
  }
}

interface Found<T> {
  items: readonly T[];
  /** What was looked for, and where. */
  text: string;
  list: readonly T[];
}

const log = createLogger('ListSearch');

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
