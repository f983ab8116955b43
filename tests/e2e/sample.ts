/** One sample provider for a test, and the application built for the services that it plays. Both go with the test. */

import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type Provider, type ProviderOptions, startProvider } from '../provider/provider.ts';

export async function sampleProvider(options?: ProviderOptions): Promise<Provider> {
  const provider = await startProvider(options);
  onTestFinished(() => provider.close());
  return provider;
}

/** Addresses of services are settings of the build. The answer is its folder, for `openApp({ page })`. */
export function buildFor(provider: Provider): string {
  const folder = mkdtempSync(join(tmpdir(), 'orvu-build-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  buildPage(folder, provider);
  return folder;
}

/** The same for a program that isn't a test. */
export function buildPage(folder: string, { services }: Provider): void {
  // Vite takes a second build for a mistake; here each test has a folder of its own.
  const build = ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock', '--outDir', folder];
  execFileSync(process.execPath, build, {
    env: { ...process.env, NODE_ENV: '', ...services },
  });
}
