/*
 * Checks where titles get their facts: from the title cache, then the metadata server, then the
 * film database with the viewer's key. Requests go to a test provider whose answers can be
 * replaced by path, and a spy on fetch counts them. A resolver reads the server's address and the
 * key when it is created, so `use` has to come first. Clearing the title caches within a test
 * leaves only what was saved.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { CONFIG } from '../../config/config';
import { clearAllCaches } from '../cache/cache-storage';
import { StorageService } from '../storage/storage-service';
import { readOverview } from './overviews';
import { clearTitleCaches, createUnpacker, loadTitleCache, packTitle, saveTitleCache } from './title-cache';
import { tmdbResolver } from './title-facts';
import { normalizeTitleRecord, parseTmdbTitle, type TmdbTitleRecord } from './title-record';

/** What is asked for is counted here, whoever else uses the provider. */
const asked = vi.spyOn(globalThis, 'fetch');
const askedFor = (text: string) => asked.mock.calls.filter(([url]) => String(url).includes(text)).length;

const use = (services: { server?: string; key?: string }) => {
  // Changed in place, because the resolver's module keeps a reference to this very object. Empty
  // text stands for a service that isn't there.
  Object.assign(CONFIG.TMDB, { PROXY_URL: services.server ?? '', BASE_URL: `${provider}/tmdb` });
  vi.spyOn(StorageService, 'getTmdbApiKey').mockReturnValue(services.key ?? '');
};

beforeEach(async () => {
  await clearAllCaches();
  clearTitleCaches();
  StorageService.clearAll();
  // Comes last, so that each test counts from zero; the spy itself stays.
  asked.mockClear();
});

afterEach(async () => {
  for (const path of ['/v1/titles/movies', '/tmdb/movie/*']) await setAnswer(path, null);
});

test('a title is known, unknown, only named, or out of date: the last two are asked for again', async () => {
  use({ server: provider });
  const titles = await loadTitleCache('movies');
  // Movies are complete from version 4 on, so this record is shown but still looked up again.
  const dated = { title: 'Old facts', discoveryVersion: 3, year: 1999 };
  const unpack = createUnpacker();
  titles.set('51001', unpack(dated)).set('51002', 'Only a name').set('51003', null);
  const facts = tmdbResolver('movies')!;
  const offline = tmdbResolver('movies', { cacheOnly: true })!;
  const ids = ['51001', '51002', '51003', '51004', '99'];
  // All but 51003: its null is a full answer, that there is no such title.
  expect(await facts.missing(ids)).toBe(4);
  expect([...(await offline.resolve(ids)).values()].map(({ title }) => title)).toEqual([
    'Old facts',
    'Only a name',
  ]);
  expect(askedFor('/v1/titles')).toBe(0);

  // 51003 isn't asked for; 99 is, and its absence is stored as null, so nothing is missing after
  // the restart below.
  const found = await facts.resolve(ids);
  expect(Array.from(found, ([id, { title }]) => [id, title])).toEqual([
    ['51001', 'The Long Tide'],
    ['51002', 'Paper Lanterns'],
    ['51004', 'The Glass Orchard'],
  ]);
  clearTitleCaches(); // as after a restart
  expect((await facts.resolve(ids)).get('51004')?.title).toBe('The Glass Orchard');
  expect(await facts.missing(ids)).toBe(0);
  expect(askedFor('/v1/titles')).toBe(1);
});

test('an odd answer leaves out what is odd, not the title', async () => {
  use({ server: provider });
  // The year is text where a number belongs, so it becomes 0; the lists keep their fitting items.
  // 439 is no record at all.
  const odd = { title: 'Dune', genres: [18, null, 'x'], keywords: ['sea', 7, null], year: '2021' };
  await setAnswer('/v1/titles/movies', { body: JSON.stringify({ records: { 438: odd, 439: ['Rocky'] } }) });
  const found = await tmdbResolver('movies')!.resolve(['438', '439']);
  expect([...found.keys()]).toEqual(['438']);
  expect(found.get('438')).toMatchObject({ title: 'Dune', genres: [18], keywords: ['sea'], year: 0 });
});

test('what the server leaves out is asked for the next time; when it is asked too often, it is left alone', async () => {
  use({ server: provider, key: 'sample-key' });
  const facts = tmdbResolver('movies')!;
  // 51002 is stored as absent. 51001 is pending, so it is neither stored nor passed on to the
  // viewer's key, and stays missing.
  await setAnswer('/v1/titles/movies', { body: '{"records":{"51002":null},"pending":["51001"]}', times: 1 });
  expect((await facts.resolve(['51001', '51002'])).size).toBe(0);
  expect(await facts.missing(['51001', '51002'])).toBe(1);

  await setAnswer('/v1/titles/movies', { status: 429 });
  const many = Array.from({ length: 1000 }, (_, index) => String(51_001 + index));
  expect((await facts.resolve(many)).size).toBe(0);
  // The 1 is the request made above. After a 429 no new batch starts, so only those already under
  // way are added.
  expect(askedFor('/v1/titles')).toBeLessThanOrEqual(1 + CONFIG.TMDB.PROXY_CONCURRENCY);
  expect(askedFor('/tmdb/')).toBe(0);

  // Unlike a 429, a 500 puts the batch among the ids left for the direct lookup.
  await setAnswer('/v1/titles/movies', { status: 500 }); // then the viewer's own key helps
  expect((await facts.resolve(['51001'])).get('51001')?.title).toBe('The Long Tide');
});

test('where nobody answers, few of many titles are asked for, and all of them the next time', async () => {
  use({ server: provider, key: 'sample-key' });
  for (const path of ['/v1/titles/movies', '/tmdb/movie/*']) await setAnswer(path, { status: 503 });
  const many = Array.from({ length: 3000 }, (_, index) => String(51_001 + index));
  const facts = tmdbResolver('movies')!;
  expect((await facts.resolve(many)).size).toBe(0);
  expect(facts.tellsAll!()).toBe(false);
  // Four failures in a row stop either source; requests already running may add a few, hence 10
  // and not 4.
  expect(askedFor('/v1/titles')).toBeLessThan(10);
  expect(askedFor('/tmdb/')).toBeLessThan(10);
  expect(await facts.missing(many)).toBe(many.length);
});

test('a refused key says nothing about titles; one that is not there is remembered', async () => {
  use({ key: 'expired' });
  const ids = Array.from({ length: 20 }, (_, index) => String(51_001 + index));
  expect((await tmdbResolver('movies')!.resolve(ids)).size).toBe(0);
  expect(askedFor('/tmdb/')).toBeLessThanOrEqual(CONFIG.TMDB.CONCURRENCY);
  use({ key: 'sample-key' });
  // The key is read at creation, so the changed one needs a new resolver.
  const facts = tmdbResolver('movies')!;
  expect((await facts.resolve([...ids, '99'])).size).toBe(ids.length);
  expect(await facts.missing([...ids, '99'])).toBe(0);
  use({});
  expect(tmdbResolver('movies')).toBeNull();
});

test('a record survives packing, with its overview cut between words', () => {
  const record = parseTmdbTitle('movies', {
    ...{ title: 'Dune', release_date: '2021-09-15', original_language: 'en', popularity: 12.345 },
    ...{ genres: [{ id: 878 }, { id: 878 }, { id: 12 }], keywords: { keywords: [{ name: 'desert' }] } },
    belongs_to_collection: { id: 726871, name: ' Dune Collection ' },
  });
  if (record === 'absent') throw new Error('It has a title');
  expect(record).toMatchObject({
    year: 2021,
    releaseDate: 20210915,
    genres: [878, 12],
    keywords: ['desert'],
  });
  // 363 characters come back as 359: the cut drops `end` and the space before it. The trip through
  // JSON shows that the packed form can be stored as text.
  const packed = JSON.parse(JSON.stringify(packTitle({ ...record, overview: `${'word '.repeat(72)}end` })));
  expect(createUnpacker()(packed)).toEqual({
    ...{ ...record, popularity: 12.3, overview: 'word '.repeat(72).trim() },
  });
  expect(parseTmdbTitle('series', { name: 'Later', first_air_date: '2021-7-04' })).toMatchObject({ year: 0 });
  expect(parseTmdbTitle('movies', {})).toBe('absent');
  // Version 3 is enough for series, while movies need 4.
  expect(normalizeTitleRecord({ ...record, discoveryVersion: 3 }, 'series').complete).toBe(true);
});

test('overviews have a place of their own once they were moved there', async () => {
  use({ server: provider });
  StorageService.set('tmdb_overviews_moved', { movies: true });
  const found = await tmdbResolver('movies')!.resolve(['51001', '51002']);
  // Overviews are moved out of fresh records before these are returned, so callers must get them
  // from `readOverview`.
  expect(found.get('51001')?.overview).toBe('');
  clearTitleCaches();
  expect(await readOverview('movies', '51001')).toContain('The Long Tide');
  expect(await readOverview('movies', '99')).toBe('');
});

test('a title that is looked up while the overviews are moved keeps its own', async () => {
  use({ server: provider });
  const timers = vi.spyOn(globalThis, 'setTimeout');
  await tmdbResolver('movies')!.resolve(['51001']);
  // The move waits on a timer, found here by its delay and started by hand. The spy must be there
  // before the lookup that sets it.
  const startMove = timers.mock.calls.find(([, delay]) => delay === 20_000)![0] as () => void;
  timers.mockRestore();
  const titles = await loadTitleCache('movies');
  const late = { ...(titles.get('51001') as TmdbTitleRecord), overview: 'It came meanwhile.' };
  startMove();
  // Set without waiting for the move just started, so the title comes in while that is under way.
  titles.set('51002', late);
  await expect.poll(() => readOverview('movies', '51002')).toBe('It came meanwhile.');
  expect(await readOverview('movies', '51001')).toContain('The Long Tide');
});

test('20,000 titles are stored in parts; a part that is gone makes all absent', async () => {
  const titles = await loadTitleCache('series');
  // Odd ids are stored as absent, even ones by name alone, such as 19998 near the end.
  for (let id = 0; id < 20_000; id++) titles.set(String(id), id % 2 ? null : `Title ${id}`);
  await Promise.all([saveTitleCache('series'), saveTitleCache('series')]);
  clearTitleCaches();
  expect((await loadTitleCache('series')).get('19998')).toBe('Title 19998');
  const { deleteCatalogCache } = await import('../cache/category-caches');
  await deleteCatalogCache('tmdb_titles|series#1');
  clearTitleCaches();
  expect((await loadTitleCache('series')).size).toBe(0);
});
