/*
 * Checks the calculations behind subtitles of HLS and DASH streams on short playlists and plain
 * objects, without a network or a player. The HLS cases go from the playlist's dates to the
 * wall-clock times of lines, the joining of repeated lines and the choice of a rendition. The DASH
 * cases cover the same ground with segments that carry their own start.
 */
import { expect, test } from 'vitest';
import type { DashTextSegment } from '../tracks/manifest-tracks';
import { pickDashSubtitle, presentationTime, segmentsAround } from './dash-subs';
import {
  mergeRepeatedCues,
  pickHlsSubtitleRendition,
  placeSegmentCues,
  scanMediaPlaylist,
  streamStart,
} from './hls-subs';

const NOON = Date.parse('2026-03-05T12:00:00Z');

test('segments take their time from the last date before them, until the stream is cut', () => {
  const playlist = `#EXTM3U
#EXT-X-DISCONTINUITY-SEQUENCE:4
#EXT-X-KEY:METHOD=NONE
#EXTINF:4,
0.vtt
#EXT-X-PROGRAM-DATE-TIME:2026-03-05T12:00:00.000Z
#EXTINF:4.5,
1.vtt
#EXTINF:4,
2.vtt
#EXT-X-DISCONTINUITY
#EXTINF:4,
3.vtt`;
  // The first segment comes before any date and the last one after a cut, so neither has a time.
  // The third starts 4.5 seconds after noon, the length of the second. METHOD=NONE doesn't count
  // as encrypted.
  expect(scanMediaPlaylist(playlist)).toEqual({
    segs: [
      { uri: '0.vtt', pdtMs: null },
      { uri: '1.vtt', pdtMs: NOON },
      { uri: '2.vtt', pdtMs: NOON + 4500 },
      { uri: '3.vtt', pdtMs: null },
    ],
    unsupported: null,
  });
});

test.each([
  ['#EXT-X-KEY:METHOD=AES-128,URI="k"', 'encrypted'],
  ['#EXT-X-MAP:URI="init.mp4"', 'fmp4'],
])('%s can’t be drawn', (line, reason) => {
  expect(scanMediaPlaylist(line).unsupported).toBe(reason);
});

test.each([
  ['from the segment’s start', 'LOCAL:00:00:00.000', '00:00:02.000', '00:00:03.000'],
  ['from the mapped time', 'LOCAL:00:10:00.000', '00:10:02.000', '00:10:03.000'],
])('lines timed %s', (_how, map, from, to) => {
  const text = `WEBVTT\nX-TIMESTAMP-MAP=${map},MPEGTS:0\n\n${from} --> ${to}\nHello`;
  const [cue] = placeSegmentCues(text, NOON);
  // Lines count from the mapped local time: 602 - 600 gives the same 2 seconds after noon as 2 -
  // 0.
  expect([cue?.wallStart, cue?.wallEnd]).toEqual([NOON + 2000, NOON + 3000]);
});

test('a line that each segment repeats becomes one', () => {
  const cue = (startTime: number, endTime: number, text: string) => ({ startTime, endTime, text });
  const [old, first, again, other] = [cue(1, 2, 'a'), cue(50, 52, 'a'), cue(52.5, 54, 'a'), cue(54, 55, 'b')];
  const groups = mergeRepeatedCues([old, first, again, other], 1, 30);
  // The second and third lines are half a second apart and become one that ends at 54. The first
  // has the same text but ended 48 seconds earlier, so it stays out.
  expect(groups).toEqual([{ kept: first, dropped: [again], end: 54 }]);
});

test('the stream’s start is the second earliest of eight measurements', () => {
  // The smallest values stand last, so the answer can't come from the order of measuring.
  expect(streamStart([8, 7, 6, 5, 4, 3, 2, 1])).toBe(2);
  expect(streamStart([])).toBeUndefined();
});

const MASTER = `#EXTM3U
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="None",LANGUAGE="fr"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="English",LANGUAGE="en",URI="en.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="s",NAME="Deutsch",LANGUAGE="de",DEFAULT=YES,URI="de.m3u8"`;

test.each([
  [{ name: 'ENGLISH', lang: 'de' }, 'en.m3u8'],
  [{ name: 'Gone', lang: 'EN' }, 'en.m3u8'],
  [{ name: 'None', lang: 'fr' }, 'de.m3u8'],
])('the rendition for %o', (choice, uri) => {
  // The name wins over the language, and neither minds capitals. "None" matches in both but has no
  // address, so the default is taken.
  expect(pickHlsSubtitleRendition(MASTER, choice)?.uri).toBe(uri);
});

test('DASH: lines count from the presentation’s start or from their segment’s', () => {
  const segment = { start: 600, duration: 10 };
  expect(presentationTime(segment, 602, 0)).toBe(602);
  // 2 lies before the segment's start at 600, so it is counted from there; 602 is already a time
  // of the presentation.
  expect(presentationTime(segment, 2, 0)).toBe(602);
  expect(presentationTime({ start: 0, duration: 0 }, 2, 0)).toBe(2);
});

test('DASH: text is loaded from a little before the position up to the live edge', () => {
  const segments: DashTextSegment[] = [0, 10, 20, 30, 40].map((start) => ({
    url: `${start}`,
    start,
    duration: 10,
  }));
  // The segment at 10 ends before 24 but is loaded too; the one at 40 starts after the edge at 35.
  expect(segmentsAround(segments, 24, 35).map(({ start }) => start)).toEqual([10, 20, 30]);
  const subtitle = { name: '', lang: 'en', isDefault: false, isForced: false };
  const drawn = { ...subtitle, dash: { kind: 'webvtt' as const } };
  const native = { ...subtitle, dash: { kind: 'native' as const } };
  // Both fit the choice equally well, and the one that can be drawn wins although it stands
  // second.
  expect(pickDashSubtitle([native, drawn], { name: '', lang: 'en' })).toBe(drawn);
});
