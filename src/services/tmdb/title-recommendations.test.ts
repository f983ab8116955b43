/*
 * Checks that recommendations are kept only once an answer came, by switching the test provider
 * between failing and answering.
 */
import { afterEach, expect, test } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { CONFIG } from '../../config/config';
import { clearAllCaches } from '../cache/cache-storage';
import { fetchTitleRecommendations } from './title-recommendations';

afterEach(() => setAnswer('/tmdb/*', null));

test('a failure is forgotten, an answer is kept', async () => {
  await clearAllCaches();
  Object.assign(CONFIG.TMDB, { PROXY_URL: provider });
  await setAnswer('/tmdb/*', { status: 503 });
  expect(await fetchTitleRecommendations('movies', '7')).toEqual([]);
  // 0 and the item without an id are left out, the second 5 is dropped, the order stays.
  const results = [{ id: 5 }, { id: 0 }, { id: 5 }, {}, { id: 3 }];
  await setAnswer('/tmdb/*', { body: JSON.stringify({ recommendations: { results } }) });
  expect(await fetchTitleRecommendations('movies', '7')).toEqual(['5', '3']);
  await setAnswer('/tmdb/*', { status: 503 });
  expect(await fetchTitleRecommendations('movies', '7')).toEqual(['5', '3']);
  // Not all digits, so it ends before any request.
  expect(await fetchTitleRecommendations('movies', '../person/7')).toEqual([]);
});
