/** One sample provider for a test, and the application built for the services that it plays. Both go with the test. */

import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { inject, onTestFinished } from 'vitest';
import { type Provider, type ProviderOptions, startProvider } from '../provider/provider.ts';

export async function sampleProvider(options?: ProviderOptions): Promise<Provider> {
  const provider = await startProvider(options);
  onTestFinished(() => provider.close());
  return provider;
}

/**
 * The application with the provider's services, whose addresses are settings of the build. The answer is its folder,
 * for `openApp({ page })`.
 */
export function buildFor({ url }: Provider): string {
  const { folder: common, address } = inject('sampleBuild');
  const folder = mkdtempSync(join(tmpdir(), 'orvu-build-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  cpSync(common, folder, { recursive: true });
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  for (const file of files.filter((name) => /\.(js|html)$/.test(name))) {
    const text = readFileSync(join(folder, file), 'utf8');
    if (text.includes(address)) writeFileSync(join(folder, file), text.replaceAll(address, url));
  }
  return folder;
}

/** A build of its own, for a program that isn't a test. */
export function buildPage(folder: string, { services }: Pick<Provider, 'services'>): void {
  // Vite takes a second build for a mistake; this one has a folder of its own.
  const build = ['node_modules/vite/bin/vite.js', 'build', '--bypass-lock', '--outDir', folder];
  execFileSync(process.execPath, build, {
    env: { ...process.env, NODE_ENV: '', ...services },
  });
}
