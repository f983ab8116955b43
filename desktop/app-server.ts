/** Serves the application's files on loopback, for a window that an installed browser draws. */

import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { contentType, resolveAppFile } from './app-files.ts';

/**
 * The page's origin. The browser is told to find this name at the server's port, so the origin, and with it
 * everything the page has stored, stays the same whatever port is free. `.localhost` counts as secure.
 */
export const PAGE_ORIGIN = 'http://orvu.localhost';

export interface AppServer {
  readonly port: number;
  /** The browser switch that leads `PAGE_ORIGIN` here. */
  readonly resolverSwitch: string;
  close(): void;
}

export async function startAppServer(appDir: string): Promise<AppServer> {
  const server = createServer(async (request, response) => {
    const file = resolveAppFile(`${PAGE_ORIGIN}${request.url}`, appDir);
    // Other names for this port, which a web page could make up, get nothing.
    if (file === null || request.headers.host !== new URL(PAGE_ORIGIN).host) {
      response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
      return;
    }
    try {
      const body = await readFile(file);
      response.writeHead(200, { 'Content-Type': contentType(file), 'Cache-Control': 'no-cache' }).end(body);
    } catch {
      response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
    }
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    port,
    resolverSwitch: `--host-resolver-rules=MAP ${new URL(PAGE_ORIGIN).host}:80 127.0.0.1:${port}`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
