/** The application's window in an Electron process of its own, when Electron's runtime was downloaded. */

import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { type AppWindow, NoWindowError } from './window-rules.ts';

/** The program file of the runtime that comes with the project's packages, or null. */
export function findElectron(): string | null {
  try {
    const folder = dirname(createRequire(import.meta.url).resolve('electron/package.json'));
    const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8'));
    return existsSync(program) ? program : null;
  } catch {
    return null; // the package is optional, and its runtime a download of its own
  }
}

export async function openElectronWindow(program: string, mainScript: string): Promise<AppWindow> {
  const args = [...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), mainScript];
  const child = spawn(program, args, { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] });
  const closed = new Promise<void>((resolve) => child.on('exit', () => resolve()));
  const isOpen = await new Promise<boolean>((resolve) => {
    child.once('message', () => resolve(true)); // the window shows itself
    child.once('exit', (code) => resolve(code === 0));
    child.once('error', () => resolve(false));
  });
  if (!isOpen) throw new NoWindowError('Electron could not open a window.');
  return {
    // Electron keeps one copy by itself: a second start raises the first one's window and ends.
    raise: () => void spawn(program, args, { stdio: 'ignore' }),
    close: () => void child.kill(),
    closed,
  };
}
