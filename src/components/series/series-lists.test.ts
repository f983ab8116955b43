/*
 * Checks what a resumed episode brings along: its neighbours, its queue and their titles. The
 * resume point says e2 in account a, the host's index knows series 7, and the spied info lists e1
 * to e3. From these `resumeExtras` builds both lists, where saved titles win over derived ones. A
 * second call gives a former id, which has to be found again by season and number.
 */
import { expect, test, vi } from 'vitest';
import { cachedSeriesInfo } from '../../services/catalog/xtream-lists';
import type { ResumePoint } from '../../services/storage/user-data-records';
import type { XtreamEpisode } from '../../services/xtream/xtream-records';
import type { CatalogHost } from '../catalog/catalog-host';
import { SERIES_LISTS } from './series-lists';

// With `spy` the module keeps its real functions, and a test can replace one of them.
vi.mock('../../services/catalog/xtream-lists', { spy: true });

test('an episode that goes on from a list brings the others, named as its page named them', async () => {
  const episodes = [1, 2, 3].map((episode): XtreamEpisode => {
    const texts = { title: `Show - S01E0${episode}`, plot: '', poster: '', containerExtension: 'mp4' };
    return { ...texts, id: `e${episode}`, season: 1, episode, durationSecs: 0, subtitles: [] };
  });
  const about = { plot: '', genre: '', releaseDate: '', cast: '', director: '', tmdbId: '' };
  const info = { seasons: [1], episodesBySeason: new Map([[1, episodes]]), about };
  vi.mocked(cachedSeriesInfo).mockResolvedValue(info);
  const entry = { id: '7', name: 'EN - Show', icon: '', rating: '', categoryId: '1' };
  const home = { getIndexEntries: () => [entry], groupForVersion: () => null };
  const host = { account: { id: 'a' }, home } as unknown as CatalogHost;
  const point = {
    ...{ accountId: 'a', kind: 'episode', itemId: 'e2', name: 'Show · S1E2 · The Bet' },
    watchlistOwner: { kind: 'series', itemId: '7' },
    episodeQueue: [{ itemId: 'e3', title: 'Show · S1E3 · First Frost' }],
  } as unknown as ResumePoint;

  const { seriesEpisodes = [], episodeQueue = [] } = await SERIES_LISTS.resumeExtras(host, point);
  // Only e1 has no saved title, so its name is built from the cleaned series name and its code.
  const titles = ['Show · S1E1', 'Show · S1E2 · The Bet', 'Show · S1E3 · First Frost'];
  expect(seriesEpisodes.map(({ title }) => title)).toEqual(titles);
  expect(episodeQueue.map(({ title }) => title)).toEqual(titles.slice(2));

  const renumbered = { ...point, itemId: 'former', searchMeta: { season: 1, episode: 2 } };
  expect(await SERIES_LISTS.resumeExtras(host, renumbered)).toMatchObject({ itemId: 'e2' });
});
