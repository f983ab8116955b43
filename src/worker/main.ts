/** The background worker: everything heavy that the page asks for. */

import { SEARCH_TASKS } from './search-tasks';
import { serveWorkerTasks, type WorkerTaskTable } from './task-server';

declare const self: DedicatedWorkerGlobalScope;

const WORKER_TASKS: WorkerTaskTable = { ...SEARCH_TASKS };

serveWorkerTasks(self, WORKER_TASKS);
