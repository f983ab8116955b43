/*
 * Pins down which picture name a group label leads to, across several scripts, and then loads a
 * sample of the pictures through the markup that shows them.
 */
import { expect, test } from 'vitest';
import { groupIconFor, groupIconMarkup } from './group-icons';

test.each([
  ['Fútbol Internacional', 'soccer_ball'],
  ['Kids & Sport', 'teddy_bear'], // the first row decides
  ['Toonami', 'teddy_bear'],
  ['Spittoon', null], // not at the start of a word
  ['UK Disney Channel', 'teddy_bear'],
  ['VIP+18', 'no_one_under_eighteen'],
  ['الأفلام', 'clapper_board'],
  ['央视新闻频道', 'newspaper'],
  ['Документальные', 'world_map'],
  ['Zzz', null],
])('%s has the picture %s', (label, icon) => {
  expect(groupIconFor(label)).toBe(icon);
});

test('every picture exists', async () => {
  const kinds = ['all', 'events', 'favorites', 'recently-watched'] as const;
  const holder = document.createElement('div');
  // One label matches a keyword; the other matches none and so brings in the plain fallback
  // picture.
  const labels = ['Sport', 'Germany'];
  holder.innerHTML = [
    ...kinds.map((kind) => groupIconMarkup('', kind)),
    ...labels.map((label) => groupIconMarkup(label)),
  ].join('');
  const images = [...holder.querySelectorAll('img')];
  expect(images).toHaveLength(6);
  // decode() rejects for an image that can't be loaded, so a missing file fails the test.
  await Promise.all(images.map((image) => image.decode()));
});
