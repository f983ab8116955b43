/** Serves the application's files on loopback: to the window that an installed browser draws, or to any browser. */

import { once } from 'node:events';
import { statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, normalize, sep } from 'node:path';
import { BROWSER_ORIGIN, WINDOW_PATH } from './window-rules.ts';

const WINDOW_HOST = new URL(BROWSER_ORIGIN).host;

/** Files whose names change with what they hold. The browser keeps them, and their code ready to run. */
const LASTING = '/assets/';

export interface AppServer {
  readonly port: number;
  /** The browser switch that leads `BROWSER_ORIGIN` here. */
  readonly resolverSwitch: string;
  close(): void;
}

export interface ServerOptions {
  /** A busy one gives way to the next free one; 0, the default, takes any. */
  port?: number;
  /** Nothing is answered before. */
  until?: Promise<unknown>;
}

export async function startAppServer(
  appDir: string,
  { port: wanted = 0, until }: ServerOptions = {},
): Promise<AppServer> {
  const server = createServer(async (request, response) => {
    await until;
    const { host = '' } = request.headers;
    // Other names for this port, which a web page could make up, get nothing.
    const isKnown = [WINDOW_HOST, `localhost:${port}`, `127.0.0.1:${port}`].includes(host);
    if (isKnown && host !== WINDOW_HOST && request.url === '/') {
      response.writeHead(302, { Location: WINDOW_PATH }).end(); // there the page fits any window
      return;
    }
    const file = isKnown ? resolveAppFile(`${BROWSER_ORIGIN}${request.url}`, appDir) : null;
    const body = file === null ? null : await readFile(file).catch(() => null);
    if (file === null || body === null) {
      response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
    } else {
      const isLasting = request.url?.startsWith(LASTING);
      response
        .writeHead(200, {
          'Content-Type': contentType(file),
          'Cache-Control': isLasting ? 'max-age=31536000, immutable' : 'no-cache',
        })
        .end(body);
    }
  });
  const port = await listen(server, wanted);
  return {
    port,
    resolverSwitch: `--host-resolver-rules=MAP ${WINDOW_HOST}:80 127.0.0.1:${port}`,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

/** Listens on loopback at this port, or at the next free one. 0 takes any. */
export async function listen(server: Server, port: number): Promise<number> {
  for (let next = port; ; next++) {
    try {
      server.listen(next, '127.0.0.1');
      await once(server, 'listening');
      return (server.address() as AddressInfo).port;
    } catch (error) {
      const isTaken = ['EADDRINUSE', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isTaken || next === 0) throw error;
    }
  }
}

/** The file that a request means; null when the address leads outside the folder, to a folder or nowhere. */
export function resolveAppFile(url: string, appDir: string): string | null {
  let path: string;
  try {
    // Encoded slashes and dots come to light only here, so the joined path is what gets checked.
    path = decodeURIComponent(new URL(url).pathname);
  } catch {
    return null;
  }
  if (path.includes('\0')) return null;
  const file = normalize(join(appDir, path === '/' ? 'index.html' : path));
  if (!file.startsWith(normalize(appDir) + sep)) return null;
  return statSync(file, { throwIfNoEntry: false })?.isFile() ? file : null;
}

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.txt': 'text/plain; charset=utf-8',
};

function contentType(file: string): string {
  return TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
}
