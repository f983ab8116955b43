/**
 * Sample providers for tests that run in a page, where no server can be started: `inject('provider')` is the
 * address of one, `inject('strictProvider')` of one whose account may watch a single stream at a time. The
 * page reads their log and changes their answers over HTTP.
 */

import type { TestProject } from 'vitest/node';
import { startProvider } from './provider.ts';

declare module 'vitest' {
  interface ProvidedContext {
    provider: string;
    strictProvider: string;
  }
}

export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const [free, strict] = await Promise.all([startProvider(), startProvider({ maxStreams: 1 })]);
  project.provide('provider', free.url);
  project.provide('strictProvider', strict.url);
  return async () => {
    await Promise.all([free.close(), strict.close()]);
  };
}
