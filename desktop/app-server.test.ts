/*
 * Runs resolveAppFile against a real temporary folder: one hook fills it, each row turns an
 * address path into the expected file or null, and the last hook removes the whole tree.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { resolveAppFile } from './app-server.ts';

const root = mkdtempSync(join(tmpdir(), 'orvu-files-'));
const appDir = join(root, 'app');

beforeAll(() => {
  mkdirSync(join(appDir, 'css'), { recursive: true });
  // The two '../' files land beside the app folder, so null for them comes from the folder check,
  // not from a missing file.
  for (const file of ['index.html', 'css/a b.css', '../secret.txt', '../app-two.txt']) {
    writeFileSync(join(appDir, file), '');
  }
});
afterAll(() => rmSync(root, { recursive: true }));

test.each([
  ['/', 'index.html'],
  ['/css/a%20b.css?v=1', 'css/a b.css'],
  ['/css/../index.html', 'index.html'],
  ['/css', null], // a folder
  ['/missing.js', null],
  ['/%zz', null],
  ['/a%00b', null],
  ['/..%2fsecret.txt', null], // survives the parsing of the address
  ['/css/..%2f..%2fsecret.txt', null],
  ['/..%2fapp-two.txt', null], // begins with the folder's name
])('%s is answered with %s', (path, file) => {
  expect(resolveAppFile(`app://orvu${path}`, appDir)).toBe(file && join(appDir, file));
});
