/*
 * Runs one provider for all tests and talks to it over real HTTP, so that routes, account check
 * and disturbed answers are tested together. Requests go through `read`, or through `outcome`,
 * which turns success and failure alike into a short text to compare. The provider allows a single
 * stream, which the channel test relies on. Answers and log are reset after each test, so none
 * inherits another's.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type Answer, type Provider, startProvider } from './provider.ts';

let provider: Provider;
beforeAll(async () => {
  provider = await startProvider({ maxStreams: 1 });
});
afterEach(() => provider.reset());
afterAll(() => provider.close());

/**
 * The time limit covers the body too, so an answer that starts but never ends also fails here.
 */
const read = async (path: string, init?: RequestInit) => {
  const response = await fetch(provider.url + path, { signal: AbortSignal.timeout(2000), ...init });
  return { status: response.status, text: await response.text() };
};
const outcome = (path: string) =>
  read(path).then(
    ({ status, text }) => `${status} ${text.trim()}`,
    (error: Error) => (error.name === 'TimeoutError' ? 'no end' : 'broken'),
  );

/**
 * A bare status has itself as its body, hence `403 403`. The last row needs 12 bytes at 5 a
 * second, 2.4 seconds, which is past the limit of 2.
 */
const DISTURBED: [answer: Answer, seen: string][] = [
  [{ status: 403 }, '403 403'],
  [{ status: 503, body: 'Busy' }, '503 Busy'],
  [{ body: 'two words', chunkBytes: 1 }, '200 two words'],
  [{ redirect: '/moved' }, '404 Not found'],
  [{ stall: 'headers' }, 'no end'],
  [{ stall: 'body' }, 'no end'],
  [{ body: 'on and on', endless: true }, 'no end'],
  [{ body: 'a long text', dropAfterBytes: 3 }, 'broken'],
  [{ body: 'drop by drop', bytesPerSecond: 5, chunkBytes: 1 }, 'no end'],
];

test('a provider refuses, stalls, drops and never ends when told so', async () => {
  // Each row has a path of its own, so all can run at once and the time limit is waited for only
  // once.
  const outcomes = DISTURBED.map(([answer], index) => {
    provider.answer(`/some/${index}.*`, answer);
    return outcome(`/some/${index}.m3u`);
  });
  expect(await Promise.all(outcomes)).toEqual(DISTURBED.map(([, seen]) => seen));
});

test('an answer for one action, once, set over HTTP as a page does', async () => {
  await read('/control/answers', {
    method: 'PUT',
    body: JSON.stringify({ pattern: '/player_api.php*action=get_series', answer: { status: 429, times: 1 } }),
  });
  const account = '/player_api.php?username=alice&password=s3cret';
  // This request lacks the action, so it doesn't use up the single answer.
  expect(await outcome(account)).toContain('"auth":1');
  expect(await outcome(`${account}&action=get_series`)).toBe('429 429');
  expect(await outcome(`${account}&action=get_series`)).toContain('Harbour Street');
});

test('a channel streams until its viewer leaves, and one stream is all the account allows', async () => {
  const viewer = new AbortController();
  const channel = await fetch(`${provider.url}/live/alice/s3cret/101.ts`, { signal: viewer.signal });
  const { value } = (await channel.body?.getReader().read()) ?? {};
  expect(value?.[0]).toBe(0x47); // MPEG-TS
  expect(provider.log.openStreams()).toEqual(['101']);
  expect(await outcome('/alice/s3cret/102.ts')).toBe('403 403');
  viewer.abort();
  // The server learns of the abort a little later, hence the polling.
  await expect.poll(() => provider.log.openStreams()).toEqual([]);
  expect(await outcome('/live/alice/wrong/102.ts')).toBe('403 Forbidden');
});

test('films answer byte ranges', async () => {
  const range = (bytes: string) =>
    read('/movie/alice/s3cret/2001.mp4', { headers: { Range: `bytes=${bytes}` } });
  expect(await range('4-7')).toEqual({ status: 206, text: 'ftyp' });
  expect((await range('999999999-')).status).toBe(416);
});
