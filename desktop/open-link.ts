/** Opens a web address in the browser that the system prefers. */

import { spawn } from 'node:child_process';

/** The address is handed over as one argument, never through a shell. */
export function openInSystemBrowser(url: string): void {
  const [program, ...args] =
    process.platform === 'darwin'
      ? ['open', url]
      : process.platform === 'win32'
        ? ['rundll32', 'url.dll,FileProtocolHandler', url]
        : ['xdg-open', url];
  const child = spawn(program as string, args, { stdio: 'ignore', detached: true });
  child.on('error', () => console.error('No browser could be opened for a link.'));
  child.unref();
}
