/** The background worker: everything heavy that the page asks for. */

import { type M3ULoadRequest, runM3ULoad } from './m3u-load';
import { SEARCH_TASKS } from './search-tasks';
import { serveWorkerTasks, type WorkerTaskTable } from './task-server';

declare const self: DedicatedWorkerGlobalScope;

const WORKER_TASKS: WorkerTaskTable = {
  'm3u.load': (payload, emit) => runM3ULoad(payload as M3ULoadRequest, emit),
  ...SEARCH_TASKS,
};

serveWorkerTasks(self, WORKER_TASKS);
