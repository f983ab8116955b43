/** The background worker: everything heavy that the page asks for. */

import { serveWorkerTasks, type WorkerTaskTable } from './task-server';

declare const self: DedicatedWorkerGlobalScope;

const WORKER_TASKS: WorkerTaskTable = {};

serveWorkerTasks(self, WORKER_TASKS);
