/**
 * What the search screen looks through, and who does the looking: the background worker. When that has lost the lists it
 * gets them again; when it fails, the same search runs on the page.
 */
import {
  type IndexAnswer,
  type ListName,
  type SearchAnswer,
  type SearchIndexRequest,
  type SearchQueryRequest,
  SearchService,
} from '../../worker/search-service';
import type { CatalogKind } from '../catalog/catalog-entry';
import { createLogger } from '../log/logger';
import type { Channel } from '../playlist/channel';
import { hasAppWorker, holdAppWorker, runWorkerTask } from '../worker/app-worker';
import { channelSearchFields } from './field-search';
import type { SearchHits } from './search-hits';
import type { SearchedProgramme } from './searched-programmes';
import type { SearchedTitle } from './searched-titles';
import { PART_SIZE } from './worker-index';

export interface SearchLists {
  channels: readonly Channel[];
  programmes: readonly SearchedProgramme[];
  movies: readonly SearchedTitle[];
  series: readonly SearchedTitle[];
}

export interface SearchQuestion {
  text: string;
  /** Most results for each list. */
  limit: number;
  /** Films and series are looked through, too. */
  includeCatalog: boolean;
}

export type SearchHitLists = { [Name in ListName]: SearchHits<SearchLists[Name][number]> };

interface Searcher {
  index(request: SearchIndexRequest): Promise<IndexAnswer>;
  query(request: SearchQueryRequest): Promise<SearchAnswer | null> | SearchAnswer | null;
}

const NAMES: readonly ListName[] = ['channels', 'movies', 'series', 'programmes'];
const NOTHING: SearchLists = { channels: [], programmes: [], movies: [], series: [] };

const worker: Searcher = {
  index: (request) => runWorkerTask('search.index', request),
  query: (request) => runWorkerTask('search.query', request),
};

const log = createLogger('Search');

export class SearchedLists {
  private searcher: Searcher = worker;
  private sessionId = 0;
  /** A session was begun with the lists as they are. */
  private isSent = false;
  private lists = { ...NOTHING };
  /** What the searcher has: its answers are positions in these. */
  private indexed = { ...NOTHING };
  /** The lists on their way, one after the other. */
  private sending: Promise<unknown> = Promise.resolve();
  private releaseWorker: (() => void) | null = null;

  /**
   * The worker stays until `release`, and with it what it has been given.
   * @returns true once everything was sent anew, as the worker had lost it
   */
  async hold(): Promise<boolean> {
    const isThere = this.isSent && this.searcher === worker && hasAppWorker();
    this.releaseWorker ??= holdAppWorker();
    this.searcher = worker;
    try {
      if (isThere && (await this.isKept())) return false;
      await this.restart();
      return true;
    } catch (error) {
      log.warn('Search lists were not taken', error);
      return false;
    }
  }

  release(): void {
    this.releaseWorker?.();
    this.releaseWorker = null;
  }

  /** After `release`: forgets everything. */
  clear(): void {
    this.lists = { ...NOTHING };
    this.indexed = { ...NOTHING };
    this.isSent = false;
  }

  /** Completes when the list is the one that is searched, or can't be for now: the next question finds that out. */
  async set<Name extends ListName>(name: Name, list: SearchLists[Name]): Promise<void> {
    if (list === this.lists[name] && list === this.indexed[name]) return;
    this.lists[name] = list;
    try {
      await this.send(name);
    } catch (error) {
      log.warn('Search list was not taken', `list=${name}`, error);
    }
  }

  /** At once, whatever the searcher still has: some of them may be locked now. */
  forget(kind: CatalogKind): void {
    this.lists[kind] = NOTHING[kind];
    this.indexed[kind] = NOTHING[kind];
  }

  /** Null when the answer isn't wanted any more. */
  async find(question: SearchQuestion, signal: AbortSignal): Promise<SearchHitLists | null> {
    let hits = await this.ask(question, signal);
    if (hits || signal.aborted) return hits;
    hits = await this.recover(question, signal);
    if (hits || signal.aborted) return hits;
    log.warn(
      'Worker search failed; using main-thread fallback',
      'event=search.worker.fallback.used',
      'scope=unified',
    );
    this.searcher = new SearchService();
    await this.restart();
    return this.ask(question, signal);
  }

  private async recover(question: SearchQuestion, signal: AbortSignal): Promise<SearchHitLists | null> {
    try {
      await this.restart();
    } catch (error) {
      this.note('error', 'Search worker recovery failed', 'recovery.failed', error);
      return null;
    }
    const hits = await this.ask(question, signal);
    if (hits) this.note('info', 'Search worker recovery completed', 'recovery.completed');
    return hits;
  }

  private async ask(
    { text, limit, includeCatalog }: SearchQuestion,
    signal: AbortSignal,
  ): Promise<SearchHitLists | null> {
    const { sessionId } = this;
    try {
      const answer = await this.searcher.query({ sessionId, query: text, limit, includeCatalog });
      if (signal.aborted) return null;
      if (answer && sessionId === this.sessionId) return this.itemsOf(answer);
      this.note('error', 'Search worker lost its index; rebuilding it', 'index.missing');
    } catch (error) {
      if (!signal.aborted) {
        this.note('error', 'Search worker query failed; rebuilding its index', 'query.failed', error);
      }
    }
    return null;
  }

  private itemsOf(answer: SearchAnswer): SearchHitLists {
    const { indexed } = this;
    const pick = <T>(list: readonly T[], name: ListName): SearchHits<T> => {
      const { indices, hasMore } = answer[name];
      return { items: indices.flatMap((index) => list[index] ?? []), hasMore };
    };
    return {
      channels: pick(indexed.channels, 'channels'),
      programmes: pick(indexed.programmes, 'programmes'),
      movies: pick(indexed.movies, 'movies'),
      series: pick(indexed.series, 'series'),
    };
  }

  /** Or the worker is another one than before. */
  private async isKept(): Promise<boolean> {
    const { sessionId } = this;
    const { accepted } = await worker.index({ sessionId });
    return accepted || sessionId !== this.sessionId;
  }

  /** Another session, into which everything is sent anew. Fails when the searcher does. */
  private async restart(): Promise<void> {
    const sessionId = ++this.sessionId;
    this.isSent = true;
    this.indexed = { ...NOTHING };
    await this.searcher.index({ sessionId, reset: true });
    for (const name of NAMES) await this.send(name);
    if (sessionId !== this.sessionId) return;
    const counts = NAMES.map((name) => `${name}=${this.indexed[name].length}`);
    this.note('info', 'Search worker index ready', 'index.ready', ...counts);
  }

  /** A list at a time, as it is when its turn comes. */
  private send(name: ListName): Promise<void> {
    const { sessionId } = this;
    const sent = this.sending.then(() => this.sendNow(name, sessionId));
    this.sending = sent.catch(() => {});
    return sent;
  }

  private async sendNow(name: ListName, sessionId: number): Promise<void> {
    const { searcher } = this;
    const list = this.lists[name];
    const isWanted = () => sessionId === this.sessionId && list === this.lists[name];
    if (!isWanted() || list === this.indexed[name]) return;
    for (let start = 0; start === 0 || start < list.length; start += PART_SIZE) {
      const hasMore = start + PART_SIZE < list.length;
      const part = partOf(this.lists, name, start, start + PART_SIZE);
      const { accepted } = await searcher.index({ sessionId, ...part, continues: start > 0, hasMore });
      if (!accepted || (hasMore && !isWanted())) return;
    }
    // When it isn't wanted any more, nothing that it holds is found until another one follows.
    if (sessionId === this.sessionId) Object.assign(this.indexed, { [name]: isWanted() ? list : [] });
  }

  private note(level: 'info' | 'error', text: string, event: string, ...rest: unknown[]): void {
    log[level](text, `event=search.worker.${event}`, 'scope=unified', `session=${this.sessionId}`, ...rest);
  }
}

function partOf(
  { channels, programmes, movies, series }: SearchLists,
  name: ListName,
  start: number,
  end: number,
): Partial<SearchIndexRequest> {
  switch (name) {
    case 'channels':
      return { channels: channels.slice(start, end).map(channelSearchFields) };
    case 'programmes':
      return { programmes: programmes.slice(start, end).map(programmeSearchFields) };
    case 'movies': {
      const { names, aliases, ranks } = columnsOf(movies.slice(start, end));
      return { movies: names, movieAliases: aliases, movieRanks: ranks };
    }
    case 'series': {
      const { names, aliases, ranks } = columnsOf(series.slice(start, end));
      return { series: names, seriesAliases: aliases, seriesRanks: ranks };
    }
  }
}

function programmeSearchFields({ channel, programme }: SearchedProgramme): string[] {
  const [name = '', group = ''] = channelSearchFields(channel);
  return [programme.title, programme.category, name, group];
}

function columnsOf(titles: readonly SearchedTitle[]): {
  names: string[];
  aliases: string[];
  ranks: number[];
} {
  return {
    names: titles.map(({ name }) => name),
    aliases: titles.map(({ alias }) => alias),
    ranks: titles.map(({ title }) => title.popularity),
  };
}
