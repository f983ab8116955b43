import { afterEach, expect, test, vi } from 'vitest';
import { provider, readLog, setAnswer } from '../../../tests/provider/in-pages';
import { join } from '../../../tests/provider/matroska-writer';
import { StorageService } from '../storage/storage-service';
import { probeMedia } from './media-probe';
import { computeMovieHash, readMovieHash } from './movie-hash';
import {
  cachedMkvHeader,
  isVersionUnavailable,
  probeVersionFacts,
  readVersionFacts,
  type VersionFactsRecord,
} from './version-facts';

afterEach(() => vi.restoreAllMocks());

const requests = async (path: string) =>
  (await readLog(provider)).entries.filter((entry) => entry.path === path).length;

async function factsOf(path: string): Promise<VersionFactsRecord | null | undefined> {
  let found: VersionFactsRecord | null | undefined;
  const item = { accountId: 'pl1', kind: 'vod', itemId: path, url: provider + path, label: path };
  await probeVersionFacts([item], new AbortController().signal, (_item, facts) => {
    found = facts;
  });
  return found;
}

test('the facts of a Matroska and an MP4 copy, read once', async () => {
  const picture = { width: 640, height: 360, hdr: false, videoCodec: 'V_MPEG4/ISO/AVC', factsVersion: 6 };
  const matroska = await factsOf('/media/film.mkv?facts');
  expect(matroska).toMatchObject({
    ...{ ...picture, frameRate: 5, audioLanguages: ['eng', 'ger'], subtitleLanguages: ['en', 'de'] },
    durationSeconds: expect.closeTo(360, 0),
  });
  expect(readVersionFacts('pl1', 'vod', '/media/film.mkv?facts')).toEqual(matroska);
  expect(cachedMkvHeader(`${provider}/media/film.mkv?facts`)?.subtitleTracks).toHaveLength(2);
  expect(await factsOf('/media/film.mkv?facts')).toBeUndefined();
  expect(await factsOf('/media/film.mp4?facts')).toMatchObject({
    ...{ ...picture, frameRate: expect.closeTo(5, 1), audioLanguages: [], subtitleLanguages: [] },
    durationSeconds: expect.closeTo(360, 0),
  });
});

test('a copy that is gone is known as such until it is back; other failures say nothing', async () => {
  const path = '/media/film.mkv?gone';
  await setAnswer(path, { status: 503, times: 1 });
  expect(await factsOf(path)).toBeUndefined();
  await setAnswer(path, { status: 404, times: 1 });
  expect(await factsOf(path)).toBeNull();
  expect(isVersionUnavailable(provider + path)).toBe(true);
  expect(await factsOf(path)).toMatchObject({ width: 640 });
  expect(isVersionUnavailable(provider + path)).toBe(false);
  expect(await factsOf('/some/film.avi')).toBeUndefined();
  expect(await requests('/some/film.avi')).toBe(0);
});

test('facts of earlier versions still count, but are read anew', async () => {
  const stored = { width: 1920, height: 1080, factsVersion: 2 } as VersionFactsRecord;
  vi.spyOn(StorageService, 'getVersionFacts').mockReturnValue(stored);
  expect(readVersionFacts('pl1', 'vod', '1')).toEqual({ ...stored, videoCodec: '', durationSeconds: 0 });
  stored.factsVersion = 1;
  expect(readVersionFacts('pl1', 'vod', '1')).toBeNull();
});

test('the hash of a film, from 128 KiB of it, once', async () => {
  const zeros = new Uint8Array(65_536);
  expect(computeMovieHash(131_072, zeros, zeros)).toBe('0000000000020000');
  expect(computeMovieHash(2, zeros.subarray(0, 8).fill(255), zeros.subarray(8, 20).fill(0))).toBe(
    '0000000000000001',
  );

  const url = `${provider}/movie/alice/s3cret/2777.mkv`;
  const hash = await readMovieHash('pl1:vod:2777', url);
  expect(hash).toMatch(/^[0-9a-f]{16}$/);
  expect(await readMovieHash('pl1:vod:2777', url)).toBe(hash);
  expect(await requests('/movie/alice/s3cret/2777.mkv')).toBe(2);
});

test.each([
  ['is too small', { body: 'x'.repeat(131_071) }],
  ['ignores ranges', { status: 200, body: 'x'.repeat(200_000) }],
  [
    'sends less than it was asked for',
    { status: 206, headers: { 'Content-Range': 'bytes 0-99/200000' }, body: 'x'.repeat(100) },
  ],
])('no hash is kept of a file that %s', async (name, answer) => {
  const path = `/hash/${name.length}.mkv`;
  await setAnswer(path, answer);
  expect(await readMovieHash(`pl1:vod:${name}`, provider + path)).toBe('');
  await setAnswer(path, { redirect: '/media/film.mkv' });
  expect(await readMovieHash(`pl1:vod:${name}`, provider + path)).not.toBe('');
});

test('what the player shows of a file, once it has been read', async () => {
  const facts = { videoCodec: 'avc1', audioCodec: 'mp4a', width: 640, height: 360, hdr: '' };
  const url = `${provider}/media/film.mp4`;
  expect(await probeMedia(url, 'probe|mp4', { network: false })).toBeNull();
  expect(await probeMedia(url, 'probe|mp4')).toMatchObject({ ...facts, fps: expect.closeTo(5, 1) });
  expect(await probeMedia(url, 'probe|mp4', { network: false })).toMatchObject(facts);
  expect(await probeMedia(`${provider}/media/film.mkv`, 'probe|mkv')).toEqual({ ...facts, fps: 5 });
  expect(await probeMedia(`${provider}/none.mkv`, 'probe|none')).toBeNull();
});

test('an MP4 file with its head at the end, and no word of its length', async () => {
  const film = new Uint8Array(await (await fetch(`${provider}/media/film.mp4`)).arrayBuffer());
  const view = new DataView(film.buffer);
  const movieAt = view.getUint32(0); // it follows the first box
  view.setUint32(movieAt + 8 + 8 + 16, 0xffffffff); // a length that its writer didn't know
  const movie = film.slice(movieAt, movieAt + view.getUint32(movieAt));
  const filling = new Uint8Array(3_000_000);
  new DataView(filling.buffer).setUint32(0, filling.length);
  filling.set(new TextEncoder().encode('mdat'), 4);
  const file = join([film.subarray(0, movieAt), filling, movie]);
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    const [, first, last] = /bytes=(\d+)-(\d*)/.exec(new Headers(init?.headers).get('Range') ?? '')!;
    const body = file.slice(Number(first), last ? Number(last) + 1 : undefined);
    const range = `bytes ${first}-${Number(first) + body.length - 1}/${file.length}`;
    return new Response(body, { status: 206, headers: { 'Content-Range': range } });
  });
  expect(await probeMedia('http://tv.example/late.mp4', 'probe|late')).toMatchObject({ width: 640 });
  expect(await factsOf('/late.mp4')).toMatchObject({ width: 640, durationSeconds: 0 });
});
