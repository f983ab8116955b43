/*
 * Checks which episode a resume point leads to once episodes have other ids: the old id holds
 * while its title agrees, otherwise season and episode decide.
 */
import { expect, test } from 'vitest';
import type { XtreamSeriesInfo } from '../xtream/xtream-records';
import { resumedEpisode } from './renumbered-titles';

// In the first case id 2 still bears The Bet and wins, although it is third now; in the second it
// bears The Pilot, so the place S1E2 gives 3.
test.each([
  ['one that was missing before it came', ['The Pilot', 'Found', 'The Bet'], ['1', '9', '2'], '2'],
  ['all have other numbers', ['The Pilot', 'The Bet', 'First Frost'], ['2', '3', '4'], '3'],
  ['nobody knows their titles', ['', '', ''], ['2', '3', '4'], '3'],
])('the second episode goes on where it is now: %s', (_, titles, ids, expected) => {
  const episodes = titles.map((title, i) => ({
    ...{ id: ids[i]!, title: `Show - S01E0${i + 1} - ${title}`, season: 1, episode: i + 1 },
    ...{ containerExtension: 'mkv', durationSecs: 0, plot: '', poster: '', subtitles: [] },
  }));
  const info = { episodesBySeason: new Map([[1, episodes]]) } as unknown as XtreamSeriesInfo;
  const point = { itemId: '2', kind: 'episode', name: 'Show · S1E2 · The Bet' } as const;
  expect(resumedEpisode({ ...point, searchMeta: { season: 1, episode: 2 } as never }, info)?.id).toBe(
    expected,
  );
});
