/*
 * Sends small guides through the load client and compares the guide that comes back, the metrics
 * and the failure details. Blobs serve where only the bytes matter. Where requests or caching
 * count, a test server gives the answers and tells how often it was asked. The last test needs no
 * load: it feeds the batch assembler by hand.
 */
import { gzipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { Answer } from '../../tests/provider/answers';
import { channelXml, programmeXml, sendGuide } from '../services/guide/guide.fixture';
import {
  readXMLTVLoadFailure,
  requestXMLTVLoad,
  XMLTVBatchAssembler,
} from '../services/guide/xmltv-load-client';

const text = new TextEncoder();
const GUIDE = `<tv>${channelXml('é', 'Café')}${programmeXml('é', 'Ünï')}</tv>`;
/**
 * Each call makes a complete gzip stream with its own header and end.
 */
const packed = (xml: string) => gzipSync(text.encode(xml));
const load = (parts: BlobPart[]) => requestXMLTVLoad(URL.createObjectURL(new Blob(parts)));

// The third case puts two gzip streams back to back, the fourth 512 zero bytes behind one. The
// first must be read on as one text, the second passed over as padding.
test.each([
  ['plain', [text.encode(GUIDE)]],
  ['gzip', [packed(GUIDE) as BlobPart]],
  ['gzip', [packed(GUIDE.slice(0, 60)) as BlobPart, packed(GUIDE.slice(60)) as BlobPart]],
  ['gzip', [packed(GUIDE) as BlobPart, new Uint8Array(512)]],
])('%s guides are told by their first bytes: %#', async (encoding, parts) => {
  const { data, metrics } = await load(parts);
  expect(metrics).toMatchObject({ encoding, attempts: 1 });
  expect(data.channels.é?.name).toBe('Café');
  expect(data.programmes.é?.[0]?.title).toBe('Ünï');
});

// The first reading meets "Early" before it knows that channel 1 is the wanted one. "Late" stands
// behind the name, so it would appear twice if the first reading's batches were kept.
test('a guide that names its channels last is read twice, and counted once', async () => {
  const guide = await sendGuide(
    programmeXml('1', 'Early'),
    channelXml('1', 'One'),
    programmeXml('1', 'Late', 60),
  );
  const { data, metrics } = await requestXMLTVLoad(guide.url, 10_000, { channelNames: new Set(['one']) });
  expect(data.programmes['1']?.map(({ title }) => title)).toEqual(['Early', 'Late']);
  expect([metrics.attempts, await guide.requests()]).toEqual([2, 2]);
});

test('a guide is asked for anew, however long its server lets browsers keep it', async () => {
  const guide = await sendGuide();
  const titleOf = async (title: string) => {
    const headers = { 'Cache-Control': 'max-age=86400' };
    await guide.answer({ status: 200, headers, body: `<tv>${programmeXml('1', title)}</tv>` });
    return (await requestXMLTVLoad(guide.url)).data.programmes['1']?.[0]?.title;
  };
  // The array awaits one load before the next answer is set. A copy kept from the first, good for
  // 86400 seconds, would give "Today" twice.
  expect([await titleOf('Today'), await titleOf('Tomorrow')]).toEqual(['Today', 'Tomorrow']);
});

test('the second reading of a guide that the browser may keep costs no second download', async () => {
  const guide = await sendGuide();
  const body = `<tv>${programmeXml('1', 'Early')}${channelXml('1', 'One')}</tv>`;
  await guide.answer({ status: 200, headers: { 'Cache-Control': 'max-age=86400' }, body });
  const { metrics } = await requestXMLTVLoad(guide.url, 10_000, { channelNames: new Set(['one']) });
  // Two readings but one request: only the first attempt insists on a fresh download.
  expect([metrics.attempts, await guide.requests()]).toEqual([2, 1]);
});

// The stage turns to `read` once the response is there, so a 404 still counts as `fetch`, and a
// silent body as `read`.
test.each<[string, Answer, object]>([
  ['refuses', { status: 404 }, { stage: 'fetch', reason: 'http' }],
  ['falls silent', { status: 200, stall: 'body' }, { stage: 'read', reason: 'timeout' }],
])('a provider that %s: the error says how far the load came', async (_, answer, details) => {
  const guide = await sendGuide();
  await guide.answer(answer);
  const error = await requestXMLTVLoad(guide.url, 1000).catch((error) => error);
  expect(readXMLTVLoadFailure(error)).toMatchObject({ pass: 'initial', retried: false, ...details });
});

test('a packed guide that breaks off fails, so that the old one stays', async () => {
  // The cut takes more than gzip's 8 closing bytes, so packed text is missing too.
  const error = await load([packed(GUIDE).slice(0, -50)]).catch((error) => error);
  expect(readXMLTVLoadFailure(error)).toMatchObject({ stage: 'decode_parse', reason: 'exception' });
});

test('what is left of an earlier reading is dropped, and late programmes find their place', () => {
  const assembler = new XMLTVBatchAssembler();
  const programmes = (attempt: number, ...starts: number[]) => {
    const list = starts.map((start) => ({
      start,
      stop: start + 1,
      title: '',
      description: '',
      category: '',
      icon: '',
    }));
    assembler.accept({ kind: 'programmes', attempt, entries: [['a', list]] });
  };
  for (const attempt of [1, 2]) {
    assembler.accept({ kind: 'reset', attempt });
    programmes(attempt, 5, 9);
  }
  // Attempt 2 has begun, so the 7 of attempt 1 must vanish, while the 6 of attempt 2 goes between
  // 5 and 9.
  programmes(1, 7);
  programmes(2, 6);
  const { programmes: all } = assembler.complete({ channels: {}, programmes: {}, sourceName: 'Feed' });
  expect(all.a?.map(({ start }) => start)).toEqual([5, 6, 9]);
});
