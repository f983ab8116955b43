/** The background worker: everything heavy that the page asks for. */

import { serveWorkerTasks } from './task-server';
import { WORKER_TASKS } from './tasks';

declare const self: DedicatedWorkerGlobalScope;

serveWorkerTasks(self, WORKER_TASKS);
