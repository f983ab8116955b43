/** A list narrowed by a text. The worker looks through it, or the page itself while the worker can't. */
import { createLogger } from '../log/logger';
import type { ListSearchClient } from './list-search-client';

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
