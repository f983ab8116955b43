import type { IndexAnswer, SearchPositions } from '../../worker/search-service';
import { createLogger } from '../log/logger';
import { holdAppWorker } from '../worker/app-worker';

/** Copying this many items for the worker takes a few milliseconds. */
export const PART_SIZE = 5000;

/** The worker's side of one kind of index, and what the log calls it. */
export interface WorkerIndexKind<T, Question> {
  readonly tag: string;
  readonly scope: string;
  /** Begins each log line. */
  readonly title: string;
  readonly releaseFailed: string;
  /** False when the worker didn't take the list, or it isn't wanted any more. */
  index(list: readonly T[], sessionId: number, isWanted: () => boolean): Promise<boolean>;
  /** Null when the worker doesn't have the index any more. */
  query(question: Question, sessionId: number): Promise<SearchPositions | null>;
  release(sessionId: number): Promise<IndexAnswer>;
}

/** The index of one list in the background worker: kept in step with the list, and made again when it was lost. */
export class WorkerIndex<T, Question> {
  /** One for each list and release; answers to an earlier one are stale. */
  private sessionId = 0;
  private source: readonly T[] | null = null;
  /** Whether the worker took the list. */
  private indexed: Promise<boolean> = Promise.resolve(false);
  private releaseWorker: (() => void) | null = null;
  private readonly logger;

  constructor(
    private readonly owner: string,
    private readonly kind: WorkerIndexKind<T, Question>,
  ) {
    this.logger = createLogger(kind.tag);
  }

  /** The items that answer the question, in the worker's order. A new list object is indexed first. */
  async query(list: readonly T[], question: Question): Promise<T[]> {
    this.releaseWorker ??= holdAppWorker();
    if (list !== this.source) {
      this.sessionId++;
      this.source = list;
      this.indexed = this.index(list);
    }
    const session = this.sessionId;
    await this.waitForIndex(session);
    const answer = (await this.ask(session, question)) ?? (await this.recover(list, session, question));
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
    const { sessionId } = this;
    const isWanted = () => sessionId === this.sessionId;
    try {
      const isReady = (await this.kind.index(list, sessionId, isWanted)) && isWanted();
      if (isReady) this.log('info', 'index ready', 'index.ready', `documents=${list.length}`);
      return isReady;
    } catch (error) {
      this.log('error', 'indexing failed', 'index.failed', error);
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
    this.log('warn', 'index rejected', 'index.rejected');
    throw new Error(`${this.kind.title} index rejected: ${this.owner}`);
  }

  private async ask(session: number, question: Question): Promise<SearchPositions | null> {
    try {
      return await this.kind.query(question, session);
    } catch (error) {
      this.log('error', 'query failed', 'query.failed', error);
      throw error;
    }
  }

  /** Indexes the list once more, unless another one has taken its place. */
  private async recover(list: readonly T[], session: number, question: Question): Promise<SearchPositions> {
    if (session === this.sessionId) {
      this.log('warn', 'index missing; rebuilding', 'index.missing');
      this.indexed = this.index(list);
      await this.waitForIndex(session);
      const answer = await this.ask(session, question);
      if (answer) {
        this.log('info', 'index recovery completed', 'recovery.completed');
        return answer;
      }
      this.log('error', 'index recovery failed', 'recovery.failed');
    }
    throw new Error(`${this.kind.title} index unavailable: ${this.owner}`);
  }

  private releaseIndex(): void {
    this.kind.release(this.sessionId).then(
      ({ accepted }) => accepted && this.log('debug', 'index released', 'index.released'),
      (error: unknown) => this.log('warn', 'index release failed', this.kind.releaseFailed, error),
    );
  }

  private log(
    level: 'debug' | 'info' | 'warn' | 'error',
    text: string,
    event: string,
    ...rest: unknown[]
  ): void {
    const { scope, title } = this.kind;
    const subject = [`scope=${scope}`, `owner=${this.owner}`, `session=${this.sessionId}`];
    this.logger[level](`${title} ${text}`, `event=search.worker.${event}`, ...subject, ...rest);
  }
}
