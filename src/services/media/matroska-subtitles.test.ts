/*
 * Checks the way from a film's index to a finished subtitle document, over a provider that logs
 * its requests and over films built in memory. Most tests go through `extract`, which reads the
 * head, picks a track and runs the extraction on one reader. The last test takes
 * `mergeReadWindows` alone, with bare offsets.
 */
import { expect, test } from 'vitest';
import { provider, readLog, setAnswer, strictProvider } from '../../../tests/provider/in-pages';
import { element, matroska, subtitleTrack, type TrackBlock } from '../../../tests/provider/matroska-writer';
import { readMatroskaHead } from './matroska';
import { extractMatroskaSubtitles, mergeReadWindows } from './matroska-subtitles';
import { queuedRangeReader } from './media-reads';
import { createRangeReader, type RangeReader } from './range-reader';

const bytesOf = (text: string) => new TextEncoder().encode(text);

function inMemory(file: Uint8Array): RangeReader {
  return {
    size: async () => file.length,
    // `slice` stops at the file's end, so a film cut short gives short reads, not errors.
    read: async (start, length) => file.slice(start, start + length),
  };
}

async function extract(reader: RangeReader, index = 0) {
  const head = await readMatroskaHead(reader);
  const track = head?.subtitleTracks[index];
  if (!track) throw new Error('no such track');
  return extractMatroskaSubtitles(reader, head, track);
}

/**
 * Track 3 is fixed here, so a test's text track must have that number for the index to match.
 * Times read back as milliseconds: 1000 becomes 00:00:01.000.
 */
const line = (time: number, duration: number, text: string): TrackBlock => ({
  ...{ track: 3, time, duration },
  data: bytesOf(text),
});

test('all 200 lines of a film of 75 MB, for less than 3 MB and never two reads at once', async () => {
  const film = `${strictProvider}/movie/alice/s3cret/2002.mkv?megabytes=75`;
  // Extraction works on up to 24 windows at once; the queue must bring their reads down to one at
  // a time.
  const reader = queuedRangeReader(createRangeReader(film));
  const { text, cueCount, bytesRead } = await extract(reader);
  expect(cueCount).toBe(200);
  expect(text).toContain('200\n00:05:58,400 --> 00:05:59,800\nLine 200 of 200\n');
  // The count starts inside the extraction, so the head's bytes are not in it.
  expect(bytesRead).toBeLessThan(3_000_000);
  const reads = (await readLog(strictProvider)).entries.filter(({ path }) => path.endsWith('/2002.mkv'));
  // Without this, an empty log would pass the next check too.
  expect(reads.length).toBeGreaterThan(10);
  expect(reads.filter(({ status }) => status !== 206)).toEqual([]); // its account is refused a second stream
});

test.each([
  ['ignores ranges', { status: 200 }],
  ['refuses', { status: 403 }],
  ['cuts the connection', { dropAfterBytes: 1000 }],
  ['says nothing', { stall: 'headers' }],
])('a server that %s after the head costs one attempt, and gives nothing', async (name, answer) => {
  // The names differ in length, which gives each case its own path (20007 for "refuses"), so one
  // case's answer can't reach another.
  const path = `/movie/alice/s3cret/${20_000 + name.length}.mkv`;
  // The head has to be read before the answer is set, or the failure would hit this read and not
  // the extraction.
  const head = await readMatroskaHead(createRangeReader(provider + path));
  await setAnswer(path, answer);
  const reader = queuedRangeReader(createRangeReader(provider + path, { timeout: 700 }));
  await expect(extractMatroskaSubtitles(reader, head!, head!.subtitleTracks[0]!)).rejects.toThrow();
});

test('a file that ends early, and one with nonsense in it', async () => {
  const blocks = Array.from({ length: 50 }, (_, i) => line(i * 2000, 1000, `Line ${i}`));
  const film = matroska({ tracks: [subtitleTrack(3, 'S_TEXT/UTF8', 'eng')], blocks, padding: 5000 });
  expect((await extract(inMemory(film))).cueCount).toBe(50);
  // The index comes back shorter than its header says, counts as absent and leaves no points.
  await expect(extract(inMemory(film.subarray(0, film.length - 100)))).rejects.toThrow('Cues index');
  expect(await readMatroskaHead(inMemory(film.subarray(1)))).toBeNull();
  // Head and index survive, so places are still computed, but 49 blocks aren't found there. One
  // line is read, which gets past the check for no cues; 49 is more than half of 50, and that
  // throws.
  const random = film.map((byte, at) => (at > 300 && at < film.length - 3000 ? (at * 7919) % 251 : byte));
  await expect(extract(inMemory(random))).rejects.toThrow('49 of 50 cues are missing');
});

test('lines end where the next begins, those that start together stay, long ones are whole', async () => {
  // At 8999 bytes it outgrows the 2048 read from its place on, so the block needs a further read.
  const long = 'A very long line. '.repeat(500).trim();
  // The first would end at 5000 and is cut to 3000. The two at 3000 don't cut each other; the
  // longer, due to end at 8000, stops at 6000. The blank one is dropped, leaving four.
  const blocks = [
    line(1000, 4000, 'first\r\n\r\nand second row'),
    line(3000, 1000, 'next'),
    line(3000, 5000, 'at the same time'),
    line(6000, 1000, long),
    line(8000, 1000, ' '),
  ];
  const tracks = [subtitleTrack(3, 'S_TEXT/WEBVTT', 'eng')];
  const { text, format, cueCount } = await extract(inMemory(matroska({ tracks, blocks })));
  expect([format, cueCount]).toEqual(['vtt', 4]);
  expect(text.split('\n')).toEqual([
    ...['WEBVTT', ''],
    ...['1', '00:00:01.000 --> 00:00:03.000', 'first', 'and second row', ''],
    ...['2', '00:00:03.000 --> 00:00:04.000', 'next', ''],
    ...['3', '00:00:03.000 --> 00:00:06.000', 'at the same time', ''],
    ...['4', '00:00:06.000 --> 00:00:07.000', long, ''],
  ]);
});

test('an ASS track keeps its header, and lines that overlap', async () => {
  const header = '[Script Info]\nTitle: Harbour\n\n[Events]\nFormat: Layer, Start, End, Style, Text\n\n';
  const blocks = [
    line(1500, 1500, '5,0,Default,,0,0,0,,Hello, world'),
    line(2000, 4000, '6,1,Sign,,0,0,0,,{\\pos(1,2)}Harbour'),
  ];
  const tracks = [subtitleTrack(3, 'S_TEXT/ASS', 'eng', element(0x63a2, header))];
  const { text } = await extract(inMemory(matroska({ tracks, blocks })));
  // The first line ends at 3 s although the second starts at 2 s, since ends are not cut for ASS.
  // Reading orders 5 and 6 drop out and the layer moves to the front.
  expect(text).toBe(`${header.trimEnd()}
Dialogue: 0,0:00:01.50,0:00:03.00,Default,,0,0,0,,Hello, world
Dialogue: 1,0:00:02.00,0:00:06.00,Sign,,0,0,0,,{\\pos(1,2)}Harbour
`);
});

test('compressed text and pictures of text are not offered', async () => {
  // The codec alone would be readable; the mere presence of the encodings element rules the track
  // out.
  const compressed = subtitleTrack(3, 'S_TEXT/UTF8', 'ger', element(0x6d80, element(0x6240)));
  const tracks = [compressed, subtitleTrack(4, 'S_HDMV/PGS', 'und', element(0x22b59d, 'und'))];
  const head = await readMatroskaHead(inMemory(matroska({ tracks, blocks: [] })));
  expect(head?.subtitleTracks.map(({ extractable, language }) => [extractable, language])).toEqual([
    [false, 'ger'],
    [false, ''],
  ]);
});

test('places close together share a read', () => {
  // `point` is only carried along in the merging, so an empty one will do.
  const windows = (...offsets: number[]) =>
    mergeReadWindows(offsets.map((offset) => ({ offset, point: {} as never }))).map(({ start, length }) => [
      start,
      length,
    ]);
  // 10 - 16 is clamped to 0, and the end is 10 + 2048.
  expect(windows(10)).toEqual([[0, 2058]]);
  expect(windows(1000, 1500)).toEqual([[984, 2564]]);
  // The first window ends at 3048, and the gap of 6952 to the next place is over the 4096 allowed.
  expect(windows(1000, 10_000)).toEqual([
    [984, 2064],
    [9984, 2064],
  ]);
});
