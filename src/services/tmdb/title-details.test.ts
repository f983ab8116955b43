/*
 * Checks which address ends up answering a request, and what is picked from a raw answer about a
 * film or series: people, trailer, logo and texts. Each test first sets the answers by path, then
 * calls the code, whose two addresses both lead to the test provider.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { CONFIG } from '../../config/config';
import { StorageService } from '../storage/storage-service';
import { fetchTitleDetails } from './title-details';
import { requestTmdb } from './tmdb-requests';

const { signal } = new AbortController();
const key = vi.spyOn(StorageService, 'getTmdbApiKey');

const answer = (path: string, body: unknown) => setAnswer(path, { body: JSON.stringify(body) });

beforeEach(() => {
  // The two addresses differ by path, so `from: 'database'` in a result can only have come by way
  // of `/direct`.
  Object.assign(CONFIG.TMDB, { PROXY_URL: provider, BASE_URL: `${provider}/direct` });
  key.mockReturnValue('sample-key');
});

afterEach(async () => {
  for (const path of ['/tmdb/*', '/direct/*', '/tmdb/tv/7/season/1/videos']) await setAnswer(path, null);
});

// A 404 is final. A 503 or a body that isn't JSON leads on to the second address, but only with a
// key; without one the first failure comes through.
test.each([
  ['a title that is not there', { status: 404 }, 'sample-key', 'HTTP 404'],
  ['a server that is down', { status: 503 }, 'sample-key', { from: 'database' }],
  ['an answer that is none', { body: '<html>' }, 'sample-key', { from: 'database' }],
  ['a server that is down, without a key', { status: 503 }, '', 'HTTP 503'],
])('%s', async (_case, serverAnswer, viewerKey, expected) => {
  key.mockReturnValue(viewerKey);
  await setAnswer('/tmdb/*', serverAnswer);
  await answer('/direct/*', { from: 'database' });
  const result = requestTmdb('movie/7?a=b', signal);
  if (typeof expected === 'string') await expect(result).rejects.toThrow(expected);
  else expect(await result).toEqual(expected);
});

test('directors come before the cast, with the best logo and the official trailer', async () => {
  const person = (id: number, more = {}) => ({ id, name: `Person ${id}`, ...more });
  await answer('/tmdb/*', {
    overview: 'What it is about',
    title: 'In English anyway',
    credits: {
      crew: [person(1, { job: 'Writer' }), person(2, { job: 'Director' }), person(2, { job: 'Director' })],
      cast: [person(2), person(0), { id: 9 }, ...Array.from({ length: 20 }, (_, i) => person(10 + i))],
    },
    videos: {
      results: [
        { site: 'YouTube', type: 'Trailer', key: 'too-short', official: true },
        { site: 'YouTube', type: 'Trailer', key: 'fan_trailer' },
        { site: 'YouTube', type: 'Trailer', key: 'the-officia', official: true },
      ],
    },
    images: {
      logos: [
        { iso_639_1: null, file_path: '/plain.png', vote_average: 9 },
        { iso_639_1: 'en', file_path: '/drawn.svg', vote_average: 9 },
        { iso_639_1: 'en', file_path: '/english.png', vote_average: 5 },
      ],
    },
  });
  const { people, ...texts } = await fetchTitleDetails('movies', '7', signal);
  expect(people.slice(0, 3).map(({ id, director }) => [id, director])).toEqual([
    [2, true],
    [2, false],
    [10, false],
  ]);
  // Id 0 and the nameless 9 drop out of the cast; person 2 and 10 to 24 fill its 16 places, behind
  // the one director, who is listed once despite two credits.
  expect(people).toHaveLength(1 + 16);
  // The official trailer beats the earlier fan one, and the English PNG beats the one without a
  // language despite 5 votes against 9; the SVG is passed over.
  expect(texts).toEqual({
    ...{ trailer: 'the-officia', logo: '/english.png', overview: 'What it is about', title: '' },
  });
});

test('a series without a trailer has that of its first season', async () => {
  // Here the jobs lie in a list within each person, and there are no videos, which sends the code
  // to the season's path.
  await answer('/tmdb/*', {
    aggregate_credits: { crew: [{ id: 3, name: 'A', jobs: [{ job: 'Director' }] }] },
  });
  await answer('/tmdb/tv/7/season/1/videos', {
    results: [{ site: 'YouTube', type: 'Trailer', key: 'first-seaso' }],
  });
  const { trailer, people } = await fetchTitleDetails('series', '7', signal);
  expect([trailer, people.length]).toEqual(['first-seaso', 1]);
});
