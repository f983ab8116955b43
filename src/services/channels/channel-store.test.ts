import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { clearPlaylistCache, expirePlaylistCache, flushPlaylistCacheWrites } from '../cache/playlist-cache';
import { guideChannelId } from '../guide/guide-channel-id';
import { ALL_CHANNELS, type Channel, FAVORITES, sourceGroupId } from '../playlist/channel';
import type { PlaylistSource } from '../sources/playlist-source';
import { streamKey, urlKey } from '../sources/stream-keys';
import { StorageService } from '../storage/storage-service';
import { channelCustomization } from './channel-customization';
import { ChannelStore } from './channel-store';

/** Answers by host; what isn't listed is out of reach. */
const hosts = new Map<string, (url: URL) => Response | Promise<Response>>();
const requests: string[] = [];

beforeAll(() => StorageService.init());

beforeEach(async () => {
  StorageService.clearAll();
  await StorageService.clearUserData();
  await clearPlaylistCache();
  channelCustomization.reread();
  hosts.clear();
  requests.length = 0;
  vi.stubGlobal('Worker', undefined); // playlists load on the page, where requests can be answered
  vi.stubGlobal('fetch', async (address: string) => {
    const url = new URL(address);
    requests.push(url.host);
    const answer = hosts.get(url.host);
    if (!answer) throw new TypeError('Failed to fetch');
    return answer(url);
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** One channel a line: name, group and address. */
function playlist(header: string, ...channels: [name: string, group: string, url: string][]): () => Response {
  const entries = channels.map(([name, group, url]) => `#EXTINF:-1 group-title="${group}",${name}\n${url}`);
  return () => new Response([`#EXTM3U ${header}`, ...entries].join('\n'));
}

function setSources(...sources: (Partial<PlaylistSource> & { id: string })[]): void {
  StorageService.setPlaylists(sources.map((source) => ({ url: `http://${source.id}.tv/list`, ...source })));
}

const names = (channels: readonly Channel[]) => channels.map(({ name }) => name);

async function nextStart(): Promise<ChannelStore> {
  await flushPlaylistCacheWrites();
  requests.length = 0;
  const store = new ChannelStore();
  await store.load();
  return store;
}

test('sources that share a stream have one channel for it, with the name of the first', async () => {
  hosts.set(
    'a.tv',
    playlist('url-tvg="http://localhost:8080/epg"', ['One', 'A', 'http://s/1'], ['Two', 'A', 'http://s/2']),
  );
  hosts.set(
    'b.tv',
    playlist('url-tvg="http://guide/b"', ['Uno', 'B', 'http://s/1'], ['Three', 'B', 'http://s/3']),
  );
  setSources({ id: 'a' }, { id: 'b', name: 'Second' }, { id: 'gone' });
  const store = new ChannelStore();
  const progress = vi.fn();
  const log = vi.spyOn(console, 'log');
  expect(names(await store.load(progress))).toEqual(['One', 'Two', 'Three']);
  const gain = ['load=2', 'source=m3u', 'channels=2', 'added=1', 'duplicates=1', 'epg=1'];
  expect(log.mock.calls).toContainEqual(expect.arrayContaining(['Playlist source load completed', ...gain]));
  log.mockRestore();
  expect(progress).toHaveBeenLastCalledWith(
    expect.objectContaining({ sourceNumber: 2, sourceCount: 3, channelsProcessed: 4, channelsKept: 4 }),
  );
  expect(names(store.getByGroup(ALL_CHANNELS, 'b'))).toEqual(['One', 'Three']);
  expect(store.getGroupsForPlaylist('b')).toEqual(['A', 'B']);
  expect(store.getGroupCount(sourceGroupId('A'), 'b')).toBe(1);
  expect(store.epgSources).toEqual([
    { url: 'http://a.tv:8080/epg', playlistIds: ['a'], kind: 'm3u' },
    { url: 'http://guide/b', playlistIds: ['b'], kind: 'm3u' },
  ]);
  expect(store.playlistTabs).toContainEqual({ id: 'b', name: 'Second' });

  setSources({ id: 'a', enabled: false }, { id: 'b' });
  expect(names(await store.load())).toEqual(['Uno', 'Three']);
  setSources({ id: 'a', enabled: false });
  expect(await store.load()).toEqual([]);
  expect([store.allSourcesDisabled, store.groups, store.epgSources]).toEqual([true, [], []]);
});

test('the next start reads the cache; a source must fail twice before it is left out of it', async () => {
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  hosts.set('b.tv', playlist('', ['Two', 'B', 'http://s/2']));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  await store.load();
  expect(names((await nextStart()).channels)).toEqual(['One', 'Two']);
  expect(requests).toEqual([]);

  hosts.set('b.tv', () => new Response('<!doctype html><p>We are back soon'));
  expect(names(await store.refresh())).toEqual(['One']);
  expect(StorageService.getPlaylistFailStreaks()).toEqual({ b: 1 });
  expect(names((await nextStart()).channels)).toEqual(['One', 'Two']);
  hosts.delete('b.tv');
  await store.refresh();
  expect(names((await nextStart()).channels)).toEqual(['One']);

  hosts.clear();
  await expirePlaylistCache();
  expect(names((await nextStart()).channels)).toEqual(['One']); // nobody answers: what was known stays
  expect(requests).toEqual(['a.tv', 'b.tv']);
});

test('a start shows an old list until its sources have given another', async () => {
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  setSources({ id: 'a' });
  await new ChannelStore().load();
  await expirePlaylistCache();
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1'], ['Two', 'A', 'http://s/2']));
  const next = new ChannelStore();
  const [onCacheMiss, onRenewed] = [vi.fn(), vi.fn()];
  expect(names(await next.load(undefined, onCacheMiss, onRenewed))).toEqual(['One']);
  await vi.waitFor(() => expect(onRenewed).toHaveBeenCalled());
  expect(names(next.channels)).toEqual(['One', 'Two']);
  expect(onCacheMiss).not.toHaveBeenCalled();

  await expirePlaylistCache();
  hosts.set('a.tv', playlist(''));
  const afterNothing = new ChannelStore();
  await afterNothing.load(undefined, undefined, onRenewed);
  await vi.waitFor(() => expect(onRenewed).toHaveBeenCalledTimes(2));
  expect(names(afterNothing.channels)).toEqual(['One', 'Two']);

  await expirePlaylistCache();
  hosts.clear();
  requests.length = 0;
  const last = new ChannelStore();
  await last.load(undefined, undefined, onRenewed);
  await vi.waitFor(() => expect(onRenewed).toHaveBeenCalledTimes(3));
  expect([names(last.channels), requests]).toEqual([['One', 'Two'], ['a.tv']]); // not asked again at once
});

test('while an old list is being renewed, it stays known which sources had nothing to give', async () => {
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  await store.refresh();
  await store.refresh();
  await expirePlaylistCache();
  const next = new ChannelStore();
  await next.load(undefined, undefined, () => {});
  expect(['a', 'b'].map((id) => next.missingReason(id))).toEqual([null, 'failed']);
});

test('a list that is being renewed is renewed also when the viewer chooses other countries meanwhile', async () => {
  const list = (token: string) =>
    playlist('', ['Eins', '|DE| SPORT', `http://s/1?token=${token}`], ['Un', '|FR| SPORT', 'http://s/2']);
  hosts.set('a.tv', list('old'));
  setSources({ id: 'a' });
  await new ChannelStore().load();
  await flushPlaylistCacheWrites();
  StorageService.setLiveCountries(['FR']);
  await expirePlaylistCache();
  hosts.set('a.tv', () => new Promise(() => {}));
  const store = new ChannelStore();
  await store.load(undefined, undefined, () => {});
  hosts.set('a.tv', list('new'));
  await store.setLiveCountries(['DE']);
  expect(names(store.channels)).toEqual(['Eins']);
  await vi.waitFor(() => expect(store.channels[0]?.url).toBe('http://s/1?token=new'));
});

test('a source that answers with an empty playlist keeps its channels when the viewer reloads, and in the cache', async () => {
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  hosts.set('b.tv', playlist('', ['Two', 'B', 'http://s/2']));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  await store.load();
  hosts.set('b.tv', playlist(''));
  await expirePlaylistCache();
  expect(names(await store.load())).toEqual(['One', 'Two']);
  expect(names((await nextStart()).channels)).toEqual(['One', 'Two']);
});

test('an old list is renewed source by source: one that fails keeps its channels, in the list and in the cache', async () => {
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1'], ['Both', 'A', 'http://s/2']));
  hosts.set('b.tv', playlist('', ['Both', 'B', 'http://s/2'], ['Old', 'B', 'http://s/3?token=1']));
  setSources({ id: 'a' }, { id: 'b' });
  await new ChannelStore().load();
  await flushPlaylistCacheWrites();
  await expirePlaylistCache();
  hosts.delete('a.tv');
  hosts.set('b.tv', playlist('', ['Both', 'B', 'http://s/2'], ['New', 'B', 'http://s/3?token=2']));
  const store = new ChannelStore();
  const onRenewed = vi.fn();
  await store.load(undefined, undefined, onRenewed);
  await vi.waitFor(() => expect(onRenewed).toHaveBeenCalled());
  expect(store.channels.map(({ name, playlistIds }) => [name, playlistIds])).toEqual([
    ['One', ['a']],
    ['Both', ['a', 'b']],
    ['New', ['b']],
  ]);
  await flushPlaylistCacheWrites();
  expect(names(await new ChannelStore().load(undefined, undefined, onRenewed))).toEqual([
    'One',
    'Both',
    'Old',
  ]);
});

test('a provider that has several sources is asked for one after another', async () => {
  let answer = (_response: Response) => {};
  hosts.set('a.tv', ({ pathname }) =>
    pathname === '/1'
      ? new Promise((resolve) => (answer = resolve))
      : playlist('', ['Two', 'A', 'http://s/2'])(),
  );
  setSources({ id: '1', url: 'http://a.tv/1' }, { id: '2', url: 'http://a.tv/2' }, { id: 'b' });
  const load = new ChannelStore().load();
  await vi.waitFor(() => expect(requests).toEqual(['a.tv', 'b.tv']));
  answer(playlist('', ['One', 'A', 'http://s/1'])());
  expect(names(await load)).toEqual(['One', 'Two']);
  expect(requests).toEqual(['a.tv', 'b.tv', 'a.tv']);
});

test('a source that keeps silent holds back no other, and its channels join them in their place', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  let answer = (_response: Response) => {};
  hosts.set('a.tv', () => new Promise((resolve) => (answer = resolve)));
  hosts.set('b.tv', playlist('', ['Two', 'B', 'http://s/2']));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  const load = store.load();
  await vi.waitFor(() => expect(requests).toEqual(['a.tv', 'b.tv']));
  await vi.advanceTimersByTimeAsync(12_000);
  expect(names(await load)).toEqual(['Two']);
  expect([store.missingReason('a'), store.missingReason('b')]).toEqual(['awaited', null]);
  answer(playlist('', ['One', 'A', 'http://s/1'])());
  await vi.waitFor(() => expect(names(store.channels)).toEqual(['One', 'Two']));
  expect(names((await nextStart()).channels)).toEqual(['One', 'Two']);
  expect(requests).toEqual([]);
});

test('a source that is back brings its channels by itself, and takes none away that fails meanwhile', async () => {
  const backOnline = () => dispatchEvent(new Event('online'));
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  await store.load();
  expect([names(store.channels), store.missingReason('b')]).toEqual([['One'], 'failed']);
  await store.refresh();
  const next = await nextStart(); // from the cache, without the source that has failed twice
  hosts.set('b.tv', playlist('', ['Two', 'B', 'http://s/2']));
  hosts.delete('a.tv');
  backOnline();
  await vi.waitFor(() => expect(requests).toContain('a.tv'));
  await vi.waitFor(() => expect(names(next.channels)).toEqual(['One', 'Two']));
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1'], ['Three', 'A', 'http://s/3']));
  await vi.waitFor(() => {
    backOnline();
    expect(names(next.channels)).toEqual(['One', 'Three', 'Two']);
  });
  expect(StorageService.getPlaylistFailStreaks()).toEqual({});
});

test.each([
  ['nothing', ''],
  ['a picture', '\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0'],
  ['a page', '<!doctype html>'],
])('a link that gives %s has failed, and the store knows why', async (_, body) => {
  hosts.set('a.tv', () => new Response(body));
  setSources({ id: 'a' });
  const store = new ChannelStore();
  expect(await store.load()).toEqual([]);
  expect([store.gotNoPlaylist, StorageService.getPlaylistFailStreaks()]).toEqual([true, { a: 1 }]);
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  await store.refresh();
  expect(store.gotNoPlaylist).toBe(false);
});

test('of overlapping loads the newest counts, even when an older one ends last', async () => {
  let answer = (_response: Response) => {};
  hosts.set('a.tv', () => new Promise((resolve) => (answer = resolve)));
  hosts.set('b.tv', playlist('', ['New', 'B', 'http://s/new']));
  setSources({ id: 'a' });
  const store = new ChannelStore();
  const first = store.load();
  await vi.waitFor(() => expect(requests).toEqual(['a.tv']));
  setSources({ id: 'b' });
  expect(names(await store.load())).toEqual(['New']);
  answer(playlist('', ['Old', 'A', 'http://s/old'])());
  expect(names(await first)).toEqual(['New']);
  expect(names(store.channels)).toEqual(['New']);
  expect(names((await nextStart()).channels)).toEqual(['New']);
});

test("the viewer's edits outlive a provider that reorders its list and renews its tokens", async () => {
  const lines = (token: string): [string, string, string][] =>
    ['One', 'Two', 'Three', 'Four'].map((name, index) => [name, 'A', `http://s/${index}?token=${token}`]);
  hosts.set('a.tv', playlist('', ...lines('x')));
  setSources({ id: 'a' });
  const store = new ChannelStore();
  const [one, two, three, four] = (await store.load()).map(streamKey);
  channelCustomization.rename(one!, 'First');
  channelCustomization.setGroup(two!, 'Mine');
  channelCustomization.toggleHidden(three!);
  StorageService.toggleFavorite(four!);
  StorageService.toggleFavorite(one!);

  hosts.set('a.tv', playlist('', ...lines('y').reverse()));
  await store.refresh();
  expect(names(store.channels)).toEqual(['Four', 'Two', 'First']);
  expect(names(store.getByGroup(sourceGroupId('Mine')))).toEqual(['Two']);
  expect(names(store.getByGroup(FAVORITES))).toEqual(['Four', 'First']); // in list order
  expect(store.groups).toEqual(['A', 'Mine']);

  store.setIncludeHidden(true);
  expect(names(store.channels)).toEqual(['Four', 'Three', 'Two', 'First']);
  expect(names(store.getEpgEligibleChannels())).toEqual(['Four', 'Two', 'First']);

  const hidden = store.channels.find(({ name }) => name === 'Three')!;
  channelCustomization.toggleHidden(streamKey(hidden));
  const changed = vi.fn();
  store.onChange(changed); // the guide of the one that came to light is wanted
  store.setIncludeHidden(false);
  expect(names(store.channels)).toContain('Three');
  expect(changed).toHaveBeenCalledOnce();
});

test('groups that the viewer never sorted stay in the order of the provider, whatever is done to channels', async () => {
  const lines: [string, string, string][] = ['News', 'Sport', 'Films', 'News'].map((group, i) => [
    `${i}`,
    group,
    `http://s/${i}`,
  ]);
  hosts.set('a.tv', playlist('', ...lines));
  setSources({ id: 'a' });
  const store = new ChannelStore();
  const [first, second, third] = (await store.load()).map(streamKey);
  const groups = () => [store.groups, store.getGroupsForPlaylist('a')];
  const [news, ...others] = ['News', 'Sport', 'Films'];
  store.moveChannel(third!, first!, false, ALL_CHANNELS);
  expect(groups()).toEqual([
    [news, ...others],
    [news, ...others],
  ]);
  channelCustomization.toggleHidden(first!);
  store.applyCustomization();
  expect([names(store.channels), ...groups()]).toEqual([
    ['2', '1', '3'],
    [news, ...others],
    [news, ...others],
  ]);
  channelCustomization.setGroup(first!, 'Films');
  channelCustomization.setGroup(second!, 'Mine');
  store.applyCustomization();
  expect(store.groups).toEqual(['News', 'Mine', 'Films']);
});

test('a choice of countries', async () => {
  hosts.set(
    'a.tv',
    playlist(
      '',
      ['Eins', '|DE| SPORT', 'http://s/1'],
      ['Zwei', '|DE| GERMANY', 'http://s/2'],
      ['Un', '|FR| SPORT', 'http://s/3'],
      ['Deux', '|FR| FRANCE', 'http://s/4'],
      ['Other', 'Music', 'http://s/5'],
    ),
  );
  setSources({ id: 'a' });
  const store = new ChannelStore();
  await store.load();
  const regions = () => store.getLiveRegions('FR').map(({ region, channelCount }) => [region, channelCount]);
  expect(regions()).toEqual([
    ['FR', 2],
    ['DE', 2],
  ]);

  await store.setLiveCountries(['XX']);
  expect(store.channels).toHaveLength(5); // fits nothing, hides nothing
  const moved = store.channels[2]!;
  channelCustomization.setGroup(streamKey(moved), 'Mine');
  await store.setLiveCountries(['DE']);
  expect(names(store.channels)).toEqual(['Eins', 'Zwei', 'Un', 'Other']);
  expect(regions()).toEqual([
    ['FR', 2],
    ['DE', 2],
  ]);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 }); // the cache is too old for a start
  requests.length = 0;
  await store.setLiveCountries(['DE', 'FR']);
  vi.useRealTimers();
  expect(names(store.channels)).toEqual(['Eins', 'Zwei', 'Un', 'Deux', 'Other']);
  expect(requests).toEqual([]);
  expect(store.channels[2]).toBe(moved);
});

test('channels by their keys', async () => {
  hosts.set(
    'a.tv',
    playlist(
      '',
      ['One', 'A', 'http://s/1?a=1'],
      ['Two', 'A', 'http://s/1?a=2'],
      ['Three', 'A', 'http://s/3?a=1'],
    ),
  );
  setSources({ id: 'a' });
  const store = new ChannelStore();
  const [one, , three] = await store.load();
  expect(store.resolveChannelKey(streamKey(one!))).toEqual({ channel: one, index: 0 });
  expect(store.resolveChannelKey(urlKey(one!))).toBeNull(); // two channels have it
  expect(store.resolveChannelKey(urlKey(three!))?.index).toBe(2);
  expect(store.resolveLastChannelIndex(urlKey(one!), 1)).toBe(-1);
  expect(store.resolveLastChannelIndex(urlKey(three!), 1)).toBe(2);
  expect(store.resolveLastChannelIndex('', 1)).toBe(1);
  expect([store.indexOf(three!), store.indexOf({ ...three! }), store.indexOfKey('')]).toEqual([2, -1, -1]);
  expect(names(store.searchLocalRanked('thr', 5).items)).toEqual(['Three']);
  expect(store.searchLocalRanked(' ', 5)).toEqual({ items: [], hasMore: false });
});

/** An account with three live streams, the first two archived. */
function xtreamAnswer(get: () => Response): (url: URL) => Response {
  const streams = [1, 2, 3].map((id) => ({
    stream_id: id,
    name: `Live ${id}`,
    category_id: 5,
    tv_archive: id < 3 ? 1 : 0,
    tv_archive_duration: 4,
  }));
  return ({ pathname, searchParams }) => {
    if (pathname === '/get.php') return get();
    switch (searchParams.get('action')) {
      case 'get_live_streams':
        return Response.json(streams);
      case 'get_live_categories':
        return Response.json([{ category_id: '5', category_name: 'News' }]);
      default:
        return Response.json({
          user_info: { allowed_output_formats: ['m3u8'] },
          server_info: { timezone: 'Europe/Rome' },
        });
    }
  };
}

const account = (id: string): Partial<PlaylistSource> & { id: string } => ({
  id,
  url: `${id}.tv`,
  source: 'xtream',
  xtream: { username: 'u', password: 'p', liveOutput: 'auto' },
});

test("an account's playlist keeps its live channels, and its archive is marked", async () => {
  const get = playlist(
    '',
    ['Eins', 'A', 'http://x.tv/live/u/p/1.m3u8'],
    ['Film', 'VOD', 'http://x.tv/movie/u/p/1.mp4'],
    ['Drei', 'A', 'http://x.tv/live/u/p/3.m3u8'],
  );
  hosts.set('x.tv', xtreamAnswer(get));
  setSources(account('x'));
  const store = new ChannelStore();
  expect(await store.load()).toMatchObject([
    {
      name: 'Eins',
      catchup: 'xtream',
      catchupSource: 'http://x.tv/timeshift/u/p/{duration}/{start}/1.m3u8',
      catchupDays: 4,
      catchupAccountId: 'x',
      catchupTimeZone: 'Europe/Rome',
    },
    { name: 'Drei', catchupSource: '' },
  ]);
  expect(store.epgSources).toEqual([
    { url: 'http://x.tv/xmltv.php?username=u&password=p', playlistIds: ['x'], kind: 'xtream' },
  ]);
});

test('the archive stays known while the provider gives nothing but its playlist, in another format', async () => {
  const playlistAs = (format: string) =>
    playlist('', ['Eins', 'A', `http://archive.tv/live/u/p/1.${format}`], ['Drei', 'A', 'http://s/3']);
  hosts.set('archive.tv', xtreamAnswer(playlistAs('m3u8')));
  setSources(account('archive'));
  const store = new ChannelStore();
  const { catchupDays, catchupSource, catchupTimeZone } = (await store.load())[0]!;
  expect([catchupDays, catchupTimeZone]).toEqual([4, 'Europe/Rome']);
  await flushPlaylistCacheWrites();
  hosts.set('archive.tv', ({ pathname }) =>
    pathname === '/get.php' ? playlistAs('ts')() : new Response('', { status: 500 }),
  );
  await store.refresh();
  expect((await nextStart()).channels).toMatchObject([
    { url: 'http://archive.tv/live/u/p/1.ts', catchupDays, catchupSource, catchupTimeZone },
    { name: 'Drei', catchupSource: '' },
  ]);
});

test.each([
  ['fails', () => new Response('', { status: 500 })],
  ['is empty', () => new Response('#EXTM3U')],
])("when an account's playlist %s, its catalogue gives the channels", async (what, get) => {
  const id = what.replace(' ', '-'); // the request gate remembers hosts
  hosts.set(`${id}.tv`, xtreamAnswer(get));
  setSources(account(id));
  const store = new ChannelStore();
  expect(names(await store.load())).toEqual(['Live 1', 'Live 2', 'Live 3']);
  expect(store.groups).toEqual(['News']);
  expect(StorageService.getPlaylistFailStreaks()).toEqual({});
});

test.each([
  ['fails', () => new Response('', { status: 500 })],
  ['is empty', () => Response.json([])],
])(
  "when an account's live catalogue %s, its films and episodes are still no channels",
  async (what, catalog) => {
    const id = `catalog-${what.replace(' ', '-')}`;
    const get = playlist(
      '',
      ['Eins', 'A', 'http://x.tv/live/u/p/1.m3u8'],
      ['Film', 'VOD', 'http://x.tv/movie/u/p/1.mp4'],
      ['Folge', 'VOD', 'http://x.tv/series/u/p/2.mkv'],
      ['Zwei', 'A', 'http://x.tv/u/p/2'],
    );
    const answer = xtreamAnswer(get);
    const isCatalog = (url: URL) => url.searchParams.get('action') === 'get_live_streams';
    hosts.set(`${id}.tv`, (url) => (isCatalog(url) ? catalog() : answer(url)));
    hosts.set('plain.tv', get);
    setSources(account(id));
    expect(names(await new ChannelStore().load())).toEqual(['Eins', 'Zwei']);
    setSources({ id: 'plain' });
    expect(names(await new ChannelStore().load())).toEqual(['Eins', 'Film', 'Folge', 'Zwei']);
  },
);

test.each([
  ['that has ended', { auth: 1, status: 'Expired' }, 'failed'],
  ['with films only', { auth: 1, status: 'Active' }, null],
])('an account %s gives no channels', async (what, info, reason) => {
  const id = what.replaceAll(' ', '-');
  const lists = () => new Response('#EXTM3U');
  const ofAccount = (url: URL) => Response.json(url.searchParams.has('action') ? [] : { user_info: info });
  hosts.set(`${id}.tv`, (url) => (url.pathname === '/get.php' ? lists() : ofAccount(url)));
  setSources(account(id));
  const store = new ChannelStore();
  expect(await store.load()).toEqual([]);
  expect(store.missingReason(id)).toBe(reason);
});

test('a moved channel changes the lists as building all of them anew would', async () => {
  const lines = Array.from({ length: 12 }, (_, i) => [`${i}`, `Group ${i % 4}`, `http://s/${i}`] as const);
  hosts.set('a.tv', playlist('', ...lines.slice(0, 8).map(([...line]) => line)));
  hosts.set('b.tv', playlist('', ...lines.slice(4).map(([...line]) => line)));
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  await store.load();
  channelCustomization.addCustomGroup('Mine');
  store.applyCustomization();
  const state = () =>
    ['', 'a', 'b'].map((source) => [
      store.getGroupsForPlaylist(source),
      [ALL_CHANNELS, sourceGroupId('Group 1'), sourceGroupId('Group 3')].map((group) =>
        names(store.getByGroup(group, source)),
      ),
      store.channels.map((channel) => store.indexOf(channel)),
    ]);
  for (const [from, to, after] of [
    [0, 1, true],
    [5, 0, false],
    [11, 2, true],
    [1, 11, true],
    [3, 9, false],
  ] as const) {
    const keys = store.channels.map(streamKey);
    store.moveChannel(keys[from]!, keys[to]!, after, ALL_CHANNELS);
    const moved = state();
    store.applyCustomization();
    expect(moved).toEqual(state());
  }
  expect(names(store.channels)).not.toEqual(lines.map(([name]) => name));
});

test('what belongs to the channels of an account outlives a new login, server and format, and its removal', async () => {
  const account = { id: 'x', name: 'X', source: 'xtream' } as const;
  const logins = ['/ann/old', '/ann/new', '/bob/new'];
  const answer = ({ origin, pathname, searchParams }: URL) => {
    const login = `/${searchParams.get('username')}/${searchParams.get('password')}`;
    if (pathname !== '/get.php' || !logins.includes(login)) return new Response('', { status: 403 });
    const urlOf = (id: number) => `${origin}/live${login}/${id}.${searchParams.get('output')}`;
    return playlist('', ['One', 'A', urlOf(1)], ['Two', 'A', urlOf(2)], ['Three', 'A', urlOf(3)])();
  };
  for (const host of ['p.tv', 'q.tv']) hosts.set(host, answer);
  const load = async (url: string, username: string, password: string, liveOutput: 'ts' | 'm3u8' = 'ts') => {
    setSources({ ...account, url, xtream: { username, password, liveOutput } });
    return nextStart();
  };
  const before = await load('http://p.tv', 'ann', 'old');
  const [one, two, three] = before.allChannels.map(streamKey) as [string, string, string];
  StorageService.setFavorites([two]);
  channelCustomization.rename(one, 'My One');
  channelCustomization.moveChannel([one, two, three], three, one, false);
  channelCustomization.setEpgChannel(two, guideChannelId(before.epgSources[0]!.url, 'two.tv'));
  StorageService.setEpgOffsets({ [before.epgSources[0]!.url]: 60 });

  let store = before;
  for (const [url, username, password, format] of [
    ['http://p.tv', 'ann', 'old', 'm3u8'],
    ['http://p.tv', 'ann', 'typo'],
    ['http://p.tv', 'ann', 'new'],
    ['http://q.tv', 'bob', 'new'],
  ] as const) {
    store = await load(url, username, password, format);
    expect(names(store.channels)).toEqual(password === 'typo' ? [] : ['Three', 'My One', 'Two']);
  }
  expect(names(store.getByGroup(FAVORITES))).toEqual(['Two']);
  const guide = store.epgSources[0]!.url;
  expect(channelCustomization.epgChannelIds()).toEqual([guideChannelId(guide, 'two.tv')]);
  expect(StorageService.getEpgOffsets()).toEqual({ [guide]: 60 });

  StorageService.setPlaylists([]);
  setSources({ ...account, id: 'anew', url: 'http://q.tv', xtream: { username: 'bob', password: 'new' } });
  expect(StorageService.getPlaylists()[0]?.id).toBe('x');
});

test('favourites also follow back to a cached list, which stays when another source fails', async () => {
  let format = 'ts';
  hosts.set('p.tv', ({ pathname }) =>
    pathname === '/get.php'
      ? playlist('', ['One', 'A', `http://p.tv/live/ann/secret/1.${format}`])()
      : new Response('', { status: 403 }),
  );
  hosts.set('b.tv', playlist('', ['Two', 'B', 'http://s/2']));
  const xtream = { username: 'ann', password: 'secret' };
  setSources({ id: 'x', url: 'http://p.tv', source: 'xtream', xtream }, { id: 'b' });
  const store = new ChannelStore();
  StorageService.setFavorites((await store.load()).map(streamKey));

  format = 'm3u8';
  hosts.delete('b.tv');
  await store.refresh();
  expect(names(store.getByGroup(FAVORITES))).toEqual(['One']);
  expect(names((await nextStart()).getByGroup(FAVORITES))).toEqual(['One', 'Two']);
});

test('favourites and edits keep to their channels when a provider, or another one, numbers its streams anew', async () => {
  const serve = (host: string, ...channels: [name: string, number: number][]) => {
    const urlOf = (id: number) => `http://${host}/live/ann/pw/${id}.ts`;
    hosts.set(
      host,
      playlist('', ...channels.map(([name, id]): [string, string, string] => [name, 'A', urlOf(id)])),
    );
  };
  const account = { id: 'x', source: 'xtream', xtream: { username: 'ann', password: 'pw' } } as const;
  setSources({ ...account, url: 'http://p.tv' }, { id: 'b' });
  serve('p.tv', ['One', 1], ['Two', 2], ['Three', 3], ['Four', 4]);
  hosts.set('b.tv', playlist('', ['Other', 'B', 'http://s/2']));
  const store = new ChannelStore();
  const [one, two] = (await store.load()).map(streamKey) as [string, string];
  StorageService.setFavorites([two]);
  channelCustomization.rename(one, 'My One');
  channelCustomization.rename(two, 'My Two');
  const marked = async (current: ChannelStore) => [
    names(current.getByGroup(FAVORITES)),
    names(current.channels).filter((name) => name.startsWith('My')),
  ];

  serve('p.tv', ['New', 1], ['One', 2], ['Two', 3], ['Three', 4], ['Four', 5]);
  hosts.delete('b.tv'); // so that this list is not cached
  await store.refresh();
  expect(await marked(store)).toEqual([['My Two'], ['My One', 'My Two']]);
  await flushPlaylistCacheWrites();
  const next = new ChannelStore();
  await next.load(undefined, undefined, () => {}); // the cached list has others under these numbers
  expect(names(next.channels)).toEqual(names(store.channels));
  expect(await marked(await nextStart())).toEqual([['My Two'], ['My One', 'My Two']]);

  setSources({ ...account, url: 'http://q.tv' }, { id: 'b' });
  serve('q.tv', ['Two', 1], ['Three', 2], ['One', 3], ['Four', 4]);
  await store.refresh();
  expect(await marked(store)).toEqual([['My Two'], ['My Two', 'My One']]);
});

test('channels get new numbers while their provider is away, or while their country is not chosen', async () => {
  const serve = (kind: string, german = '|DE| NEWS') =>
    hosts.set(
      'b.tv',
      playlist('', ['Eins', german, `http://s/${kind}/1`], ['Un', '|FR| NEWS', `http://s/${kind}/2`]),
    );
  hosts.set('a.tv', playlist('', ['One', 'A', 'http://s/1']));
  serve('old');
  setSources({ id: 'a' }, { id: 'b' });
  const store = new ChannelStore();
  const [, eins, un] = await store.load();
  StorageService.setFavorites([streamKey(eins!)]);
  channelCustomization.setGroup(streamKey(un!), 'Mine');

  hosts.delete('b.tv');
  expect(names(await store.refresh())).toEqual(['One']);
  serve('new');
  await store.refresh();
  expect(names(store.getByGroup(FAVORITES))).toEqual(['Eins']);

  await store.setLiveCountries(['DE']);
  serve('newest');
  await store.refresh();
  expect(names(store.getByGroup(sourceGroupId('Mine')))).toEqual(['Un']);

  await store.setLiveCountries(null);
  StorageService.setFavorites([streamKey(store.channels.find(({ name }) => name === 'Eins')!)]);
  channelCustomization.setGroupsLocked(['|DE| NEWS'], true);
  await flushPlaylistCacheWrites();
  await store.setLiveCountries(['FR']);
  serve('after', '|DE| ALL NEWS');
  await store.refresh();
  await store.setLiveCountries(null);
  expect(names(store.getByGroup(FAVORITES))).toEqual(['Eins']);
  expect(channelCustomization.lockedGroupKeys()).toEqual(['|DE| ALL NEWS']);
});

test.each<[string, (list: (...names: string[]) => void, store: ChannelStore) => unknown]>([
  ['the cache was cleared', () => clearPlaylistCache()],
  [
    'it was away for so long that it had left the cache',
    async (_, store) => {
      hosts.delete('a.tv');
      await store.refresh();
      await store.refresh();
    },
  ],
  [
    'it gave half a list',
    async (list, store) => {
      list('One');
      await store.refresh();
    },
  ],
])('favourites and edits find their channels under new numbers after %s', async (_, happen) => {
  let start = 1;
  const list = (...channels: string[]) =>
    hosts.set(
      'a.tv',
      playlist(
        '',
        ...channels.map((name, i): [string, string, string] => [name, 'A', `http://s/${start + i}`]),
      ),
    );
  hosts.set('b.tv', playlist('', ['Other', 'B', 'http://s/0']));
  setSources({ id: 'a' }, { id: 'b' });
  const all = ['One', 'Two', 'Three', 'Four'];
  list(...all);
  const store = new ChannelStore();
  const [one, two] = (await store.load()).map(streamKey) as [string, string];
  StorageService.setFavorites([two]);
  channelCustomization.rename(one, 'My One');
  await nextStart();
  await happen(list, store);
  start = 2;
  list(...all);
  await flushPlaylistCacheWrites();
  await expirePlaylistCache();
  const next = await nextStart();
  expect(names(next.getByGroup(FAVORITES))).toEqual(['Two']);
  expect(names(next.channels)).toEqual(['My One', 'Two', 'Three', 'Four', 'Other']);
});

test.each([
  ['a link', 'p.tv', 'bob'],
  ['an account', 'p.tv', 'bob'],
  ['an account', 'q.tv', 'ann'],
])(
  'favourites find their channels when %s is removed and added again: at %s for %s',
  async (kind, server, user) => {
    const sourceOf = (host: string, username: string, password: string) => {
      const urlOf = (id: number) => `http://${host}/${username}/${password}/${id}.ts`;
      const answer = playlist('', ['Zero', 'A', urlOf(3)], ['One', 'A', urlOf(1)]);
      const refusal = () => new Response('', { status: 403 });
      hosts.set(host, ({ pathname }) => (pathname === '/get.php' ? answer() : refusal()));
      if (kind === 'a link')
        return { url: `http://${host}/get.php?username=${username}&password=${password}` };
      return { url: `http://${host}`, source: 'xtream', xtream: { username, password } } as const;
    };
    setSources({ id: 'x', ...sourceOf('p.tv', 'ann', 'secret') });
    const store = new ChannelStore();
    StorageService.setFavorites([streamKey((await store.load())[1]!)]);
    await nextStart();

    setSources();
    await store.load();
    setSources({ id: 'y', ...sourceOf(server, user, 'new') });
    expect(JSON.stringify(StorageService.getFormerAccounts())).not.toContain('secret');
    expect(names((await nextStart()).getByGroup(FAVORITES))).toEqual(['One']);
  },
);

test('a favourite that is missing for a while does not go over to its namesake in a country that was not chosen', async () => {
  const german = ['News', 'Eins', 'Zwei'].map((name): [string, string, string] => [
    name,
    '|DE| SPORT',
    `http://s/de/${name}`,
  ]);
  const french: [string, string, string] = ['News', '|FR| SPORT', 'http://s/fr'];
  hosts.set('a.tv', playlist('', ...german, french));
  setSources({ id: 'a' });
  StorageService.setLiveCountries(['DE']);
  const store = new ChannelStore();
  const [news] = await store.load();
  StorageService.setFavorites([streamKey(news!)]);
  hosts.set('a.tv', playlist('', german[2]!, french));
  await store.refresh();
  hosts.set('a.tv', playlist('', ...german, french));
  await store.refresh();
  expect(names(store.getByGroup(FAVORITES))).toEqual(['News']);

  hosts.set('a.tv', playlist('', french)); // nothing of the chosen country
  await store.refresh();
  expect(StorageService.getFavorites()).toEqual([streamKey(news!)]);
  StorageService.setLiveCountries(null);
  await clearPlaylistCache();
  await new ChannelStore().load();
  expect(StorageService.getFavorites()).toEqual([streamKey(news!)]);
});

test('a group that its provider renames stays hidden, locked, named and in its place', async () => {
  const serve = (...groups: string[]) => {
    const inGroup = (group: string, i: number): [string, string, string][] =>
      [1, 2, 3].map((n) => [`${i}.${n}`, group, `http://s/${i}/${n}`]);
    hosts.set('a.tv', playlist('', ...groups.flatMap(inGroup)));
  };
  setSources({ id: 'a' });
  serve('News', 'Sport', 'Late', 'Kids');
  const store = new ChannelStore();
  const [first] = await store.load();
  channelCustomization.setGroupsHidden(['Sport'], true);
  channelCustomization.setGroupsLocked(['Late'], true);
  channelCustomization.renameGroup('Kids', 'For Ann');
  channelCustomization.moveGroup(['News', 'Sport', 'Late', 'Kids'], 'Kids', 'News', false);
  channelCustomization.setGroup(streamKey(first!), 'Kids');

  serve('News', 'UK | Sport', 'UK | Late', 'UK | Kids');
  await store.refresh();
  expect(store.groups).toEqual(['For Ann', 'News', 'UK | Late']);
  expect(names(store.getByGroup(sourceGroupId('For Ann')))).toContain('0.1');
  expect(channelCustomization.lockedGroupKeys()).toEqual(['UK | Late']);

  serve('News', 'Rest', 'Rest', 'UK | Kids'); // two groups became one: that isn't any of them
  await store.refresh();
  expect(store.groups).toEqual(['For Ann', 'News', 'Rest']);
});

test('corrections of a guide, and channels that were given a programme of it, outlive its new address', async () => {
  const serve = (token: string) =>
    hosts.set(
      'a.tv',
      playlist(`url-tvg="http://g.tv/all?token=${token},http://g.tv/more"`, [
        'One',
        'A',
        `http://s/${token}/1`,
      ]),
    );
  setSources({ id: 'a' });
  serve('old');
  const store = new ChannelStore();
  const [one] = await store.load();
  StorageService.setEpgOffsets({ 'http://g.tv/all?token=old': 60, 'http://g.tv/more': 30 });
  channelCustomization.setEpgChannel(streamKey(one!), guideChannelId('http://g.tv/all?token=old', 'one.tv'));

  serve('new');
  await store.refresh();
  expect(StorageService.getEpgOffsets()).toEqual({ 'http://g.tv/all?token=new': 60, 'http://g.tv/more': 30 });
  expect(channelCustomization.overrideFor(streamKey(store.channels[0]!))).toEqual({
    epgChannelId: guideChannelId('http://g.tv/all?token=new', 'one.tv'),
  });

  hosts.set(
    'a.tv',
    playlist('url-tvg="http://other.tv/all,http://g.tv/more"', ['One', 'A', 'http://s/new/1']),
  );
  await store.refresh(); // another guide may be right where the former one was not
  expect(StorageService.getEpgOffsets()).toEqual({ 'http://g.tv/all?token=new': 60, 'http://g.tv/more': 30 });

  await clearPlaylistCache();
  serve('newer');
  await nextStart();
  expect(StorageService.getEpgOffsets()).toEqual({
    'http://g.tv/all?token=newer': 60,
    'http://g.tv/more': 30,
  });
  expect(channelCustomization.epgChannelIds()).toEqual([
    guideChannelId('http://g.tv/all?token=newer', 'one.tv'),
  ]);
});
