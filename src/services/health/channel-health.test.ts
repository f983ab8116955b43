/*
 * Tests stream probing and the health records against a stubbed fetch that looks up its answers by
 * path. The table of cases probes one address each and compares the failure code; the other tests
 * take stores through checks and playback reports and compare summaries and records. The stub
 * notes requests and how many overlap, and holds each reply for at least 20 ms, so a test can step
 * in while a probe is under way. Answers that a test adds stay in the shared table, hence the path
 * prefixes of their own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newChannel } from '../playlist/channel';
import { ChannelHealthStore } from './channel-health';
import { checkStreamHealth, classifyProbeError } from './stream-check';

const HOST = 'http://tv.example';
const MEDIA = new Uint8Array([0x47, 1, 2, 3]);
const playlist = (entry: string) => `#EXTM3U\r\n#EXT-X-VERSION:3\r\n${entry}\r\n`;

/** What the server answers; a function may do more. */
const answers: Record<string, () => Response | Promise<Response>> = {
  '/media.ts': () => new Response(MEDIA, { status: 206 }),
  '/watched.ts': () => new Response(MEDIA),
  '/master.m3u8': () => new Response(playlist('hd/variant.m3u8')),
  '/hd/variant.m3u8': () => new Response(playlist('../media.ts')),
  '/loop.m3u8': () => new Response(playlist('loop.m3u8')),
  '/page': () => new Response('\ufeff \n<!DOCTYPE html><p>Sorry'),
  '/json': () => new Response('[]', { headers: { 'Content-Type': 'Application/JSON' } }),
  '/comments.m3u8': () => new Response('#EXTM3U\n#nothing\n'),
  '/dash.mpd': () => new Response('<?xml version="1.0"?><MPD></MPD>'),
  '/feed.xml': () => new Response('<rss></rss>'),
  '/empty': () => new Response(''),
  '/down': () => Promise.reject(new TypeError('Failed to fetch')),
};
const requests: { path: string; range: string | null }[] = [];
let running = 0;
/**
 * Not set back between tests, so a comparison sees the peak of the tests before it as well.
 */
let mostAtOnce = 0;

beforeEach(() => {
  requests.length = 0;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const path = url.slice(HOST.length);
    requests.push({ path, range: new Headers(init.headers).get('Range') });
    mostAtOnce = Math.max(mostAtOnce, ++running);
    await new Promise((resolve) => setTimeout(resolve, 20));
    running--;
    // The answer is made anew for each request, since the body of a Response can be read only
    // once. Paths without an entry get a 404.
    const response = await (answers[path]?.() ?? new Response('', { status: 404 }));
    // A constructed Response has an empty url, and the property has no setter, so a plain
    // assignment would not work.
    Object.defineProperty(response, 'url', { value: url });
    return response;
  });
});

afterEach(() => vi.unstubAllGlobals());

const channel = (path: string) => newChannel(path, HOST + path);

test.each([
  ['/media.ts', null],
  ['/master.m3u8', null],
  ['/dash.mpd', null],
  ['/loop.m3u8', 'manifest_depth'],
  ['/page', 'invalid_content'],
  ['/json', 'invalid_content'],
  ['/feed.xml', 'invalid_content'],
  ['/comments.m3u8', 'empty_manifest'],
  ['/empty', 'empty_response'],
  ['/missing', 'http_404'],
  ['/down', 'network'],
])('the stream %s fails with %s', async (path, code) => {
  // A header name may not contain a space. If this one were passed on, building Headers in the
  // stub would throw before the request is noted, and the Range check below would fail.
  const failure = await checkStreamHealth(HOST + path, { 'bad name': 'x' }).then(
    () => null,
    classifyProbeError,
  );
  expect(failure).toBe(code);
  expect(requests[0]?.range).toBe('bytes=0-131071');
});

test('a second failure in a row makes a channel unavailable, and records outlive the run', async () => {
  const health = new ChannelHealthStore();
  // The repeated path shares one key, so a check probes six streams, while a summary of this list
  // counts seven entries and the failed one twice: 4 + 1 = 5 unavailable.
  const channels = ['/media.ts', '/master.m3u8', '/missing', '/page', '/loop.m3u8', '/down', '/down'].map(
    channel,
  );
  const completed: number[] = [];
  const first = await health.checkAll(channels, {
    onProgress: (progress) => completed.push(progress.completed),
  });
  expect(first).toEqual({ total: 6, unknown: 0, healthy: 2, suspect: 4, unavailable: 0 });
  expect(completed).toEqual([1, 2, 3, 4, 5, 6]);
  expect(await health.checkAll(channels)).toMatchObject({ healthy: 2, suspect: 0, unavailable: 4 });
  expect(health.getSummary(channels)).toMatchObject({ total: 7, unavailable: 5 });
  expect(mostAtOnce).toBe(4);

  const nextRun = new ChannelHealthStore();
  await nextRun.initialize();
  expect(nextRun.getSummary(channels)).toMatchObject({ healthy: 2, unavailable: 5 });
  // After a reset, loading counts as done, so initialize reads nothing back and the seven entries
  // stay unknown.
  nextRun.reset();
  await nextRun.initialize();
  expect(nextRun.getSummary(channels)).toMatchObject({ unknown: 7 });
});

test('what playback reports wins over a probe still under way', async () => {
  const health = new ChannelHealthStore();
  const watched = channel('/watched.ts');
  expect(await health.recordPlaybackSuccess(watched, 100)).toBe(false);
  expect(health.getRecord(watched)).toBeNull();
  const check = health.checkAll([watched]);
  // Polls each millisecond to catch the probe inside the 20 ms delay. The report then replaces the
  // record that the probe started from, so its later success is discarded.
  await vi.waitFor(() => expect(requests).toHaveLength(1), { interval: 1 });
  await health.recordPlaybackFailure(watched, 'stall_exhausted');
  await check;
  // A single playback failure is raised to the threshold: the larger of 2 and 0 + 1.
  expect(health.getRecord(watched)).toMatchObject({
    status: 'unavailable',
    consecutiveFailures: 2,
    error: 'stall_exhausted',
  });
  expect(await health.recordPlaybackSuccess(watched, 100)).toBe(true);
  expect(health.getRecord(watched)).toMatchObject({
    status: 'healthy',
    consecutiveFailures: 0,
    latencyMs: 100,
  });
});

test('an account that allows one stream at a time has healthy channels all the same', async () => {
  const streams = Array.from({ length: 6 }, (_, i) => `/one/${i}`);
  let open = 0;
  for (const path of streams) {
    answers[path] = async () => {
      if (open > 0) return new Response('', { status: 403 });
      open++;
      await new Promise((resolve) => setTimeout(resolve, 20));
      open--;
      return new Response(MEDIA);
    };
  }
  // Refused even when asked for alone, so it ends as suspect. The others refused in a batch
  // succeed when they are probed again one by one.
  answers['/one/5'] = () => new Response('', { status: 403 });
  const summary = await new ChannelHealthStore().checkAll(streams.map(channel));
  expect(summary).toMatchObject({ healthy: 5, suspect: 1 });
});

test('a check stands back at once, and then looks again at what it was looking at', async () => {
  const streams = Array.from({ length: 6 }, (_, i) => `/back/${i}`);
  let answer = () => {};
  const standingBack = new Promise<void>((resolve) => {
    answer = resolve;
  });
  for (const path of streams) answers[path] = () => standingBack.then(() => new Response(MEDIA));
  const turns: AbortController[] = [];
  const waitWhilePaused = async () => {
    turns.push(new AbortController());
    return turns.at(-1)!.signal;
  };
  const completed: number[] = [];
  const onProgress = (progress: { completed: number }) => completed.push(progress.completed);
  const check = new ChannelHealthStore().checkAll(streams.map(channel), { waitWhilePaused, onProgress });
  await vi.waitFor(() => expect(requests).toHaveLength(4));
  turns[0]?.abort();
  answer();
  expect(await check).toMatchObject({ healthy: 6, suspect: 0 });
  // The first turn is cut short and its four streams go back into the queue without counting as
  // completed. The six then take two more turns, of four and two.
  expect([completed, turns.length]).toEqual([[1, 2, 3, 4, 5, 6], 3]);
});

test('a cancelled check stops before the next batch', async () => {
  const health = new ChannelHealthStore();
  const channels = Array.from({ length: 12 }, (_, i) => channel(`/cancelled/${i}`));
  const controller = new AbortController();
  // Aborts on the fourth result, when the whole first batch is recorded, which leaves 12 - 4 = 8
  // unknown.
  const onProgress = ({ completed }: { completed: number }) => completed === 4 && controller.abort();
  const summary = await health.checkAll(channels, { signal: controller.signal, onProgress });
  expect(summary).toMatchObject({ suspect: 4, unknown: 8 });
});
