/** Builds the page and the programs that open its window into dist/. */

import { fileURLToPath } from 'node:url';
import { build } from 'vite';

export const ROOT = fileURLToPath(new URL('..', import.meta.url));

export async function buildAll(): Promise<void> {
  for (const config of ['vite.config.ts', 'vite.desktop.config.ts']) {
    await build({ root: ROOT, configFile: `${ROOT}${config}`, logLevel: 'warn' });
  }
}
