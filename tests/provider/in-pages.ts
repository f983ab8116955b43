/** The sample providers of this test file, as a page reaches them. For tests. */

import { inject } from 'vitest';

declare module 'vitest' {
  interface ProvidedContext {
    providers: string;
  }
}

interface ProviderLog {
  entries: { path: string; status?: number; headers: Record<string, string> }[];
  /** Numbers of the channels that are being sent right now. */
  openStreams: string[];
}

export const provider = await newProvider('/');
/** Its account may watch one stream at a time. */
export const strictProvider = await newProvider('/strict');

async function newProvider(kind: string): Promise<string> {
  return (await fetch(inject('providers') + kind)).text();
}

export async function readLog(server: string): Promise<ProviderLog> {
  return (await fetch(`${server}/control/log`)).json();
}

/** Makes a path of the first provider answer in another way. */
export async function setAnswer(pattern: string, answer: Record<string, unknown> | null): Promise<void> {
  await fetch(`${provider}/control/answers`, { method: 'PUT', body: JSON.stringify({ pattern, answer }) });
}
