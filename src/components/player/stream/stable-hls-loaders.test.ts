import { expect, test } from 'vitest';
import { realAddress, stabiliseMediaPlaylist } from './stable-hls-loaders';

const playlist = (sequence: string, ...files: string[]) =>
  [
    '#EXTM3U',
    sequence,
    '#EXT-X-KEY:METHOD=AES-128,URI="key.bin"',
    ...files.flatMap((f) => ['#EXTINF:2,', f]),
  ].join('\n');
const segments = (text: string) => text.split('\n').filter((line) => !line.startsWith('#'));

test('a segment keeps its address through reloads that rename its file', () => {
  const base = 'http://edge.tv/a/list.m3u8'; // where the playlist came from after redirects
  const first = segments(
    stabiliseMediaPlaylist(playlist('#EXT-X-MEDIA-SEQUENCE:1000', '1.ts?t=a', '2.ts?t=a', '3.ts?t=a'), base),
  );
  const second = segments(
    stabiliseMediaPlaylist(playlist('#EXT-X-MEDIA-SEQUENCE:1001', '2.ts?t=b', '/3.ts?t=b'), base),
  );
  const name = (address: string) => address.split('__real=')[0];
  expect(first.slice(1).map(name)).toEqual(second.map(name));
  expect([...first, ...second].map(realAddress)).toEqual([
    'http://edge.tv/a/1.ts?t=a',
    'http://edge.tv/a/2.ts?t=a',
    'http://edge.tv/a/3.ts?t=a',
    'http://edge.tv/a/2.ts?t=b',
    'http://edge.tv/3.ts?t=b',
  ]);
});

test('without a sequence tag segments count from 0, and everything else stays as it was', () => {
  const text = stabiliseMediaPlaylist(playlist('#EXT-X-TARGETDURATION:2', 'a.ts'), '');
  expect(segments(text)[0]).toMatch(/\/0\.ts\?__real=a\.ts$/);
  expect(text).toContain('URI="key.bin"');
  const master = '#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1\nlow.m3u8';
  expect(stabiliseMediaPlaylist(master, 'http://tv/')).toBe(master);
  expect(realAddress('http://tv/init.mp4')).toBe('http://tv/init.mp4');
});
