/*
 * Feeds small, partly broken files to the subtitle readers and compares what comes out. Times and
 * settings are tried alone first, then whole SRT and WebVTT texts, then the choice of format and
 * of letter encoding. The last cases repeat a piece many times, to show that the patterns don't
 * slow down on long input.
 */
import { expect, test } from 'vitest';
import { withCleanFontNames } from './ass-renderer';
import { retimeSubtitle } from './online/subtitle-speed';
import { decodeSubtitle } from './sidecar';
import {
  isAssSubtitleUrl,
  parseCueSettings,
  parseSubtitleText,
  parseVttTimestamp,
  parseWebVtt,
  subtitleFormatOf,
} from './subtitle-text';

test.each([
  ['01:02.500', 62.5],
  ['123:00:00.000', 442_800],
  ['00:00:01,500', Number.NaN],
  ['00:01.50', Number.NaN],
  ['00:60:00.000', Number.NaN],
])('the time %s is %f seconds', (text, seconds) => {
  // A comma, two digits of fraction or sixty minutes miss the pattern, which makes the sum NaN;
  // toBe takes NaN as equal to itself.
  expect(parseVttTimestamp(text)).toBe(seconds);
});

test.each([
  ['line:10%', { line: 10, snapToLines: false }],
  ['line:-2,end', { line: -2, snapToLines: true, lineAlign: 'end' }],
  ['line:0 size:50%', { line: 0, snapToLines: true, size: 50 }],
  [
    'position:20%,line-left align:left vertical:rl',
    { position: 20, positionAlign: 'line-left', align: 'left', vertical: 'rl' },
  ],
  ['position:50 size:5 line: colour:red :x align:top', undefined],
])('cue settings %s', (text, settings) => {
  // Position and size count only with a percent sign, while a bare line number counts lines; a
  // token that starts with its colon has no name and is passed over.
  expect(parseCueSettings(text.split(' '))).toEqual(settings);
});

test('an SRT file from Windows: byte-order mark, two characters at a line’s end, broken cues between good ones', () => {
  const file = `\uFEFF1
00:00:01,500 --> 00:00:03,000
Grüß dich, <i>Anna</i>
{\\an8}und ihr?

2
00:00:05,000 --> 00:00:05,000
No length

3
no time

4
00:00:07,000 --> 00:00:08,000 line:0
Here, there <3 you`;
  // Cue 2 ends when it starts and cue 3 has no times, so both are dropped. Commas become points
  // only in lines with an arrow, which leaves "Here, there" as it was.
  expect(parseSubtitleText(file.replaceAll('\n', '\r\n'))).toEqual([
    { start: 1.5, end: 3, text: 'Grüß dich, <i>Anna</i>\nund ihr?' },
    { start: 7, end: 8, text: 'Here, there &lt;3 you', settings: { line: 0, snapToLines: true } },
  ]);
});

test('WebVTT: the clock of a live stream, names of cues, and blocks that hold none', () => {
  const text = `WEBVTT - from the studio
X-TIMESTAMP-MAP=MPEGTS:900000,LOCAL:00:01:00.000

NOTE 00:00.000 --> 00:01.000

STYLE
::cue { color: red }

intro
01:00.000 --> 01:02.000 align:start
<c.cyan>Hello</c>
`;
  // The note has an arrow in its first line, so it must be refused before times are looked for.
  // "intro" has none, so the times are read from the line after it.
  expect(parseWebVtt(text)).toEqual({
    mapLocal: 60,
    cues: [{ start: 60, end: 62, text: '<c.cyan>Hello</c>', settings: { align: 'start' } }],
  });
  expect(parseWebVtt('WEBVTT\n\n00:01.000 --> 00:02.000\nHi').mapLocal).toBe(0);
});

test.each([
  ['http://provider.test/film.EN.SSA?token=a.vtt', 'ssa', true],
  ['film.vtt#start', 'vtt', false],
  ['film.txt', 'srt', false],
  ['http://provider.test/subtitle?id=12', 'srt', false],
])('%s is read as %s', (name, format, isAss) => {
  // The query is cut off before the ending is read, so the token's ".vtt" doesn't count.
  expect(subtitleFormatOf(name)).toBe(format);
  expect(isAssSubtitleUrl(name)).toBe(isAss);
});

test.each([
  ['de', [0x47, 0x72, 0xfc, 0xdf, 0x65], 'Grüße'],
  ['rus', [0xcf, 0xf0, 0xe8, 0xe2, 0xe5, 0xf2], 'Привет'],
  ['zh', [0xc4, 0xe3, 0xba, 0xc3], '你好'],
  ['jpn', [0x82, 0xcd, 0x82, 0xa2], 'はい'],
  ['ko', [0xb3, 0xd7], '네'],
  ['de', [0xef, 0xbb, 0xbf, 0xc3, 0xbc], 'ü'],
  ['', [0xff, 0xfe, 0xfc, 0x00], 'ü'],
])('a file in %s keeps its letters, however it was written', (lang, bytes, text) => {
  // A lone 0xfc isn't valid UTF-8, so the language decides; a byte-order mark settles it without
  // one.
  expect(decodeSubtitle(new Uint8Array(bytes).buffer, lang)).toBe(text);
});

test.each<[string, string, (text: string) => unknown]>([
  ['styles that never end', '{\\', parseSubtitleText],
  ['times that never end', '0', (text) => retimeSubtitle(`-->${text}`, 'srt', 2)],
  ['no lines', '\n', withCleanFontNames],
])("a stranger's file with %s doesn't hold the page up", (_, piece, read) => {
  const start = performance.now();
  // The style pattern allows no brace inside, so each attempt stops at the next "{".
  read(piece.repeat(200_000)); // took a minute when each piece was followed to the end
  expect(performance.now() - start).toBeLessThan(5000);
});
