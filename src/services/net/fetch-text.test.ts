import { afterEach, expect, test, vi } from 'vitest';
import { fetchText, fetchWithTimeout, matchOpening } from './fetch-text';
import { fetchJsonArrayStream, JsonArrayStreamSplitter } from './json-array-stream';

interface Server {
  readonly body?: readonly string[];
  /** What follows the body: its end, more of the same for ever, or nothing at all. */
  readonly afterwards?: 'end' | 'more' | 'silence';
  readonly status?: number;
  readonly headers?: Record<string, string>;
}

/** Answers `fetch` as a server would, and tells how many pieces were read and whether the connection closed. */
function answerWith({ body = [], afterwards = 'end', status = 200, headers = {} }: Server) {
  const connection = { pieces: 0, closed: false };
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    init?.signal?.throwIfAborted();
    const stream = new ReadableStream<Uint8Array>(
      {
        start: (controller) => {
          init?.signal?.addEventListener('abort', () => controller.error(init.signal?.reason));
        },
        pull: (controller) => {
          const piece = body[afterwards === 'more' ? 0 : connection.pieces];
          if (piece !== undefined) {
            connection.pieces += 1;
            controller.enqueue(new TextEncoder().encode(piece));
          } else if (afterwards === 'end') controller.close();
          else return new Promise(() => {});
        },
        cancel: () => {
          connection.closed = true;
        },
      },
      { highWaterMark: 0 },
    );
    return new Response(stream, { status, statusText: 'Status', headers });
  });
  return connection;
}

afterEach(() => {
  vi.restoreAllMocks();
});

const KIB = 'x'.repeat(1024);

test('a body may be exactly as large as the cap', async () => {
  answerWith({ body: ['\uFEFFäb', 'c'] });
  expect(await fetchText('http://tv.example/', 7, 1000)).toBe('äbc');
});

test('a server that never stops sending is cut off at the cap', async () => {
  const connection = answerWith({ body: [KIB], afterwards: 'more' });
  await expect(fetchText('http://tv.example/', 10 * 1024, 1000)).rejects.toMatchObject({ code: 'too_large' });
  expect(connection).toEqual({ pieces: 11, closed: true });
});

test('a declared size over the cap is refused unread', async () => {
  const connection = answerWith({ body: [KIB], headers: { 'Content-Length': '1024' } });
  await expect(fetchText('http://tv.example/', 1023, 1000)).rejects.toMatchObject({ code: 'too_large' });
  expect(connection).toEqual({ pieces: 0, closed: true });
});

test.each([
  ['a refusal', { status: 403 }, { code: 'http', status: 403, message: 'HTTP 403: Status' }],
  ['headers and then silence', { afterwards: 'silence' }, { code: 'timeout' }],
  ['a web page', { body: ['<ht', 'ml>'] }, { code: 'invalid_content' }],
  ['a space before the opening', { body: [' #EXTM3U'] }, { code: 'invalid_content' }],
  [
    'a body shorter than every opening',
    { body: ['#EX'] },
    { message: 'Response does not begin with #EXTM3U or #EXTINF' },
  ],
] as const)('%s', async (_name, server, failure) => {
  answerWith(server);
  const reading = fetchText('http://tv.example/', 1000, 50, undefined, ['#EXTM3U', '#EXTINF']);
  await expect(reading).rejects.toMatchObject(failure);
});

test("the caller's cancellation wins over the time limit", async () => {
  answerWith({ afterwards: 'silence' });
  const caller = new AbortController();
  const reading = fetchText('http://tv.example/', 1000, 0, caller.signal);
  caller.abort();
  await expect(reading).rejects.toMatchObject({ code: 'aborted' });
});

test('a small service call can be cancelled until its body has ended, but is only timed until its head', async () => {
  answerWith({ body: ['a'], afterwards: 'silence' });
  const caller = new AbortController();
  const response = await fetchWithTimeout('http://tv.example/', { signal: caller.signal }, 20);
  const body = response.text();
  const early = Promise.race([body, new Promise((resolve) => setTimeout(resolve, 50, 'still waiting'))]);
  expect(await early).toBe('still waiting');
  caller.abort();
  await expect(body).rejects.toThrow();
});

test('an account in the address travels as a header', async () => {
  answerWith({ body: ['ok'] });
  await fetchText('http://al%C3%AFce:p%40ss@tv.example/list.m3u?a=b', 100, 1000);
  const [url, init] = vi.mocked(fetch).mock.calls[0] ?? [];
  expect(url).toBe('http://tv.example/list.m3u?a=b');
  const header = new Headers(init?.headers).get('Authorization') ?? '';
  const account = Uint8Array.from(atob(header.replace('Basic ', '')), (unit) => unit.charCodeAt(0));
  expect(new TextDecoder().decode(account)).toBe('alïce:p@ss');
});

test.each([
  [[], 'undecided'],
  [[0xef, 0xbb], 'undecided'],
  [[0xef, 0xbb, 0xbf, 0x23], 'undecided'],
  [[0xef, 0xbb, 0xbf, 0x23, 0x45], 'match'],
  [[0x23, 0x65], 'mismatch'],
] as const)('the opening "#E" against %o', (bytes, verdict) => {
  expect(matchOpening(Uint8Array.from(bytes), ['#E'])).toBe(verdict);
});

test.each([
  ['[1, 2]', [1, 2]],
  ['\uFEFF [] \n', []],
  ['["a]","\\"b,"]', ['a]', '"b,']],
  ['[{"n":"}],","l":[1,[2]]},null]', [{ n: '}],', l: [1, [2]] }, null]],
])('a streamed array %s, whole and letter by letter', (text, elements) => {
  for (const pieces of [[text], [...text]]) {
    const found: unknown[] = [];
    const splitter = new JsonArrayStreamSplitter((element) => found.push(element));
    for (const piece of pieces) splitter.push(piece);
    splitter.end();
    expect(found).toEqual(elements);
  }
});

test.each([
  ['', 'The JSON array was cut off'],
  ['[1,2', 'The JSON array was cut off'],
  ['[1] x', 'Text after the JSON array'],
  ['{}', 'Response is not a JSON array'],
])('what is no array: %s', async (text, message) => {
  answerWith({ body: [text] });
  const options = { idleTimeoutMs: 1000, maxMs: 1000 };
  await expect(fetchJsonArrayStream('http://tv.example/', () => {}, options)).rejects.toMatchObject({
    code: 'invalid_content',
    message,
  });
});

test('a listing that stops arriving ends at the idle limit', async () => {
  const connection = answerWith({ body: ['[1,', '2,'], afterwards: 'silence' });
  const found: unknown[] = [];
  const options = { idleTimeoutMs: 50, maxMs: 10_000 };
  await expect(
    fetchJsonArrayStream('http://tv.example/', (element) => found.push(element), options),
  ).rejects.toMatchObject({ code: 'timeout' });
  expect(found).toEqual([1, 2]);
  expect(connection.pieces).toBe(2);
});
