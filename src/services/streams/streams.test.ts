/*
 * Pins exact results of the address and stream type helpers, with plain values going in and coming
 * out. One shared account is written into addresses and read back, so a change in escaping shows
 * on both sides. Tables carry the edge cases, and null or an empty string often stands for refused
 * input.
 */
import { expect, test } from 'vitest';
import { formatCatchupStart, timeshiftUrlCandidates } from './catchup-urls';
import { isDashManifest, sniffDashManifest } from './dash-manifest';
import { redactStreamUrl } from './redact-stream-url';
import { mimeFromUrl, normalizeMimeType, sniffStreamMime, streamFamilyKey } from './stream-type';
import {
  httpUrlOrEmpty,
  matchesXtreamAccount,
  parseXtreamPlaylistUrl,
  parseXtreamStreamUrl,
  resolveLiveOutput,
  xtreamApiUrl,
} from './xtream-urls';

const ACCOUNT = { baseUrl: ' tv.example:8080/ ', username: 'me@home', password: 'a/b' };

test('an account is written into an address and read back', () => {
  const base = 'http://tv.example:8080';
  expect(xtreamApiUrl(ACCOUNT, 'get_vod_info', { vod_id: '1 2' })).toBe(
    `${base}/player_api.php?username=me%40home&password=a%2Fb&action=get_vod_info&vod_id=1%202`,
  );
  const account = { baseUrl: base, username: 'me@home', password: 'a/b' };
  const playlist = `${base}/get.php?username=me%40home&password=a%2Fb&output=hls`;
  expect(parseXtreamPlaylistUrl(playlist)).toEqual(account);
  // The script name matches in any case and the path before it stays in the base. `ts` is kept as
  // liveOutput, while `hls` above is not an accepted value and is left out.
  expect(parseXtreamPlaylistUrl(` ${base}/x/GET.php?username=a&password=b&output=ts`)).toEqual({
    baseUrl: `${base}/x`,
    username: 'a',
    password: 'b',
    liveOutput: 'ts',
  });
  expect(parseXtreamPlaylistUrl(`${base}/get.php?username=a&password=`)).toBeNull();
  // Host name and user name decide; the port is ignored, and URL parsing lowercases the host.
  expect(matchesXtreamAccount(playlist, { ...ACCOUNT, baseUrl: 'TV.example' })).toBe(true);
  expect(matchesXtreamAccount(playlist, { ...ACCOUNT, username: 'you' })).toBe(false);
});

// "h:2" fails against "h" because the port is part of the origin. An extension is accepted only
// after "live", and the broken escape %E0 gives null instead of throwing.
test.each([
  ['http://h:1/live/u%20x/p/7.M3U8', '', ['http://h:1', 'u x', '7', 'm3u8']],
  ['http://h/u/p/7', '', ['http://h', 'u', '7', 'ts']],
  ['http://h/xc/live/u/p/7.ts', 'h/xc/', ['http://h/xc', 'u', '7', 'ts']],
  ['http://h:2/xc/live/u/p/7.ts', 'h/xc', null],
  ['http://h/u/p/7.ts', '', null],
  ['http://h/live/u/p/x/7.ts', '', null],
  ['http://h/live/u/p/7.mp4', '', null],
  ['http://h/live/%E0/p/7.ts', '', null],
  ['7.ts', '', null],
])('the account in %s under "%s"', (url, base, expected) => {
  const ref = parseXtreamStreamUrl(url, base);
  const { baseUrl, username } = ref?.credentials ?? {};
  // A refused address leaves `ref` null, which passes through `&&` and is compared as it is.
  expect(ref && [baseUrl, username, ref.streamId, ref.output]).toEqual(expected);
});

test('archive addresses, the preferred form first', () => {
  const kinds = (output: string) => timeshiftUrlCandidates(ACCOUNT, '7', output).map(({ kind }) => kind);
  expect(kinds('ts')).toEqual(['path-ts', 'path-bare', 'path-hls', 'legacy-ts', 'legacy-bare', 'legacy-hls']);
  expect(kinds('m3u8')).toEqual([
    'path-hls',
    'path-bare',
    'path-ts',
    'legacy-hls',
    'legacy-bare',
    'legacy-ts',
  ]);
  // Without an output the order is that of `ts`, so places 1 to 3 hold the bare path, the HLS path
  // and the first legacy form.
  const urls = timeshiftUrlCandidates(ACCOUNT, '7').map(({ url }) => url);
  expect(urls.slice(1, 4)).toEqual([
    'http://tv.example:8080/timeshift/me%40home/a%2Fb/{duration}/{start}/7',
    'http://tv.example:8080/timeshift/me%40home/a%2Fb/{duration}/{start}/7.m3u8',
    'http://tv.example:8080/streaming/timeshift.php?username=me%40home&password=a%2Fb&stream=7&start={start}&duration={duration}&extension=ts',
  ]);
});

// The offset counts minutes: without a zone, 120 turns 06:07 UTC into 08:07. A known zone wins
// over offset 0, and an unknown one without an offset falls back to UTC.
test.each([
  ['', 120, '2024-03-05:08-07'],
  ['No/Zone', undefined, '2024-03-05:06-07'],
  ['Europe/Berlin', 0, '2024-03-05:07-07'],
  ['Asia/Omsk', 0, '2024-03-05:12-07'],
  ['America/Chicago', 0, '2024-03-05:00-07'], // midnight is hour 00
])('the start of a programme in zone "%s", offset %s', (zone, offset, expected) => {
  expect(formatCatchupStart(Date.UTC(2024, 2, 5, 6, 7) / 1000, zone, offset)).toBe(expected);
});

// Duration and start stay readable in archive addresses; text that can't be parsed is replaced
// whole.
test.each([
  ['http://u:p@h/live/me/pass/7.ts?token=1&Start=2', 'http://***:***@h/live/***/***/7.ts?token=***&Start=2'],
  [
    'http://h/timeshift/me/pass/60/2024-03-05:08-07/7.ts',
    'http://h/timeshift/***/***/60/2024-03-05:08-07/7.ts',
  ],
  ['http://h/me/7.ts', 'http://h/me/7.ts'],
  ['me:pass', 'me:pass'],
  ['//h', '(invalid URL)'],
])('%s in the log', (url, expected) => {
  expect(redactStreamUrl(url)).toBe(expected);
});

const bytes = (text: string) => new TextEncoder().encode(text);

test('the type of a stream from its address, its header and its first bytes', () => {
  const urls = ['/a.ts?x', '/a?output=TS', '/a.flv', '/a.m3u', '/a?extension=m3u8#', '/a.mpd', '/a.tsx'];
  expect(urls.map(mimeFromUrl)).toEqual([
    'video/mp2t',
    'video/mp2t',
    'video/x-flv',
    'application/vnd.apple.mpegurl',
    'application/vnd.apple.mpegurl',
    'application/dash+xml',
    '',
  ]);
  expect(['Video/MP2T; a=b', 'audio/x-mpegurl', 'video/webm', 'text/html'].map(normalizeMimeType)).toEqual([
    'video/mp2t',
    'application/vnd.apple.mpegurl',
    'video/webm',
    '',
  ]);
  const packets = new Uint8Array(1000);
  // Transport stream packets are 188 bytes long, so the sync bytes run 3, 191, 379 and so on. They
  // outweigh the wrong header even though the first packet starts late.
  for (const at of [3, 191, 379, 567, 755]) packets[at] = 0x47;
  expect(sniffStreamMime('text/html', packets)).toBe('video/mp2t');
  expect(sniffStreamMime('text/xml;a', bytes('<MPD>'))).toBe('application/dash+xml');
  expect(sniffStreamMime('text/plain', bytes('\uFEFF#EXTM3U'))).toBe('application/vnd.apple.mpegurl');
  expect(sniffStreamMime('video/mp4;a', bytes('ftyp'))).toBe('video/mp4');
  expect(streamFamilyKey('http://h:1/live/u/p/7?output=ts')).toBe('http://h:1/live?output=ts');
});

// The last two columns are the verdicts while more bytes may come and once none will. "<MPD" stays
// undecided because the name could still go on.
test.each([
  ['\uFEFF <?xml?><!-- <a> --><!DOCTYPE x><m:MPD a', true, 'match', 'match'],
  ['<MPD', false, 'undecided', 'mismatch'],
  ['<?xml?><!-- more', false, 'undecided', 'mismatch'],
  ['<mpd>', false, 'mismatch', 'mismatch'],
  ['<html>', false, 'mismatch', 'mismatch'],
  ['#EXTM3U', false, 'mismatch', 'mismatch'],
  ['', false, 'undecided', 'mismatch'],
])('a DASH manifest opening with %j', (text, isManifest, sofar, final) => {
  expect(isDashManifest(text)).toBe(isManifest);
  expect([sniffDashManifest(bytes(text), false), sniffDashManifest(bytes(text), true)]).toEqual([
    sofar,
    final,
  ]);
});

test('small decisions', () => {
  expect(resolveLiveOutput('auto', ['ts', 'm3u8'])).toBe('m3u8');
  expect(resolveLiveOutput('auto', ['ts'])).toBe('ts');
  // A missing setting counts as `ts`, and the allowed formats matter only for `auto`.
  expect(resolveLiveOutput(undefined, ['m3u8'])).toBe('ts');
  expect(['https://h/a', 'rtmp://h/a', 'http:', ''].map(httpUrlOrEmpty)).toEqual(['https://h/a', '', '', '']);
});
