import { expect, test } from 'vitest';
import { choosePath } from './stream-probe';

test.each([
  // The address wins, whatever the server calls the stream.
  ['http://tv/live/1.ts', 'text/html', 'mpegts'],
  ['http://tv/live/1.flv', 'video/mp2t', 'flv'],
  ['http://tv/1.mpd', 'text/plain', 'dash'],
  // An HLS address doesn't.
  ['http://tv/1.m3u8', 'video/mp2t', 'mpegts'],
  ['http://tv/1.m3u8', 'video/mp4', 'direct'],
  ['http://tv/1', 'application/dash+xml; charset=utf-8', 'dash'],
  ['http://tv/1', 'audio/x-mpegurl', 'hls'],
  ['http://tv/1', 'application/vnd.apple.mpegurl', 'hls'],
  ['http://tv/1', 'text/xml', 'hls'],
  ['http://tv/1', '', 'hls'],
  // What the first bytes say counts more than both.
  ['http://tv/1.ts', 'video/mp2t', 'hls', 'application/vnd.apple.mpegurl'],
  ['http://tv/1', 'video/mp4', 'mpegts', 'video/mp2t'],
] as const)('%s answered as "%s" plays as %s', (url, type, path, told?: string) => {
  expect(choosePath(url, type, told)).toBe(path);
});
