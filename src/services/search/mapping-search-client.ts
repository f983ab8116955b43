import type { MappingSearchEntry, MappingSession } from '../../worker/mapping-search';
import { runWorkerTask } from '../worker/app-worker';
import { WorkerIndex } from './worker-index';

interface MappingQuestion {
  readonly query: string;
  readonly selectedId: string;
}

/** Finds the guide channels that a channel can be mapped to, in the background worker. */
export class MappingSearchClient {
  private readonly worker: WorkerIndex<MappingSearchEntry, MappingQuestion>;

  constructor(readonly owner: MappingSession['owner']) {
    this.worker = new WorkerIndex(owner, {
      tag: 'MappingSearchWorker',
      scope: 'mapping',
      title: 'Mapping search',
      releaseFailed: 'index.release.failed',
      async index(documents, sessionId) {
        const request = { owner, sessionId, documents: [...documents] };
        return (await runWorkerTask('mapping-search.index', request)).accepted;
      },
      query: (question, sessionId) =>
        runWorkerTask('mapping-search.query', { owner, sessionId, ...question }),
      release: (sessionId) => runWorkerTask('mapping-search.release', { owner, sessionId }),
    });
  }

  /**
   * All guide channels that match, best first; the selected one always stands before them. A new list object is
   * indexed anew.
   */
  query(
    documents: readonly MappingSearchEntry[],
    text: string,
    selectedId: string,
  ): Promise<MappingSearchEntry[]> {
    return this.worker.query(documents, { query: text, selectedId });
  }

  /** Drops the index and lets the worker go. */
  release(): void {
    this.worker.release();
  }
}
