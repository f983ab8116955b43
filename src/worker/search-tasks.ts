/*
 * Binds task names to three search services. Each is created once, when the module loads, so what
 * an index task stores is there for the queries after it. The handlers pass the payload on under a
 * cast, with no check at run time.
 */
import {
  type ListIndexRequest,
  type ListQueryRequest,
  ListSearchService,
  type ListSession,
} from './list-search-service';
import {
  type MappingIndexRequest,
  type MappingQueryRequest,
  MappingSearchService,
  type MappingSession,
} from './mapping-search';
import { type SearchIndexRequest, type SearchQueryRequest, SearchService } from './search-service';
import type { WorkerTaskTable } from './task-server';

/**
 * One instance serves both index and query: with an instance for each call, `search.query` would
 * find no session and answer null.
 */
const search = new SearchService();
const lists = new ListSearchService();
const mappings = new MappingSearchService();

/** Every search of the worker. The indexes live as long as the worker does. */
export const SEARCH_TASKS: WorkerTaskTable = {
  'search.index': (payload) => search.index(payload as SearchIndexRequest),
  'search.query': (payload) => search.query(payload as SearchQueryRequest),
  'list-search.index': (payload) => lists.index(payload as ListIndexRequest),
  'list-search.query': (payload) => lists.query(payload as ListQueryRequest),
  'list-search.release': (payload) => lists.release(payload as ListSession),
  'mapping-search.index': (payload) => mappings.index(payload as MappingIndexRequest),
  'mapping-search.query': (payload) => mappings.query(payload as MappingQueryRequest),
  'mapping-search.release': (payload) => mappings.release(payload as MappingSession),
};
