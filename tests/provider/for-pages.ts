/**
 * Sample providers for tests that run in a page, where no server can be started. Test files run at the same time, so
 * each asks for one of its own: its log, its answers and its account's streams are nobody else's.
 */

import { createServer } from 'node:http';
import type { TestProject } from 'vitest/node';
import { listen } from '../../desktop/app-server.ts';
import { type Provider, startProvider } from './provider.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** Answers each request with the address of a new provider; `/strict` with one for a single stream at a time. */
    providers: string;
  }
}

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const started: Provider[] = [];
  const server = createServer(async ({ url }, response) => {
    const provider = await startProvider(url === '/strict' ? { maxStreams: 1 } : {});
    started.push(provider);
    response.setHeader('Access-Control-Allow-Origin', '*').end(provider.url);
  });
  project.provide('providers', `http://127.0.0.1:${await listen(server, 0)}`);
  return async () => {
    server.close();
    await Promise.all(started.map((provider) => provider.close()));
  };
}
