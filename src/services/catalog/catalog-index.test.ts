/*
 * Runs the catalogue index of one account against a test provider, whose answers each test sets
 * and whose request log tells what was asked. Tests build an index, restart, move the clock or
 * change the answers, and compare the entries as "id in category". A restart drops what is in
 * memory but not what is stored, so the log shows whether an index came from the store or from the
 * provider. The later tests follow hidden and locked categories and saved titles when numbers
 * change or the account moves to another provider.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Answer } from '../../../tests/provider/answers';
import { provider, readLog, setAnswer } from '../../../tests/provider/in-pages';
import { clearAllCaches } from '../cache/cache-storage';
import { listCatalogCacheKeys, writeCatalogCache } from '../cache/category-caches';
import type { PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { terminateAppWorker } from '../worker/app-worker';
import {
  catalogIndexRefreshNeed,
  clearCatalogIndexCaches,
  forgetAccountCatalog,
  getCatalogIndex,
  keepSavedTitles,
  onCatalogIndexBuilt,
  rebuildCatalogIndex,
  refreshCatalogIndexInBackground,
  warmCatalogIndex,
} from './catalog-index';
import { categoryPrefs, lockedOverrideIds, setCategoriesLocked, setCategoryHidden } from './category-prefs';
import { readCatalogIndex } from './stored-index';
import { cachedSeriesCategories } from './xtream-lists';

// The spy keeps the real functions, so a test can replace the result of a single call while the
// others still read the store.
vi.mock('./stored-index', { spy: true });

const ACCOUNT: PlaylistSource = {
  ...{ id: 'a', url: provider, source: 'xtream', xtream: { username: 'alice', password: 's3cret' } },
};
const DAY = 86_400_000;

/**
 * Numbers follow the position: 'Drama' is 1, 'Comedy' 2 and 'SOCCER - Live' 3.
 */
const CATEGORIES = ['Drama', 'Comedy', 'SOCCER - Live'].map((category_name, index) => ({
  category_id: String(index + 1),
  category_name,
}));
/**
 * The category may be a text or a number, and the time is a text with spaces around it, which has
 * to come out as 600.
 */
const series = (id: number, category_id: unknown, name = `EN - Series ${id} (2019)`) => ({
  ...{ series_id: id, name, category_id, cover: 'c', last_modified: ' 600 ' },
});
/**
 * The third title is in two categories and must give an entry in each. Its '0042' has to become
 * '42', or copies written with and without the zeros would get different keys.
 */
const ALL = [series(1, '1'), series(2, 2), { ...series(3, '1'), category_ids: [1, 2], tmdb: '0042' }];

/** Of the latest `serve`; requests for one category have its number behind. */
const asked = async () => {
  const { entries } = (await readLog(provider)) as { entries: { search?: string }[] };
  return entries.flatMap(({ search = '' }) => {
    const query = new URLSearchParams(search);
    const action = query.get('action') ?? '';
    // The request for the categories begins alike and is kept too. One for category 1 reads
    // 'get_series1', the whole listing plain 'get_series'.
    return action.startsWith('get_series') ? [action + (query.get('category_id') ?? '')] : [];
  });
};

/**
 * Sets the answers for the whole listing, the categories, and categories 1 and 2 one by one. A
 * value with a 'status' is sent as it is, anything else as JSON with status 200; a category that
 * isn't given answers with an empty list.
 */
async function serve(
  listing: unknown,
  inCategory: Record<string, unknown> = {},
  categories: unknown = CATEGORIES,
) {
  const answer = (value: unknown): Answer =>
    value instanceof Object && 'status' in value
      ? (value as Answer)
      : { status: 200, body: JSON.stringify(value) };
  await setAnswer('*action=get_series', { ...answer(listing) });
  await setAnswer('*action=get_series_categories', { ...answer(categories) });
  for (const id of ['1', '2']) {
    await setAnswer(`*action=get_series&category_id=${id}`, { ...answer(inCategory[id] ?? []) });
  }
  // Emptied last, so that `asked` tells only of requests made after this call.
  await fetch(`${provider}/control/log`, { method: 'DELETE' });
}

/** The next start of the application. */
function restart() {
  clearCatalogIndexCaches();
  terminateAppWorker();
}

const names = ({ entries }: { entries: readonly { id: string; categoryId: string }[] }) =>
  entries.map(({ id, categoryId }) => `${id} in ${categoryId}`);

beforeEach(async () => {
  // Some tests move the date with setSystemTime, and it would stay moved for the next one.
  vi.useRealTimers();
  localStorage.clear();
  restart();
  await clearAllCaches();
});

test('one reading serves everybody, also after the next start', async () => {
  await serve(ALL);
  const built = vi.fn();
  const end = onCatalogIndexBuilt(built);
  // Both calls start before either has an index, so they have to share one reading: the same
  // object comes back, and the log has each request once.
  const [index, same] = await Promise.all([
    getCatalogIndex(ACCOUNT, 'series'),
    getCatalogIndex(ACCOUNT, 'series'),
  ]);
  end();
  expect(same).toBe(index);
  expect(names(index)).toEqual(['1 in 1', '3 in 1', '2 in 2', '3 in 2']);
  expect(index.entries[1]).toEqual({
    ...{ id: '3', name: 'EN - Series 3 (2019)', categoryId: '1', tmdbId: '42', dedupKey: 'tmdb:42' },
    ...{ icon: 'c', ext: '', addedAt: 600 },
  });
  expect(built).toHaveBeenCalledExactlyOnceWith('a', 'series');
  expect(await catalogIndexRefreshNeed(ACCOUNT, 'series')).toBe('skip');

  restart();
  // Equal, but no longer compared by identity, as this one comes from the store. The log below
  // still shows just the two requests of the first build.
  expect(await getCatalogIndex(ACCOUNT, 'series')).toEqual(index);
  await warmCatalogIndex(ACCOUNT, 'series');
  expect(await asked()).toEqual(['get_series_categories', 'get_series']);
});

test('who looks for a stored index while the first one is being read gets that', async () => {
  await serve(ALL);
  const reading = getCatalogIndex(ACCOUNT, 'series');
  // The second lookup finds nothing stored, and learns so only when the first reading has ended.
  // It must then take the index built meanwhile instead of asking the provider again.
  vi.mocked(readCatalogIndex).mockImplementationOnce(() => reading.then(() => null));
  expect(await getCatalogIndex(ACCOUNT, 'series')).toBe(await reading);
  expect(await asked()).toEqual(['get_series_categories', 'get_series']);
});

test('a stale index is served at once and read again behind it', async () => {
  await serve([series(1, '1')]);
  await getCatalogIndex(ACCOUNT, 'series');
  vi.setSystemTime(Date.now() + 2 * DAY);
  restart();
  await serve([series(1, '1'), series(2, '1')]);
  // The listener has to be in place before the next lookup, as that one starts the reading it
  // waits for.
  const isBuilt = new Promise<void>((resolve) => {
    const end = onCatalogIndexBuilt(() => {
      end();
      resolve();
    });
  });
  // The provider already has two titles, but the stored index with one is returned without waiting
  // for them.
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1']);
  await isBuilt;
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '2 in 1']);
});

test.each<[string, unknown, unknown]>([
  [
    'a listing that breaks off',
    { status: 200, body: '[{"series_id":9,"category_id":"1"},{"ser' },
    CATEGORIES,
  ],
  ['an account that has ended', { user_info: { auth: 0 } }, { user_info: { auth: 0 } }],
  ['a refusal', { status: 429 }, CATEGORIES],
])('%s: what was known stays, and the next try is later', async (_, listing, categories) => {
  await serve(ALL);
  const before = await getCatalogIndex(ACCOUNT, 'series');
  vi.setSystemTime(Date.now() + 2 * DAY);
  restart();
  await serve(listing, {}, categories);
  await refreshCatalogIndexInBackground(ACCOUNT, 'series');
  const requests = await asked();
  // At most the categories and the whole listing were asked for. None of these failures may lead
  // to a request for each category.
  expect(requests.length).toBeLessThan(3);
  expect(names(await getCatalogIndex(ACCOUNT, 'series')).sort()).toEqual(names(before).sort());
  // The index is still two days old, yet neither call may add a request: the failed attempt holds
  // back the next ones.
  await refreshCatalogIndexInBackground(ACCOUNT, 'series');
  await warmCatalogIndex(ACCOUNT, 'series');
  expect(await asked()).toEqual(requests);
});

test('without a whole listing, categories are read one by one until the provider refuses', async () => {
  // The whole listing answers with an object instead of a list, category 1 with a title, and
  // category 2 refuses.
  await serve({ error: 'no' }, { 1: [series(1, '1')], 2: { status: 403 } });
  const index = await getCatalogIndex(ACCOUNT, 'series');
  expect(await asked()).toEqual(['get_series_categories', 'get_series', 'get_series1', 'get_series2']);
  expect(index.categories).toMatchObject([{ count: 1 }, { count: 0, failed: true }]);
  // A failed category leaves the index incomplete, so even a fresh one doesn't give 'skip'.
  expect(await catalogIndexRefreshNeed(ACCOUNT, 'series')).toBe('missing');

  localStorage.clear(); // a week later
  restart();
  // An empty listing is not taken as the end of all titles. Now category 1 fails and keeps its
  // entry from the last index, while category 2 is filled.
  await serve([], { 1: { error: 'busy' }, 2: [series(2, '2')] });
  expect(names(await rebuildCatalogIndex(ACCOUNT, 'series')).sort()).toEqual(['1 in 1', '2 in 2']);
});

test('a listing that never was whole is read by category the second time', async () => {
  await serve({ status: 200, body: '[{"ser' }, { 1: [series(1, '1')] });
  await expect(getCatalogIndex(ACCOUNT, 'series')).rejects.toThrow(
    'The series listing could not be fetched: The JSON array was cut off',
  );
  // The first attempt failed outright, with no older index to fall back on. This one gets its
  // title from the answer for category 1, although the listing is still cut off.
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1']);
});

test('hidden categories are not indexed until the viewer has them back', async () => {
  setCategoryHidden('a', 'series', '2', true);
  await serve(ALL);
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '3 in 1']);
  expect(names(await rebuildCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '3 in 1']);
  setCategoryHidden('a', 'series', '2', false);
  restart();
  // The stored index has no entries of category 2, so warming has to fetch them although the index
  // is recent.
  await warmCatalogIndex(ACCOUNT, 'series');
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toContain('2 in 2');
});

test('a provider that has nothing but categories of live sport is read again, too', async () => {
  // Leaves only 'SOCCER - Live', still numbered 3. With nothing else on offer it has to be
  // indexed, by the first build and by a rebuild.
  const sport = CATEGORIES.slice(2);
  await serve([series(1, '3')], {}, sport);
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 3']);
  await serve([series(1, '3'), series(2, '3')], {}, sport);
  expect(names(await rebuildCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 3', '2 in 3']);
});

test('nothing is left of an account that is another provider’s now', async () => {
  await serve(ALL);
  // Still running when the account is forgotten below, and its result must not be stored
  // afterwards.
  const reading = getCatalogIndex(ACCOUNT, 'series');
  // This account's id merely begins with 'a', so its records must survive.
  await writeCatalogCache('ab|vod_categories', []);
  // A stored index that can't be read must not keep the account from being forgotten.
  vi.mocked(readCatalogIndex).mockRejectedValueOnce(new TypeError('damaged'));
  await forgetAccountCatalog('a');
  await reading;
  expect(await listCatalogCacheKeys('a')).toEqual(['ab|vod_categories']);
  await serve([series(9, '1')]);
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['9 in 1']);
});

test('hidden, locked and sorted categories keep to their names when their provider numbers them anew', async () => {
  const listOf = (...named: string[]) =>
    named.map((category_name, i) => ({ category_id: `${i + 1}`, category_name }));
  // 'Crime' is there twice, as 3 and 4. Hidden is 'Drama' (1); locked are 'Comedy' (2) and the
  // second 'Crime' (4).
  await serve(ALL, {}, listOf('Drama', 'Comedy', 'Crime', 'Crime'));
  await cachedSeriesCategories(ACCOUNT, new AbortController().signal);
  setCategoryHidden('a', 'series', '1', true);
  setCategoriesLocked('a', 'series', ['2', '4'], true);
  vi.setSystemTime(Date.now() + DAY);
  await serve([series(1, '1'), series(2, '2'), series(3, '3')], {}, listOf('Comedy', 'Drama', 'Crime'));
  // The second round finds the settings already moved to the new numbers and must not move them
  // once more.
  for (let i = 0; i < 2; i++) {
    expect(names(await rebuildCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '3 in 3']);
    expect(Object.fromEntries(categoryPrefs('a', 'series').overrides)).toEqual({
      1: { locked: true },
      2: { hidden: true },
      'name:Crime': { locked: true }, // one of two is gone, perhaps back tomorrow
    });
  }
  vi.setSystemTime(Date.now() + DAY);
  // 'Drama' is gone and its last number, 2, now means 'Crime', which must not be hidden in its
  // place.
  await serve([series(1, '1'), series(2, '2')], {}, listOf('Comedy', 'Crime'));
  expect(names(await rebuildCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '2 in 2']);
});

test('another provider’s categories are hidden and locked by their names, not by the numbers of the one before', async () => {
  await serve(ALL);
  await getCatalogIndex(ACCOUNT, 'series');
  setCategoryHidden('a', 'series', '1', true);
  setCategoriesLocked('a', 'series', ['2'], true);
  await forgetAccountCatalog('a');
  const others = ['Crime', 'Drama', 'Kids'].map((category_name, i) => ({
    category_id: `${i + 1}`,
    category_name,
  }));
  // 'Drama' is 2 here, so hiding moves there from 1 and 'Crime' stays visible. 'Comedy' has no
  // counterpart, and its lock waits under the name.
  await serve([series(1, '1'), series(2, '2'), series(3, '3')], {}, others);
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['1 in 1', '3 in 3']);
  expect([...categoryPrefs('a', 'series').overrides]).toEqual([
    ['2', { hidden: true }],
    ['name:Comedy', { locked: true }],
  ]);
});

test('a locked category is locked again when the account returns from a provider that lacks it', async () => {
  await serve(ALL);
  await getCatalogIndex(ACCOUNT, 'series');
  setCategoriesLocked('a', 'series', ['2'], true);
  const locked = () => lockedOverrideIds(categoryPrefs('a', 'series'));
  const changeTo = async (...categories: string[]) => {
    await forgetAccountCatalog('a');
    const list = categories.map((category_name, i) => ({ category_id: `${i + 1}`, category_name }));
    await serve([series(1, '1')], {}, list);
    await getCatalogIndex(ACCOUNT, 'series');
  };
  await changeTo('Other', 'Another');
  expect(locked()).not.toContain('2');
  // The name is back twice, and both categories get the lock, as the name can't tell which one was
  // meant.
  await changeTo('Comedy', 'Other', 'Comedy');
  expect(locked()).toEqual(['1', '3']);
});

test('a title stays with its copy while a provider leaves that out', async () => {
  // The leading codes are left out of the key, so both are copies under 'title:dune'.
  const copies = [series(1, '1', 'EN - Dune'), series(2, '1', 'DE - Dune')];
  await serve(copies);
  await getCatalogIndex(ACCOUNT, 'series');
  StorageService.setSubtitlePref('vod:a:series:1', { name: 'English', lang: 'en' });
  // Copy 1 is missing for one rebuild. The setting must still be found under its number when it
  // returns.
  await serve(copies.slice(1));
  await rebuildCatalogIndex(ACCOUNT, 'series');
  await serve(copies);
  await rebuildCatalogIndex(ACCOUNT, 'series');
  expect(StorageService.getSubtitlePref('vod:a:series:1')).toMatchObject({ lang: 'en' });
});

test('what the viewer saved stays with its title when that has another number, also at another provider', async () => {
  const entry = {
    accountId: 'a',
    kind: 'series',
    itemId: '1',
    name: '1',
    poster: '',
    rating: '',
    categoryId: '1',
  };
  const listed = () => StorageService.getWatchlist('a', 'series').map(({ itemId }) => itemId);
  const point = {
    accountId: 'a',
    kind: 'episode',
    itemId: '70',
    name: '',
    poster: '',
    ext: 'mkv',
    updatedAt: 1,
  };
  const owner = { kind: 'series', itemId: '1' } as const;
  await serve([series(1, '1', 'EN - Dune'), series(2, '1', 'EN - Rocky'), series(3, '1', 'Gone')]);
  await getCatalogIndex(ACCOUNT, 'series');
  for (const itemId of ['1', '2', '3']) {
    // The falling times put the titles in the order 1, 2, 3, on which the checks of the list rely.
    StorageService.toggleWatchlist({ ...entry, kind: 'series', itemId, addedAt: -Number(itemId) });
  }
  StorageService.setResume({
    ...point,
    kind: 'episode',
    position: 60,
    duration: 6000,
    watchlistOwner: owner,
  });
  StorageService.setSubtitlePref('vod:a:series:2', { name: 'English', lang: 'en' });

  // 'Dune' moves from 1 to 2. 'Rocky' was 2 and now has two copies; the saved one goes to 4, whose
  // full name is the same, not to the German 1.
  await serve([series(2, '1', 'EN - Dune'), series(1, '1', 'DE - Rocky'), series(4, '1', 'EN - Rocky')]);
  await rebuildCatalogIndex(ACCOUNT, 'series');
  expect(listed()).toEqual(['2', '4', '3']);
  // The episode keeps its own number, but its owner has to follow the series from 1 to 2.
  expect(StorageService.getResumeList('a')).toMatchObject([
    { itemId: '70', watchlistOwner: { itemId: '2' } },
  ]);
  expect(StorageService.getSubtitlePref('vod:a:series:4')).toMatchObject({ lang: 'en' });

  await forgetAccountCatalog('a');
  // 'Rocky' moves from 4 to 2. 'Dune' isn't offered and its number 2 is taken, so it is kept as
  // 'title:dune' until some provider has it.
  await serve([series(2, '1', 'EN - Rocky'), series(4, '1', 'Other'), series(3, '1', 'Another')]);
  await getCatalogIndex(ACCOUNT, 'series');
  expect(listed()).toEqual(['title:dune', '2', '3']);

  // Has to come before the caches are cleared, as the bare numbers don't tell later which titles
  // they stood for.
  await keepSavedTitles('a', 'series');
  await clearAllCaches(); // as the viewer can in the settings
  restart();
  // 'Dune' now has a film database number and with it the key 'tmdb:42', but must still be found
  // by its name.
  await serve([series(7, '1', 'EN - Rocky'), { ...series(9, '1', 'EN - Dune'), tmdb: '42' }]);
  await getCatalogIndex(ACCOUNT, 'series');
  expect(listed().slice(0, 2)).toEqual(['9', '7']);
});

test('a saved title is found also when another provider’s catalogue comes piece by piece', async () => {
  await serve([series(1, '1', 'EN - Dune')]);
  await getCatalogIndex(ACCOUNT, 'series');
  StorageService.setSubtitlePref('vod:a:series:1', { name: 'English', lang: 'en' });
  await forgetAccountCatalog('a');
  await serve({ error: 'no' }, { 1: [series(7, '1', 'Other')], 2: { status: 403 } });
  expect(names(await getCatalogIndex(ACCOUNT, 'series'))).toEqual(['7 in 1']);
  // Number 1 is a different title here. The setting has to outlast the incomplete index and then
  // go to 9 by its title.
  const rest = [series(1, '2', 'Another'), series(9, '2', 'EN - Dune')];
  await serve([series(7, '1', 'Other'), ...rest], { 1: [series(7, '1', 'Other')], 2: rest });
  expect(names(await rebuildCatalogIndex(ACCOUNT, 'series'))).toEqual(['7 in 1', '1 in 2', '9 in 2']);
  expect(StorageService.getSubtitlePref('vod:a:series:9')).toMatchObject({ lang: 'en' });
});

test('an index that an earlier version stored in one piece is still read', async () => {
  // The empty key in the first row is worked out from 438631. The '0' in the second counts as no
  // number, so the key becomes the title's; otherwise all films with 0 would pass for copies of
  // one.
  const entries = [
    ['7', 'EN - Dune', '1', '438631', '', '~w500/a.jpg', 'mkv', 5],
    ['8', 'EN - Rocky', '1', '0', 'tmdb:0', '', 'mkv', 5],
  ];
  const categories = [{ id: '1', name: 'Drama', ruleId: '', count: 1 }];
  await writeCatalogCache('a|catalog_index|movies', { packed: 1, entries, categories, rulesVersion: 6 });
  const index = await getCatalogIndex(ACCOUNT, 'movies');
  expect(index.entries).toMatchObject([
    { id: '7', tmdbId: '438631', dedupKey: 'tmdb:438631', ext: 'mkv' },
    { id: '8', tmdbId: '', dedupKey: 'title:rocky' },
  ]);
  expect(await readCatalogIndex('b', 'movies')).toBeNull();
});
