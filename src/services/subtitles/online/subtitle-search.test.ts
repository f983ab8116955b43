/*
 * Checks the online search from the query text through ranking, caching and cooldown to labels and
 * stretched times. The tests of ranking and cooldown give `SubtitleSearch` a hand-made provider
 * whose `search` is a mock, so that its calls can be counted. The last two tests run
 * `openSubtitlesProvider` against the test server at `provider`, where `setAnswer` prepares
 * refusals and odd replies. The viewer's languages are set before each test to German, then
 * English, and the expected orders depend on that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../../tests/provider/in-pages';
import { StorageService } from '../../storage/storage-service';
import {
  formatDownloadCount,
  type OnlineSubtitleResult,
  onlineResultLabel,
  onlineSidecarId,
} from './online-result';
import { DownloadLimitError, openSubtitlesProvider, openSubtitlesQuery } from './opensubtitles';
import type { SubtitleQuery } from './subtitle-query';
import { SubtitleSearch } from './subtitle-search';
import { releaseRank, retimeSubtitle } from './subtitle-speed';

const film: SubtitleQuery = { type: 'movie', title: 'The Long Tide' };
/**
 * `more` is spread last and so overrides the defaults. Without an `fps` in it the result is of
 * unknown speed, which ranks 1.
 */
const result = (
  id: string,
  language: string,
  more: Partial<OnlineSubtitleResult> = {},
): OnlineSubtitleResult => ({
  ...{ providerId: 'opensubtitles', id, language, releaseName: '', fileName: '', format: 'srt' },
  ...{ hearingImpaired: false, downloads: 0, ...more },
});
const PAL_TO_FILM = 25 / 23.976023976023978;

beforeEach(() => {
  vi.spyOn(StorageService, 'getSubtitleLanguagePriority').mockReturnValue(['de', 'en']);
});

afterEach(() => {
  // Done after each test, so that the fake clock of the cooldown test can't leak into the tests
  // that use the network, even when it fails.
  vi.useRealTimers();
});

// The first case has both ids: only the IMDb one is sent, and the year isn't sent at all. In the
// last, the typed words displace the TMDB id while season and episode stay.
test.each([
  [
    { ...film, imdbId: 'tt0012345', tmdbId: 42, year: 1999, movieHash: 'ABCDEF0123456789' },
    ['en', 'de'],
    'imdb_id=12345&languages=de%2Cen&moviehash=abcdef0123456789&type=movie',
  ],
  [{ ...film, tmdbId: 42 }, [], 'tmdb_id=42&type=movie'],
  [film, [], 'query=the+long+tide&type=movie'],
  [
    {
      type: 'episode',
      title: 'x',
      tmdbId: 42,
      season: 2,
      episode: 5,
      manualQuery: 'Harbour Street',
    } as const,
    [],
    'episode_number=5&query=harbour+street&season_number=2&type=episode',
  ],
])('asks for %j', (query, languages, text) => expect(openSubtitlesQuery(query, languages)).toBe(text));

test('the best subtitle comes first, and only languages that the viewer reads', async () => {
  // Three results at 23.976 against one at 25 make film speed dominant. So among the German ones
  // "pal" ranks 2 and "cam" 3, while "many" and "few" rank 0 and are ordered by downloads, 70
  // before 5. The hash match precedes them all. "en" comes last despite its 900 downloads, and
  // "fr" is dropped.
  const found = [
    result('fr', 'fr'),
    result('en', 'en', { fps: 23.976, downloads: 900 }),
    result('cam', 'de', { releaseName: 'Film.HDCAM.x264', downloads: 900 }),
    result('pal', 'de', { fps: 25, downloads: 800 }),
    result('few', 'de-DE', { fps: 23.976, downloads: 5 }),
    result('many', 'de', { fps: 23.976, downloads: 70 }),
    result('same file', 'de', { hashMatch: true }),
  ];
  const ask = vi.fn(async () => found);
  const search = new SubtitleSearch([
    { id: 'opensubtitles', label: '', isConfigured: () => true, search: ask, download: vi.fn() },
  ]);
  const ranked = await search.search({ ...film, copyFrameRate: 23.976 });
  expect(ranked.map(({ id }) => id)).toEqual(['same file', 'many', 'few', 'pal', 'cam', 'en']);
  expect(ranked.find(({ id }) => id === 'pal')?.speedFactor).toBe(PAL_TO_FILM);
  expect(onlineSidecarId('opensubtitles', '7', PAL_TO_FILM)).toBe('opensubtitles:7:x1.04271');
  await search.search({ ...film, copyFrameRate: 23.976 });
  expect(ask).toHaveBeenCalledTimes(1);
  // Without the copy's frame rate the cache key differs, so this search asks anew, and no result
  // is stretched.
  expect((await search.search(film)).some(({ speedFactor }) => speedFactor)).toBe(false);
});

test('a provider that is silent is left alone for ten minutes', async () => {
  vi.useFakeTimers();
  // Never settles, so only the timeout in `SubtitleSearch` can end the search.
  const ask = vi.fn(() => new Promise<never>(() => {}));
  const search = new SubtitleSearch([
    { id: 'opensubtitles', label: '', isConfigured: () => true, search: ask, download: vi.fn() },
  ]);
  const first = search.search(film);
  await vi.advanceTimersByTimeAsync(4000);
  expect(await first).toEqual([]);
  // The cooldown runs from the timeout, not from the start of the search: 594 seconds in, the
  // provider is still left alone, and at 604 it is asked again.
  await vi.advanceTimersByTimeAsync(590_000);
  expect(await search.search({ ...film, title: 'Another' })).toEqual([]);
  expect(ask).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(10_000);
  // Not awaited, as it would hang on the fake clock. The provider is called before the search
  // first waits, so the count is already right.
  void search.search({ ...film, title: 'Another' });
  expect(ask).toHaveBeenCalledTimes(2);
});

// "TS" and "HDCAM" count only as whole words: the "ts" inside "Nights", "Betsville" and "TSX"
// doesn't match, which leaves rank 1 for an unknown speed.
test.each([
  ['Film.2019.TS.x264', 3],
  ['Film HDCAM', 3],
  ['Nights.in.Betsville.TSX', 1],
])('release %s', (releaseName, rank) => {
  expect(releaseRank(result('1', 'de', { releaseName }), 'film')).toBe(rank);
});

// 60 seconds times 1.04271 is about 62.563. The first case also mixes a comma with a point and
// leaves out the hours; each time keeps its own separator, and the line without an arrow stays. In
// the second, only the start and end fields change, not the time within the spoken text.
test.each([
  [
    'srt',
    '1\n00:01:00,000 --> 01:00.000 x\n00:01:00,000',
    '1\n00:01:02,563 --> 00:01:02.563 x\n00:01:00,000',
  ],
  [
    'ass',
    'Dialogue: 0,0:01:00.00,0:02:00.00,Default,,0:01:00.00',
    'Dialogue: 0,0:01:02.56,0:02:05.13,Default,,0:01:00.00',
  ],
])('%s times are stretched', (format, text, stretched) => {
  expect(retimeSubtitle(text, format, PAL_TO_FILM)).toBe(stretched);
});

test('results of a language are numbered', () => {
  const list = [result('1', 'de'), result('2', 'de', { hearingImpaired: true }), result('3', 'en')];
  expect(list.map((one) => onlineResultLabel(list, one))).toEqual(['Deutsch 1', 'Deutsch 2 · HI', 'English']);
  expect([0, 999, 48_210, 1_234_567].map(formatDownloadCount)).toEqual(['0', '999', '48,210', '1,234,567']);
});

// The provider swallows the 503 and gives an empty list, so no cooldown begins. `hasFailed` alone
// keeps that list out of the cache, and the same query is asked again.
test('after a refusal nothing is known, and the next search asks again', async () => {
  const settings = { baseUrl: `${provider}/api/v1`, apiKey: 'sample', userAgent: 'Orvu IPTV' };
  const search = new SubtitleSearch([openSubtitlesProvider(settings, () => ['de'])]);
  await setAnswer('/api/v1/subtitles', { status: 503, times: 1 });
  expect(await search.search(film)).toEqual([]);
  expect(search.isUnanswered).toBe(true);
  expect(await search.search(film)).not.toEqual([]);
  expect(search.isUnanswered).toBe(false);
});

test('the service: found, downloaded, refused, and out of downloads', async () => {
  const settings = { baseUrl: `${provider}/api/v1`, apiKey: 'sample', userAgent: 'Orvu IPTV' };
  const service = openSubtitlesProvider(settings, () => ['de']);
  const [first] = await service.search(film);
  expect(first).toMatchObject({ language: 'de', format: 'srt', releaseName: 'The.Film.BluRay.1080p' });
  expect((await service.download(first!)).text).toContain('[BluRay.1080p]');
  expect(await openSubtitlesProvider({ ...settings, apiKey: '' }, () => []).search(film)).toEqual([]);
  // The limit shows itself in two ways: as status 406, or as a normal answer with no link and
  // nothing remaining.
  for (const answer of [{ status: 406 }, { body: '{"remaining":0}' }]) {
    await setAnswer('/api/v1/download', { ...answer, times: 1 });
    await expect(service.download(first!)).rejects.toBeInstanceOf(DownloadLimitError);
  }
  await setAnswer('/api/v1/download', { body: '{"message":"on holiday"}', times: 1 });
  await expect(service.download(first!)).rejects.toThrow('on holiday');
});
