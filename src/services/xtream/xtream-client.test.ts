/*
 * Checks the record readers on loosely typed answers, then the client on top of them with a
 * stubbed fetch. The reader tests pass plain objects and need no network. The client tests go
 * through provider, which answers by the action in the address and notes each action asked, so
 * they can check what was sent as well as what came back. The request gate is shared by all
 * clients and keeps its state between tests, so a host name must not be used twice.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createXtreamClient, playlistFromLiveCatalog } from './xtream-client';
import {
  readAccountInfo,
  readArchiveListings,
  readLiveStreams,
  readSeriesInfo,
  readServerClock,
  readVodInfo,
} from './xtream-records';

test('accounts and clocks', () => {
  const account = (user: object) => readAccountInfo({ user_info: user });
  expect(
    account({ auth: '1', exp_date: '1700000000', max_connections: '2', allowed_output_formats: ['m3u8', 5] }),
  ).toEqual({
    auth: true,
    status: '',
    expiresAt: 1700000000,
    maxConnections: 2,
    activeConnections: 0,
    allowedOutputFormats: ['m3u8'],
  });
  // Each of these reads as 0 or as no number, which stands for an account without an end.
  for (const exp_date of ['0', '', null, undefined]) expect(account({ exp_date })?.expiresAt).toBeNull();
  expect(readAccountInfo([])).toBeNull();

  const clock = (time_now: unknown, timestamp_now: unknown) =>
    readServerClock({ server_info: { timezone: 'Europe/Paris', time_now, timestamp_now } })?.offsetMinutes;
  const now = Date.UTC(2024, 0, 1, 12) / 1000;
  // 13:00:20 against 12:00:00 UTC is 60 minutes and 20 seconds, rounded to 60.
  expect(clock('2024-01-01 13:00:20', String(now))).toBe(60);
  // A T between date and time is accepted, and missing seconds count as 0: 11:30 less 12:00 gives
  // -30.
  expect(clock('2024-01-01T11:30', now)).toBe(-30);
  expect(clock('2024-01-01 13:00:20', undefined)).toBeNull();
  expect(clock('noon', now)).toBeNull();
});

test('rows without their id, or that are no rows, are left out', () => {
  // Just the first row has an id. Its number becomes text, its null name an empty one, and its
  // duration of -3 is raised to 0.
  const rows = [
    { stream_id: 7, name: null, tv_archive: '1', tv_archive_duration: '-3' },
    { name: 'x' },
    null,
    5,
  ];
  expect(readLiveStreams(rows)).toMatchObject([
    { streamId: '7', name: '', archive: true, archiveDurationDays: 0 },
  ]);
  // The third listing stops when it starts and is dropped. The second doesn't mention an archive,
  // which reads as null rather than false.
  const listings = [
    { start_timestamp: '10', stop_timestamp: '20', has_archive: 0 },
    { start_timestamp: 20, stop_timestamp: 30 },
    { start_timestamp: 30, stop_timestamp: 30 },
  ];
  expect(readArchiveListings({ epg_listings: listings })).toEqual([
    { start: 10, stop: 20, hasArchive: false },
    { start: 20, stop: 30, hasArchive: null },
  ]);
  // No table at all is null, unlike a table without rows.
  expect(readArchiveListings({})).toBeNull();
});

test('films and series', () => {
  const film = (info: object) => readVodInfo({ info });
  // Only one leading tt is removed, in either case, so TTtt12 leaves tt12. The duration is trimmed
  // and read as 3600 + 0 + 30 = 3630.
  expect(
    film({ releasedate: '1999-03-31', imdb_id: 'TTtt12', duration: ' 01:00:30 ', cover_big: 'c' }),
  ).toMatchObject({
    year: 1999,
    imdbId: 'tt12',
    durationSecs: 3630,
    poster: 'c',
  });
  // A duration of zero says nothing, so duration_secs is used. The subtitle with the ftp address
  // is dropped; the scheme check ignores case.
  expect(
    film({ duration: '00:00:00', duration_secs: '95', subtitles: [{ url: 'ftp://x' }, { url: 'HTTP://x' }] }),
  ).toMatchObject({
    durationSecs: 95,
    year: 0,
    subtitles: [{ url: 'HTTP://x' }],
  });
  // Season 10 stays listed although it has no episodes. The row without an id is dropped, and the
  // other takes season 2 from its key, as it names none itself.
  const episodes = {
    10: [],
    2: [{ id: 5, episode_num: '3', info: { video: { codec_name: 'H264', width: 1920 } } }, {}],
  };
  const series = readSeriesInfo({ episodes, info: { description: 'd' } });
  expect(series).toMatchObject({ seasons: [2, 10], about: { plot: 'd' } });
  expect(series?.episodesBySeason.get(2)).toMatchObject([
    { id: '5', season: 2, episode: 3, video: { codec: 'h264', width: 1920, height: 0 } },
  ]);
});

// In a list, an episode's own season comes before its place. The first case names none, so places
// 0, 1 and 2 count; the second names 1 and 2 at places 0 and 1.
test.each([
  ['from the specials on', [[{ id: 1 }], [{ id: 2 }], [{ id: 3 }]], { 0: ['1'], 1: ['2'], 2: ['3'] }],
  ['from the first season on', [[{ id: 1, season: 1 }], [{ id: 2, season: '2' }]], { 1: ['1'], 2: ['2'] }],
  ['without any', [], {}],
])('seasons that come as a list, %s', (_, episodes, expected) => {
  const info = readSeriesInfo({ episodes, info: { tmdb_id: 0 } });
  const ids = info?.seasons.map((season) => [season, info.episodesBySeason.get(season)?.map(({ id }) => id)]);
  expect(Object.fromEntries(ids ?? [])).toEqual(expected);
  expect(info?.about.tmdbId).toBe('');
});

test('a live catalogue as a playlist', () => {
  // The second stream lacks a name, a guide id and a known category, and its source isn't http, so
  // it takes every fallback: its id as name and id, the built address and the uncategorized group.
  const streams = readLiveStreams([
    { stream_id: 1, name: 'One', category_id: '9', direct_source: 'https://cdn/1', epg_channel_id: 'one.de' },
    { stream_id: 2, category_id: '8', direct_source: 'rtmp://cdn/2' },
  ]);
  const account = { baseUrl: 'tv', username: 'u', password: 'p' };
  const { channels, groups } = playlistFromLiveCatalog(account, 'm3u8', [{ id: '9', name: 'News' }], streams);
  expect(channels).toMatchObject([
    { id: 'one.de', name: 'One', group: 'News', url: 'https://cdn/1', catchupStreamId: '1' },
    { id: '2', name: '2', url: 'http://tv/live/u/p/2.m3u8' },
  ]);
  expect(groups).toEqual(['News', 'builtin:uncategorized']);
});

afterEach(() => {
  vi.unstubAllGlobals();
});

/** Answers by action; every test has a host of its own, as the request gate remembers hosts. */
function provider(host: string, answers: Record<string, () => Response>) {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    // A real fetch rejects when its signal is already aborted, so the stub does too.
    init?.signal?.throwIfAborted();
    // The account request carries no action and is found under the empty key.
    const action = new URL(url).searchParams.get('action') ?? '';
    asked.push(action);
    // An action without an answer gets status 500.
    return answers[action]?.() ?? new Response('', { status: 500 });
  });
  return { client: createXtreamClient({ baseUrl: host, username: 'u', password: 'p' }, 'acc'), asked };
}

test('what a failure means depends on what was asked for', async () => {
  const { client, asked } = provider('failing.example', {
    get_live_streams: () => Response.json({}),
    get_live_categories: () => new Response('<html>'),
    get_vod_streams: () => new Response('<html>'),
    get_simple_date_table: () => Response.json({ epg_listings: [] }),
  });
  expect(await client.getAccountInfo()).toBeNull();
  // The answer is valid JSON but no list, so it doesn't count as a catalogue.
  expect(await client.getLiveStreamsResult()).toEqual({ available: false, streams: [] });
  expect(await client.getLiveCategories()).toEqual([]);
  expect(await client.getArchiveListings('7')).toEqual([]);
  // The first spelling met a 500, so the second was tried, and its empty table was accepted.
  expect(asked.slice(-2)).toEqual(['get_simple_data_table', 'get_simple_date_table']);
  await expect(client.getVodStreams()).rejects.toMatchObject({ code: 'invalid_json' });
  await expect(client.getSeries()).rejects.toMatchObject({ code: 'request_failed', status: undefined });
  // Cancelling rejects even here, where the same call answered null for a 500 above.
  await expect(client.getAccountInfo(AbortSignal.abort())).rejects.toMatchObject({ code: 'cancelled' });
});

test('the clock comes with the account, which is asked for once', async () => {
  const { client, asked } = provider('clock.example', {
    '': () =>
      Response.json({
        user_info: { auth: 1 },
        server_info: { time_now: '2024-01-01 14:00:00', timestamp_now: Date.UTC(2024, 0, 1, 12) / 1000 },
      }),
  });
  expect(await client.getAccountInfo()).toMatchObject({ auth: true });
  expect(await client.getServerClock()).toMatchObject({ offsetMinutes: 120 });
  // One request served both calls: the clock was read from the stored account answer.
  expect(asked).toEqual(['']);
});

test('a provider that refuses is left alone', async () => {
  const { client, asked } = provider('refusing.example', {
    get_series: () => new Response('', { status: 403 }),
  });
  await expect(client.getSeries()).rejects.toMatchObject({ code: 'refused', status: 403 });
  // The gate answers this itself, with the status of the earlier refusal; fetch isn't called, as
  // the list of actions shows below.
  await expect(client.getVodCategories()).rejects.toMatchObject({ code: 'refused', status: 403 });
  expect(await client.getLiveStreams()).toEqual([]);
  expect(asked).toEqual(['get_series']);
});
