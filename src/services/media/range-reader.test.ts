/*
 * Checks how range reads succeed and fail, against two kinds of server. The table and the last
 * test hand the reader a `fetchImpl` that returns a prepared Response, so status and headers alone
 * decide. The tests between go over HTTP to a provider whose answers `setAnswer` prepares and
 * whose log `readLog` returns; they cover bodies that stall, break off or never end, and
 * redirects.
 */
import { expect, test } from 'vitest';
import { provider, readLog, setAnswer } from '../../../tests/provider/in-pages';
import { createRangeReader, type RangeReaderErrorCode } from './range-reader';

/**
 * Never rejects, so a read can be started, kept in a variable and compared later without an
 * unhandled rejection.
 */
const failureOf = (read: Promise<unknown>) =>
  read.then(
    () => 'none',
    ({ name, code, status }) => (name === 'RangeReaderError' ? [code, status] : 'transport'),
  );

// A number as outcome is both the length of the body served and the length expected back; a pair
// is the expected code and status.
test.each<[string, number, ResponseInit, outcome: number | [RangeReaderErrorCode, number?]]>([
  ['a size that is not told', 0, { status: 206, headers: { 'Content-Range': 'bytes 0-99/*' } }, 100],
  ['the end of the file', 990, { status: 206, headers: { 'Content-Range': 'BYTES 990-999/1000 ' } }, 10],
  ['no ranges', 0, { status: 200 }, ['range_unsupported', 200]],
  ['a refusal', 0, { status: 403 }, ['http', 403]],
  ['no word of the range', 0, { status: 206 }, ['invalid_range', 206]],
  [
    'another place',
    0,
    { status: 206, headers: { 'Content-Range': 'bytes 1-100/1000' } },
    ['invalid_range', 206],
  ],
  [
    'more than asked for',
    0,
    { status: 206, headers: { 'Content-Range': 'bytes 0-199/1000' } },
    ['too_large', 206],
  ],
  [
    'a longer body',
    0,
    { status: 206, headers: { 'Content-Range': 'bytes 0-99/1000', 'Content-Length': '101' } },
    ['too_large', undefined],
  ],
])('a hundred bytes of a server that answers with %s', async (_name, start, answer, outcome) => {
  // Failing cases still send 100 bytes, which would fit the request, so the refusal can only come
  // from the status or the headers.
  const fetchImpl = async () =>
    new Response(new Uint8Array(typeof outcome === 'number' ? outcome : 100), answer);
  const read = createRangeReader('http://tv.example/film.mkv', { fetchImpl }).read(start, 100);
  if (typeof outcome === 'number') expect(await read).toHaveLength(outcome);
  else expect(await failureOf(read)).toEqual(outcome);
});

test('a server that never ends its answer, one that breaks off, a caller who leaves', async () => {
  const read = (name: string, options = {}) =>
    createRangeReader(`${provider}/ranges/${name}`, options).read(0, 100_000);
  const part = {
    status: 206,
    headers: { 'Content-Range': 'bytes 0-99999/200000' },
    body: 'x'.repeat(100_000),
  };
  await setAnswer('/ranges/silent', { ...part, chunkBytes: 50_000, silentAfterBytes: 50_000 });
  await setAnswer('/ranges/broken', { ...part, dropAfterBytes: 50_000 });
  const caller = new AbortController();
  // Stays pending while the next read runs into its 500 ms limit; its own limit is the default 15
  // seconds, so only the abort ends it.
  const left = failureOf(read('silent', { signal: caller.signal }));
  expect(await failureOf(read('silent', { timeout: 500 }))).toEqual(['timeout', undefined]);
  caller.abort();
  expect(await left).toEqual(['aborted', undefined]);
  expect(await failureOf(read('broken'))).toBe('transport');
  expect(await failureOf(read('silent', { signal: caller.signal }))).toEqual(['aborted', undefined]);
});

test('a whole film that comes instead of a range is not loaded', async () => {
  await setAnswer('/ranges/whole', { status: 200, body: 'x'.repeat(100_000), endless: true });
  expect(await failureOf(createRangeReader(`${provider}/ranges/whole`).read(0, 1))).toEqual([
    'range_unsupported',
    200,
  ]);
  // Polled, because the server may notice the closed connection later than the reader reports its
  // failure.
  await expect
    .poll(async () => (await readLog(provider)).entries.find(({ path }) => path === '/ranges/whole'))
    .toMatchObject({ open: false });
});

test('where a redirect led is asked directly, until it refuses', async () => {
  const film = '/movie/alice/s3cret/2333.mkv';
  await setAnswer('/ranges/film', { redirect: film });
  const reader = createRangeReader(`${provider}/ranges/film`);
  const asked = async () =>
    (await readLog(provider)).entries.filter(({ path }) => path === '/ranges/film').length;
  // The size isn't known yet, so this makes a one-byte read, which follows the redirect and keeps
  // the address it led to.
  expect(await reader.size()).toBeGreaterThan(1_000_000);
  expect([...(await reader.read(0, 4))]).toEqual([0x1a, 0x45, 0xdf, 0xa3]);
  expect(await asked()).toBe(1);
  // One refusal makes the reader drop the kept address and ask the first one again, which raises
  // the count to 2.
  await setAnswer(film, { status: 403, times: 1 });
  expect(await reader.read(0, 4)).toHaveLength(4);
  expect(await asked()).toBe(2);
});

test('a clip that comes in place of a refused film is not read as a part of it', async () => {
  let total = 1000;
  const fetchImpl = async () =>
    new Response('x', { status: 206, headers: { 'Content-Range': `bytes 0-0/${total}` } });
  const reader = createRangeReader('http://tv.example/film.mkv', { fetchImpl });
  expect(await reader.read(0, 1)).toHaveLength(1);
  // The first read stored 1000 as the size, so an answer that names 500 counts as another file,
  // and `size()` keeps 1000.
  total = 500;
  expect(await failureOf(reader.read(0, 1))).toEqual(['invalid_range', 206]);
  expect(await reader.size()).toBe(1000);
});
