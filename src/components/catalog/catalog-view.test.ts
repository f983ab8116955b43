/*
 * Drives a films view in a real page, from opening an account to leaving and coming back, and
 * checks its mode, what it has drawn and what was fetched. The provider's answers are set by path
 * with `setAnswer`, where a delay or a status of 500 puts the view into a slow or failing state,
 * and null takes that back. `container` and `view` are shared by the tests and made anew before
 * each one, after storage and caches were emptied, so every test starts as a first visit. Leaving
 * is played by `onHidden` and `deactivate`, returning by `resumeSession`, in the order in which
 * the view relies on them.
 */
import '../../../css/tokens.css';
import '../../../css/main.css';
import '../../../css/catalog-home.css';
import '../../../css/title-page.css';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { provider, setAnswer } from '../../../tests/provider/in-pages';
import { CONFIG } from '../../config/config';
import { clearAllCaches } from '../../services/cache/cache-storage';
import { clearCatalogIndexCaches } from '../../services/catalog/catalog-index';
import { setCategoriesLocked } from '../../services/catalog/category-prefs';
import { loadHomeSnapshot } from '../../services/catalog/rows/home-snapshot';
import { parentalLock } from '../../services/parental/parental-lock';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import { clearTitleCaches } from '../../services/tmdb/title-cache';
import { MoviesView } from '../movies/movies-view';

/**
 * Accounts differ by id alone and ask the same provider, so a title of account 'a' has copies with
 * the same ids in account 'b'.
 */
const account = (id: string): PlaylistSource => ({
  ...{ id, url: provider, source: 'xtream', xtream: { username: 'alice', password: 's3cret' } },
});
/**
 * Without an implementation of its own the spy lets requests through and merely records them. Its
 * calls add up across tests, so a test that counts them clears it first.
 */
const asked = vi.spyOn(globalThis, 'fetch');
const onBack = vi.fn();
let container: HTMLElement;
let view: MoviesView;

beforeAll(() => StorageService.init());

beforeEach(async () => {
  Object.assign(CONFIG.TMDB, { PROXY_URL: provider, BASE_URL: `${provider}/tmdb` });
  // Twenty seconds, so that `open` waits for the home even on a slow machine. The test of a slow
  // library lowers it to 100.
  Object.assign(CONFIG.TMDB, { HOME_PATIENCE_MS: 20_000 });
  StorageService.clearAll();
  await Promise.all([clearAllCaches(), StorageService.clearUserData(), setAnswer('/player_api.php', null)]);
  clearCatalogIndexCaches();
  clearTitleCaches();
  view = newView();
});

/** Or it would go on asking during the next test. */
afterEach(() => view.deactivate());

/**
 * Replaces the whole body, so an earlier container is no longer in the document. The fixed top and
 * height give the view a real layout, which the tests of scrolling and visibility measure.
 */
function newView(): MoviesView {
  document.body.innerHTML = '<div class="view" style="top:96px;height:984px"></div>';
  container = document.querySelector<HTMLElement>('.view')!;
  return new MoviesView(container, {
    ...{ onRevealTabBar: () => {}, tabBarFocused: () => false, onBack },
    ...{ onPlayVod: () => {}, onOpenCatalogTitle: () => {}, onPlayTrailer: () => {} },
  });
}

/**
 * Looks into the current container at every call, so it can be polled and still holds after
 * `newView`.
 */
const home = () => container.querySelector('.genre-home');

test('leaving and entering again during the first build ends on the home, and the next visit shows it at once', async () => {
  await setAnswer('/player_api.php', { delayMs: 300 });
  asked.mockClear();
  const first = view.open(account('a'));
  // Leaving before the first request would interrupt nothing; from here on a build is under way.
  await vi.waitFor(() => expect(asked).toHaveBeenCalled());
  view.deactivate();
  const second = view.open(account('a'));
  await expect.poll(home).not.toBeNull();
  await Promise.all([first, second]);
  expect(view.mode).toBe('genres');

  view.deactivate();
  // Emptied, so that a home found below was drawn by this visit and isn't left over from the last
  // one.
  container.replaceChildren();
  asked.mockClear();
  // Not awaited on purpose: the home must stand before `open` first gives up its turn.
  void view.open(account('a'));
  expect(home()).not.toBeNull(); // in the same turn
  expect(asked).not.toHaveBeenCalled();
});

test('a library that takes minutes leaves the viewer with the categories, and waits behind them', async () => {
  // The posters take 1500 ms and the patience is 100, so `open` goes on with the categories while
  // the home is still being built.
  Object.assign(CONFIG.TMDB, { HOME_PATIENCE_MS: 100 });
  await setAnswer('*action=get_vod_streams', { delayMs: 1500 });
  await view.open(account('a'));
  expect(container.querySelector('.catalog-browse')).not.toBeNull();
  view.onHidden();
  view.deactivate();
  view.resumeSession();
  await expect.poll(() => view.home.genreCatalog).not.toBeNull();
  // The home is ready by now but must not push the categories aside; Back fetches it.
  expect(home()).toBeNull();
  view.onBack();
  expect(home()).not.toBeNull();
  // `beforeEach` resets '/player_api.php' by name, so this pattern is put back here.
  await setAnswer('*action=get_vod_streams', null);
});

test('the settings, opened while the library loads, only interrupt that', async () => {
  await setAnswer('/player_api.php', { delayMs: 300 });
  void view.open(account('a'));
  expect(container.textContent).toContain('Loading');
  view.onHidden();
  view.deactivate();
  // The view was left while still loading and has no running requests, so this opens the account
  // afresh instead of going on.
  view.resumeSession();
  await expect.poll(home).not.toBeNull();
});

test('a title found in another account takes nothing from the home of the first, and its tab leads home there', async () => {
  await view.open(account('a'));
  const title = view.home.genreCatalog!.groups[0]!;
  await view.openGroupItem(account('b'), title, onBack);
  // The page belongs to 'b', so the home of 'a' is dropped and nothing of 'b' has been opened as a
  // section yet. That is why `goToTop` has to open the account first.
  expect([view.mode, view.home.genreCatalog]).toEqual(['detail', null]);
  view.goToTop();
  await expect.poll(() => view.mode).toBe('genres');
  expect(view.home.groupForVersion(title.versions[0]!.id)).not.toBeNull();
});

test('the focus stays in sight when something far off is brought into view', async () => {
  await view.open(account('a'));
  const play = container.querySelector('.gh-hero-play.focused')!;
  const { top } = play.getBoundingClientRect();
  // The browser scrolls here by itself, without a key. The focused button has to keep its exact
  // place all the same.
  for (const far of ['.gh-row:last-child', '[data-hero-action="browse"]']) {
    container.querySelector(far)!.scrollIntoView();
    expect(play.getBoundingClientRect().top, far).toBe(top);
  }
});

test('who wants categories gets no home, and nothing is asked for one', async () => {
  StorageService.setCatalogHomeMode('categories');
  asked.mockClear();
  await view.open(account('a'));
  expect(home()).toBeNull();
  // The provider is asked for its categories in any case, so only addresses with '/v1/' count as
  // asked for a home.
  expect(asked.mock.calls.filter(([url]) => String(url).includes('/v1/'))).toEqual([]);
  view.handleAction('back');
  expect(onBack).toHaveBeenCalled();
});

// The second value is the account's id and also decides what is expected: the film is stored under
// 'known', so the account 'new' finds no list of its own.
test.each([
  ['nothing of their own', 'new'],
  ['a watchlist', 'known'],
])('a viewer with %s reads why there are no films, and OK asks again', async (_what, id) => {
  const film = { accountId: 'known', kind: 'vod', itemId: '2001', name: 'Ninth Floor Thunder' } as const;
  if (id === 'known')
    StorageService.toggleWatchlist({ ...film, poster: '', rating: '', categoryId: '', addedAt: 1 });
  parentalLock.setAdultShown(true); // else nobody knows whether the list may be seen
  await setAnswer('/player_api.php', { status: 500 });
  await view.open(account(id));
  expect(container.textContent).toContain("provider's server isn't answering properly. Press OK");
  expect(container.textContent.includes('Watchlist')).toBe(id === 'known');

  await setAnswer('/player_api.php', null);
  view.handleAction('select');
  await expect.poll(home).not.toBeNull();
});

test('the titles of a provider that is back show by themselves', async () => {
  await setAnswer('/player_api.php', { status: 500 });
  await view.open(account('back'));
  expect(container.textContent).toContain('Try again');
  view.onHidden(); // the viewer looks elsewhere, and comes back too early
  view.deactivate();
  view.resumeSession();
  // Awaited, so that the second failure is over before the provider answers again.
  await view.browse.load(view.account!, view.requestSignal!);
  await setAnswer('/player_api.php', null);
  await expect
    .poll(() => {
      // Sent again at each poll, so the result doesn't hang on the moment of a single event.
      dispatchEvent(new Event('online'));
      return home();
    })
    .not.toBeNull();
});

test('back from the player, the page of a title shows whole at once', async () => {
  await view.open(account('a'));
  await view.versions.openGroup(view.home.genreCatalog!.groups[0]!);
  view.onHidden();
  container.style.display = 'none';
  // This check also makes the browser apply the hidden state. Without it both changes of `display`
  // would count as one, and an entrance animation would have no reason to start over.
  expect(container.checkVisibility()).toBe(false);
  container.style.display = '';
  expect(getComputedStyle(container.querySelector('.detail-facts')!).opacity).toBe('1');
});

test('a search box that is closed again leaves the page as it was, whatever was hidden on it', async () => {
  await view.open(account('a'));
  await view.versions.openGroup(view.home.genreCatalog!.groups[0]!);
  view.clearFocusRing();
  // Neither `onHidden` nor `deactivate` came before, as with a search box that merely lies over
  // the page.
  view.resumeSession();
  expect(view.mode).toBe('detail');
  view.onHidden(); // for the player
  view.refreshPlaybackState();
  // Hidden after the return from the player, which already cleared the remembered visibility. So
  // the next `resumeSession` has nothing to compare and keeps the page.
  StorageService.setHiddenVersionTags('a', ['XX']);
  view.resumeSession();
  expect(view.mode).toBe('detail');
  view.handleAction('back');
  expect(home()!.querySelector('.focused')?.textContent).toContain('Play');
});

test('a title found by the search and left again is no longer there when the search closes', async () => {
  await view.open(account('a'));
  const [first, found] = view.home.genreCatalog!.groups;
  await view.versions.openGroup(first!);
  await view.openGroupItem(account('a'), found!, onBack);
  // `onBack` is a mock that draws nothing, so the view stays in mode 'detail' with its page closed
  // until `resumeSession` leads it home.
  view.handleAction('back');
  view.resumeSession();
  expect([view.mode, home()?.isConnected]).toEqual(['genres', true]);
});

test('the focus stays marked when a question covers the resting pointer', async () => {
  const { classList } = document.documentElement;
  await view.open(account('a'));
  await view.versions.openGroup(view.home.genreCatalog!.groups[0]!);
  const marked = () => container.querySelectorAll('.focused').length;
  classList.add('keys-active');
  // No pointer has moved: the event alone is what a covering question causes. With keys in use the
  // ring stays, without them it goes.
  container.dispatchEvent(new PointerEvent('pointerleave'));
  expect(marked()).toBe(1);
  classList.remove('keys-active');
  container.dispatchEvent(new PointerEvent('pointerleave'));
  expect(marked()).toBe(0);
});

test('a question goes with its view, as when a reminder leads to a channel', async () => {
  await view.open(account('a'));
  for (const key of ['left', 'down', 'down', 'down', 'down', 'select'] as const) view.handleAction(key);
  expect(view.isPromptVisible).toBe(true);
  view.dismissPrompt();
  expect(view.isPromptVisible).toBe(false);
});

test('a lock closed in the settings takes its titles off the home and from their page at once, and after a start', async () => {
  const film = 'Ninth Floor Thunder'; // the most popular one
  const sees = () => container.textContent.includes(film);
  parentalLock.setPin('1234');
  setCategoriesLocked('a', 'movies', ['505', '512', '531', '551'], true);
  await view.open(account('a'));
  expect(sees()).toBe(true);
  // The later start draws from this snapshot, which was stored while the film could still be seen.
  await expect.poll(() => loadHomeSnapshot('a', 'movies')).not.toBeNull();

  const title = view.home.genreCatalog!.groups.find(({ displayName }) => displayName === film)!;
  await view.versions.openGroup(title);
  expect(view.mode).toBe('detail');
  view.onHidden();
  view.deactivate();
  // Closed between `onHidden` and `resumeSession`, so the two visibility keys differ and the
  // account is opened anew.
  parentalLock.lock();
  let wasSeen = false;
  // Catches a film that is drawn for a moment and removed again, which a check at the end would
  // miss.
  const watch = new MutationObserver(() => {
    wasSeen ||= sees();
  });
  watch.observe(container, { subtree: true, childList: true, characterData: true });
  view.resumeSession();
  expect(sees()).toBe(false);
  await expect.poll(home).not.toBeNull();
  view = newView();
  // `sees` reads the new container from here on, and the observer has to be told about it as well.
  watch.observe(container, { subtree: true, childList: true, characterData: true });
  await view.open(account('a'));
  expect(home()).not.toBeNull();
  expect(wasSeen).toBe(false);
});
