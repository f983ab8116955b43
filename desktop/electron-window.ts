/** The application's window in an Electron process of its own. */

import { spawn } from 'node:child_process';
import type { AppWindow } from './app-window.ts';

export function openElectronWindow(program: string, mainScript: string): AppWindow {
  const child = spawn(program, [mainScript], { stdio: 'inherit' });
  return {
    // Electron keeps one copy by itself: a second start raises the first one's window and ends.
    raise: () => void spawn(program, [mainScript], { stdio: 'ignore' }),
    close: () => void child.kill(),
    closed: new Promise((resolve, reject) => {
      child.on('error', reject);
      child.on('exit', () => resolve());
    }),
  };
}
