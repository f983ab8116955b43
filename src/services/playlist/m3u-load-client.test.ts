/*
 * Loads playlists through the client and directly through `runM3ULoad`, and checks the batches,
 * the metrics and the failure details that the error carries. Network trouble is played by a
 * stubbed `fetch`, whose silent body ends when the load aborts its signal. Stubs and fake timers
 * are undone after each test, so none leaks into the next.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { runM3ULoad } from '../../worker/m3u-load';
import { loadM3UStream, type M3ULoadProgress, readM3ULoadFailure } from './m3u-load-client';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the worker sends a long playlist in batches, in its order', async () => {
  const lines = Array.from(
    { length: 1300 },
    (_, index) => `#EXTINF:-1 group-title="G",${index}\nhttp://h/${index}`,
  );
  const url = URL.createObjectURL(new Blob(['#EXTM3U\n', lines.join('\n')]));
  const progress: M3ULoadProgress[] = [];
  const { data, metrics } = await loadM3UStream(url, 5000, undefined, '', (report) => progress.push(report));
  expect(data.channels.map(({ name }) => name)).toEqual(lines.map((_, index) => String(index)));
  expect(data.groups).toEqual(['G']);
  expect(metrics).toMatchObject({
    transport: 'stream',
    filter: 'none',
    channelsKept: 1300,
    channelsDropped: 0,
  });
  // The counts are running totals: two full batches of 512 make 1024, and the remaining 276 bring
  // the last report to 1300.
  expect(progress.map(({ channelsKept }) => channelsKept)).toEqual([512, 1024, 1300]);
});

/** Sends nothing after its head, until the request is cancelled. */
function silentBody(signal: AbortSignal): ReadableStream {
  // The body fails with the signal's own reason, as a real download does; without this the read
  // would wait forever.
  return new ReadableStream({
    start: (body) => signal.addEventListener('abort', () => body.error(signal.reason)),
  });
}

function refuse(): never {
  throw new TypeError('Failed to fetch');
}

test.each<[string, (signal: AbortSignal) => Response, object]>([
  ['an error status', () => new Response('', { status: 404 }), { stage: 'fetch', reason: 'http' }],
  ['a silent provider', (signal) => new Response(silentBody(signal)), { stage: 'read', reason: 'timeout' }],
  ['no connection', () => refuse(), { stage: 'fetch', reason: 'exception' }],
])('%s is told by its failure', async (_what, answer, details) => {
  // Without `Worker` the client loads on the page, where the stubbed `fetch` applies; a worker has
  // globals of its own.
  vi.stubGlobal('Worker', undefined);
  vi.stubGlobal('fetch', async (_url: string, init: RequestInit) => answer(init.signal!));
  const failure = await loadM3UStream('http://h/list', 300, undefined, 'http://h').catch((error) => error);
  expect(readM3ULoadFailure(failure)).toMatchObject({ ...details, filter: 'unavailable', inputBytes: 0 });
});

test('a silent provider is given up after a minute, also when several share the time', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => new Response(silentBody(signal!)));
  const load = runM3ULoad({ url: 'http://h/list', timeout: 240_000 }, () => {}).catch((error) => error);
  // Only a quarter of the 240 seconds allowed has passed, so it is the silence that ends the load,
  // not the total time.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(readM3ULoadFailure(await load)?.reason).toBe('timeout');
});

test.each([
  { limit: 'time', timeout: 200 },
  { limit: 'number of channels', timeout: 50_000 },
])('a playlist without an end is ended by its $limit', async ({ timeout }) => {
  // Small pieces let the 200 ms run out first; pieces of 20,000 entries are meant to reach the
  // channel limit long before 50 seconds.
  const piece = new TextEncoder().encode('#EXTINF:-1,A\nhttp://h/1\n'.repeat(timeout === 200 ? 100 : 20_000));
  const endless = new ReadableStream({ pull: (body) => body.enqueue(piece) }); // faster than it is read
  vi.stubGlobal('fetch', async () => new Response(endless));
  const failure = await runM3ULoad({ url: 'http://h/list', timeout }, () => {}).catch((error) => error);
  expect(readM3ULoadFailure(failure)?.reason).toBe('timeout');
});
