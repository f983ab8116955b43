/** One build for all tests that use the sample provider's services: each replaces the address by its provider's. */

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { servicesAt } from '../provider/provider.ts';
import { buildPage } from './sample.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** The build's folder, and the address in it that stands for a provider's. */
    sampleBuild: { folder: string; address: string };
  }
}

export default function setup(project: TestProject): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'orvu-build-'));
  const address = 'http://sample-provider.invalid';
  buildPage(folder, { services: servicesAt(address) });
  project.provide('sampleBuild', { folder, address });
  return () => rmSync(folder, { recursive: true, force: true });
}
