/*
 * Drives a SearchSession against canned provider answers, through the catalog index, channel
 * store, guide store and search lists that it really uses. Setup fills those stores first and
 * opens the session last, then polls until the lists, which are read and sent in the background,
 * can all be searched. The tests share the module-level session and ask through one helper that
 * flattens the four kinds of results into names. They cover both places where a search can run,
 * hidden copies, a lost worker and a renewed film list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { rebuildCatalogIndex } from '../catalog/catalog-index';
import { channelStore } from '../channels/channel-store';
import { epgStore } from '../guide/epg-store';
import { channel, programmeXml, sendGuide } from '../guide/guide.fixture';
import type { PlaylistSource } from '../sources/playlist-source';
import { StorageService } from '../storage/storage-service';
import { terminateAppWorker } from '../worker/app-worker';
import { SearchSession } from './search-session';

const ACCOUNT: PlaylistSource = {
  ...{ id: 'searched', url: provider, source: 'xtream', xtream: { username: 'alice', password: 's3cret' } },
};
const FILMS = [
  'EN - The Paper Harbour (1967)',
  'DE - The Paper Harbour (1967)',
  'EN - Harbour Lights (1999)',
  'DE - Nur im Hafen (2001)',
];
/**
 * The first two share a guide id and count as one station, so a search that hits both must show
 * the first name alone.
 */
const CHANNELS = [
  channel('UK: Café Royal HD', { id: 'royal' }),
  channel('UK: Café Royal SD', { id: 'royal' }),
  channel('Harbour News', { id: 'news' }),
];

let session: SearchSession;

beforeEach(async () => {
  const answer = (value: unknown) => ({ status: 200, body: JSON.stringify(value) });
  await setAnswer('*action=get_vod_categories', answer([{ category_id: '1', category_name: 'Drama' }]));
  await setAnswer('*action=get_series_categories', answer([{ category_id: '1', category_name: 'Drama' }]));
  const films = FILMS.map((name, i) => ({ stream_id: i + 1, name, category_id: '1' }));
  await setAnswer('*action=get_vod_streams', answer(films));
  await setAnswer('*action=get_series', answer([{ series_id: 9, name: 'Harbour Street', category_id: '1' }]));
  await rebuildCatalogIndex(ACCOUNT, 'movies');
  const guide = await sendGuide(
    programmeXml('royal', 'Cooking by the Harbour'),
    programmeXml('news', 'Headlines'),
  );
  // Storage is keyed by the account, so the tag that one test hides would otherwise still hide
  // films in the next.
  StorageService.setHiddenVersionTags(ACCOUNT.id, []);
  await channelStore.holdChannels({ channels: CHANNELS, epgSources: [] }, () => true);
  await epgStore.load([{ url: guide.url, playlistIds: ['a'], kind: 'm3u' }], CHANNELS);
  session = new SearchSession({ onChange() {} });
  session.open(ACCOUNT);
  // Six are two films, one series, one channel and two programmes. `open` returns before its lists
  // are read, so earlier polls may find fewer.
  await expect.poll(() => search('harbour')).toHaveLength(6);
});

afterEach(() => {
  session.close();
  vi.unstubAllGlobals();
  terminateAppWorker();
});

/** The names of all results, kind by kind. */
async function search(text: string): Promise<string[]> {
  await session.search(text);
  const { movies, series, channels, programmes } = session.results;
  return [
    ...[...movies.items, ...series.items].map(({ displayName }) => displayName),
    ...channels.items.map(({ name }) => name),
    ...programmes.items.map(({ programme }) => programme.title),
  ];
}

test.each(['the worker', 'the page'])(
  '%s finds what was meant, each station and title once',
  async (place) => {
    if (place === 'the page') {
      terminateAppWorker();
      // Stubbing the constructor doesn't stop a worker that already runs, so that one is
      // terminated first. The query then has to end in the fallback of `SearchedLists.find`, which
      // searches on the page.
      vi.stubGlobal('Worker', undefined);
    }
    expect(await search('harbour')).toEqual([
      'Harbour Lights',
      'The Paper Harbour',
      'Harbour Street',
      'Harbour News',
      'Headlines', // on a channel that begins with the word
      'Cooking by the Harbour',
    ]);
    expect(await search('harbour paper')).toEqual(['The Paper Harbour']);
    // Each word has one slip: two neighbours swapped in the first, a letter left out of the
    // second.
    expect(await search('papre harbur')).toEqual(['The Paper Harbour']);
    // The programme's own title lacks the word; it is found by the name of its channel, which is
    // among its searched fields.
    expect(await search('cafe')).toEqual([CHANNELS[0]!.name, 'Cooking by the Harbour']);
    expect(await search('nothing like it')).toEqual([]);
  },
);

test('a kind of copies that the viewer hides is not found any more, also while the library is read again', async () => {
  expect(await search('hafen')).toEqual(['Nur im Hafen']);
  StorageService.setHiddenVersionTags(ACCOUNT.id, ['DE']);
  // Opening again notices the changed visibility key and drops the old films at once, before the
  // new list is read. That is why the next line needs no poll.
  session.open(ACCOUNT);
  expect(await search('hafen')).toEqual([]);
  await expect.poll(() => search('paper')).toEqual(['The Paper Harbour']);
  expect(await search('hafen')).toEqual([]);
});

test('while a new worker is being told what there is, finding nothing means nothing yet', async () => {
  session.close();
  terminateAppWorker();
  session.open(ACCOUNT);
  const found = await search('harbour');
  expect(session.isLoadingLibrary || found.length === 6).toBe(true);
  // The session asks again before it stops counting as loading, so the results are complete here
  // without another search.
  await expect.poll(() => session.isLoadingLibrary).toBe(false);
  expect(session.results.movies.items).toHaveLength(2);
});

test('films that the provider adds are found once its list was read anew', async () => {
  const film = { stream_id: 1, name: 'EN - Winter Harbour', category_id: '1' };
  await setAnswer('*action=get_vod_streams', { status: 200, body: JSON.stringify([film]) });
  await rebuildCatalogIndex(ACCOUNT, 'movies');
  // The earlier films stay searchable until the new list has been taken, hence the poll.
  await expect.poll(() => search('winter')).toEqual(['Winter Harbour']);
});
