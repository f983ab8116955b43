/** Which file of the application a request means. Nothing outside its folder is ever served. */

import { statSync } from 'node:fs';
import { extname, join, normalize, sep } from 'node:path';

/** The file's full path; null when the address leads outside the folder, to a folder or nowhere. */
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

export function contentType(file: string): string {
  return TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
}
