/*
 * Drives the viewer's lists from the outside: each view comes from standInView, the lists are
 * filled through the real StorageService, and the results are read from return values, the
 * document or the play handler. Stored entries outlive a test, because every view works on the
 * same account, so the cleanup after each one belongs to the setup of the next. Resume points go
 * into storage before anything plays or is removed, since both read them back from there. The
 * placing of the menu is plain arithmetic and is checked without a view.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { TitleGroup } from '../../../services/catalog/title-group';
import type { VodPlayback } from '../../../services/catalog/vod-playback';
import { parentalLock } from '../../../services/parental/parental-lock';
import { StorageService } from '../../../services/storage/storage-service';
import type { ResumePoint } from '../../../services/storage/user-data-records';
import { FILM_LISTS } from '../../movies/film-lists';
import { SERIES } from '../../series/series';
import { SERIES_LISTS } from '../../series/series-lists';
import type { KeyAction } from '../../toolkit/key-action';
import { menuPlace } from './resume-choice-menu';
import { account, copies, standInView } from './versions.fixture';

// Storage, the page and the clock are shared by the tests. A hidden tag, a listed film or an open
// menu left behind would change what the next one finds.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
  StorageService.setHiddenVersionTags(account.id, []);
  StorageService.clearWatchlist(account.id);
  StorageService.clearResumeList(account.id, 'vod');
  StorageService.clearResumeList(account.id, 'episode');
});

/**
 * Stores the point as well as returning it, because playSavedEntry plays nothing that storage
 * doesn't hold. What is passed in `more` wins over the defaults, even over the kind.
 */
function begun(itemId: string, more: Partial<ResumePoint> = {}): ResumePoint {
  const point: ResumePoint = {
    ...{ accountId: account.id, kind: 'vod', itemId, name: 'EN - Dune (2021)', poster: 'p', ext: 'mkv' },
    ...{ position: 754, duration: 6000, updatedAt: 1, ...more },
  };
  StorageService.setResume(point);
  return point;
}

/**
 * The point has the episode's own id; the series is named only by watchlistOwner.
 */
const episode = (itemId: string, series: string, number: number) =>
  begun(itemId, {
    ...{ kind: 'episode', name: `Show · S2E${number}`, watchlistOwner: { kind: 'series', itemId: series } },
    searchMeta: { season: 2, episode: number },
  });

/**
 * Only the fields from which a queued episode's address is made anew; the cast covers the rest.
 */
const queued = (itemId: string, url: string) => ({ itemId, url, kind: 'episode' }) as VodPlayback;

test('a title is put on the watchlist by its best copy, and taken off by any', () => {
  const group = { ...copies('EN - Dune', 'FR - Dune'), originalLanguage: 'en', poster: '/dune.jpg' };
  const { saved } = standInView([group]);
  const film = { accountId: account.id, kind: 'vod', itemId: '2', name: 'EN - Dune' } as const;
  // Lists the second copy, while the best one is the first: the toggle must find the title by any
  // of its copies and take it off, not add it twice.
  StorageService.toggleWatchlist({ ...film, poster: '', rating: '', categoryId: '', addedAt: 1 });
  expect(saved.toggleGroupWatchlist(group)).toBe(false);
  expect(saved.watchlistIds()).toEqual(new Set());
  expect(saved.toggleGroupWatchlist(group)).toBe(true);
  expect(saved.watchlistTitles()).toEqual([group]);
  expect(StorageService.getWatchlist(account.id, 'vod')).toMatchObject([
    { itemId: '1', poster: expect.stringMatching(/^http.*dune\.jpg$/) },
  ]);
  // Without copies there is no best one: undefined says that nothing was toggled, where false
  // would mean taken off.
  expect(saved.toggleGroupWatchlist({ ...group, versions: [] })).toBeUndefined();
});

test('a listed title that the catalogue lacks shows, unless it may be locked or is a hidden copy', () => {
  const { host, saved } = standInView();
  const lock = vi.spyOn(parentalLock, 'stateKey').mockReturnValue('open');
  saved.toggleGroupWatchlist(copies('FR - Dune'));
  const unknown = { displayName: 'Dune', versions: [{ id: '1', ext: 'mkv' }] };
  expect(saved.watchlistTitles()).toMatchObject([unknown]);
  lock.mockReturnValue('locked');
  expect(saved.watchlistTitles()).toEqual([]);
  // Opened again, so that the empty list below is due to the hidden tag alone.
  lock.mockReturnValue('open');
  StorageService.setHiddenVersionTags(host.account!.id, ['FR']);
  expect(saved.watchlistTitles()).toEqual([]);
});

test("among the categories, titles of all the viewer's lists show their ratings", () => {
  const group = { ...copies('EN - Dune'), voteAverage: 8.2 };
  const { host, saved } = standInView([group]);
  saved.toggleGroupWatchlist(group);
  begun('1');
  episode('e3', '1', 3);
  // The film's entry is stored once more as a series, so one group with id 1 serves both kinds of
  // list.
  const series = { ...StorageService.getWatchlist(account.id, 'vod')[0]!, kind: 'series' } as const;
  StorageService.toggleWatchlist(series);
  for (const lists of [FILM_LISTS, SERIES_LISTS]) {
    const tiles = [...lists.continueTiles(host), ...lists.watchlistTiles(host)];
    expect(tiles.map(({ value }) => value)).toEqual([
      expect.stringContaining('8.2'),
      expect.stringContaining('8.2'),
    ]);
  }
});

// Each row gives the changes to the stored point, what the catalogue knows, what the page adds,
// and the request expected. For the film, the catalogue's 438 beats the page's 7, and 2021 is read
// from the name. In the second row the only number, 7, is the rejected one, so none is sent. The
// queued episode keeps its avi extension but gets the new password.
test.each<[string, Partial<ResumePoint>, Partial<TitleGroup>, Partial<VodPlayback>, Partial<VodPlayback>]>([
  [
    'a film',
    {},
    { originalLanguage: 'en' },
    { searchMeta: { tmdbId: 7, imdbId: '1' }, subtitles: [] },
    {
      ...{ url: 'http://provider.test/movie/alice/new/1.mkv', title: 'Dune', resumeSecs: 754 },
      ...{ originalLanguage: 'en', searchMeta: { imdbId: '1', tmdbId: 438, year: 2021 } },
    },
  ],
  [
    'the provider’s wrong number',
    { searchMeta: { tmdbId: 7 } },
    { tmdbId: '', rejectedTmdbId: '7' },
    { searchMeta: { tmdbId: 7 } },
    { searchMeta: { year: 2021 } },
  ],
  [
    'an episode and those after it, with the account’s password of today',
    {
      ...{ kind: 'episode', name: 'Show · S2E5', searchMeta: { season: 2, episode: 5 } },
      ...{ watchlistOwner: { kind: 'series', itemId: '2' } },
      episodeQueue: [queued('12', 'http://old.test/series/alice/old/12.avi')],
    },
    {},
    {},
    {
      ...{ url: 'http://provider.test/series/alice/new/1.mkv', title: 'Show · S2E5' },
      searchMeta: { season: 2, episode: 5, tmdbId: 438 },
      episodeQueue: [queued('12', 'http://provider.test/series/alice/new/12.avi')],
    },
  ],
])('what goes on: %s', async (_case, more, known, extras, request) => {
  const point = begun('1', more);
  const group = { ...copies('Show', 'EN - Show'), ...known };
  const { host, lists, saved } = standInView([group], point.kind === 'vod' ? undefined : SERIES);
  lists.resumeExtras.mockResolvedValue(extras);
  // The position passed here is out of date on purpose: the film must go on at the stored 754.
  await saved.playSavedEntry({ ...point, position: 1 });
  expect(vi.mocked(host.handlers.onPlayVod).mock.calls[0]?.[0]).toMatchObject(request);
  // Compared exactly, since toMatchObject would let a rejected number or a stray year pass.
  expect(vi.mocked(host.handlers.onPlayVod).mock.calls[0]?.[0].searchMeta).toEqual(request.searchMeta);
});

test('playback waits for the page’s details only so long, and not at all when the viewer went elsewhere', async () => {
  vi.useFakeTimers();
  const point = begun('1');
  const { host, lists, saved } = standInView();
  // Never settles, so only the time limit can end the wait.
  lists.resumeExtras.mockReturnValue(new Promise(() => {}));
  void saved.playSavedEntry(point);
  // The second press ends the first, which is why a single playback follows.
  void saved.playSavedEntry(point);
  await vi.advanceTimersByTimeAsync(2499);
  expect(document.querySelector('.toast.visible')?.textContent).toBe('Loading…');
  expect(host.handlers.onPlayVod).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(host.handlers.onPlayVod).toHaveBeenCalledOnce();
  void saved.playSavedEntry(point);
  // The mode is noted when the wait begins; a different one at its end means that nothing plays.
  host.mode = 'detail';
  await vi.advanceTimersByTimeAsync(2500);
  expect(host.handlers.onPlayVod).toHaveBeenCalledOnce();
});

test('the menu of a series that goes on; removed there, every episode of every copy is forgotten', () => {
  const group = copies('EN - Show', 'DE - Show');
  const { saved, opened } = standInView([group], SERIES);
  const points = [episode('11', '1', 5), episode('21', '2', 6), episode('1', '9', 1)];
  const choose = (...actions: KeyAction[]) => {
    saved.confirmResumeChoice(points[0]!, group);
    for (const action of actions) saved.overlay.handleAction(action);
  };
  // Up from the first entry wraps round to the last, which only closes the menu.
  choose('up', 'select');
  expect([opened.length, saved.overlay.visible]).toEqual([0, false]);
  choose();
  expect(document.querySelector('.resume-choice-option.focused')?.textContent).toBe('Resume S2 · E5');
  choose('down', 'select');
  expect(opened).toEqual(['1']);
  // Wraps to the last entry and back to the first, then goes down two to the removal.
  choose('up', 'down', 'down', 'down', 'select');
  // The episode left has the id of a copy but belongs to series 9: points are matched by their
  // series.
  expect(StorageService.getResumeList(account.id).map(({ itemId }) => itemId)).toEqual(['1']);
});

test('the menu stands beside the place that a gliding card is on its way to', () => {
  const { host, saved } = standInView();
  host.container.innerHTML = '<div class="genre-home"><div class="focused">Dune</div></div>';
  const card = host.container.querySelector<HTMLElement>('.focused')!;
  Object.assign(card.style, { position: 'fixed', top: '300px', transition: 'top 60s' });
  // Reading the place makes the browser take 300px as the start; without it both values would fall
  // together and nothing would glide.
  card.getBoundingClientRect();
  card.style.top = '100px';
  saved.confirmResumeChoice(begun('1'), copies('Dune'));
  expect(document.querySelector<HTMLElement>('.resume-choice-panel')?.style.top).toBe('100px');
});

// A menu of 600 by 400 may start between 24 and 1296 across, and between 24 and 656 down. Beside a
// card ending at 1800 it would start at 1812, so it goes left: 1600 - 600 - 12 = 988. Beside the
// hero neither side has room, and -612 is raised to 24.
test.each([
  ['in the middle', null, { left: 660, top: 340 }],
  ['right of the card', [100, 300, 200], { left: 312, top: 200 }],
  ['left of a card at the edge', [1600, 1800, 200], { left: 988, top: 200 }],
  ['above the lower edge', [100, 300, 900], { left: 312, top: 656 }],
  ['over a hero as wide as the window', [0, 1920, 10], { left: 24, top: 24 }],
] as const)('the menu stands %s', (_case, card, place) => {
  const anchor = card && { left: card[0], right: card[1], top: card[2] };
  expect(menuPlace(anchor, { width: 600, height: 400 }, { width: 1920, height: 1080 })).toEqual(place);
});
