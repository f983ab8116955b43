/**
 * Every task of the background worker. The page knows each by its name and takes the types from here: what the task
 * is given, what it tells on its way, and what it answers.
 */

import { handleCatalogIndexTask } from './catalog-index';
import {
  type ListIndexRequest,
  type ListQueryRequest,
  ListSearchService,
  type ListSession,
} from './list-search-service';
import { runM3ULoad } from './m3u-load';
import {
  type MappingIndexRequest,
  type MappingQueryRequest,
  MappingSearchService,
  type MappingSession,
} from './mapping-search';
import { type SearchIndexRequest, type SearchQueryRequest, SearchService } from './search-service';
import { loadXMLTVStream, readPackedGuide } from './xmltv-load';

// Indexes live as long as the worker does.
const search = new SearchService();
const lists = new ListSearchService();
const mappings = new MappingSearchService();

export const WORKER_TASKS = {
  'm3u.load': runM3ULoad,
  'xmltv.load': loadXMLTVStream,
  'xmltv.unpack': readPackedGuide,
  'catalog.index': handleCatalogIndexTask,
  'search.index': (request: SearchIndexRequest) => search.index(request),
  'search.query': (request: SearchQueryRequest) => search.query(request),
  'list-search.index': (request: ListIndexRequest) => lists.index(request),
  'list-search.query': (request: ListQueryRequest) => lists.query(request),
  'list-search.release': (session: ListSession) => lists.release(session),
  'mapping-search.index': (request: MappingIndexRequest) => mappings.index(request),
  'mapping-search.query': (request: MappingQueryRequest) => mappings.query(request),
  'mapping-search.release': (session: MappingSession) => mappings.release(session),
};

type WorkerTasks = typeof WORKER_TASKS;

export type TaskName = keyof WorkerTasks;
export type TaskPayload<Name extends TaskName> = Parameters<WorkerTasks[Name]>[0];
export type TaskResult<Name extends TaskName> = Awaited<ReturnType<WorkerTasks[Name]>>;
/** What the task sends before its result; most send nothing. */
export type TaskChunk<Name extends TaskName> =
  Parameters<WorkerTasks[Name]> extends [unknown, ((chunk: infer Chunk) => void)?] ? Chunk : never;
