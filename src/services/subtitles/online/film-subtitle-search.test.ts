import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provider } from '../../../../tests/provider/in-pages';
import { CONFIG } from '../../../config/config';
import { clearAllCaches } from '../../cache/cache-storage';
import { writeSubtitleCache } from '../../cache/category-caches';
import type { VodPlayback } from '../../catalog/vod-playback';
import { StorageService } from '../../storage/storage-service';
import { TrackController } from '../track-controller';
import { FilmSubtitleSearch } from './film-subtitle-search';
import type { OnlineSubtitleResult } from './online-result';
import { DownloadLimitError } from './opensubtitles';
import { lookupSharedOffset } from './shared-timing';
import type { SubtitleSearch } from './subtitle-search';

let played: VodPlayback;

beforeEach(async () => {
  await clearAllCaches();
  vi.spyOn(StorageService, 'getSubtitleLanguagePriority').mockReturnValue(['de', 'en']);
  // A new id for each test, so that a pick remembered for one film isn't found for the next.
  const itemId = crypto.randomUUID();
  played = {
    ...{ url: 'http://provider.test/1.mp4', title: 'The Long Tide', poster: '', accountId: 'a', itemId },
    ...{ kind: 'vod', subtitles: [], versionTag: '' },
  };
});

afterEach(() => vi.restoreAllMocks());

const found = (id: number, language: string): OnlineSubtitleResult => ({
  ...{ providerId: 'opensubtitles', id: String(id), language, releaseName: `Release ${id}`, fileName: '' },
  ...{ format: 'srt', hearingImpaired: false, downloads: 0 },
});
/**
 * Seven are more than the five that the menu lists for a language, and the three English ones
 * below are fewer: one language gets "Show more", the other doesn't.
 */
const GERMAN = [1, 2, 3, 4, 5, 6, 7].map((id) => found(id, 'de'));
const RESULTS = [...GERMAN, ...[8, 9, 10].map((id) => found(id, 'en'))];

function open(results = RESULTS) {
  document.body.innerHTML = '<div><video></video></div>'; // an element keeps its tracks
  const video = document.querySelector('video')!;
  const engine = {
    isMseActive: () => false,
    mseAudioOptions: () => [],
    mseSubtitleOptions: () => [],
    areTracksPending: () => false,
    setMseAudioTrack: () => false,
    setMseSubtitleTrack: () => false,
  };
  const messages: string[] = [];
  const onMessage = (text: string) => messages.push(text);
  // `getVod` reads the variable at the time of the call, so a test that assigns `played` changes
  // the film for the sets already open too.
  const source = { getVideoElement: () => video, getChannel: () => null, getVod: () => played };
  const tracks = new TrackController(engine, source, { onMessage, onChange() {} });
  // Hands out a copy of the list for each search, and a one-line file that names its id, by which
  // `shown` tells which file is on screen.
  const search = {
    isUnanswered: false,
    search: vi.fn(async () => [...results]),
    download: vi.fn(async ({ id }: OnlineSubtitleResult) => ({
      text: `1\n00:00:01,000 --> 00:00:02,000\nLine of ${id}\n`,
      format: 'srt',
    })),
  };
  // Not visible at first: a failed download then goes to `messages` or to the log, not to
  // `showStatus`.
  const window = {
    ...{ visible: false, setQuery() {}, open: vi.fn(), showStatus: vi.fn(), close() {}, handleAction() {} },
  };
  const online = new FilmSubtitleSearch(tracks, window, search as unknown as SubtitleSearch, { onMessage });
  // The link back: the controller asks this object for the online rows of its menu.
  tracks.online = online;
  const shown = () => tracks.activeSubtitleCues[0]?.text;
  const labels = () => tracks.getSubtitleTracks().map(({ label }) => label);
  return { tracks, online, search, window, messages, shown, labels };
}

test('the menu lists some of each language, then all; a chosen one joins the film’s subtitles', async () => {
  const { tracks, online, labels, shown } = open();
  expect(labels()).toEqual(['Search online…']);
  expect(await tracks.loadOnlineChoices()).toBe(true);
  expect(labels()).toEqual([
    ...['Deutsch 1', 'Deutsch 2', 'Deutsch 3', 'Deutsch 4', 'Deutsch 5', 'Show more'],
    ...['English 1', 'English 2', 'English 3', 'Search online…'],
  ]);
  // The "Show more" row of the first language.
  expect(tracks.selectSubtitleTrack(-100)).toBe(true);
  // Seven German, three English and the search row make 11, with no "Show more" left.
  expect(labels()).toHaveLength(11);
  expect(await online.apply(RESULTS[6]!)).toBe(true);
  expect(shown()).toBe('Line of 7');
  expect(labels()[0]).toBe('Deutsch 7 · online');
  // The file is now among the film's own subtitles, so its row as a result is gone.
  expect(labels()).not.toContain('Deutsch 7');
});

test('an answer that comes after the viewer has searched for other words is not shown', async () => {
  const { online, search, window } = open();
  window.visible = true;
  let answer = (_results: OnlineSubtitleResult[]): void => {};
  const late = new Promise<OnlineSubtitleResult[]>((resolve) => {
    answer = resolve;
  });
  // The first search gets the promise that is still open, the second an answer at once.
  search.search.mockReturnValueOnce(late).mockResolvedValueOnce([RESULTS[1]!]);
  const first = online.showResults('tide');
  // The query is built before the search is called. Without this wait the second search could take
  // the late promise.
  await expect.poll(() => search.search.mock.calls.length).toBe(1);
  await online.showResults('the long tide');
  answer([RESULTS[0]!]);
  await first;
  // One call with one list: the late answer didn't open the window again.
  expect(window.open.mock.calls).toEqual([[[RESULTS[1]]]]);
});

test('a search that nobody answered has failed, instead of finding nothing', async () => {
  const { online, search, window } = open([]);
  window.visible = true;
  await online.showResults();
  expect(window.showStatus).toHaveBeenLastCalledWith('No subtitles found');
  // The same empty list now counts as a failure, since nobody answered.
  search.isUnanswered = true;
  await online.showResults();
  expect(window.showStatus).toHaveBeenLastCalledWith('Subtitle search failed');
});

test('what was chosen last comes back the next time, without a request', async () => {
  const first = open();
  // The third choice finds its file already among the tracks, hence two downloads for three
  // choices. It also makes the first result the one remembered last.
  for (const index of [0, 1, 0]) await first.online.apply(RESULTS[index]!, RESULTS);
  expect(first.search.download).toHaveBeenCalledTimes(2);
  first.tracks.setSubtitleOffset(1.5);

  const later = open();
  // The item id stays the same, by which the pick is found again.
  played = { ...played, subtitles: [{ id: 'p', name: 'Deutsch', lang: 'de', url: 'data:,' }] };
  later.tracks.attachVod(played);
  later.tracks.applyNativeSubtitleSelection(); // by default the provider's own, as long as there is no other
  await expect.poll(later.shown).toBe('Line of 1');
  expect(later.tracks.subtitleOffset).toBe(1.5);
  expect(later.search.download).not.toHaveBeenCalled();
  expect(later.search.search).not.toHaveBeenCalled();
});

test('a file is downloaded once, however often and for whatever film it is chosen', async () => {
  const { online, search, shown } = open();
  // The second call comes while the first still loads, and both wait for the same promise.
  await Promise.all([online.apply(RESULTS[0]!), online.apply(RESULTS[0]!)]);
  expect(shown()).toBe('Line of 1');
  // Another film and another search object: the text can come from the cache alone, as the 0 below
  // shows.
  played = { ...played, itemId: 'another copy' };
  const other = open();
  expect(await other.online.apply(RESULTS[0]!)).toBe(true);
  expect(other.shown()).toBe('Line of 1');
  expect([search, other.search].map(({ download }) => download.mock.calls.length)).toEqual([1, 0]);
});

// One download that rejects, and one that succeeds with a text in which no subtitle line is found.
// Both have to end the same way.
test.each([
  ['is refused', () => Promise.reject(new Error('HTTP 500'))],
  ['is no subtitle', () => Promise.resolve({ text: '<html>Busy</html>', format: 'srt' })],
])('another file that %s leaves the old one as it was', async (_case, download) => {
  const { tracks, online, search, shown } = open();
  await online.apply(RESULTS[0]!, RESULTS);
  tracks.setSubtitleOffset(1.5);
  // Just the next download fails; the one after it works again.
  search.download.mockImplementationOnce(download);
  expect(await online.tryAnother()).toBe(false);
  expect([shown(), tracks.subtitleOffset]).toEqual(['Line of 1', 1.5]);
  // The pick is stored after the file has loaded, so the failed one hasn't replaced it.
  expect(StorageService.getPickedOnlineSub('a', 'vod', played.itemId)?.id).toBe('1');

  expect(await online.tryAnother()).toBe(true);
  // File 2 counts as tried although it failed, so the next is 3. Its timing starts at 0, because
  // the 1.5 was set for file 1.
  expect([shown(), tracks.subtitleOffset]).toEqual(['Line of 3', 0]);
});

test('a film without subtitles gets one by itself, unless the viewer has switched them off', async () => {
  const { tracks, search, shown } = open();
  tracks.applyNativeSubtitleSelection();
  // The second call must not start a second search.
  tracks.applyNativeSubtitleSelection();
  await expect.poll(shown).toBe('Line of 1');
  expect(search.search).toHaveBeenCalledTimes(1);

  played = { ...played, itemId: crypto.randomUUID() };
  const other = open();
  let answer = (_results: OnlineSubtitleResult[]): void => {};
  const searching = new Promise<OnlineSubtitleResult[]>((resolve) => {
    answer = resolve;
  });
  other.search.search.mockReturnValue(searching);
  other.tracks.applyNativeSubtitleSelection();
  await expect.poll(() => other.search.search.mock.calls.length).toBe(1);
  // Switched off while the search is still open, which changes the stored preference that the
  // search compares at its end.
  other.tracks.selectSubtitleTrack(-1);
  answer(RESULTS);
  await searching;
  // A timer runs after the promise callbacks that are already waiting, so a download that was
  // going to start would have had its chance.
  await new Promise((resolve) => setTimeout(resolve));
  expect(other.search.download).not.toHaveBeenCalled();
});

test('timing that one viewer sets is there for the next one with the same copy, unless they have their own', async () => {
  const former = CONFIG.TMDB.PROXY_URL;
  Object.assign(CONFIG.TMDB, { PROXY_URL: provider });
  // A random hash, so that no timing from another run is found for it.
  const hash = crypto.randomUUID().replaceAll('-', '').slice(0, 16);
  const watch = async (ownOffset: number) => {
    played = { ...played, itemId: crypto.randomUUID() };
    // Different items with the same stored hash count as the same copy of a film.
    await writeSubtitleCache(`moviehash:a:vod:${played.itemId}`, hash);
    const film = open();
    film.tracks.setSubtitleOffset(ownOffset);
    await film.online.apply(RESULTS[0]!, RESULTS);
    return film;
  };
  const first = await watch(0);
  first.tracks.setSubtitleOffset(-1.5);
  // The argument is the offset before the change: 0 against -1.5 is a difference, so it is
  // reported.
  first.online.noteTiming(0);
  const known = () => lookupSharedOffset('opensubtitles:1', `h:${hash}`);
  await expect.poll(known).toBe(-1.5);
  const next = await watch(0);
  await expect.poll(() => next.tracks.subtitleOffset).toBe(-1.5);
  expect(next.messages.at(-1)).toContain('Timing set by other viewers (-1.50 s)');
  const own = await watch(2);
  // An offset other than 0 counts as the viewer's own, and the shared -1.5 isn't applied.
  expect(own.tracks.subtitleOffset).toBe(2);
  Object.assign(CONFIG.TMDB, { PROXY_URL: former });
});

test('a used-up quota is told once, and always in the window of results', async () => {
  const { online, search, window, messages } = open();
  search.download.mockRejectedValue(new DownloadLimitError());
  const limit = "Today's free subtitle downloads are used up. More tomorrow.";
  await online.apply(RESULTS[0]!);
  await online.apply(RESULTS[0]!);
  // The flag for this belongs to the module and not to the object, so no earlier test in this run
  // may have used up the message.
  expect(messages).toEqual([limit]);
  window.visible = true;
  await online.apply(RESULTS[0]!);
  expect(window.showStatus).toHaveBeenLastCalledWith(limit, true);
});
