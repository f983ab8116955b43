/*
 * Drives the episode panel by key actions alone, and gathers what both callbacks report in one
 * list, so that the order of plays and closings is checked too.
 */
import { expect, test } from 'vitest';
import { film } from '../player.fixture';
import { EpisodePanel } from './episode-panel';

test('seasons have headers, the playing episode the focus, and the keys move in the list or close it', () => {
  const heard: string[] = [];
  const container = document.createElement('div');
  const panel = new EpisodePanel(container, {
    onPlay: ({ itemId }) => heard.push(itemId),
    onClose: () => heard.push('close'),
  });
  const episode = (id: string, season?: number) =>
    film(id, { kind: 'episode', title: `Harbour · S${season} · ${id}`, searchMeta: { season } });
  // The focus starts on 'two'. The third 'down' finds it on the last row already, where it stays,
  // and 'up' then leads to 'three'. 'extra' has no season and so no header.
  panel.show([episode('one', 1), episode('two', 1), episode('three', 2), film('extra')], 'two');

  const texts = [...container.querySelectorAll('.panel-rows > *')].map(({ textContent }) => textContent);
  expect(texts).toEqual(['Season 1', 'S1 · one', 'S1 · two', 'Season 2', 'S2 · three', 'extra']);
  for (const action of [
    'select',
    'down',
    'down',
    'down',
    'select',
    'up',
    'select',
    'left',
    'back',
  ] as const) {
    panel.handleAction(action);
  }
  expect(heard).toEqual(['two', 'extra', 'three', 'close', 'close']);
});
