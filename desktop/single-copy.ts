/** Keeps one copy running for each profile. A second one asks the first to show itself, and ends. */

import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';

export interface RunningCopy {
  onSecondStart(handler: () => void): void;
  end(): void;
}

/** Null when another copy runs; it has been told then. The profile folder exists. */
export async function claimProfile(profile: string): Promise<RunningCopy | null> {
  const address = addressOf(profile);
  if (await knock(address)) return null;
  // Whatever still lies there was left by a copy that didn't end by itself.
  if (process.platform !== 'win32') rmSync(address, { force: true });
  let handler = () => {};
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.end();
    handler();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(address, resolve);
  });
  return {
    onSecondStart(wanted) {
      handler = wanted;
    },
    end: () => server.close(),
  };
}

function addressOf(profile: string): string {
  if (process.platform !== 'win32') return join(profile, 'running');
  return `\\\\.\\pipe\\orvu-${createHash('sha256').update(profile).digest('hex').slice(0, 16)}`;
}

function knock(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    socket.on('connect', () => {
      socket.end();
      resolve(true);
    });
    socket.on('error', () => resolve(false));
  });
}
