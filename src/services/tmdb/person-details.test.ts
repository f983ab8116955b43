/*
 * Checks that one kind of a person's titles is handed over while the other's index is still being
 * fetched. The films come from an index stored beforehand and the series wait on a provider that
 * stalls, so only the early callback can deliver anything.
 */
import { expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { CONFIG } from '../../config/config';
import { storeCatalogIndex } from '../catalog/stored-index';
import { fetchPersonTitles } from './person-details';

test("a person's films don't wait until the provider has listed all its series", async () => {
  Object.assign(CONFIG.TMDB, { PROXY_URL: provider });
  // Both kinds are needed: without the series credit that side would finish at once with an empty
  // list and win the race, and `onSome` would stay silent.
  const credits = [
    { id: 42, media_type: 'movie' },
    { id: 7, media_type: 'tv' },
  ];
  await setAnswer('/tmdb/*', { body: JSON.stringify({ cast: credits }) });
  await setAnswer('*action=get_series_categories', { stall: 'headers' });
  const entry = {
    id: '1',
    name: 'Dune',
    categoryId: '1',
    tmdbId: '42',
    dedupKey: 'tmdb:42',
    icon: '',
    ext: '',
  };
  await storeCatalogIndex('a', {
    ...{ kind: 'movies', syncedAt: Date.now(), rulesVersion: 6, entries: [{ ...entry, addedAt: 0 }] },
    categories: [{ id: '1', name: 'Films', ruleId: '', count: 1 }],
  });
  const xtream = { username: 'alice', password: 's3cret' };
  const onSome = vi.fn();
  const leaving = new AbortController();
  const person = { id: 5, name: 'Ann', director: false, profilePath: '' };
  // Not awaited, since it goes on to wait for the stalled series.
  void fetchPersonTitles(
    person,
    { id: 'a', url: provider, source: 'xtream', xtream },
    leaving.signal,
    onSome,
  );
  await vi.waitFor(() => expect(onSome).toHaveBeenCalled());
  expect(onSome).toHaveBeenCalledExactlyOnceWith([
    { kind: 'movies', group: expect.objectContaining({ displayName: 'Dune' }) },
  ]);
  leaving.abort();
});
