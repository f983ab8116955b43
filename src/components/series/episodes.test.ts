/*
 * Checks which episode is offered next, and how copies of a series share names and places. The
 * series helper turns short texts into series info, and each whole text doubles as the episode's
 * id. SeriesCopies looks places up by id across all copies, so texts must differ between copies
 * that share a test.
 */
import { expect, test } from 'vitest';
import type { XtreamEpisode, XtreamSeriesInfo } from '../../services/xtream/xtream-records';
import { allEpisodes, episodeCode, nextEpisodeAfter, type WatchedMark } from './episodes';
import { SeriesCopies } from './series-copies';

/** "S1E2 Its title", with the season's number before and the episode's after the E. */
function series(...texts: string[]): XtreamSeriesInfo {
  const episodes = texts.map((text): XtreamEpisode => {
    // The space after the number is optional and not part of the title, so "S1E0 " has an empty
    // title but another id than "S1E0".
    const [, season, episode, title = ''] = /^S(\d+)E(\d+) ?(.*)$/.exec(text)!;
    return {
      ...{ id: text, title, season: Number(season), episode: Number(episode), containerExtension: 'mkv' },
      ...{ durationSecs: 0, plot: '', poster: '', subtitles: [] },
    };
  });
  // Seasons stand in the order of first mention, so SHOW begins with its special, S0E1.
  const seasons = [...new Set(episodes.map(({ season }) => season))];
  return {
    seasons,
    episodesBySeason: new Map(
      seasons.map((season) => [season, episodes.filter((one) => one.season === season)]),
    ),
    about: { plot: '', genre: '', releaseDate: '', cast: '', director: '', tmdbId: '' },
  };
}

const SHOW = series('S0E1', 'S1E1', 'S1E2', 'S2E1');

// Marks are compared by season * 100000 + episode: after S1E9 (100009), which is gone, S2E1
// (200001) is the first greater one.
test.each<[string, XtreamSeriesInfo, Omit<WatchedMark, 'at'> | null, string | undefined]>([
  ['nothing was watched', SHOW, null, 'S1E1'],
  ['nothing was watched, and there are only specials', series('S0E1', 'S0E2'), null, 'S0E1'],
  ['an episode was left', SHOW, { season: 1, episode: 2, finished: false }, 'S1E2'],
  ['a season is over', SHOW, { season: 1, episode: 2, finished: true }, 'S2E1'],
  ['the series is over', SHOW, { season: 2, episode: 1, finished: true }, undefined],
  ['a special was left', SHOW, { season: 0, episode: 1, finished: false }, 'S0E1'],
  ['the episode that was left is gone', SHOW, { season: 1, episode: 9, finished: false }, 'S2E1'],
])('the next episode when %s', (_, info, mark, next) => {
  // The time is needed only by the type; nextEpisodeAfter doesn't read it.
  const found = nextEpisodeAfter(allEpisodes(info), mark && { ...mark, at: 1 });
  expect(found ? episodeCode(found) : undefined).toBe(next);
});

test('the copy that names its episodes names them for the others; counting is no name', () => {
  const copies = new SeriesCopies();
  const counted = series('S1E1 Show - S01E01 - Episode 1', 'S1E2 Episode 2', 'S1E3 Show S01E03');
  copies.add('counted', counted);
  const names = (order: string[]) => allEpisodes(counted).map((one) => copies.nameOf(one, order));
  // No copy has a real name here, so nameOf falls back to the episode's own title after its code,
  // which is empty for the third.
  expect(names(['counted'])).toEqual(['Episode 1', 'Episode 2', '']);

  copies.add('named', series('S1E1 Show.S01E01: The Return', 'S1E2 Chapter 12'));
  expect(names(['counted', 'named'])).toEqual(['The Return', 'Chapter 12', '']);
  // Where numbers aren't those of the episodes, "Part 3" is a name on the third one, too.
  copies.add('parts', series('S1E1 Part 2', 'S1E3 Part 3'));
  // "Part 2" on episode 1 makes the stem "part" count as a name. Episode 2 isn't in 'parts', so
  // the next copy in the order names it.
  expect(names(['parts', 'named'])).toEqual(['Part 2', 'Chapter 12', 'Part 3']);
});

test('episodes that a careless provider gave the same number stay apart, in each copy', () => {
  const copies = new SeriesCopies();
  const [first, second] = ['S1E0 The Return', 'S1E0 Small Print'];
  copies.add('named', series(first, second));
  const counted = series('S1E0', 'S1E0 ');
  copies.add('counted', counted);
  const episodes = allEpisodes(counted);
  // The order lists only 'counted', yet the names come from 'named': copies left out of the order
  // are asked afterwards.
  expect(episodes.map((one) => copies.nameOf(one, ['counted']))).toEqual(['The Return', 'Small Print']);
  // Both copies have the places "S1E0" and "S1E0/2", so the second matches the second.
  expect(episodes.map((one) => copies.episodeIn('named', one)?.id)).toEqual([first, second]);
});
