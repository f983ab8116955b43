import { expect, test } from 'vitest';
import type { GuideData, Programme } from '../guide/guide-types';
import { GuidePacker, isPackedEpg, packEpg, unpackEpg, unpackGuide } from './packed-guide';

const programme = (start: number, stop: number, texts: Partial<Programme>): Programme => ({
  start: start * 1000,
  stop: stop * 1000,
  title: '',
  description: '',
  category: '',
  icon: '',
  ...texts,
});

function guide(programmes: Programme[], id = 'news'): GuideData {
  const byChannel: Record<string, Programme[]> = Object.create(null);
  byChannel[id] = programmes;
  const channels = Object.assign(Object.create(null), { news: { name: 'News', icon: '' } });
  return { channels, programmes: byChannel };
}

test('times are differences, texts are stored once', () => {
  const packed = packEpg(
    guide([
      programme(1000, 2800, { title: 'News', description: 'Daily news' }),
      programme(2800, 4600, { title: 'Sport' }),
    ]),
  );
  expect(packed.strings).toEqual(['', 'News', 'Daily news', 'Sport']);
  expect(packed.programmes.news).toEqual([
    [1000, 1800, 1, 2],
    [0, 1800, 3],
  ]);
});

test.each([
  ['overlapping programmes', guide([programme(10, 30, { title: 'A' }), programme(20, 40, { title: 'B' })])],
  ['an empty text before another', guide([programme(1, 2, { title: 'A', icon: 'i' })])],
  ['a time zone that is not known', { ...guide([]), tzOffsetMinutes: null }],
  ['an id that means something to records', guide([programme(1, 2, {})], '__proto__')],
])('%s comes back as it was', (_what, data) => {
  const packed = packEpg(data);
  expect(isPackedEpg(packed)).toBe(true);
  const unpacked = unpackEpg(structuredClone(packed));
  expect(unpacked).toEqual(data);
  expect(Object.keys(unpacked.programmes)).toEqual(Object.keys(data.programmes));
});

test('times come back in whole seconds', () => {
  const odd = { ...programme(1, 2, {}), start: 1499, stop: 2500 };
  expect(unpackEpg(packEpg(guide([odd]))).programmes.news![0]).toMatchObject({ start: 1000, stop: 3000 });
});

test('parts come back one by one, whatever their texts hold', async () => {
  const parts = ['one\ntwo', 'Ünï "x"', 'z'.repeat(100_000)].map((title) =>
    guide([programme(1, 2, { title })]),
  );
  const packer = new GuidePacker();
  for (const part of parts) packer.add(part);
  const unpacked = [];
  for await (const part of unpackGuide(await packer.finish())) unpacked.push(part);
  expect(unpacked).toEqual(parts);
});
